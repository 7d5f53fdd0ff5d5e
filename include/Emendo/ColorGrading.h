#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"

namespace Orv::ColorGrading {

// Float curves in 16-bit codes: entry k of 1024 is the output for the code 32767 * k / 1023. Negative codes count as 0.
struct RGBLUTs {
  Lut red, green, blue;
};

// Applies a curve to each channel of signed 16-bit RGB planes. Output and input may be the same image. Throws
// std::runtime_error, before anything is written, for images of another kind, a rectangle outside them and curves that
// are no floats or too short.
template <int Variant>
void ApplyRGBLuts_throws(const ORVImage& input, const Rect& rect, const RGBLUTs& luts, ORVImage& output);

extern template EMENDO_API decltype(ApplyRGBLuts_throws<2>) ApplyRGBLuts_throws<2>;

}  // namespace Orv::ColorGrading
