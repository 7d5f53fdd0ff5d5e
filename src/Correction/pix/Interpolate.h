#pragma once

#include <cmath>
#include <functional>
#include <vector>

#include "pix/Keep.h"

// Reading a source at positions between its pixels. A kernel over an interpolated source gets a function of
// positions in the place of pixels:
//
//   Kernel<F16>(Interpolate<Cubic>(source, map), [](const auto& at) { return at()(at.y(), at.x()); });

namespace Pix {

// Linear in both directions between 2 x 2 samples, each step rounded by itself.
struct Linear {
  static constexpr int kBefore = 0, kAfter = 1;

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
  static constexpr int kBefore = 1, kAfter = 2;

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

// Every tap is moved into the image, so that no position can read outside; beyond a zero-padded image it is 0.
template <class Method, class B, class T>
B SamplePlane(const ImagePlane<T>& plane, const B& x, const B& y) {
  using Int = typename B::Mask;
  if (plane.region.IsEmpty()) return 0.f;
  const B x0 = Floor(x), y0 = Floor(y);
  const float left = float(plane.region.x0), right = float(plane.region.x1 - 1);
  const float top = float(plane.region.y0), bottom = float(plane.region.y1 - 1);

  return Method::Evaluate(x - x0, y - y0, [&](int dx, int dy) {
    const B column = x0 + float(dx), row = y0 + float(dy);
    const B nearestColumn = Clamp(column, left, right), nearestRow = Clamp(row, top, bottom);
    const Int columns = Convert<std::int32_t>(nearestColumn), rows = Convert<std::int32_t>(nearestRow);
    B samples;
    for (int i = 0; i < B::kPixels; ++i) samples.Set(i, float(plane.data[rows[i] * plane.stride + columns[i]]));
    if (plane.padding == Padding::kRepeatEdge) return samples;
    return Select((column == nearestColumn) & (row == nearestRow), samples, B(0.f));
  });
}

// The planes of an image source, or of a zip of them.
template <class Source>
concept IsImage = requires(const Source& source) { source.GetPlane(); };
template <IsImage Source>
auto GetPlanes(const Source& source) {
  return std::tuple(source.GetPlane());
}
template <IsImage... Parts>
auto GetPlanes(const ZipSourceExpr<Parts...>& zip) {
  return [&]<int... i>(std::integer_sequence<int, i...>) {
    return std::tuple(zip.template Part<i>()->GetPlane()...);
  }(std::make_integer_sequence<int, sizeof...(Parts)>());
}

template <class Method, class Planes>
struct SamplerWindow {
  static constexpr int kPlanes = 1;
  Planes planes;

  // A function of the positions of a batch; it gives one batch for each plane.
  template <class B>
  auto Load(std::int64_t, int) const {
    return [this](const B& x, const B& y) {
      const auto sample = [&](const auto&... plane) { return std::tuple(SamplePlane<Method>(plane, x, y)...); };
      if constexpr (std::tuple_size_v<Planes> == 1)
        return SamplePlane<Method>(std::get<0>(planes), x, y);
      else
        return std::apply(sample, planes);
    };
  }
};

// The box of all positions that a kernel samples for a box of its pixels; ends are included.
using PositionMap = std::function<std::array<float, 4>(float x0, float y0, float x1, float y1)>;

// Images are sampled in place, anything else is computed first, once, for the positions that can occur: a run within
// the run, so its kernels can't be read by the rest of the graph as well.
template <class Source, class Method>
class InterpolateSourceExpr : Dumpable {
  static constexpr bool kIsImage = requires(const Source& s) { GetPlanes(s); };

 public:
  InterpolateSourceExpr(std::shared_ptr<Source> source, PositionMap map)
      : source_(std::move(source)), map_(std::move(map)), computed_(source_) {}

  Region GetInputRegion(const Region& r) const {
    const auto [x0, y0, x1, y1] = map_(float(r.x0), float(r.y0), float(r.x1 - 1), float(r.y1 - 1));
    const auto floor = [](float v) {
      if (!(std::abs(v) < 1e9f)) throw Exception("An interpolated source is read without bounds.");
      return std::int64_t(std::floor(v));
    };
    return {floor(x0) - Method::kBefore, floor(y0) - Method::kBefore, floor(x1) + Method::kAfter + 1,
            floor(y1) + Method::kAfter + 1};
  }
  void PreferredInputRegion(const Region& region) { source_->PreferredInputRegion(GetInputRegion(region)); }
  void Init(const Request& request) {
    if constexpr (kIsImage)
      source_->Init({Region{}, request.run, this});  // refuses an image without an edge
    else
      computed_.Need(GetInputRegion(request.region), *request.run);
  }
  template <int Before, int After>
  auto Rows(const RowRequest&) {
    if constexpr (kIsImage)
      return SamplerWindow<Method, decltype(GetPlanes(*source_))>{GetPlanes(*source_)};
    else
      return SamplerWindow<Method, typename ComputedPlanes<Source>::Planes>{computed_.Get()};
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, "label=\"Interpolate\" style=filled fillcolor=\"#ccccff\"", *source_);
  }

 private:
  struct Nothing {
    explicit Nothing(const std::shared_ptr<Source>&) {}
  };
  std::shared_ptr<Source> source_;
  PositionMap map_;
  [[no_unique_address]] std::conditional_t<kIsImage, Nothing, ComputedPlanes<Source>> computed_;
};

}  // namespace Detail

template <class Method, class Source>
auto Interpolate(std::shared_ptr<Source> source, Detail::PositionMap map) {
  return std::make_shared<Detail::InterpolateSourceExpr<Source, Method>>(std::move(source), std::move(map));
}

}  // namespace Pix
