#pragma once

#include <cstdint>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::Rescale {

// Brings a grey float image to the size of another that shows the same. A level says how often a picture was halved.
// Where the sizes agree with the levels to a pixel, the image is reduced to the means of its blocks, or enlarged
// linearly; else it is resized by the ratio of the sizes, linearly and without smoothing: to make it n times smaller,
// blur it first with a sigma of 0.3 n (BlurMultiscale.h). Halving rounds odd sizes up: to enlarge 501 pixels to the
// 4001 that they come from, make an output of 4008 of which 4001 are valid, or the picture shifts by up to 7 pixels.
// Nothing outside `validRect` of the input is read: its edge is repeated. The output must be another image. Throws
// std::runtime_error, before anything is written, for images of another kind and rectangles outside them.
template <int Variant>
void Rescale(const ORVImage& input, ORVImage& output, std::uint32_t inputLevel, std::uint32_t outputLevel,
             const Rect& validRect, const Rect& outputRect);

extern template EMENDO_API decltype(Rescale<2>) Rescale<2>;

}  // namespace Orv::Rescale
