#pragma once

#include <array>
#include <utility>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/Mask.h"
#include "OrvFramework/TileImage.h"

// Opens shadows and calms highlights. How much a pixel is brightened depends on the luminance around it, smoothed up to
// the edges of things, so that detail keeps its contrast. Three steps, which can be called one by one:
//
//   the luminance of the picture          ComputeLuminance...
//   the same without its detail           ApplyFastGuidedFilterWithBlur_throws
//   the picture, brightened by a gain     ApplyGain_throws, ComputeGainAndApplyToImage_throws
//     for each smoothed luminance
//
// or all at once, with or without the exposure that a user sets with masks. Pictures have three planes of signed 16-bit
// codes, luminances one; 32767 is full scale. A whole picture may be corrected in place, but tiles need another output:
// they read their neighbours as they were. The functions throw std::runtime_error, before they write anything, for
// images of another kind, rectangles outside them, missing masks, and tables that they read but that are missing, of
// another type or too short.

namespace Orv::LightingV3 {

// The tone chain of a linear picture, for exposures: how its codes become those of a display, on which shadows and
// lights are set. The float tables hold the value at each code from 0 to 32767, and are read between them.
struct ApplyData_Pix {
  // Exposures are in stops. Otherwise they are steps of a gentler scale, on which 4 stands for a factor of 4.3, and act
  // on the picture with its contrast. On both scales a pixel gets from -4 to 4 in all.
  bool photographicExposure{};
  std::array<float, 3> luminanceWeights{};  // of red, green and blue
  // From the picture's luminance to that of the display, in 32768 ints: the curve of `bodyTCLUT`, or in this order
  // `inverseContrastLUT` where it is read, a gain, that curve, automatic lighting. The picture gets gain and lighting.
  Lut composedLuminanceLUT;
  // Above 0, as a rule 1. Each doubling above 1 keeps white white for another stop of darkening. It is for stops alone.
  float gainScale = 1;
  Lut inverseFakeISOGainLUT{};              // of that gain; may be empty
  Lut bodyTCLUT, inverseBodyTCLUT;          // from linear codes to those of the display, and back
  Lut contrastLUT{}, inverseContrastLUT{};  // not read with `photographicExposure`
};

// The whole correction, on `outROI`. Pass the whole picture as `inROI`, or at least what
// `GetInputROIForFastGuidedFilter_throws` names of it: no more is read. The tile images of `lightingMask` get the
// luminance and the smoothed one on `outROI`, also if a later step fails: both must be there, with signed 16-bit codes,
// and reach that far. All tiles may share them. For the tables see `ApplyGain_throws` and
// `ComputeLuminanceAndApplyTC_throws`.
template <int Variant>
void ApplyGlobalLightingV3_throws(const ORVImage& input, const Rect& inROI, const Rect& outROI,
                                  const std::array<float, 3>& luminanceWeights, const int* composedLuminanceLUT,
                                  int radius, const float* gainLUT, const short* preGainLUT, const short* postGainLUT,
                                  LightingV3Mask& lightingMask, ORVImage& output);

// The same for a linear picture, which stays linear, with an exposure and with masks that each add their own amount to
// it. `forwardOutputLUT` is what the user does to shadows and lights: a float curve on codes of the display.
// `backwardInputLUT` is its inverse. `inverseAutoLightingLUT` is that of the automatic lighting in
// `composedLuminanceLUT`. Where there is nothing to do, entry i of these three is i: then exposures alone are left.
// Highlights are compressed, not clipped, so pass the exposure and all masks in one call: a second one can't bring back
// the colours that they have lost. In stops, a burnt-out sky stays white down to -2, and is darkened like all else only
// at -4; without `photographicExposure` it is darkened at once. `Expose` in examples/Recipes.h is a complete call.
template <int Variant>
void ApplyExposureAndGlobalSelectiveTone_throws(const ORVImage& input, const Rect& inROI, const Rect& outROI,
                                                const std::vector<MaskWithParams<float>>& masks,
                                                const ApplyData_Pix& applyData, float exposure,
                                                const Lut& forwardOutputLUT, const Lut& backwardInputLUT, int radius,
                                                const Lut& inverseAutoLightingLUT, LightingV3Mask& lightingMask,
                                                ORVImage& output);

// The weighted sum of red, green and blue, through a table of 32768 codes.
template <int Variant>
void ComputeLuminanceAndApplyTC_throws(const ORVImage& input, const Rect& rect,
                                       const std::array<float, 3>& luminanceWeights, const int* composedLuminanceLUT,
                                       ORVImage& output);

// The same, exposed, and then through `forwardOutputLUT`, a float table.
template <int Variant>
void ComputeLuminanceWithoutLocalSelectiveTone_throws(const ORVImage& input, const Rect& rect, float exposure,
                                                      const Lut& forwardOutputLUT,
                                                      const std::vector<MaskWithParams<float>>& masks,
                                                      const ApplyData_Pix& applyData, ORVImage& output);

// Smooths a luminance and keeps its edges; the result lies between 0 and 32767. `radius` is in pixels, from 0, and
// counts as 192 above that; a fiftieth of the picture's longer side is a good start. Beyond 12 the filter works on a
// smaller copy, so 12 takes the longest. Nothing outside `validRect` of the input is read: its edge is repeated. The
// output must be another image.
template <int Variant>
void ApplyFastGuidedFilterWithBlur_throws(const ORVImage& image, const Rect& validRect, int radius, ORVImage& output,
                                          const Rect& outputRect);

// The part of the luminance that the filter reads for `outputRect`; cut it to the picture before you pass it on.
template <int Variant>
Rect GetInputROIForFastGuidedFilter_throws(const Rect& outputRect, int radius);

// Multiplies each pixel by the gain of its smoothed luminance. Highlights are compressed, not clipped, and keep their
// hue. All tables have 32768 entries. Each channel passes through `preGainLUT` before the gain and through
// `postGainLUT` after it; both may be null.
template <int Variant>
void ApplyGain_throws(const ORVImage& input, const ORVImage& filtered, const Rect& rect, const float* gainLUT,
                      const short* preGainLUT, const short* postGainLUT, ORVImage& output);

// The same with the gain that follows from the tone chain: it leads from the luminance before exposure and lighting to
// the smoothed one. The former is found from the latter: through `backwardInputLUT`, the exposure taken back, and
// through `inverseAutoLightingLUT`. Both are float tables.
template <int Variant>
void ComputeGainAndApplyToImage_throws(const ORVImage& input, const ORVImage& filtered, const Rect& rect,
                                       float exposure, const std::vector<MaskWithParams<float>>& masks,
                                       const ApplyData_Pix& applyData, const Lut& backwardInputLUT,
                                       const Lut& inverseAutoLightingLUT, ORVImage& output);

namespace Details {
// The filter works on a copy that is halved `first` times, with a radius of `second`, at most 12.
EMENDO_API std::pair<int, int> GetNumScalesAndRadiusAtLowScale(int radius);
}  // namespace Details

extern template EMENDO_API decltype(ApplyGlobalLightingV3_throws<2>) ApplyGlobalLightingV3_throws<2>;
extern template EMENDO_API decltype(ApplyExposureAndGlobalSelectiveTone_throws<2>)
    ApplyExposureAndGlobalSelectiveTone_throws<2>;
extern template EMENDO_API decltype(ComputeLuminanceAndApplyTC_throws<2>) ComputeLuminanceAndApplyTC_throws<2>;
extern template EMENDO_API decltype(ComputeLuminanceWithoutLocalSelectiveTone_throws<2>)
    ComputeLuminanceWithoutLocalSelectiveTone_throws<2>;
extern template EMENDO_API decltype(ApplyFastGuidedFilterWithBlur_throws<2>) ApplyFastGuidedFilterWithBlur_throws<2>;
extern template EMENDO_API decltype(GetInputROIForFastGuidedFilter_throws<2>) GetInputROIForFastGuidedFilter_throws<2>;
extern template EMENDO_API decltype(ApplyGain_throws<2>) ApplyGain_throws<2>;
extern template EMENDO_API decltype(ComputeGainAndApplyToImage_throws<2>) ComputeGainAndApplyToImage_throws<2>;

}  // namespace Orv::LightingV3
