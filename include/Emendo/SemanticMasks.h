#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/PixelData.h"

// What lies between a photograph and a network that finds the things in it, a segment-anything model (SAM) that the
// host runs. The model sees pictures of 1024 x 1024 pixels and answers with heat maps of 256 x 256, which are above 0
// where it sees what it was asked for. A second network refines them to a matte. Pictures have three planes of signed
// 16-bit codes (0 to 32767), masks, mattes and heat maps are grey floats; unless said otherwise, all of their pixels
// are valid.
//
// All functions throw std::runtime_error, before anything is written, for images of another kind or size; of several
// heat maps only the first one's size is checked. Outputs must be other images than inputs, unless a function says so.

namespace Orv::SemanticMasks {

// Scales a picture to the size of the output, linearly and without smoothing.
template <int Variant>
void ResizeImage_throws(const ORVImage& input, ORVImage& output);

// Turns a picture whose longer side was scaled to 1024 pixels into what the model sees: floats around 0. What it leaves
// of the 1024 x 1024 pixels of the output becomes 0.
template <int Variant>
void NormalizeAndPadZero_throws(const ORVImage& input, ORVImage& output);

// The same for a picture of 1024 x 1024 pixels.
template <int Variant>
void NormalizeImage(const ORVImage& input, ORVImage& output);

// Adds up what the heat maps hold above 0, for the network that makes the matte. The output may be one of them.
template <int Variant>
void AccumulateSAMHeatMapsForMatting(const std::vector<std::reference_wrapper<const PixelData>>& samHeatMaps,
                                     PixelData& out);

// Makes a mask of 1024 x 1024 pixels, in place of what the output held: 1 where any of the heat maps is above 0, or the
// other way round.
template <int Variant>
void ApproximatelyAccumulateSAMHeatMaps(const std::vector<std::reference_wrapper<const PixelData>>& samHeatMaps,
                                        bool invert, ORVImage& outMask);

// Scales a mask until its longer side is that of the output, and keeps its values or makes them 1 above 0 and else 0.
// The latter suits heat maps: subtract 0.5 from a mask of 0 and 1 first, or it grows by half a pixel of its own.
enum class DoBinarization : std::uint8_t { No, Yes };
template <int Variant>
void RescaleAndMaybeBinarizeMask(const ORVImage& mask, DoBinarization doBinarization, ORVImage& outMask);

// Brings a mask to the size of a picture, `guideHR`, and lets it follow the edges there. The mask's own edges must be
// right to one of its pixels. `guideLR` is the same picture with the longer side of the mask. Cut padding from the
// mask, or it shows at the picture's edge. The result lies between 0 and 1.
template <int Variant>
void UpsampleMaskUsingGuidedFilter_throws(const ORVImage& mask, const ORVImage& guideLR, const ORVImage& guideHR,
                                          ORVImage& maskUpscaled);

// Makes a mask with values from 0 to 1, or their complements, in place of what the output held; that may be the mask.
template <int Variant>
void ClampAndMaybeInvertMask(const ORVImage& mask, bool invert, ORVImage& outMask);

// The smallest rectangle around all values above 0 in a part of the mask with the same longer side; it may be empty.
template <int Variant>
Rect ComputeForegroundBoundingBox(const ORVImage& mask, const Rect& validRect);

// Clears a matte wherever the model has seen nothing within `dilationRadius` pixels of its mask, of which at most 24
// count and only even numbers. The longer side is 256 in the mask's rectangle and 1024 in the matte's.
template <int Variant>
void FilterAlphaMatte(const ORVImage& samMask, const Rect& validRectSAMMask, const Rect& validRectMattingMask,
                      int dilationRadius, ORVImage& mattingMask);

extern template EMENDO_API decltype(ResizeImage_throws<2>) ResizeImage_throws<2>;
extern template EMENDO_API decltype(NormalizeAndPadZero_throws<2>) NormalizeAndPadZero_throws<2>;
extern template EMENDO_API decltype(NormalizeImage<2>) NormalizeImage<2>;
extern template EMENDO_API decltype(AccumulateSAMHeatMapsForMatting<2>) AccumulateSAMHeatMapsForMatting<2>;
extern template EMENDO_API decltype(ApproximatelyAccumulateSAMHeatMaps<2>) ApproximatelyAccumulateSAMHeatMaps<2>;
extern template EMENDO_API decltype(RescaleAndMaybeBinarizeMask<2>) RescaleAndMaybeBinarizeMask<2>;
extern template EMENDO_API decltype(UpsampleMaskUsingGuidedFilter_throws<2>) UpsampleMaskUsingGuidedFilter_throws<2>;
extern template EMENDO_API decltype(ClampAndMaybeInvertMask<2>) ClampAndMaybeInvertMask<2>;
extern template EMENDO_API decltype(ComputeForegroundBoundingBox<2>) ComputeForegroundBoundingBox<2>;
extern template EMENDO_API decltype(FilterAlphaMatte<2>) FilterAlphaMatte<2>;

}  // namespace Orv::SemanticMasks
