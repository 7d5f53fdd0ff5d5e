#pragma once

#include <algorithm>

#include "Emendo/ColorRendering.h"
#include "pix/BatchMath.h"
#include "pix/Check.h"

// Colours outside the range from 0 to 1 are drawn back into it, towards their grey. The distance from that grey is 1 on
// the surface of the range; a knee says what becomes of it. With a softness from 0 to 1 colours inside give way as
// well.

namespace Orv::ColorRendering {

inline float KneeWidth(float softness) { return (std::clamp(softness, 0.f, 1.f) + 0.01f) / 1.01f; }

// The factors of a distance n that lies in the knee, from `start` to `end`.
struct QuadraticKnee {
  explicit QuadraticKnee(float softness) {
    const float width = KneeWidth(softness);
    start = 1 - width;
    end = 1 + width;
    slope = -0.25f / width;
    offset = end * -2 * slope;
    inverseTerm = end * end * slope + 1;
  }
  template <class B>
  B operator()(const B& n, const B& inverse) const {
    return n * slope + offset + inverse * inverseTerm;
  }
  float start, end, slope, offset, inverseTerm;
};

struct Power8Knee {
  explicit Power8Knee(float softness) {
    const float width = KneeWidth(softness), cube = width * width * width;
    start = 1 - width;
    end = 7 * width + 1;
    divisor = cube * cube * width * 0x1p24f;
  }
  template <class B>
  B operator()(const B& n, const B& inverse) const {
    const B d = n - end, d2 = d * d, d4 = d2 * d2;
    return (1.f - d4 * d4 / divisor) * inverse;
  }
  float start, end, divisor;
};

template <class B>
B GetGrey(const Pix::RGB<B>& color) {
  return 0.34375f * color[0] + 0.40625f * color[1] + 0.25f * color[2];
}

// For colours near the surface or beyond it, given by their distances from the grey.
template <class Knee, class B>
[[gnu::noinline]] Pix::RGB<B> DrawToGrey(const Knee& knee, const Pix::RGB<B>& distances, const B& grey) {
  constexpr float kLeast = 0x1p-16f;
  const B toBlack = -1.f / Max(grey, kLeast), toWhite = 1.f / Max(1.f - grey, kLeast);
  const auto [r, g, b] = PerChannel(distances, [&](const B& distance) {
    const B relative = distance * Select(distance < 0.f, toBlack, toWhite), square = relative * relative;
    return square * square;
  });
  const B n4 = r + g + b;
  const float start2 = knee.start * knee.start;
  B factor = 1.f;
  // Often all lie before the knee after all, and clearly enough for rounding not to matter.
  if (!All(n4 <= 0.999f * start2 * start2)) {
    const B n = Sqrt(Sqrt(n4)), inverse = 1.f / n;
    factor = Select(n <= knee.start, 1.f, Select(n >= knee.end, inverse, knee(n, inverse)));
  }
  return PerChannel(distances, [&](const B& distance) { return Clamp(distance * factor + grey, 0.f, 1.f); });
}

template <class Knee, class B>
[[gnu::always_inline]] inline Pix::RGB<B> CompressGamut(const Knee& knee, const Pix::RGB<B>& color) {
  const B grey = GetGrey(color);
  const Pix::RGB<B> distances = PerChannel(color, [&](const B& channel) { return channel - grey; });
  // Most colours lie well before the knee, and so inside the range, which only rounding may leave. Their distance is
  // less than 1.32 times that of any channel. An infinite grey isn't one of them: its difference is no number.
  const auto& [red, green, blue] = distances;
  const float most = knee.start / 1.32f;
  const auto isBefore =
      (Min(Min(red, green), blue) >= grey * -most) & ((1.f - grey) * most - Max(Max(red, green), blue) >= 0.f);
  if (knee.start < 0.01f || !All(isBefore)) return DrawToGrey(knee, distances, grey);
  return PerChannel(distances, [&](const B& distance) { return Min(distance + grey, 1.f); });
}

// Scales, and the gamut that their colours are drawn back into.
struct ScaledGamut {
  Matrix33<float> scales;
  Power8Knee knee;
};
inline std::optional<ScaledGamut> FindScaledGamut(const std::optional<RenderingScalesAndColorFilterData>& data) {
  if (!data) return {};
  PRECONDITION(data->scales && "Missing scales.");
  return ScaledGamut{*data->scales, Power8Knee(data->colorFilter)};
}

}  // namespace Orv::ColorRendering
