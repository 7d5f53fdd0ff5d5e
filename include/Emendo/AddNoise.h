#pragma once

#include <optional>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/Mask.h"

// Lays noise over a picture, as from a sensitive film. The noise itself comes from the host, as images of 16-bit codes
// around 0; a standard deviation of 300 is fine grain, one of 1500 a very sensitive film.

namespace Orv::AddNoise {

// Smooths the picture's own noise first.
struct MedianFilterParams {
  int radius;      // 1 or 2: the median of 3 x 3 or of 5 x 5 pixels
  float strength;  // from 0, the picture, to 1, the median
};

struct LuminanceNoiseParams {
  std::optional<float> gain;  // of the noise map; 1 if there is none
  float intensity;            // 0 adds nothing; where masks apply, theirs count
};

// More luminance noise where a lens had lost light that was then made up for: it is multiplied by the curve at the
// pixel's green and divided by the curve at `amplitude` * green / map. Where this divisor isn't above 0, it is
// multiplied by map / `amplitude`, unless the map is 0 there.
struct VignettingAmplParams {
  const ORVImage* map;  // grey, 16-bit signed
  float amplitude;      // 4096 for maps of Vignetting.h
  Rect mapRect;
  const float* curve;  // 32769 floats: each code, divided by the sensor's noise there
  const void* reserved = nullptr;
};

// Whether a map's pixel i lies in the middle of the picture's pixels 2i and 2i + 1, or one pixel before.
enum class IsHalfPixelShift : unsigned char { No, Yes };

// What the three planes of the noise map add to the picture.
struct ChrominanceNoiseParams {
  float chromaWeight;               // of the first, for red, and of the last, for blue
  float weightR, weightG, weightB;  // of the middle one, for each colour
  IsHalfPixelShift horizontalShift, verticalShift;
};

// Writes `outRect` of the output. All pictures and maps hold signed 16-bit codes, colours in planes. The luminance map
// covers `outRect`; its codes are added as they are, but for the intensity, and weaker in shadows: 0.4 of them in
// black. The chrominance map has half the picture's size, rounded up, and `chrominanceRect` lies in its own frame;
// without its parameters it is not used. Each mask pulls the intensity of the luminance noise towards its own, one
// after the other. The desaturation table comes last. With a median the output must be another image.
//
// Throws std::runtime_error, before anything is written, for images and tables of another kind, missing ones,
// rectangles outside them and an unknown radius.
template <int Variant>
void ApplyNoiseMapsAndDesaturate_throws(const ORVImage& in, const std::optional<MedianFilterParams>& medianParams,
                                        const ORVImage& luminanceNoiseMap, const LuminanceNoiseParams& luminanceParams,
                                        const std::optional<VignettingAmplParams>& vignettingParams,
                                        const ORVImage* chrominanceNoiseMap,
                                        const std::optional<ChrominanceNoiseParams>& chrominanceParams,
                                        const std::optional<Lut>& desaturationLut,
                                        const std::vector<MaskWithParams<float>>& masks, const Rect& inRect,
                                        const Rect& chrominanceRect, const Rect& outRect, ORVImage& out);

// The table that takes the colour out of dark pixels. `noiseCurve` tells how strong the noise is at each code, in 32769
// entries; colour is kept where a pixel is `amount` times as strong.
template <int Variant>
Lut ComputeDesaturationLut_throws(float amount, const std::vector<float>& noiseCurve);

// The part of the picture that the median reads. It may leave the picture: cut it there.
template <int Variant>
Rect GetInputROI_throws(const Rect& outputRect, int radius);

// The part of the chrominance map that is read, cut to `boundsRect`.
template <int Variant>
Rect GetInputROIForUpscalingChrominanceNoiseMap_throws(const Rect& outputRect, const Rect& boundsRect,
                                                       IsHalfPixelShift horizontalShift,
                                                       IsHalfPixelShift verticalShift);

extern template EMENDO_API decltype(ApplyNoiseMapsAndDesaturate_throws<2>) ApplyNoiseMapsAndDesaturate_throws<2>;
extern template EMENDO_API decltype(ComputeDesaturationLut_throws<2>) ComputeDesaturationLut_throws<2>;
extern template EMENDO_API decltype(GetInputROI_throws<2>) GetInputROI_throws<2>;
extern template EMENDO_API decltype(GetInputROIForUpscalingChrominanceNoiseMap_throws<2>)
    GetInputROIForUpscalingChrominanceNoiseMap_throws<2>;

}  // namespace Orv::AddNoise
