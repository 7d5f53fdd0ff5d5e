/*
 * Prepares pictures for a depth model and brings its float maps into the form that later steps
 * read. Colour is stretched to the model's size and normalized, a map is spread over 0 to 1 and
 * stretched tile by tile to a larger picture, and the rest copies pixels with an offset or a
 * limit. Each function opens its images as sources and destinations, chains the arithmetic between
 * them, and leaves the writing to ProcessRegion.
 */
#include "Emendo/DepthEstimation.h"

#include <algorithm>
#include <limits>

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "shared/ImageNet.h"
#include "shared/Stretch.h"

namespace Orv::DepthEstimation {

namespace {

using Pix::F16;

// Moves a picture until the rectangle begins at the origin.
Pix::Shift ToOrigin(const Rect& rect) { return {-std::int64_t{rect.GetLeft()}, -std::int64_t{rect.GetTop()}}; }

Rect GetAll(const ORVImage& image) { return Rect::FromSize(image.GetSize()); }

// The lowest and the highest value of a map with at least 16 columns. What is no number does not count.
std::pair<float, float> FindRange(const Pix::ImagePlane<float>& map) {
  const auto& region = map.region;
  // Both start at the wrong end, so the first number met replaces them; if nothing counts, the
  // lowest stays above the highest.
  F16 lowest = std::numeric_limits<float>::max(), highest = -lowest;
  for (std::int64_t y = region.y0; y < region.y1; ++y)
    for (std::int64_t x = region.x0; x < region.x1; x += F16::kPixels) {
      // The last batch of a row is moved back to end at its edge: with 20 columns the batches
      // start at 0 and 4. Reading some values twice does not change an extreme, but a narrower map
      // would be read before its row.
      const auto values = Pix::LoadBatch<F16>(map.data + y * map.stride + std::min(x, region.x1 - F16::kPixels));
      lowest = Min(values, lowest);
      highest = Max(values, highest);
    }
  // Each place in the batch has gathered the extremes of its own columns, so they are folded into
  // place 0.
  for (int i = 1; i < F16::kPixels; ++i) {
    lowest.Set(0, std::min(lowest[0], lowest[i]));
    highest.Set(0, std::max(highest[0], highest[i]));
  }
  return {lowest[0], highest[0]};
}

}  // namespace

template <int Variant>
void ResizeAndNormalize(const ORVImage& input, ORVImage& output) {
  PRECONDITION((output.GetSize() ==
                Orv::Size{PredictorDepthEstimation::kDepthEstimationW, PredictorDepthEstimation::kDepthEstimationH}));
  const auto source = Pix::Planes<const std::int16_t>(input, GetAll(input));
  const auto destination = Pix::Planes<float>(output, GetAll(output));
  Pix::ProcessRegion(NormalizeLikeImageNet(Stretch<std::int16_t>(source, input.GetSize(), output.GetSize())),
                     destination);
}

template <int Variant>
void NormalizeDepthMap(const ORVImage& input, ORVImage& output) {
  PRECONDITION((input.GetSize() ==
                Orv::Size{PredictorDepthEstimation::kDepthEstimationW, PredictorDepthEstimation::kDepthEstimationH}));
  const auto source = Pix::Grey<const float>(input, GetAll(input));
  const auto destination = Pix::Grey<float>(output, GetAll(output));
  // The whole map has to be read before the first pixel can be written. With values from 2 to 10,
  // a 4 becomes (4 - 2) / 8 = 0.25.
  const auto [lowest, highest] = FindRange(source->GetPlane());
  const auto normalized = Pix::Kernel<F16>(
      source, [lowest, range = highest - lowest](const auto& at) { return Clamp((at() - lowest) / range, 0.f, 1.f); });
  Pix::ProcessRegion(normalized, destination);
}

template <int Variant>
void ResizeDepthMapTile(const ORVImage& input, const Rect& outputRect, ORVImage& output) {
  const auto source = Pix::Grey<const float>(input, GetAll(input));
  const auto destination = Pix::Grey<float>(output, outputRect);
  // The scale comes from the sizes of the whole images, not from the rectangle, so tiles written
  // by separate calls fit together.
  Pix::ProcessRegion(Stretch<float>(source, input.GetSize(), output.GetSize()), destination);
}

template <int Variant>
void CopyYWithOffset(const ORVImage& input, const Rect& offset, ORVImage& output) {
  // Only the corner of the rectangle matters, as the output sets the size: with left 100 and top
  // 40, output pixel (0, 0) reads input pixel (100, 40). Outside the valid part the nearest edge
  // pixel is repeated.
  const auto source = Pix::Grey<const float>(input, input.GetValidRect(), Pix::Padding::kRepeatEdge, ToOrigin(offset));
  Pix::ProcessRegion(source, Pix::Grey<float>(output, GetAll(output)));
}

template <int Variant>
void NormalizeAndCopyRGBWithOffset(const ORVImage& input, const Rect& offset, ORVImage& output) {
  const auto source =
      Pix::Planes<const std::int16_t>(input, input.GetValidRect(), Pix::Padding::kRepeatEdge, ToOrigin(offset));
  const auto destination = Pix::Planes<float>(output, GetAll(output));
  Pix::ProcessRegion(Pix::Kernel<F16>(source, [](const auto& at) { return kPerCode * at(); }), destination);
}

template <int Variant>
void CopyYPixelData(const PixelData& input, PixelData& output) {
  const ORVImage from = WrapPixelDataInORVImage(input);
  ORVImage to = WrapPixelDataInORVImage(output);
  const auto source = Pix::Grey<const float>(from, GetAll(from));
  const auto destination = Pix::Grey<float>(to, GetAll(to));
  Pix::ProcessRegion(Pix::Kernel<F16>(source, [](const auto& at) { return Clamp(at(), 0.f, 1.f); }), destination);
}

// The bodies are visible here alone, so callers elsewhere can link just the variants that are
// instantiated.
template EMENDO_API decltype(ResizeAndNormalize<2>) ResizeAndNormalize<2>;
template EMENDO_API decltype(NormalizeDepthMap<2>) NormalizeDepthMap<2>;
template EMENDO_API decltype(ResizeDepthMapTile<2>) ResizeDepthMapTile<2>;
template EMENDO_API decltype(CopyYWithOffset<2>) CopyYWithOffset<2>;
template EMENDO_API decltype(NormalizeAndCopyRGBWithOffset<2>) NormalizeAndCopyRGBWithOffset<2>;
template EMENDO_API decltype(CopyYPixelData<2>) CopyYPixelData<2>;

}  // namespace Orv::DepthEstimation
