#pragma once

#include <array>

#include "Emendo/Export.h"
#include "OrvFramework/Color.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Matrix33.h"

namespace Orv::ColorProfileEstimation {

// The mean colour of a patch and its standard deviation, in codes, from signed 16-bit RGB planes. `matrix` takes the
// patch's pixels (x, y, 1) into the image, in perspective, where it is sampled with bicubic interpolation, which may
// take a third of its noise away; beyond the image its edge is repeated. Negative samples count as 0. Throws
// std::runtime_error for an image of another kind and for a patch without pixels.
template <int Variant>
std::array<TripletRGB, 2> EstimateMeanRGBAndStDev_throws(const ORVImage& image, const Matrix33<float>& matrix,
                                                         const Rect& patch);

extern template EMENDO_API decltype(EstimateMeanRGBAndStDev_throws<2>) EstimateMeanRGBAndStDev_throws<2>;

}  // namespace Orv::ColorProfileEstimation
