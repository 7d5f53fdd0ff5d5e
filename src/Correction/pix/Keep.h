#pragma once

#include "pix/Combinators.h"
#include "pix/ImageSource.h"
#include "pix/Run.h"

// Most graphs never hold more than some rows. Where one run would read far more than it makes, a part of the graph is
// computed first and kept as a picture.

namespace Pix {

// Larger than any picture, and still safe to add margins to.
inline constexpr Region kEverywhere{INT64_MIN / 4, INT64_MIN / 4, INT64_MAX / 4, INT64_MAX / 4};

namespace Detail {

// Computes all that is read of a source in a run of its own, and once more if a later run reads further. Hands it out
// like an image.
template <class Source>
class KeptSourceExpr : Dumpable {
  using Window = decltype(std::declval<Source&>().template Rows<0, 0>({}));
  using Sample = typename Window::Sample;
  static constexpr int kPlanes = Window::kPlanes;

 public:
  KeptSourceExpr(std::shared_ptr<Source> source, const Region& picture)
      : source_(std::move(source)), picture_(picture) {
    for (auto& plane : planes_)
      plane = std::make_shared<ImageSourceExpr<Sample>>(ImagePlane<Sample>{nullptr, 0, picture});
  }

  void PreferredInputRegion(const Region& region) { source_->PreferredInputRegion(region); }
  // A run that needs more than there is registers again when it has been computed.
  void Init(const Request& request) {
    for (const auto& plane : planes_) plane->Init(request);  // first: they refuse a picture without pixels
    Run& run = *request.run;
    if (call_.lock() != run.call) wanted_ = computed_ = {};
    call_ = run.call;
    wanted_ = Union(wanted_, Nearest(request.region));
    if (!(computed_ == wanted_)) run.computeFirst.push_back([this] { Compute(); });
  }
  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    RowWindow<Sample, kPlanes, 1, 1, Before, After> window;
    for (int i = 0; i < kPlanes; ++i) window.rows[i] = planes_[i]->template Rows<Before, After>(request).rows[0];
    return window;
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, "label=\"Keep\" style=filled fillcolor=\"#ffffcc\"", *source_);
  }

  std::array<ImagePlane<Sample>, kPlanes> GetPlanes() const {
    std::array<ImagePlane<Sample>, kPlanes> planes;
    for (int i = 0; i < kPlanes; ++i) planes[i] = planes_[i]->GetPlane();
    return planes;
  }

 private:
  // What the picture has of a region; where that is nothing, the nearest pixels, which go on as its edge.
  Region Nearest(const Region& region) const {
    const std::int64_t x0 = std::clamp(region.x0, picture_.x0, picture_.x1 - 1);
    const std::int64_t y0 = std::clamp(region.y0, picture_.y0, picture_.y1 - 1);
    return {x0, y0, std::clamp(region.x1, x0 + 1, picture_.x1), std::clamp(region.y1, y0 + 1, picture_.y1)};
  }

  void Compute() {
    if (computed_ == wanted_) return;  // for another consumer
    const Region region = wanted_;
    constexpr std::int64_t kSampleSize = sizeof(Sample);
    const std::int64_t stride = SpreadRows(region.GetWidth() * kSampleSize) / kSampleSize;
    const std::int64_t size = stride * region.GetHeight();
    memory_ = MakeRowMemory(size * kPlanes * kSampleSize);
    [&]<int... plane>(std::integer_sequence<int, plane...>) {
      const auto open = [&](int i) {
        Sample* const samples = reinterpret_cast<Sample*>(memory_.get()) + i * size;
        Sample* const origin = samples - (region.y0 * stride + region.x0);
        planes_[i]->SetSamples(origin, stride);
        return std::make_shared<ImageDestinationExpr<Sample>>(origin, stride, region);
      };
      if constexpr (kPlanes == 1)
        RunGraph(source_, open(0), call_.lock());
      else
        RunGraph(source_, Zip(open(plane)...), call_.lock());
    }(std::make_integer_sequence<int, kPlanes>());
    computed_ = wanted_;
  }

  std::shared_ptr<Source> source_;
  Region picture_, wanted_, computed_;
  std::weak_ptr<const void> call_;
  RowMemory memory_;
  std::array<std::shared_ptr<ImageSourceExpr<Sample>>, kPlanes> planes_;
};

}  // namespace Detail

// Computes a source first, in a run of its own, and keeps the result: as much of `picture` as is read, whose edge is
// repeated beyond. What the rest of the graph reads of the nodes below, it computes for itself. If it also reads
// another kept result that this one needs, let it do so last: `Zip(Keep(f(kept)), kept)`. Else `kept` may be computed
// twice.
template <class Source>
auto Keep(std::shared_ptr<Source> source, const Region& picture = kEverywhere) {
  return std::make_shared<Detail::KeptSourceExpr<Source>>(std::move(source), picture);
}

}  // namespace Pix
