#pragma once

#include "Emendo/CheckedValue.h"
#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::Sample {

// Replaces each sample by the mean of the (2 * radius + 1)^2 samples around it, times a gain. The pictures have three
// planes of 8 bits or of signed 16 bits, both alike; inputs of other types are logged and nothing is written. Nothing
// outside `inputRect` is read: its edge is repeated. The output must be another image. Throws std::runtime_error,
// before anything is written, for images of another kind and rectangles outside them.
template <int Variant>
void ApplyConvolution_throws(const ORVImage& input, ORVImage& output, const Rect& inputRect, const Rect& outputRect,
                             float gain, TypeSafe::CheckedInt<0, 1, 2, 5> radius);

// The part of the input that is read for `outputRect`, as if this were at least 32 columns wide.
template <int Variant>
Rect ComputeInputROIForConvolution_throws(const Rect& outputRect, float gain, TypeSafe::CheckedInt<0, 1, 2, 5> radius);

extern template EMENDO_API decltype(ApplyConvolution_throws<2>) ApplyConvolution_throws<2>;
extern template EMENDO_API decltype(ComputeInputROIForConvolution_throws<2>) ComputeInputROIForConvolution_throws<2>;

}  // namespace Orv::Sample
