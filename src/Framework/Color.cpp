/*
 * Converts colours between RGB and HSL, with hue as a fraction of a full turn. For example, 1,
 * 0.5, 0 becomes hue 1/12, saturation 1, lightness 0.5, and back.
 */
#include "OrvFramework/Color.h"

#include <algorithm>
#include <cmath>

namespace Orv {

std::array<float, 3> Color::RGBToHSL(const std::array<float, 3>& rgb) {
  const auto [r, g, b] = rgb;
  const float high = std::max({r, g, b}), low = std::min({r, g, b}), range = high - low;
  const float lightness = (high + low) / 2;
  // Greys have no hue, and the divisions below would be by zero.
  if (range == 0) return {0, 0, lightness};

  const float sixths = high == r ? (g - b) / range : high == g ? (b - r) / range + 2 : (r - g) / range + 4;
  const float hue = sixths < 0 ? sixths / 6 + 1 : sixths / 6;
  // A tiny negative hue plus 1 can round to 1, which is the same hue as 0.
  return {hue < 1 ? hue : 0, std::min(range / (1 - std::abs(high + low - 1)), 1.f), lightness};
}

std::array<float, 3> Color::HSLToRGB(const std::array<float, 3>& hsl) {
  const auto [hue, saturation, lightness] = hsl;
  const float reach = saturation * std::min(lightness, 1 - lightness);
  const auto channel = [&, twelfths = hue * 12, middle = lightness](float offset) {
    const float k = std::fmod(offset + twelfths, 12.f);
    return middle - reach * std::clamp(std::min(k - 3, 9 - k), -1.f, 1.f);
  };
  return {channel(0), channel(8), channel(4)};
}

}  // namespace Orv
