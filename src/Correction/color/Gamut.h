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

template <class Knee, class B>
Pix::RGB<B> CompressGamut(const Knee& knee, const Pix::RGB<B>& color) {
  constexpr float kLeast = 0x1p-16f;
  const B grey = GetGrey(color);
  const auto draw = [&](const B& factor) {
    return PerChannel(color, [&](const B& channel) { return Clamp((channel - grey) * factor + grey, 0.f, 1.f); });
  };
  // Most colours lie well before the knee. Their distance is less than 1.32 times that of any channel.
  const float least = 1 - knee.start / 1.32f;
  const B lowest = Min(Min(color[0], color[1]), color[2]), highest = Max(Max(color[0], color[1]), color[2]);
  if (All((lowest >= grey * least) & (1.f - highest >= (1.f - grey) * least))) return draw(1.f);

  const B toBlack = -1.f / Max(grey, kLeast), toWhite = 1.f / Max(1.f - grey, kLeast);
  const auto [r, g, b] = PerChannel(color, [&](const B& channel) {
    const B distance = (channel - grey) * Select(channel < grey, toBlack, toWhite), square = distance * distance;
    return square * square;
  });
  const B n = Sqrt(Sqrt(r + g + b)), inverse = 1.f / n;
  const B factor = Select(n <= knee.start, 1.f, Select(n >= knee.end, inverse, knee(n, inverse)));
  return draw(factor);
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
