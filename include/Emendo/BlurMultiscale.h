#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::BlurMultiscale {

// Blurs a grey float image like a Gaussian of any sigma (in pixels), at a cost that does not grow with it. Fills the
// valid rectangle of the output, which must be another image: to blur in tiles, give each an output of its own. Beyond
// the input its edge is repeated. Throws std::runtime_error, before anything is written, for images of another kind and
// for a sigma of 10^8 or more.
template <int Variant>
void ApplyBlurMultiscale(const ORVImage& input, float sigma, ORVImage& output);

// The part of the input that the blur reads for `outputRect`; cut it to the picture. Refuses the same sigmas.
template <int Variant>
Rect InflateROIForBlurMultiscale(const Rect& outputRect, float sigma);

extern template EMENDO_API decltype(ApplyBlurMultiscale<2>) ApplyBlurMultiscale<2>;
extern template EMENDO_API decltype(InflateROIForBlurMultiscale<2>) InflateROIForBlurMultiscale<2>;

}  // namespace Orv::BlurMultiscale
