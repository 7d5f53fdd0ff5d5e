#pragma once

#include "Emendo/WhiteBalanceRAW.h"
#include "pix/BatchMath.h"
#include "shared/Codes.h"

// How highlights run into white. Colours are linear codes from 0 to 32767 before white balance; of a hue, only the
// ratios of its channels matter.

namespace Orv::WhiteBalanceRAW {

using Pix::F16;
using Color = Pix::RGB<F16>;

inline constexpr float kBright = 0.25f;  // of white; no channel of a darker colour is taken for clipped

inline F16 Nearest(const F16& v) { return Pix::Convert<float>(ConvertToInt(v)); }

// The channels of a hue as multiples of its lowest one.
inline Color Ratios(const Color& hue) {
  const Color visible = Clamp(hue, 1.f, kWhite<>);
  return 1.f / Lowest(visible) * visible;
}

// Leaves values below the knee alone, and bends those above so that they reach white at the limit.
inline F16 Bend(const F16& value, const F16& limit, const F16& knee) {
  const auto isBelow = value < knee;
  if (All(isBelow)) return value;
  const F16 above = value - knee;
  const F16 excess = above / (limit - knee) * (limit - kWhite<>);
  const F16 bent = (kWhite<> - knee) / (excess + kWhite<> - knee) * above + knee;
  return Select(value >= limit, F16(kWhite<>), Select(isBelow, value, Min(bent, kWhite<>)));
}

inline constexpr float kKnee = 0.75f;  // of white

// Multiplies a colour by the scales of the white balance. The limit of a channel is what it holds when the colour is so
// bright that its lowest channel is clipped too: that way all channels arrive at white together.
inline Color Balance(const Color& color, const Color& ratios, const Color& scales) {
  const Color limits = kWhite<> * ratios * scales;
  const F16 highest = Highest(limits), kneeByLimit = kKnee / highest;
  const auto balance = [&](int i) {
    auto isHighest = limits[i] == highest;  // the last one of several
    for (int later = i + 1; later < 3; ++later) isHighest = isHighest & (limits[later] < highest);
    const F16 knee = Select(isHighest, F16(kKnee), Min(limits[i] * kneeByLimit, kKnee));
    return Bend(scales[i] * color[i], limits[i], knee * Min(limits[i], kWhite<>));
  };
  return {balance(0), balance(1), balance(2)};
}

// The same for a colour that keeps its own hue.
inline Color Balance(const Color& color, const Color& scales) {
  // The highest channel bends from the knee on, earlier if the lowest is scaled down, and the others in proportion.
  // Where nothing comes near that, the scales are all there is to do.
  const Color visible = PerChannel(color, [](const F16& v) { return Max(v, 1.f); }), balanced = scales * visible;
  const F16 lowest = Lowest(balanced);
  if (All(Highest(balanced) * Max(lowest, Lowest(visible)) < 0.999f * kKnee * kWhite<> * lowest)) return scales * color;
  return Balance(color, Ratios(color), scales);
}

// A channel that may be clipped, raised to what another one tells together with the hue. It is never lowered.
inline F16 Raise(const F16& value, const F16& hue, const F16& other, const F16& otherHue, const F16& clipping) {
  if (All(clipping == 0.f)) return value;
  const F16 a = other * hue, b = value * otherHue;
  const F16 shift = Select(b < 1.f, 1.f, 0.f);  // away from 0 / 0
  return Max(((a + shift) / (b + shift) - 1.f) * clipping + 1.f, 1.f) * value;
}

// Estimates each channel from all three, trusting those most that are neither dark nor clipped.
inline Color EstimateFromOthers(const Color& color, const Color& hue, const Color& ratios) {
  const Color light = PerChannel(color, [](const F16& v) { return v / kWhite<>; });
  const Color clipping = PerChannel(light, [](const F16& v) {
    const F16 bright = Max(2.f * v - 1.f, 0.f);
    return bright * bright;
  });
  const Color trust = PerChannel(light, [](const F16& v) { return (v * v + 0.0001f) * 16.f * (1.f - v) * (1.f - v); });
  const auto estimate = [&](int i, int j, int k) __attribute__((always_inline)) {
    const F16 own = Select(light[i] > 0.8f, (light[i] - 0.8f) * 0.001f / (1 - 0.8f), F16(0x1p-23f));
    const auto from = [&](int other, int third) __attribute__((always_inline)) {
      const F16 raised = Raise(color[other], hue[other], color[third], hue[third], clipping[other]);
      return trust[other] * Raise(color[i], hue[i], raised, hue[other], clipping[i]);
    };
    return (own * ratios[i] * color[i] + from(j, k) + from(k, j)) / (own + trust[j] + trust[k]);
  };
  return {estimate(0, 1, 2), estimate(1, 0, 2), estimate(2, 0, 1)};
}

}  // namespace Orv::WhiteBalanceRAW
