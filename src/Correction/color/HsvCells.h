#pragma once

#include "pix/BatchMath.h"
#include "shared/HueMath.h"

// Hue in degrees from 0 to 360, saturation and value; and the cells of tables that say how rendering changes them.

namespace Orv::ColorRendering {

template <class B>
Pix::RGB<B> HSVToRGB(const Pix::RGB<B>& hsv) {
  const auto& [hue, saturation, value] = hsv;
  const B range = value * saturation, lowest = value - range;
  return range * GetPureColor(hue) + lowest;
}

template <class B>
Pix::RGB<B> RGBToHSV(const Pix::RGB<B>& color) {
  const B highest = Highest(color), range = highest - Lowest(color);
  return {GetHue(color), range / Select(highest == 0.f, 1.f, highest), highest};
}

// Clamps colours to 0 ... 1 and notes which it has changed.
template <class B>
struct ClampAndMarkOutOfRange {
  typename B::Mask& isOutOfRange;

  Pix::RGB<B> operator()(const Pix::RGB<B>& color) const {
    for (const B& value : color) isOutOfRange = isOutOfRange | (value < 0.f) | (value > 1.f);
    return Clamp(color, 0.f, 1.f);
  }
};

// The cell for a colour that was rendered: the shift of its hue, and the factors of its saturation and value. A grey
// has no hue to shift; `greySaturation` is its factor.
template <class B>
std::array<B, 4> HSVDifference(const Pix::RGB<B>& original, const Pix::RGB<B>& rendered, float greySaturation,
                               const typename B::Mask& isRejected) {
  const auto& [hue, saturation, value] = original;
  const auto isGrey = (saturation == 0.f) | (value == 0.f);
  const B shift = Select(isGrey, hue, rendered[0]) - hue;
  const B wrapped = Select(shift < -180.f, shift + 360.f, Select(shift > 180.f, shift - 360.f, shift));
  const B saturationFactor = Select(isGrey, greySaturation, rendered[1]) / Select(isGrey, 1.f, saturation);
  const B valueFactor = Select(isGrey, 1.f, rendered[2]) / Select(isGrey, 1.f, value);
  return {Select(isRejected, -1000.f, wrapped), Select(isRejected, -1.f, saturationFactor),
          Select(isRejected, -1.f, valueFactor), 0.f};
}

}  // namespace Orv::ColorRendering
