#pragma once

#include <cmath>

#include "pix/Combinators.h"
#include "pix/ImageSource.h"

// Reading an image at positions between its pixels. A kernel over an interpolated image gets a function of positions in
// the place of pixels:
//
//   Kernel<F16>(Interpolate<Cubic>(image), [](const auto& at) { return at()(at.x() * 0.5f, at.y() * 0.5f); });

namespace Pix {

// Linear in both directions between 2 x 2 samples, each step rounded by itself.
struct Linear {
  template <class B, class Taps>
  static B Evaluate(const B& fx, const B& fy, const Taps& tap) {
    const B topLeft = tap(0, 0), bottomLeft = tap(0, 1), topRight = tap(1, 0), bottomRight = tap(1, 1);
    const B left = (bottomLeft - topLeft) * fy + topLeft;
    const B right = (bottomRight - topRight) * fy + topRight;
    return (right - left) * fx + left;
  }
};

// Cubic convolution of 4 x 4 samples with the parameter -0.5. It passes through the samples and may overshoot.
struct Cubic {
  template <class B, class Taps>
  static B Evaluate(const B& fx, const B& fy, const Taps& tap) {
    const auto inner = [](const B& d) { return Fma(Fma(B(1.5f), d, -2.5f), d * d, 1.f); };
    const auto outer = [](const B& d) { return Fma(Fma(B(-0.5f), d, 2.5f), d * d, Fma(B(-4.f), d, 2.f)); };
    const B weights[] = {outer(Abs(fx + 1.f)), inner(Abs(fx)), inner(Abs(fx - 1.f)), outer(Abs(fx - 2.f))};
    B p[4];  // the rows at the column wanted
    for (int j = 0; j < 4; ++j)
      for (int k = 0; k < 4; ++k) p[j] = Fma(weights[k], tap(k - 1, j - 1), p[j]);

    const B line = Fma(fy, p[2] - p[1], p[1]);
    const B a = Fma(B(-2.f), p[1], p[2]) + p[0];
    const B b = Fma(B(3.f), p[1], -p[0]) + Fma(B(-3.f), p[2], p[3]);
    return Fma((fy - 1.f) * (fy * 0.5f), Fma(fy, b, a), line);
  }
};

namespace Detail {

// The planes of what is read at any place: an image, a zip of images, a kept result (Keep.h).
template <class Source>
concept IsImage = requires(const Source& source) { source.GetPlane(); };
template <IsImage Source>
auto GetPlanes(const Source& source) {
  return std::array{source.GetPlane()};
}
template <IsImage... Parts>
auto GetPlanes(const ZipSourceExpr<Parts...>& zip) {
  return [&]<int... i>(std::integer_sequence<int, i...>) {
    return std::array{zip.template Part<i>()->GetPlane()...};
  }(std::make_integer_sequence<int, sizeof...(Parts)>());
}
template <class Source>
concept IsKept = requires(const Source& source) { source.GetPlanes(); };
template <IsKept Source>
auto GetPlanes(const Source& source) {
  return source.GetPlanes();
}
template <class Source>
concept HasPlanes = requires(const Source& source) { GetPlanes(source); };

template <HasPlanes Source>
void CheckPlanes(const Source& source) {
  for (const auto planes = GetPlanes(source); const auto& plane : planes)
    if (!(plane.region == planes[0].region && plane.stride == planes[0].stride))
      throw Exception("Interpolated planes differ in size.");
}

// Any position beyond this has all its taps on the edge. Whole numbers tell pixels apart that floats don't.
template <class B>
typename B::Mask ToWhole(const B& position, int low, int high) {
  return Convert<std::int32_t>(Clamp(position, float(low) - 8.f, float(high) + 8.f));
}

// One plane between its samples. Every tap is moved into the image, so that no position can read outside; beyond a
// zero-padded image it is 0.
template <class Method, class B, class T>
B SamplePlane(const ImagePlane<T>& plane, const B& x, const B& y) {
  using Int = typename B::Mask;
  const Region& region = plane.region;
  if (region.IsEmpty()) return 0.f;
  const int left = int(region.x0), right = int(region.x1 - 1), top = int(region.y0), bottom = int(region.y1 - 1);
  const B x0 = Floor(x), y0 = Floor(y);
  const Int firstColumn = ToWhole(x0, left, right), firstRow = ToWhole(y0, top, bottom);

  return Method::Evaluate(x - x0, y - y0, [&](int dx, int dy) {
    const Int column = firstColumn + dx, row = firstRow + dy;
    const Int columns = Clamp(column, left, right), rows = Clamp(row, top, bottom);
    B samples;
    for (int i = 0; i < B::kPixels; ++i) samples.Set(i, float(plane.data[rows[i] * plane.stride + columns[i]]));
    if (plane.padding == Padding::kRepeatEdge) return samples;
    return Select((column == columns) & (row == rows), samples, B(0.f));
  });
}

// Pairs of neighbouring codes, the left one in the low bits.
template <class T>
using Pairs = Vector<std::conditional_t<std::is_signed_v<T>, std::int32_t, std::uint32_t>, 8>;

// The pairs that begin at the same eight places of several rows, each loaded at once.
template <class T, std::size_t n>
std::array<Pairs<T>, n> LoadPairs(const std::array<const T*, n>& rows, const I8::Vec& places) {
  using Pair = std::conditional_t<sizeof(T) == 1, std::uint16_t, std::uint32_t>;
  std::array<std::int64_t, 8> place;  // taken out once
  for (int i = 0; i < 8; ++i) place[i] = places[i];
  std::array<Pairs<T>, n> pairs;
  for (std::size_t row = 0; row < n; ++row) {
    Vector<Pair, 32 / sizeof(Pair)> loaded{};
    for (int i = 0; i < 8; ++i) {
      Pair pair;
      std::memcpy(&pair, rows[row] + place[i], sizeof pair);
      loaded[i * 4 / sizeof pair] = pair;
    }
    pairs[row] = reinterpret_cast<Pairs<T>>(loaded);
  }
  return pairs;
}

template <class T>
std::array<F8::Vec, 2> SplitPairs(const Pairs<T>& pairs) {
  constexpr int kBits = 8 * sizeof(T);
  return {__builtin_convertvector(pairs << (32 - kBits) >> (32 - kBits), F8::Vec),
          __builtin_convertvector(pairs >> kBits, F8::Vec)};
}

// Linear between codes, at the same places in planes that are at least two wide and high. Where a pixel is read takes
// many steps that wait for each other, so the places of a whole batch are found first.
template <class B, class T, std::size_t n>
std::array<B, n> SampleCodes(const std::array<ImagePlane<T>, n>& planes, const B& x, const B& y) {
  const Region& region = planes[0].region;
  const int left = int(region.x0), top = int(region.y0), stride = int(planes[0].stride);
  const int lastColumn = int(region.GetWidth() - 2), lastRow = int(region.GetHeight() - 2);
  const auto part = [](const B& batch, int k) { return F8::Map([&](int) { return batch.v[k]; }); };
  struct {
    I8::Vec places;
    F8::Vec fx, fy;
    bool isInside;
  } found[B::kVectors];
  for (int k = 0; k < B::kVectors; ++k) {
    const F8 u = part(x, k), v = part(y, k), x0 = Floor(u), y0 = Floor(v);
    const I8 column = ConvertToInt(x0) - left, row = ConvertToInt(y0) - top;
    const bool isInside = !Any((column | row | (lastColumn - column) | (lastRow - row)) < I8(0));
    found[k] = {(row * stride + column).v[0], (u - x0).v[0], (v - y0).v[0], isInside};
  }

  std::array<const T*, 2 * n> rows;
  for (std::size_t plane = 0; plane < n; ++plane) {
    rows[2 * plane] = planes[plane].data + region.y0 * stride + region.x0;
    rows[2 * plane + 1] = rows[2 * plane] + stride;
  }
  const auto lerp = [](const F8::Vec& t, const F8::Vec& a, const F8::Vec& b) { return (b - a) * t + a; };
  std::array<B, n> samples;
  for (int k = 0; k < B::kVectors; ++k) {
    const auto& [places, fx, fy, isInside] = found[k];
    if (!isInside) {
      for (std::size_t plane = 0; plane < n; ++plane)
        samples[plane].v[k] = SamplePlane<Linear>(planes[plane], part(x, k), part(y, k)).v[0];
      continue;
    }
    // Neighbours read in many rows, which the processor does not foresee: what the next rows will read.
    for (std::size_t plane = 0; plane < n; ++plane) Prefetch(rows[2 * plane + 1] + places[0] + kTileRowsAhead * stride);
    const auto pairs = LoadPairs(rows, places);
    for (std::size_t plane = 0; plane < n; ++plane) {
      const auto [topLeft, topRight] = SplitPairs<T>(pairs[2 * plane]);
      const auto [bottomLeft, bottomRight] = SplitPairs<T>(pairs[2 * plane + 1]);
      samples[plane].v[k] = lerp(fx, lerp(fy, topLeft, bottomLeft), lerp(fy, topRight, bottomRight));
    }
  }
  return samples;
}

// Cubic between the samples of planes that are at least four wide. The taps of a row lie side by side: one load
// for each pixel, at the same place in every plane. Across the left and right edge, the four next to it are loaded.
template <class T, std::size_t n>
std::array<F8, n> SampleFours(const std::array<ImagePlane<T>, n>& planes, const F8& x, const F8& y) {
  const Region& region = planes[0].region;
  const int left = int(region.x0), right = int(region.x1 - 1), top = int(region.y0), bottom = int(region.y1 - 1);
  const F8 x0 = Floor(x), y0 = Floor(y);
  const I8 column = ToWhole(x0, left, right) - 1, row = ToWhole(y0, top, bottom) - 1;
  const I8 loaded = Clamp(column, left, right - 3);
  const bool isInside = All(column == loaded);
  std::array<std::int64_t, 8> offsets[4];
  for (int j = 0; j < 4; ++j) {
    const I8 nearest = Clamp(row + j, top, bottom);
    for (int i = 0; i < 8; ++i) offsets[j][i] = nearest[i] * planes[0].stride + loaded[i];
  }

  std::array<F8, n> samples;
  for (std::size_t plane = 0; plane < n; ++plane) {
    // For the next rows, as above.
    Prefetch(planes[plane].data + offsets[3][0] + kTileRowsAhead * planes[0].stride);
    std::array<F8, 4> taps[4];
    for (int j = 0; j < 4; ++j) {
      std::array<T, 4 * 8> memory;
      for (int i = 0; i < 8; ++i) std::memcpy(&memory[4 * i], planes[plane].data + offsets[j][i], 4 * sizeof(T));
      LoadInterleaved<F8, 4>(memory.data(), taps[j].data());
      if (isInside) continue;
      const auto [a, b, c, d] = taps[j];
      for (int k = 0; k < 4; ++k) {
        const I8 place = Clamp(column + k, left, right) - loaded;
        taps[j][k] = Select(place == 0, a, Select(place == 1, b, Select(place == 2, c, d)));
      }
    }
    samples[plane] = Cubic::Evaluate(x - x0, y - y0, [&](int dx, int dy) { return taps[dy + 1][dx + 1]; });
  }
  return samples;
}

// Planes of one size at the same positions, by the fastest road that there is for them.
template <class Method, class B, class T, std::size_t n>
std::array<B, n> SamplePlanes(const std::array<ImagePlane<T>, n>& planes, const B& x, const B& y) {
  const auto& [data, stride, region, components, padding] = planes[0];
  if (padding == Padding::kRepeatEdge) {
    if constexpr (std::is_same_v<Method, Linear> && sizeof(T) <= 2)
      if (region.GetWidth() >= 2 && region.GetHeight() >= 2 && std::abs(stride) * region.GetHeight() < INT32_MAX)
        return SampleCodes(planes, x, y);
    if constexpr (std::is_same_v<Method, Cubic> && std::is_same_v<B, F8>)
      if (region.GetWidth() >= 4) return SampleFours(planes, x, y);
  }
  std::array<B, n> samples;
  for (std::size_t plane = 0; plane < n; ++plane) samples[plane] = SamplePlane<Method>(planes[plane], x, y);
  return samples;
}

// A function of the positions of a batch; it gives one batch for each plane.
template <class Method, class Planes>
struct SamplerWindow {
  static constexpr int kPlanes = 1;
  Planes planes;

