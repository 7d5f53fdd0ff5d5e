#pragma once

#include <cmath>

#include "pix/Interpolate.h"
#include "pix/Keep.h"
#include "pix/TableLookup.h"

namespace Pix {
namespace Detail {

// Pixel centres onto pixel centres: the position in the input of an output pixel, for a step of 1 / scale.
template <class B>
B Locate(const B& pixel, float step) {
  return (pixel + 0.5f) * step - 0.5f;
}

// Positions beyond any picture are moved near it.
inline std::int64_t FloorToWhole(float position) { return std::int64_t(std::floor(std::clamp(position, -4e9f, 4e9f))); }

// The rows of a source at another height. A kernel gets a function of positions along the row. Each row between two
// others is made whole, in order, which spares most of the reads that single positions would take.
template <class Source>
class ResizedRowsExpr : Dumpable {
  using Planes = decltype(GetPlanes(std::declval<const Source&>()));
  static constexpr int kPlanes = int(std::tuple_size_v<Planes>);
  static constexpr int kPad = 2;  // columns beyond either end of a row, so that no pair of neighbours leaves it

 public:
  struct Window {
    static constexpr int kPlanes = 1;
    std::array<const float*, ResizedRowsExpr::kPlanes> rows;  // their first column
    float first;
    int last;  // where a pair of neighbours can begin
    bool isEnlarged;

    template <class B>
    auto Load(std::int64_t, int) const {
      return [this](const B& x) {
        const B column = Floor(x), f = x - column;
        const auto i = Min(Convert<std::int32_t>(Clamp(column - first, 0.f, float(last))), last);
        std::array<B, ResizedRowsExpr::kPlanes> samples;
        for (std::size_t plane = 0; plane < samples.size(); ++plane) {
          const auto [left, right] = isEnlarged ? LoadNearPairs(rows[plane], i) : GatherPairs(rows[plane], i);
          samples[plane] = (right - left) * f + left;
        }
        if constexpr (samples.size() == 1)
          return samples[0];
        else
          return samples;
      };
    }
  };

  ResizedRowsExpr(std::shared_ptr<Source> source, float stepX, float stepY)
      : source_(std::move(source)), stepX_(stepX), stepY_(stepY) {
    CheckPlanes(*source_);
  }

  void PreferredInputRegion(const Region& region) { source_->PreferredInputRegion(GetInputRegion(region)); }
  void Init(const Request& request) {
    wanted_ = request.region;
    const Region read = IsKept<Source> ? GetInputRegion(wanted_) : Region();  // images are there in any case
    source_->Init({read, read, request.run, this});
  }
  template <int Before, int After>
  Window Rows(const RowRequest& request) {
    const Planes planes = GetPlanes(*source_);
    const Region& image = planes[0].region;
    if (image.IsEmpty()) {  // zeros alone
      samples_.assign(2 * kPad, 0.f);
      Window window{{}, 0, 0, false};
      window.rows.fill(samples_.data());
      return window;
    }
    const std::int64_t x0 = std::clamp(FloorToWhole(Locate(float(wanted_.x0), stepX_)), image.x0, image.x1 - 1);
    const std::int64_t x1 = std::clamp(FloorToWhole(Locate(float(wanted_.x1 - 1), stepX_)) + 2, x0 + 1, image.x1);
    const std::int64_t width = x1 - x0, pitch = width + 2 * kPad;
    samples_.resize(std::size_t(pitch * kPlanes) + 8);  // some are loaded and not used
    Window window{{}, float(x0 - kPad), int(pitch - 2), stepX_ <= 1};
    for (int plane = 0; plane < kPlanes; ++plane) {
      float* const row = samples_.data() + plane * pitch;
      if (width >= F16::kPixels)
        MakeRow<F16>(planes[plane], request.y, x0, x1, row + kPad);
      else
        MakeRow<Batch<float, 1, 1>>(planes[plane], request.y, x0, x1, row + kPad);
      const bool isZero = planes[plane].padding == Padding::kZero;
      std::fill_n(row, kPad, isZero ? 0 : row[kPad]);
      std::fill_n(row + kPad + width, kPad, isZero ? 0 : row[kPad + width - 1]);
      window.rows[plane] = row;
    }
    return window;
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, "label=\"ResizedRows\" style=filled fillcolor=\"#ccccff\"", *source_);
  }

 private:
  Region GetInputRegion(const Region& r) const {
    const auto floor = [](std::int64_t pixel, float step) {
      const float position = Locate(float(pixel), step);
      if (!(std::abs(position) < 1e9f)) throw Exception("An interpolated source is read without bounds.");
      return std::int64_t(std::floor(position));
    };
    // With the right and the lower neighbour, and the end excluded.
    return {floor(r.x0, stepX_), floor(r.y0, stepY_), floor(r.x1 - 1, stepX_) + 2, floor(r.y1 - 1, stepY_) + 2};
  }

  template <class B, class T>
  void MakeRow(const ImagePlane<T>& image, std::int64_t y, std::int64_t x0, std::int64_t x1, float* row) const {
    const float position = Locate(float(y), stepY_), f = position - std::floor(position);
    const std::int64_t above = FloorToWhole(position);
    // Null where zeros lie beyond the image.
    const auto find = [&](std::int64_t imageRow) -> const T* {
      const std::int64_t nearest = std::clamp(imageRow, image.region.y0, image.region.y1 - 1);
      if (nearest != imageRow && image.padding == Padding::kZero) return nullptr;
      return image.data + nearest * image.stride;
    };
    const T *const top = find(above), *const bottom = find(above + 1);
    const auto load = [](const T* samples, std::int64_t x) { return samples ? LoadBatch<B>(samples + x) : B(0.f); };
    const auto between = [&](std::int64_t x) {
      const B here = load(top, x);
      return (load(bottom, x) - here) * f + here;
    };
    ProcessPixels<B::kPixels>(x0, x1, between, RowTarget<float>{{row - x0}});
  }

  std::shared_ptr<Source> source_;
  float stepX_, stepY_;
  Region wanted_;
  std::vector<float> samples_;
};

}  // namespace Detail

namespace Toolbox {

// Scales a source by the factors of output size to input size, linearly, pixel centres onto pixel centres. It does not
// smooth: reduce strongly with the pyramid instead.
template <class Sample, class Source>
auto Resize(std::shared_ptr<Source> source, float scaleX, float scaleY) {
  for (const float scale : {scaleX, scaleY})
    if (!std::isnormal(scale) || scale < 0) throw Detail::Exception("Invalid scale");
  if constexpr (!Detail::HasPlanes<Source>) {
    return Resize<Sample>(Keep(std::move(source)), scaleX, scaleY);
  } else {
    constexpr float kFar = 1e20f;  // beyond any picture, and no position becomes infinite
    const float stepX = std::min(1.f / scaleX, kFar), stepY = std::min(1.f / scaleY, kFar);
    constexpr int kWidth = std::is_same_v<Sample, float> ? 8 : 16;
    return Kernel<F16, {.width = kWidth}, Sample>(
        std::make_shared<Detail::ResizedRowsExpr<Source>>(std::move(source), stepX, stepY),
        [stepX](const auto& at) { return at()(Detail::Locate(at.x(), stepX)); });
  }
}

}  // namespace Toolbox
}  // namespace Pix
