/*
 * Times image corrections and prints a row for each: its best time, that time as a multiple of a
 * plain copy and, for corrections that take a rectangle, the times in tiles. Bench objects
 * register during static initialization, so the list is complete before main runs it, though the
 * order between source files is not fixed. The callback from Register makes its pictures only when
 * its benchmark runs, and passes results to Table through named counters.
 */
#include "Bench.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>

#include "Images.h"

namespace {

constexpr Orv::Size kPicture(6000, 4000);
constexpr int kRuns = 7, kTile = 256;

// Soft gradients with noise: codes from 0 to 32767, or to 255 in bytes.
ORVImage MakePicture(Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage picture = MakeImage(Orv::Rect::FromSize(kPicture), type, layout);
  const int shift = type == Orv::kSampleType8u ? 7 : 0;
  unsigned random = 1;
  Fill(picture, [&](int x, int y, int channel) {
    random = random * 1664525 + 1013904223;
    // The shift by 21 leaves 11 bits of noise, 0 to 2047, so the largest code is 29999 + 2047 =
    // 32046, or 250 in bytes.
    return int((x * 2 + y * 3 + channel * 5000) % 30000 + (random >> 21)) >> shift;
  });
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
  // Starts at the longest duration, so the first run replaces it. The minimum also drops a first
  // run made slow by static objects it sets up.
  auto best = Clock::duration::max();
  for (int i = 0; i < kRuns; ++i) {
    const auto start = Clock::now();
    run();
    best = std::min(best, Clock::now() - start);
  }
  return std::chrono::duration<double>(best).count();
}

// The intersection trims the tiles at the far edges: of 24 columns the last starts at x = 5888 and
// is 112 wide, of 16 rows the last is 160 high.
void RunInTiles(const std::function<void(const Orv::Rect&)>& correct) {
  for (int y = 0; y < kPicture.GetHeight(); y += kTile)
    for (int x = 0; x < kPicture.GetWidth(); x += kTile)
      correct(Orv::Rect(x, y, kTile, kTile).GetIntersection(Orv::Rect::FromSize(kPicture)));
}

// One row for each correction.
class Table : public benchmark::BenchmarkReporter {
  bool ReportContext(const Context&) override {
    std::printf("24 megapixels, one thread if not said otherwise, best of %d\n", kRuns);
    return true;
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      std::printf("%-60s %8.1f ms %7.1f x memcpy", run.run_name.function_name.c_str(), run.GetAdjustedRealTime(),
                  run.counters.at("copies").value);
      // Register sets tiles and cores together, in seconds, while the adjusted real time is in
      // milliseconds already.
      if (run.counters.contains("tiles"))
        std::printf(" %8.1f ms in tiles %8.1f ms on all cores", run.counters.at("tiles") * 1000,
                    run.counters.at("cores") * 1000);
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
    ORVImage output = MakeImage(input.GetValidRect(), type, layout);
    for ([[maybe_unused]] auto _ : state) {
      const double copy = BestSeconds([&] { Copy(input, output); });
      // The whole picture goes first, on this thread, so what a correction sets up in its first
      // call is there before ForEachTile needs it.
      const double seconds = BestSeconds([&] { correction(input, input.GetValidRect(), output); });
      state.SetIterationTime(seconds);
      state.counters["copies"] = seconds / copy;
      if (!hasTiles) continue;
      const auto correct = [&](const Orv::Rect& tile) { correction(input, tile, output); };
      state.counters["tiles"] = BestSeconds([&] { RunInTiles(correct); });
      state.counters["cores"] = BestSeconds([&] { ForEachTile(input.GetValidRect(), correct, kTile); });
    }
  };
  // BestSeconds repeats the work itself, so one iteration will do. Manual time reports its result,
  // not the length of the loop, which also holds the copies and tiles.
  benchmark::RegisterBenchmark(name.c_str(), measure)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

Bench::Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, Correction correction) {
  Register(name, type, layout, correction, true);
}
Bench::Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, WholeCorrection correction) {
  // A call for one tile would do the whole picture again, so no tile times are taken.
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
