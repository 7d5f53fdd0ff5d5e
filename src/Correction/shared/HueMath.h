#pragma once

#include "pix/BatchMath.h"

// The hue of a colour in degrees, and back. The order of the operations decides the last bits.

namespace Orv {

// 0 for a grey. From 0 to 360, which is reached by rounding.
template <class B>
B GetHue(const Pix::RGB<B>& color) {
  const auto& [r, g, b] = color;
  const B highest = Highest(color), range = highest - Lowest(color);
  const auto isRed = highest == r, isGreen = highest == g;
  const B difference = Select(isRed, g - b, Select(isGreen, b - r, r - g));
  const B sector = Select(isRed, 0.f, Select(isGreen, 2.f, 4.f));
  const B hue = (sector + difference / Select(range == 0.f, 1.f, range)) * 60.f;
  return Select(hue < 0.f, hue + 360.f, hue);
}

// The purest colour of a hue from 0 to 360: one channel is 1 and one is 0.
template <class B>
Pix::RGB<B> GetPureColor(const B& hue) {
  const B h = hue / 60.f, fromGreen = Abs(h - 2.f), fromBlue = Abs(h - 4.f);
  const B middle = 1.f - Abs(Select(h >= 4.f, fromBlue, Select(h >= 2.f, fromGreen, h)) - 1.f);
  const auto channel = [&](const B& distance) {
    return Select(distance < 1.f, 1.f, Select(distance < 2.f, middle, 0.f));
  };
  const B green = channel(fromGreen), blue = channel(fromBlue);
  return {middle + 1.f - green - blue, green, blue};
}

}  // namespace Orv
