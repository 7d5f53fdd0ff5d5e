#pragma once

#include <utility>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

// Opens shadows and calms highlights. The gain of a pixel depends on the luminance around it, smoothed up to the edges
// of things, so that detail keeps its contrast.

namespace Orv::LightingV3 {

// Smooths a grey image of 16-bit codes and keeps its edges; the result lies between 0 and 32767. `radius` is in pixels,
// from 0; 192 is as far as it reaches. Nothing outside `validRect` of the input is read: its edge is repeated. The
// output must be another image. Throws std::runtime_error, before anything is written, for images of another kind,
// rectangles outside them and a negative radius.
template <int Variant>
void ApplyFastGuidedFilterWithBlur_throws(const ORVImage& image, const Rect& validRect, int radius, ORVImage& output,
                                          const Rect& outputRect);

// The part of the input that the filter reads for `outputRect`.
template <int Variant>
Rect GetInputROIForFastGuidedFilter_throws(const Rect& outputRect, int radius);

namespace Details {
// The filter works on a copy that is halved `first` times, with a radius of `second`, at most 12.
EMENDO_API std::pair<int, int> GetNumScalesAndRadiusAtLowScale(int radius);
}  // namespace Details

extern template EMENDO_API void ApplyFastGuidedFilterWithBlur_throws<2>(const ORVImage&, const Rect&, int, ORVImage&,
                                                                        const Rect&);
extern template EMENDO_API Rect GetInputROIForFastGuidedFilter_throws<2>(const Rect&, int);

}  // namespace Orv::LightingV3
