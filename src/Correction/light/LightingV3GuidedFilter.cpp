/*
 * Smooths a luminance image while keeping its edges, at a cost that large radii barely raise. The
 * radius is split into a number of halvings and a small rest; the filter's coefficients are found
 * on the reduced image, enlarged again and applied to the full-size source. One function builds
 * this graph both for filtering and for finding out which input an output rectangle needs, so the
 * two stay in step.
 */
#include <algorithm>

#include "Emendo/LightingV3.h"
#include "pix/Images.h"
#include "pix/Ruler.h"
#include "pix/Run.h"
#include "pix/toolbox/GuidedFilter.h"
#include "pix/toolbox/Pyramid.h"
#include "shared/Codes.h"

namespace Orv::LightingV3 {

namespace {

constexpr int kMaxRadiusAtLowScale = 12, kMaxScales = 4;
constexpr float kEpsilon = (0.03f * kWhite<>)*(0.03f * kWhite<>);  // noise of less than 3 per cent is smoothed away

// The mean of a pixel and its four neighbours.
template <class Source>
auto Blur(std::shared_ptr<Source> source, float centerWeight) {
  // The five weights add up to 1, so flat areas keep their value.
  const float sideWeight = (1 - centerWeight) * 0.25f;
  return Pix::Kernel<Pix::F16, {.margin = {1, 1, 1, 1}}>(std::move(source), [centerWeight, sideWeight](const auto& at) {
    return at() * centerWeight + (((at(-1, 0) + at(0, -1)) + at(1, 0)) + at(0, 1)) * sideWeight;
  });
}

// Finds at a low scale how the blurred image follows from the image itself, and applies that at full size.
template <class Source>
auto FastGuidedFilter(const std::shared_ptr<Source>& source, int radius) {
  using namespace Pix::Toolbox;
  CONDITION(radius >= 0 && "Invalid radius.");
  const auto [scales, radiusAtLowScale] = Details::GetNumScalesAndRadiusAtLowScale(radius);
  const auto reduced = DownLevels<AntiAliasing::kOff>(scales, source);
  // A low-scale radius of 12 gives the centre half the weight, and 0 leaves the image unblurred.
  const auto blurred = Blur(reduced, 1 - float(radiusAtLowScale) * (1.f / 24));
  const auto coefficients = GuidedFilterPart1<kMaxRadiusAtLowScale>(reduced, blurred, kEpsilon, radiusAtLowScale);
  return GuidedFilterPart2(source, UpLevelPairs(scales, Pix::Unzip<0>(coefficients)),
                           UpLevelPairs(scales, Pix::Unzip<1>(coefficients)), 0.f, kWhite<>);
}

}  // namespace

std::pair<int, int> Details::GetNumScalesAndRadiusAtLowScale(int radius) {
  // The cap of 12 << 4 = 192 ends the loop below after four halvings at most.
  radius = std::min(radius, kMaxRadiusAtLowScale << kMaxScales);
  int scales = 0;
  while (radius >> scales > kMaxRadiusAtLowScale) ++scales;
  // Rounds to nearest, which can exceed the limit again: a radius of 100 takes 3 halvings, and
  // (100 + 4) >> 3 = 13 is cut to 12.
  const int rounded = (radius + (1 << scales >> 1)) >> scales;
  return {scales, std::min(rounded, kMaxRadiusAtLowScale)};
}

template <int Variant>
void ApplyFastGuidedFilterWithBlur_throws(const ORVImage& image, const Rect& validRect, int radius, ORVImage& output,
                                          const Rect& outputRect) {
  const auto source = Pix::Grey<const std::int16_t>(image, validRect);
  const auto destination = Pix::Grey<std::int16_t>(output, outputRect);
  Pix::ProcessRegion(FastGuidedFilter(source, radius), destination);
}

template <int Variant>
Rect GetInputROIForFastGuidedFilter_throws(const Rect& outputRect, int radius) {
  return Pix::InputFor(outputRect, [&](const auto& input) { return FastGuidedFilter(input, radius); });
}

template EMENDO_API decltype(ApplyFastGuidedFilterWithBlur_throws<2>) ApplyFastGuidedFilterWithBlur_throws<2>;
template EMENDO_API decltype(GetInputROIForFastGuidedFilter_throws<2>) GetInputROIForFastGuidedFilter_throws<2>;

}  // namespace Orv::LightingV3
