#pragma once

#include <array>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Mask.h"

// Turns hues, and changes saturation and lightness hue by hue, in 8-bit or signed 16-bit RGB planes.
//
// Curves are three tables over the hue in whole degrees, from 0 to 360: what is added to the hue (-180 to 180 degrees),
// to the saturation and to the lightness (-1 to 1). Hues are interpolated the shorter way around the circle. A
// saturation of -1 leaves a grey, and 1 strengthens pale colours most; greys stay as they are. Entry 360 should be that
// of 0.
//
// Only `rect` of the output is written. The output may be the input. All throw std::runtime_error, before anything is
// written, for images of another kind, a rectangle outside them, and masks that are missing or no floats. Pictures with
// samples of another type are logged and nothing is written.

namespace Orv::HSL {

namespace Details {
// What is added everywhere: degrees, and a saturation.
struct PairHC {
  float hue, chroma;
};
}  // namespace Details

// What is added where a mask is 1. Where it is less, the turned colour is mixed with the one before.
struct HSLLocalParams {
  float hueShift, saturationShift;
  std::array<std::array<float, 361>, 3> curves;
  bool hasCurves;
};

// Colours get the values that the curves have for their hue before any change. Of the masks, only the shift of the hue
// is applied. `lightnessChromaFactor` tells how much the lightness of pale colours follows: a colour follows half where
// its chroma is 1 / (1 + factor). 2 looks natural, 0 leaves all lightness as it is, and with 10 the noise of pale
// colours shows.
template <int Variant>
void ApplyGlobalHSLAndLocalHueInHCYSpace_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                                                const std::array<std::array<float, 361>, 3>& curves,
                                                const std::vector<MaskWithParams<HSLLocalParams>>& masks,
                                                float lightnessChromaFactor, ORVImage& output);

// The function that most hosts want. Colours get the values that the curves have for their hue after all changes
// before: first the hue of `pair`, then the curves, then one mask after the other, with all that it has. The saturation
// of `pair` comes last: -1 makes a picture black and white, and the curve of the lightness then acts like a colour
// filter before the lens. Where curves and masks add a saturation of 0.5, the picture keeps its colours.
template <int Variant>
void ApplyHSLInHCYSpace_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                               const std::array<std::array<float, 361>, 3>& curves,
                               const std::vector<MaskWithParams<HSLLocalParams>>& masks, float lightnessChromaFactor,
                               ORVImage& output);

// The hue of each pixel as a grey 8-bit image, 255 for 360 degrees: of the picture itself, or after the changes that
// ApplyHSLInHCYSpace_throws would make.
template <int Variant>
void ComputeHueMap_throws(const ORVImage& input, const Rect& rect, ORVImage& output);
template <int Variant>
void ComputeHueMap_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                          const std::array<std::array<float, 361>, 3>& curves,
                          const std::vector<MaskWithParams<HSLLocalParams>>& masks, ORVImage& output);

extern template EMENDO_API decltype(ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>)
    ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>;
extern template EMENDO_API decltype(ApplyHSLInHCYSpace_throws<2>) ApplyHSLInHCYSpace_throws<2>;
extern template EMENDO_API void ComputeHueMap_throws<2>(const ORVImage& input, const Rect& rect, ORVImage& output);
extern template EMENDO_API void ComputeHueMap_throws<2>(const ORVImage& input, const Rect& rect,
                                                        const Details::PairHC& pair,
                                                        const std::array<std::array<float, 361>, 3>& curves,
                                                        const std::vector<MaskWithParams<HSLLocalParams>>& masks,
                                                        ORVImage& output);

}  // namespace Orv::HSL
