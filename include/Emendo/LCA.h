#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/RawLayout.h"

// The red and blue of a camera's mosaic as a picture of half its size, and back, for what corrects lateral chromatic
// aberration between the two. A brightness curve f(x) = slope * x / (1 - |x| * (1 - slope) / pivot) lifts the shadows
// of that picture: `slope` is its slope at black, `pivot` the code that it leaves alone.
//
// All images have signed 16-bit codes: the mosaic one plane, the picture three. Both functions throw
// std::runtime_error, before they write anything, for images of another kind or with other sizes, and for an unknown
// layout.

namespace Orv::LCA {

// Takes red and blue out of each 2 x 2 block. Green is 0.
template <int Variant>
void CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws(const ORVImage& inputCFA, BayerLayout layout, float slope,
                                                         float pivot, ORVImage& outputRGB);
// Puts them back. The green sites keep their codes.
template <int Variant>
void UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws(const ORVImage& inputRGB, float slope, float pivot,
                                                         BayerLayout layout, ORVImage& outputCFA);

extern template EMENDO_API decltype(CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>)
    CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>;
extern template EMENDO_API decltype(UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>)
    UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>;

}  // namespace Orv::LCA
