#pragma once

#include "pix/BatchMath.h"

// A hazy picture is a mixture of the clear scene and the air light.

namespace Orv::HazeRemoval {

using Pix::F16;
using Color = Pix::RGB<F16>;

inline F16 Luminance(const Color& color) { return 0.3f * color[0] + 0.6f * color[1] + 0.1f * color[2]; }

// Takes nine tenths of the haze away; `haze` is the part of the air light in the mixture.
inline Color Clear(const Color& color, const F16& haze, const Color& airLight) {
  return Clamp(1.f / (1.f - haze * 0.9f) * (color - airLight) + airLight, 0.f, 1.f);
}

}  // namespace Orv::HazeRemoval
