#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "OrvFramework/Mask.h"
#include "pix/Images.h"

// The values of the host's masks at the pixels of a kernel:
//
//   const MaskSampler mask(rasterizedMask);
//   Kernel<F16>(picture, [mask](const auto& at) { return at() * mask(at); });
//
// What local adjustments make of a global one:
//
//   Generate<F16>([masks = SampleMasks(masks), exposure](const auto& at) { return AddLocal(exposure, masks, at); });

namespace Orv {

// Borrows the samples of its mask. Throws std::runtime_error for a missing mask and for one that is no float plane,
// so make it before anything is written.
class MaskSampler {
 public:
  explicit MaskSampler(const std::shared_ptr<const RasterizedMask>& mask) {
    PRECONDITION(mask != nullptr && "Missing mask.");
    outside_ = mask->outsideValue;
    const ORVImage& image = mask->image;
    const Pix::Region region = Pix::ToRegion(image.GetValidRect());
    if (region.IsEmpty()) return;
    PRECONDITION(image.GetSampleType() == kSampleType32f && "Incompatible sample type for mask.");
    PRECONDITION(!IsInterlaced(image.GetSampleLayout()) && "Incompatible sample layout for mask.");
    samples_ = static_cast<const float*>(image.GetChannelBufferAddress(0));
    PRECONDITION(samples_ != nullptr && "Missing samples of mask.");
    PRECONDITION(image.GetRowByteSize() % int(sizeof(float)) == 0 && "Rows of a mask must start at a sample.");
    stride_ = image.GetRowByteSize() / std::int64_t(sizeof(float));
    region_ = region;
  }

  template <class At>
  auto operator()(const At& at) const -> typename At::Batch {
    using Batch = typename At::Batch;
    const std::int64_t begin = at.column, end = begin + Batch::kPixels;
    if (at.row < region_.y0 || at.row >= region_.y1 || end <= region_.x0 || begin >= region_.x1) return outside_;
    const float* const row = samples_ + at.row * stride_;
    if (begin >= region_.x0 && end <= region_.x1) {
      Pix::Prefetch<Batch::kPixels>(row + begin + Pix::kTileRowsAhead * stride_);
      return Pix::LoadBatch<Batch>(row + begin);
    }

    std::array<float, Batch::kPixels> values;
    values.fill(outside_);
    const std::int64_t first = std::max(begin, region_.x0);
    std::copy(row + first, row + std::min(end, region_.x1), values.data() + (first - begin));
    return Pix::LoadBatch<Batch>(values.data());
  }

 private:
  const float* samples_ = nullptr;  // column 0 of row 0 of the frame, which need not lie inside the mask
  std::int64_t stride_ = 0;
  Pix::Region region_;
  float outside_ = 0;
};

template <class T>
struct SampledMask {
  MaskSampler mask;
  T params;
};

template <class T>
std::vector<SampledMask<T>> SampleMasks(const std::vector<MaskWithParams<T>>& masks) {
  std::vector<SampledMask<T>> sampled;
  sampled.reserve(masks.size());
  for (const auto& [mask, params] : masks) sampled.push_back({MaskSampler(mask), params});
  return sampled;
}

// A value with the masks' amounts added to it, each as far as its mask covers the pixels.
template <class At>
typename At::Batch AddLocal(typename At::Batch value, const std::vector<SampledMask<float>>& masks, const At& at) {
  for (const auto& [mask, amount] : masks) value += mask(at) * amount;
  return value;
}

}  // namespace Orv
