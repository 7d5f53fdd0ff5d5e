#pragma once

#include <array>
#include <vector>

#include "Emendo/CheckedValue.h"
#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Mask.h"

// Clears the haze of a picture: three planes of signed 16-bit codes, 0 to 32767. Haze adds the colour of its own light,
// the air light, the more the further one looks. So the darkest channel of a clear place is dark, and that of a hazy
// one tells how much haze there is. The calls, in their order:
//
//   airLight      = EstimateAirLight_throws(picture)
//   dark channel    ComputeNormalizedDarkChannel_throws: the haze, in blocks
//   a and b         ApplyPartialMultiscaleGuidedFilter_throws: how the haze follows the picture, 3 scales will do
//   haze            ApplyApproximateMultiscaleGuidedFilter_throws: along the edges of the picture, from 0 to 1
//   decay         = EstimateLuminanceDecay_throws(picture, dark channel, airLight)
//   clear picture   ApplyHazeRemoval_throws
//
// For a series or a film, estimate air light and decay from one picture and use them for all, or the brightness
// flickers. For an export that looks like its preview, take them from the preview, and a and b as well: the second form
// of ApplyApproximateMultiscaleGuidedFilter_throws brings these to the full picture.
//
// An air light holds red, green and blue: 1 for code 32767, and more than 0. All functions throw std::runtime_error,
// before anything is written, for images of another kind and rectangles outside them. Where a rectangle says what is
// read of an input, its edge is repeated beyond, even where the image has pixels.

namespace Orv::HazeRemoval {

// The colour of the haze, from the brightest hundredth of the picture's dark channel; white where every pixel is close
// to saturation.
template <int Variant>
std::array<float, 3> EstimateAirLight_throws(const ORVImage& inputImage);

// The smallest channel as a part of the air light, 32767 for all of it, without bright spots smaller than a window of
// 2 * `windowRadius` + 1 pixels, 5 at most. Reads `rect` and writes `outputRect` of a grey 16-bit image of the
// picture's size. It is exact as far as `rect` reaches 2 * `windowRadius` pixels further.
template <int Variant>
void ComputeNormalizedDarkChannel_throws(const ORVImage& inputImage, const Rect& rect,
                                         const std::array<float, 3>& airLight,
                                         TypeSafe::CheckedInt<0, 1, 2> windowRadius, ORVImage& darkChannel,
                                         const Rect& outputRect);

// The coefficients of a guided filter whose reach doubles with each of its `scales`, 0 or more: at every pixel
// a * (mean of red, green and blue) + b is the filtered `input`, a grey 16-bit image, with 1 for white. Fills two grey
// float images of the picture's size.
template <int Variant>
void ApplyPartialMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& input, int scales,
                                               ORVImage& outputA, ORVImage& outputB);

// Applies such coefficients to `outputRect`, limited to 0 ... 1. The output may be `a` or `b` if `rect` includes
// `outputRect`.
template <int Variant>
void ApplyApproximateMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& a, const ORVImage& b,
                                                   const Rect& rect, ORVImage& output, const Rect& outputRect);

// The same with coefficients of a picture that was halved `scales` times: adds the detail of the larger one.
// `coarseRect` counts the pixels of the small picture. The output must be another image.
template <int Variant>
void ApplyApproximateMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& input, const Rect& rect,
                                                   const ORVImage& coarseA, const ORVImage& coarseB,
                                                   const Rect& coarseRect, int scales, ORVImage& output,
                                                   const Rect& outputRect);

// The part of `input` that this needs for `outputRect`; cut it to the picture before you pass it on. `scales` must be
// positive.
template <int Variant>
Rect GetInputROIForApproximateMultiscaleGuidedFilter_throws(int scales, const Rect& outputRect);

// How much light clearing would take away, 1 for none: the odds m / (1 - m) of the picture's mean luminance m, divided
// by those of its clear version. `darkChannel` is a grey 16-bit image. Shares the work among the threads of the
// process's pool and waits for them, so it must not be called from one of them; it throws where the host has set the
// pool to null.
template <int Variant>
float EstimateLuminanceDecay_throws(const ORVImage& inputImage, const ORVImage& darkChannel,
                                    const std::array<float, 3>& airLight);

// Clears `rect` by `dehazingSlider` per cent, 0 to 100, to which each mask adds its value times its parameter.
// `darkChannel` is the haze as a grey float image. `luminanceDecay`, more than 0, brightens what gets darker: not at
// all with 1, and with the estimated one most of the way back to the picture's brightness; thick haze then stays pale.
// The output may be the input.
template <int Variant>
void ApplyHazeRemoval_throws(const std::vector<MaskWithParams<float>>& masks, const ORVImage& inputImage,
                             ORVImage& outputImage, const ORVImage& darkChannel, const std::array<float, 3>& airLight,
                             float dehazingSlider, float luminanceDecay, const Rect& rect);

namespace Details {
// The air light by a dark channel that is there already, a grey 16-bit image of the same size.
template <int Variant>
std::array<float, 3> GetAirLightWhereDarkChannelIsBright(const ORVImage& image, const ORVImage& darkChannel);
}  // namespace Details

extern template EMENDO_API decltype(EstimateAirLight_throws<2>) EstimateAirLight_throws<2>;
extern template EMENDO_API decltype(ComputeNormalizedDarkChannel_throws<2>) ComputeNormalizedDarkChannel_throws<2>;
extern template EMENDO_API decltype(ApplyPartialMultiscaleGuidedFilter_throws<2>)
    ApplyPartialMultiscaleGuidedFilter_throws<2>;
extern template EMENDO_API void ApplyApproximateMultiscaleGuidedFilter_throws<2>(const ORVImage&, const ORVImage&,
                                                                                 const ORVImage&, const Rect&,
                                                                                 ORVImage&, const Rect&);
extern template EMENDO_API void ApplyApproximateMultiscaleGuidedFilter_throws<2>(const ORVImage&, const ORVImage&,
                                                                                 const Rect&, const ORVImage&,
                                                                                 const ORVImage&, const Rect&, int,
                                                                                 ORVImage&, const Rect&);
extern template EMENDO_API decltype(GetInputROIForApproximateMultiscaleGuidedFilter_throws<2>)
    GetInputROIForApproximateMultiscaleGuidedFilter_throws<2>;
extern template EMENDO_API decltype(EstimateLuminanceDecay_throws<2>) EstimateLuminanceDecay_throws<2>;
extern template EMENDO_API decltype(ApplyHazeRemoval_throws<2>) ApplyHazeRemoval_throws<2>;
extern template EMENDO_API decltype(Details::GetAirLightWhereDarkChannelIsBright<2>)
    Details::GetAirLightWhereDarkChannelIsBright<2>;

}  // namespace Orv::HazeRemoval
