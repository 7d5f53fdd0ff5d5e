#pragma once

#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Mask.h"

namespace Orv::UnsharpMask {

// Sharpens a picture of three planes of signed 16-bit codes: each pixel moves away from the picture's blur. A first
// blur sharpens everywhere, if `isGlobalUSM`, and a second one where the masks say. Both are like Gaussians of any
// sigma, in pixels, at a cost that does not grow with it. An amount of 1 doubles the contrast of detail, negative
// amounts soften.
//
// The global amount grows by `cornerAmountOffset` from the centre of the input's size to its corners: an image that
// holds a part of the picture needs the picture's size. What changes by less than `threshold` in the mean of its
// channels (in steps of 1/255 of white) is taken for noise and left alone, and larger changes are reduced by it.
// Negative amounts ignore it. The amounts of the masks add up; neither corners nor threshold change them.
//
// Nothing outside `inputRect` is read: its edge is repeated. An output needs what `InflateROIForBlurMultiscale`
// (BlurMultiscale.h) names for its rectangle; with two sigmas the rectangle around both answers, since that for the
// smaller one may reach further. The output must be another image. Throws std::runtime_error, before anything is
// written, for images of another kind, rectangles outside them, missing masks and a sigma of 10^8 or more.
template <int Variant>
void ApplyUnsharpMask(const ORVImage& input, bool isGlobalUSM, float globalSigma, float localSigma, float globalAmount,
                      float cornerAmountOffset, float threshold, const std::vector<MaskWithParams<float>>& masks,
                      const Rect& inputRect, const Rect& outputRect, ORVImage& output);

extern template EMENDO_API decltype(ApplyUnsharpMask<2>) ApplyUnsharpMask<2>;

}  // namespace Orv::UnsharpMask
