#include "Bench.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <stdexcept>
#include <utility>

namespace {

constexpr Orv::Size kPicture(6000, 4000);
constexpr int kRuns = 7, kTile = 256;

ORVImage MakeImage(Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage image;
  if (!ORVImage_Create(&image, kPicture, type, layout)) throw std::runtime_error("No memory for the picture");
  return image;
}

// Soft gradients with noise: codes from 0 to 32767, or to 255 in bytes.
template <class T>
void Paint(ORVImage& image) {
  constexpr int kShift = sizeof(T) == 1 ? 7 : 0;
  const int samples = image.GetWidth() * image.GetNbInterlacingChannels();
  unsigned random = 1;
  for (unsigned plane = 0; plane < image.GetNbChannels(); ++plane) {
    auto* row = static_cast<std::byte*>(image.GetChannelBufferAddress(plane));
    for (int y = 0; y < image.GetHeight(); ++y, row += image.GetRowByteSize()) {
      for (int x = 0; x < samples; ++x) {
        random = random * 1664525 + 1013904223;
        const int code = static_cast<int>((x * 2 + y * 3 + plane * 5000) % 30000 + (random >> 21));
        reinterpret_cast<T*>(row)[x] = static_cast<T>(code >> kShift);
      }
    }
  }
}

ORVImage MakePicture(Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage picture = MakeImage(type, layout);
  switch (type) {
    case Orv::kSampleType8u:
      Paint<unsigned char>(picture);
      break;
    case Orv::kSampleType16s:
      Paint<short>(picture);
      break;
    case Orv::kSampleType16u:
      Paint<unsigned short>(picture);
      break;
    case Orv::kSampleType32s:
      Paint<int>(picture);
      break;
    case Orv::kSampleType32f:
      Paint<float>(picture);
      break;
  }
  return picture;
}

void Copy(const ORVImage& input, ORVImage& output) {
  const std::size_t planeByteSize = std::size_t(input.GetRowByteSize()) * input.GetHeight();
  for (unsigned i = 0; i < input.GetNbChannels(); ++i) {
    std::memcpy(output.GetChannelBufferAddress(i), input.GetChannelBufferAddress(i), planeByteSize);
  }
}

double BestSeconds(const std::function<void()>& run) {
  using Clock = std::chrono::steady_clock;
  auto best = Clock::duration::max();
  for (int i = 0; i < kRuns; ++i) {
    const auto start = Clock::now();
    run();
    best = std::min(best, Clock::now() - start);
  }
  return std::chrono::duration<double>(best).count();
}

void RunInTiles(const Bench::Correction& correction, const ORVImage& input, ORVImage& output) {
  for (int y = 0; y < kPicture.GetHeight(); y += kTile)
    for (int x = 0; x < kPicture.GetWidth(); x += kTile) {
      Orv::Rect tile(x, y, kTile, kTile);
      tile.Clip(input.GetValidRect());
      correction(input, tile, output);
    }
}

// One row for each correction.
class Table : public benchmark::BenchmarkReporter {
  bool ReportContext(const Context&) override {
    std::printf("24 megapixels, one thread, best of %d\n", kRuns);
    return true;
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      std::printf("%-60s %8.1f ms %7.1f x memcpy", run.run_name.function_name.c_str(), run.GetAdjustedRealTime(),
                  run.counters.at("copies").value);
      const auto tiles = run.counters.find("tiles");
      if (tiles != run.counters.end()) std::printf(" %8.1f ms in tiles", tiles->second.value * 1000);
      std::printf("\n");
      std::fflush(stdout);
    }
  }
};

}  // namespace

static void Register(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout,
                     const Bench::Correction& correction, bool hasTiles) {
  const auto measure = [=](benchmark::State& state) {
    const ORVImage input = MakePicture(type, layout);
    ORVImage output = MakeImage(type, layout);
    for ([[maybe_unused]] auto _ : state) {
      const double copy = BestSeconds([&] { Copy(input, output); });
      const double seconds = BestSeconds([&] { correction(input, input.GetValidRect(), output); });
      state.SetIterationTime(seconds);
      state.counters["copies"] = seconds / copy;
      if (hasTiles) state.counters["tiles"] = BestSeconds([&] { RunInTiles(correction, input, output); });
    }
  };
  benchmark::RegisterBenchmark(name.c_str(), measure)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

Bench::Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, Correction correction) {
  Register(name, type, layout, correction, true);
}
Bench::Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, WholeCorrection correction) {
  const auto ignoreRect = [correction](const ORVImage& input, const Orv::Rect&, ORVImage& output) {
    correction(input, output);
  };
  Register(name, type, layout, ignoreRect, false);
}

int main(int argc, char** argv) {
  if (argc > 1 && argv[1][0] == '-') {
    std::puts("EmendoBench [pattern] times all corrections, or those whose name holds the pattern.");
    return std::strcmp(argv[1], "--help") != 0;
  }
  Table table;
  benchmark::RunSpecifiedBenchmarks(&table, argc > 1 ? argv[1] : "all");
}
