#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/PixelData.h"

// What lies between a photograph and a network on the host's side that estimates how far away everything is. The
// network sees 1540 x 1036 pixels, whatever the shape of the picture, and answers with a depth map of that size.
// Pictures have three planes of signed 16-bit codes (0 to 32767); depth maps are grey floats. All functions throw
// std::runtime_error, before anything is written, for images of another kind and size. Beyond an image, its edge is
// repeated.

namespace Orv::DepthEstimation {

namespace PredictorDepthEstimation {
inline constexpr int kDepthEstimationW = 1540, kDepthEstimationH = 1036;
}

// Stretches a picture of any size to the network's, without smoothing, and normalises it: floats around 0.
template <int Variant>
void ResizeAndNormalize(const ORVImage& input, ORVImage& output);

// Stretches the answer until its nearest place is 1 and its furthest 0, or the other way round, as the network has it.
// The output may be smaller and gets the upper left part then.
template <int Variant>
void NormalizeDepthMap(const ORVImage& input, ORVImage& output);

// Scales a depth map to the size of the output, and writes one rectangle of that.
template <int Variant>
void ResizeDepthMapTile(const ORVImage& input, const Rect& outputRect, ORVImage& output);

// Fills the output with the part of the input that begins at the left and top of `offset`; its size is not looked at.
// A picture comes out as floats from 0 to 1.
template <int Variant>
void CopyYWithOffset(const ORVImage& input, const Rect& offset, ORVImage& output);
template <int Variant>
void NormalizeAndCopyRGBWithOffset(const ORVImage& input, const Rect& offset, ORVImage& output);

// Copies a map with values from 0 to 1; those beyond become 0 or 1. Both need the same size, which isn't checked.
template <int Variant>
void CopyYPixelData(const PixelData& input, PixelData& output);

extern template EMENDO_API decltype(ResizeAndNormalize<2>) ResizeAndNormalize<2>;
extern template EMENDO_API decltype(NormalizeDepthMap<2>) NormalizeDepthMap<2>;
extern template EMENDO_API decltype(ResizeDepthMapTile<2>) ResizeDepthMapTile<2>;
extern template EMENDO_API decltype(CopyYWithOffset<2>) CopyYWithOffset<2>;
extern template EMENDO_API decltype(NormalizeAndCopyRGBWithOffset<2>) NormalizeAndCopyRGBWithOffset<2>;
extern template EMENDO_API decltype(CopyYPixelData<2>) CopyYPixelData<2>;

}  // namespace Orv::DepthEstimation
