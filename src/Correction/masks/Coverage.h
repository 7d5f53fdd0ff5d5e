#pragma once

#include "Emendo/LMFv2.h"
#include "shared/Codes.h"
#include "shared/HueMath.h"

// How much of each pixel the shapes of a mask cover, from 0 to 1.

namespace Orv::LMFv2 {

// 1 at 0 and a half at 100; from there on it falls with the third power.
template <class B>
B FallOff(const B& distance) {
  const B d = distance + 0.01f, inverse = 1.f / (d * d * d);
  return inverse / (inverse + 1e-6f);
}

template <class B>
B Cover(const AxialGradient::Interpreted& gradient, const B& x, const B& y) {
  const auto& [originX, originY] = gradient.origin;
  const B distance = (x - originX) * gradient.direction[0] + (y - originY) * gradient.direction[1];
  const auto isBefore = distance <= 0.f, isBeyond = distance >= gradient.width;
  if (All(isBefore | isBeyond)) return Select(isBefore, 0.f, 1.f);
  const B t = distance * gradient.inverseWidth;
  return Select(isBefore, 0.f, Select(isBeyond, 1.f, Fma(t, -2.f, 3.f) * (t * t)));
}

template <class B>
B Cover(const RadialGradient::Interpreted& gradient, const B& x, const B& y) {
  B dx = gradient.center[0] - x, dy = gradient.center[1] - y;
  const auto isOutside = (Abs(dx) > gradient.extent) | (Abs(dy) > gradient.extent);
  if (All(isOutside)) return 0.f;
  if (gradient.transform) {
    const auto [xx, xy, yx, yy] = *gradient.transform;
    const B u = dx * xx + dy * xy;
    dy = dx * yx + dy * yy;
    dx = u;
  }
  B distance = Sqrt(dy * dy + dx * dx) * (1 / (gradient.radius + 0.001f));
  if (gradient.exponent) distance = Pow(distance, *gradient.exponent);
  return Select(isOutside, 0.f, FallOff(distance * 100.f));
}

// Rises from the start of the range to the plateau, and falls behind it. An end without a slope lies inside.
template <class Range, class B>
B CoverRange(const Range& range, const B& value) {
  const float start = range.rangeStart, end = range.rangeEnd;
  const bool rises = start != range.plateauStart, falls = range.plateauEnd != end;
  const B rising = Clamp((value - start) * (1 / (range.plateauStart - start)), 0.f, 1.f);
  const B falling = Clamp((end - value) * (1 / (end - range.plateauEnd)), 0.f, 1.f);
  if (rises && falls) return Select(value < range.plateauStart, rising, falling);
  return Select((value < start) | (value > end), 0.f, rises ? rising : falls ? falling : B(1.f));
}

// Of the three planes of a reference image.
template <class B>
B Cover(const HueMask::Interpreted& mask, const Pix::RGB<B>& planes) {
  const auto& [mean, blueMinusGreen, redMinusGreen] = planes;
  const B green = (3.f * mean - 2.f * (blueMinusGreen + redMinusGreen)) * (1 / (3 * kWhite<>));
  const B blue = green + blueMinusGreen * (2 * kPerCode), red = green + redMinusGreen * (2 * kPerCode);

  const B hue = GetHue(Pix::RGB<B>{red, green, blue}), turn = Select(hue < mask.wrapHue, 360.f, 0.f);
  const B start = mask.rangeStart - turn, first = mask.plateauStart - turn, last = mask.plateauEnd - turn,
          end = mask.rangeEnd - turn;
  const auto isInside =
      ((hue >= first) & (hue <= last)) | ((start == first) & (hue == first)) | ((last == end) & (hue == end));
  const auto isRising = (hue >= start) & (hue < first), isFalling = (hue > last) & (hue <= end);
  if (!Any(isInside | isRising | isFalling)) return 0.f;
  B slope = 0.f;
  if (Any(isRising | isFalling))
    slope = Select(isRising, hue - start, end - hue) / Select(isRising, first - start, end - last);

  const B highest = Max(Max(red, green), blue), range = highest - Min(Min(red, green), blue);
  const B full = 4.f * highest / (3.f * highest + 1.f);  // the range of a pure colour
  const B saturation = Select(full == 0.f, 0.f, range / full);
  const B greyness = (1.f - saturation) / (20.f * saturation + 1e-6f), squared = greyness * greyness;
  const B weight = 1.f / (1.f + squared * squared);
  return Select(isInside, weight, Select(isRising | isFalling, slope * weight, 0.f));
}

// 1 for the colour itself.
template <class B>
B MatchColor(const ColorSelectivity::Interpreted& selectivity, const Pix::RGB<B>& planes) {
  const auto& [reference, weights] = selectivity;
  const auto distance = [&](int i) { return weights[i] * Abs(planes[i] - float(reference[i])); };
  const B match = FallOff(distance(0) + distance(1) + distance(2));
  return match * match;
}

}  // namespace Orv::LMFv2
