#pragma once

#include <cstdint>

// The noise of one colour of a sensor: its variance at a raw code is slope * code + intercept.
struct NoiseCurve {
  std::uint32_t unused[2];
  float slope;
  float intercept;
};
