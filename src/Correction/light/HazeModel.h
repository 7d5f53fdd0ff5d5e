#pragma once

#include "pix/Batch.h"
#include "shared/Codes.h"

// A hazy picture is a mixture of the clear scene and the air light.

namespace Orv::HazeRemoval {

using Pix::F16;

inline F16 Luminance(const F16& r, const F16& g, const F16& b) { return 0.3f * r + 0.6f * g + 0.1f * b; }

// Takes nine tenths of the haze away; `haze` is the part of the air light in the mixture.
class Clearing {
 public:
  explicit Clearing(const F16& haze) : gain_(1.f / (1.f - haze * 0.9f)) {}
  F16 operator()(const F16& value, const F16& airLight) const {
    return Clamp((value - airLight) * gain_ + airLight, 0.f, 1.f);
  }

 private:
  F16 gain_;
};

}  // namespace Orv::HazeRemoval
