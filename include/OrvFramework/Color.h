#pragma once

#include <array>

#include "OrvFramework/Api.h"

namespace Orv {

struct TripletRGB {
  float r{};
  float g{};
  float b{};
};

// Hue, saturation and lightness, as RGB from 0 to 1. The hue is a fraction of a turn, below 1, and 0 for greys.
class Color {
 public:
  ORV_API static std::array<float, 3> RGBToHSL(const std::array<float, 3>& rgb);
  ORV_API static std::array<float, 3> HSLToRGB(const std::array<float, 3>& hsl);
};

}  // namespace Orv
