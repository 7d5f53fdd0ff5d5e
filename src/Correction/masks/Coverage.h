#pragma once

#include <algorithm>
#include <cmath>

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
  const float first = distance[0], last = distance[B::kPixels - 1];
  const float nearest = std::min(first, last), farthest = std::max(first, last);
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

// What lies between two hues. Colours of one hue lie in one direction from grey in the plane of blue and red minus
// green, so most of a picture is clearly inside or outside, and its hues need not be known.
class HueSector {
 public:
  HueSector() = default;  // nothing is clear, nor is it for half a turn and more
  HueSector(float first, float last) {
    if (first <= last && last - first < 180) first_ = FindDirection(first), last_ = FindDirection(last);
  }

  // Of the differences in codes.
  template <class B>
  bool IsClearOfAll(const B& blueMinusGreen, const B& redMinusGreen) const {
    return !Any(FindDepth(blueMinusGreen, redMinusGreen) >= -kClear);
  }
  template <class B>
  bool ClearlyHoldsAll(const B& blueMinusGreen, const B& redMinusGreen) const {
    return All(FindDepth(blueMinusGreen, redMinusGreen) >= kClear);
  }

 private:
  static constexpr float kClear = 1;  // far more than rounding moves a colour

  static std::array<float, 2> FindDirection(float hue) {
    const auto [r, g, b] = GetPureColor(Pix::Batch<float, 1, 1>(hue - std::floor(hue / 360) * 360));
    return {b[0] - g[0], r[0] - g[0]};
  }

  // How far inside of both ends a colour lies, but for a factor near 1.
  template <class B>
  B FindDepth(const B& blueMinusGreen, const B& redMinusGreen) const {
    return Min(Fma(redMinusGreen, first_[0], -first_[1] * blueMinusGreen),
               Fma(blueMinusGreen, last_[1], -last_[0] * redMinusGreen));
  }

  std::array<float, 2> first_{}, last_{};
};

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

// The same for a hue, as far as the colour has one. Takes the three planes of a reference image.
class HueCover {
 public:
  explicit HueCover(const HueMask::Interpreted& mask) : mask_(mask) {
    const auto [first, last] = std::minmax({mask.rangeStart, mask.plateauStart, mask.plateauEnd, mask.rangeEnd});
    range_ = HueSector(first, last);
    const float lowest = std::clamp(mask.wrapHue, 0.f, 360.f);  // of all hues
    if (mask.plateauStart >= lowest && mask.plateauEnd <= lowest + 360)
      plateau_ = HueSector(mask.plateauStart, mask.plateauEnd);
  }

  template <class B>
  [[gnu::always_inline]] inline B operator()(const Pix::RGB<B>& planes) const {
    const auto& [mean, blueMinusGreen, redMinusGreen] = planes;
    if (range_.IsClearOfAll(blueMinusGreen, redMinusGreen)) return 0.f;
    const B green = (3.f * mean - 2.f * (blueMinusGreen + redMinusGreen)) * (1 / (3 * kWhite<>));
    const B blue = green + blueMinusGreen * (2 * kPerCode), red = green + redMinusGreen * (2 * kPerCode);
    const Pix::RGB<B> color{red, green, blue};
    B coverage = 1.f;
    if (!plateau_.ClearlyHoldsAll(blueMinusGreen, redMinusGreen)) {
      coverage = Cover(GetHue(color));
      if (All(coverage == 0.f)) return 0.f;
    }
    const B highest = Highest(color), range = highest - Lowest(color);
    const B full = 4.f * highest / (3.f * highest + 1.f);  // the range of a pure colour
    const B saturation = Select(full == 0.f, 0.f, range / full);
    const B greyness = (1.f - saturation) / (20.f * saturation + 1e-6f), squared = greyness * greyness;
    return coverage * (1.f / (1.f + squared * squared));
  }

 private:
  template <class B>
  [[gnu::always_inline]] inline B Cover(const B& hue) const {
    const auto turned = [&](float limit) { return Select(hue < mask_.wrapHue, limit - 360.f, limit); };
    const B start = turned(mask_.rangeStart), end = turned(mask_.rangeEnd);
    const B first = turned(mask_.plateauStart), last = turned(mask_.plateauEnd);
    const auto isInside =
        ((hue >= first) & (hue <= last)) | ((start == first) & (hue == first)) | ((last == end) & (hue == end));
    const auto isRising = (hue >= start) & (hue < first), isFalling = (hue > last) & (hue <= end);
    const B slope = Select(isRising, hue - start, end - hue) / Select(isRising, first - start, end - last);
    return Select(isInside, 1.f, Select(isRising | isFalling, slope, 0.f));
  }

  HueMask::Interpreted mask_;
  HueSector range_, plateau_;
};

// 1 for the colour itself.
template <class B>
B MatchColor(const ColorSelectivity::Interpreted& selectivity, const Pix::RGB<B>& planes) {
  const auto& [reference, weights] = selectivity;
  const auto distance = [&](int i) { return weights[i] * Abs(planes[i] - float(reference[i])); };
  const B match = FallOff(distance(0) + distance(1) + distance(2));
  return match * match;
}

}  // namespace Orv::LMFv2
