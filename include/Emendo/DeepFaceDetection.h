#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::DeepFaceDetection {

inline constexpr Size kModelInputSize(640, 640);

// Prepares a picture for a network on the host's side that finds faces. The picture has three planes of signed 16-bit
// codes (0 to 32767); it is scaled, linearly and without smoothing, and laid into the upper left corner of 640 x 640
// pixels, as floats from 0 to 1. What it doesn't cover is 0; an enlarged picture fades into that. Throws
// std::runtime_error, before anything is written, for images of another kind or size and a scale that is no positive
// number.
template <int Variant>
void ResizeAndNormalize(const ORVImage& input, ORVImage& output, float scale);

extern template EMENDO_API decltype(ResizeAndNormalize<2>) ResizeAndNormalize<2>;

}  // namespace Orv::DeepFaceDetection
