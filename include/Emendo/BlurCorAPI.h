#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::BlurCorAPI {

struct SharpnessParameters {
  float radius;  // 0 to 9 pixels; the blur's sigma is sqrt(radius / 2), so a preview of half the size takes a quarter
  float amount;  // 0 changes nothing, 1 doubles the contrast of detail, negative values soften
};

// Sharpens a grey image of signed 16-bit codes (0 to 32767) by unsharp masking. Reads as many pixels around as the
// radius. Nothing outside `validRect` of the input is read: its edge is repeated. The output must be another image.
// Throws std::runtime_error, before anything is written, for images of another kind, rectangles outside them and a
// radius out of range.
template <int Variant>
void ApplySharpen_throws(const ORVImage& input, const Rect& validRect, const SharpnessParameters& parameters,
                         const Rect& outputRect, ORVImage& output);

extern template EMENDO_API decltype(ApplySharpen_throws<2>) ApplySharpen_throws<2>;

}  // namespace Orv::BlurCorAPI
