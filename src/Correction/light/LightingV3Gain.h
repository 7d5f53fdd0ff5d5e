#pragma once

#include "pix/BatchMath.h"
#include "shared/Codes.h"

// Brightening without clipped highlights and without shifted hues. Values are codes.

namespace Orv::LightingV3 {

inline constexpr float kKnee = 0.75f;  // of white; what a gain keeps below it is in proportion

// A code after a gain. Above the knee a curve takes over that starts with the same slope and carries full scale before
// the gain to full scale after it.
template <class B>
B BrightenWithKnee(const B& code, const B& gain) {
  const B value = code * kPerCode * gain, above = value - kKnee;
  const B bend = (gain - kKnee) * (1 - kKnee);
  const B curve = bend * above / ((gain - 1.f) * above + bend) + kKnee;
  return Select((value <= kKnee) | (gain <= 1.f), value, curve) * kWhite<>;
}

// The gain that takes one code to another along this curve.
template <class B>
B FindGain(const B& from, const B& to) {
  constexpr float kSmallest = 4 / kWhite<>;
  const B low = Clamp(from * kPerCode, kSmallest, 1.f);
  const B high = Clamp(to * kPerCode, 0.f, 1 - kSmallest);
  const B ratio = high / low;
  const auto isBelowKnee = (high <= kKnee) | (high <= low);
  if (All(isBelowKnee)) return ratio;
  const B b = (low - high) * (2 * kKnee) + (1.f - low) * (kKnee * kKnee + high), c = kKnee * (1.f - high);
  const B root = Sqrt(Max(b * b - 4.f * low * c * c, 0.f));
  return Select(isBelowKnee, ratio, (root + b) / (2.f * low * (1.f - high)));
}

// Multiplies a colour. Where that would take it beyond the knee, its highest channel and a tone near its lowest follow
// the curve, and the middle channel keeps its place between the others, so that the hue stays.
template <class B>
Pix::RGB<B> ApplyGainWithHighlightCompression(const Pix::RGB<B>& color, const B& gain) {
  const Pix::RGB<B> product = gain * color;
  const auto isBelowKnee = (Highest(product) <= kKnee * kWhite<>) | (gain <= 1.f);
  if (All(isBelowKnee)) return product;

  constexpr float kTone = 0.11f;  // from the lowest to the highest channel
  const auto [low, middle, high, steps] = SortRGB(color);
  const B newTone = BrightenWithKnee((high - low) * kTone + low, gain), newHigh = BrightenWithKnee(high, gain);
  const B newLow = newTone - (newHigh - newTone) * (kTone / (1 - kTone));
  const B place = (middle - low) / (Select(low == high, high + 1.f, high) - low);
  return Select(isBelowKnee, product, UnsortRGB<B>({newLow, place * (newHigh - newLow) + newLow, newHigh}, steps));
}

}  // namespace Orv::LightingV3
