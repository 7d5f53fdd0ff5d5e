#pragma once

#include <algorithm>

#include "Emendo/LMFv2.h"
#include "shared/Codes.h"
#include "shared/HueMath.h"

// How much of each pixel the shapes of a mask cover, from 0 to 1. What is inlined works out once for a loop what all
// its pixels have in common.

namespace Orv::LMFv2 {

// 1 at 0 and a half at 100; from there on it falls with the third power.
template <class B>
B FallOff(const B& distance) {
  const B d = distance + 0.01f, inverse = 1.f / (d * d * d);
  return inverse / (inverse + 1e-6f);
}

template <class B>
[[gnu::always_inline]] inline B Cover(const AxialGradient::Interpreted& gradient, const B& x, const B& y) {
  const auto& [originX, originY] = gradient.origin;
  const B distance = (x - originX) * gradient.direction[0] + (y - originY) * gradient.direction[1];
  // It rises or falls along a batch, whose ends tell where all of it lies.
  const auto [nearest, farthest] = std::minmax({distance[0], distance[B::kPixels - 1]});
  if (farthest <= 0.f) return 0.f;
  if (nearest > 0.f && nearest >= gradient.width) return 1.f;
  const B t = distance * gradient.inverseWidth, rise = Fma(t, -2.f, 3.f) * (t * t);
  if (nearest > 0.f && farthest < gradient.width) return rise;
  return Select(distance <= 0.f, 0.f, Select(distance >= gradient.width, 1.f, rise));
}

template <class B>
[[gnu::always_inline]] inline B Cover(const RadialGradient::Interpreted& gradient, const B& x, const B& y) {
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

// Rises from the start of a range to the plateau, and falls behind it. An end without a slope lies inside.
struct RangeCover {
  template <class Range>
  explicit RangeCover(const Range& range)
      : start(range.rangeStart), first(range.plateauStart), last(range.plateauEnd), end(range.rangeEnd) {}

  template <class B>
  B operator()(const B& value) const {
    const bool rises = start != first, falls = last != end;
    const B rising = (value - start) * (1 / (first - start)), falling = (end - value) * (1 / (end - last));
    if (rises && falls) return Clamp(Select(value < first, rising, falling), 0.f, 1.f);
    return Select((value < start) | (value > end), 0.f,
                  rises || falls ? Clamp(rises ? rising : falling, 0.f, 1.f) : 1.f);
  }

  float start, first, last, end;
};

// The same for a hue.
template <class B>
[[gnu::always_inline]] inline B CoverHue(const HueMask::Interpreted& mask, const B& hue) {
  const auto turned = [&](float limit) { return Select(hue < mask.wrapHue, limit - 360.f, limit); };
  const auto [lowest, highest] = std::minmax({mask.rangeStart, mask.plateauStart, mask.plateauEnd, mask.rangeEnd});
  if (!Any((hue >= turned(lowest)) & (hue <= turned(highest)))) return 0.f;

  const B first = turned(mask.plateauStart), last = turned(mask.plateauEnd);
  if (All((hue >= first) & (hue <= last))) return 1.f;
  const B start = turned(mask.rangeStart), end = turned(mask.rangeEnd);
  const auto isInside =
      ((hue >= first) & (hue <= last)) | ((start == first) & (hue == first)) | ((last == end) & (hue == end));
  const auto isRising = (hue >= start) & (hue < first), isFalling = (hue > last) & (hue <= end);
  const B slope = Select(isRising, hue - start, end - hue) / Select(isRising, first - start, end - last);
  return Select(isInside, 1.f, Select(isRising | isFalling, slope, 0.f));
}

// Of the three planes of a reference image.
template <class B>
[[gnu::always_inline]] inline B Cover(const HueMask::Interpreted& mask, const Pix::RGB<B>& planes) {
  const auto& [mean, blueMinusGreen, redMinusGreen] = planes;
  const B green = (3.f * mean - 2.f * (blueMinusGreen + redMinusGreen)) * (1 / (3 * kWhite<>));
  const B blue = green + blueMinusGreen * (2 * kPerCode), red = green + redMinusGreen * (2 * kPerCode);
  const B coverage = CoverHue(mask, GetHue(Pix::RGB<B>{red, green, blue}));
  if (All(coverage == 0.f)) return 0.f;

  const B highest = Max(Max(red, green), blue), range = highest - Min(Min(red, green), blue);
  const B full = 4.f * highest / (3.f * highest + 1.f);  // the range of a pure colour
  const B saturation = Select(full == 0.f, 0.f, range / full);
  const B greyness = (1.f - saturation) / (20.f * saturation + 1e-6f), squared = greyness * greyness;
  return coverage * (1.f / (1.f + squared * squared));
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