  template <class B>
  auto Load(std::int64_t, int) const {
    return [this](const B& x, const B& y) {
      const auto samples = SamplePlanes<Method>(planes, x, y);
      if constexpr (std::tuple_size_v<Planes> == 1)
        return samples[0];
      else
        return samples;
    };
  }
};

template <HasPlanes Image, class Method>
class InterpolateSourceExpr : Dumpable {
 public:
  explicit InterpolateSourceExpr(std::shared_ptr<Image> image) : image_(std::move(image)) { CheckPlanes(*image_); }

  void PreferredInputRegion(const Region& region) { image_->PreferredInputRegion(region); }
  void Init(const Request& request) { image_->Init({{}, {}, request.run, this}); }  // refuses one without an edge
  template <int Before, int After>
  auto Rows(const RowRequest&) {
    return SamplerWindow<Method, decltype(GetPlanes(*image_))>{GetPlanes(*image_)};
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, "label=\"Interpolate\" style=filled fillcolor=\"#ccccff\"", *image_);
  }

 private:
  std::shared_ptr<Image> image_;
};

}  // namespace Detail

// Images alone: of anything else a run must know beforehand what will be read.
template <class Method, Detail::HasPlanes Image>
  requires(!Detail::IsKept<Image>)
auto Interpolate(std::shared_ptr<Image> image) {
  return std::make_shared<Detail::InterpolateSourceExpr<Image, Method>>(std::move(image));
}

}  // namespace Pix
