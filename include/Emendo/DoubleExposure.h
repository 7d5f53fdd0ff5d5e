#pragma once

#include "Emendo/BlendingMode.h"
#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::DoubleExposure {

// Lays one picture over another as if both were exposed on the same film: their light is blended, not their codes. The
// film's curve follows, whatever the opacity: it darkens shadows, brightens lighter tones, and takes white to 247 of
// 255, or with a `gain` from 1.43 on to white, unless the mode blends lights to no more than 1. All hold interleaved
// colours (layout 9 or 10) of unsigned 16 bits, the square roots of light, as display codes nearly are. `gain`
// multiplies the light of both. An `opacity` of 0 takes the light of the first picture, 0.5 the blend and 1 that of the
// second; the mode Normal mixes the two directly.
//
// Writes `rect` of the output, which may be one of the inputs. Beyond the inputs their edges are repeated. Throws
// std::runtime_error, before anything is written, for images of another kind, a rectangle outside the output and
// unknown modes.
template <int Variant>
void ApplyDoubleExposure(const ORVImage& a, const ORVImage& b, float gain, float opacity, BlendingMode mode,
                         ORVImage& out, const Rect& rect);

extern template EMENDO_API decltype(ApplyDoubleExposure<2>) ApplyDoubleExposure<2>;

}  // namespace Orv::DoubleExposure
