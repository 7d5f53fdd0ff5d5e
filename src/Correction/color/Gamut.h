#pragma once

#include <algorithm>
#include <cmath>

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

// Distances from a grey as parts of the ways from it to black and to white.
template <class B>
Pix::RGB<B> RelativeDistances(const Pix::RGB<B>& distances, const B& toBlack, const B& toWhite) {
  const B perBlack = -1.f / toBlack, perWhite = 1.f / toWhite;
  return PerChannel(distances,
                    [&](const B& distance) { return distance * Select(distance < 0.f, perBlack, perWhite); });
}
template <class B>
Pix::RGB<B> RelativeDistances(const Pix::RGB<B>& distances, const B& grey) {
  constexpr float kLeast = 0x1p-16f;
  return RelativeDistances<B>(distances, Max(grey, kLeast), Max(1.f - grey, kLeast));
}

// For colours near the surface or beyond it, given by their distances from the grey.
template <class Knee, class B>
[[gnu::noinline]] Pix::RGB<B> DrawToGrey(const Knee& knee, const Pix::RGB<B>& distances, const B& grey) {
  const Pix::RGB<B> parts = RelativeDistances(distances, grey), squares = parts * parts;
  const auto [r, g, b] = squares * squares;
  const B n = Sqrt(Sqrt(r + g + b)), inverse = 1.f / n;
  const B factor = Select(n <= knee.start, 1.f, Select(n >= knee.end, inverse, knee(n, inverse)));
  return Clamp(factor * distances + grey, 0.f, 1.f);
}

template <class Knee, class B>
[[gnu::always_inline]] inline Pix::RGB<B> CompressGamut(const Knee& knee, const Pix::RGB<B>& color) {
  const B grey = GetGrey(color);
  const Pix::RGB<B> distances = color - grey;
  // Most colours lie well before the knee, and so inside the range, which only rounding may leave. The distance is at
  // most the fourth root of 3 times that of the farthest channel, and a little more with rounding. An infinite grey
  // isn't one of them: its difference is no number.
  const float most = knee.start / (1.003f * std::sqrt(std::sqrt(3.f)));
  const auto isBefore = (Lowest(distances) >= grey * -most) & ((1.f - grey) * most - Highest(distances) >= 0.f);
  if (knee.start < 0.01f || !All(isBefore)) return DrawToGrey(knee, distances, grey);
  return PerChannel(distances, [&](const B& distance) { return Min(distance + grey, 1.f); });
}

// Towards the luminance of another colour space. The distance is a smooth maximum over the channels; with a strength of
// 1 colours outside end on the surface, with less beyond it.
template <class B>
Pix::RGB<B> DrawToLuminance(const std::array<float, 3>& weights, float strength, const Pix::RGB<B>& color) {
  const auto [red, green, blue] = Clamp(color, 0.f, 1.f);
  const B luminance = weights[0] * red + weights[1] * green + weights[2] * blue;
  const Pix::RGB<B> distances = color - luminance;
  Pix::RGB<B> powers = RelativeDistances(distances, luminance);
  for (int power = 1; power < 16; power *= 2) powers = powers * powers;
  const B n = Sqrt(Sqrt(Sqrt(Sqrt(powers[0] + powers[1] + powers[2]))));
  return 1.f / Max(B(1.f), (n - 1.f) * strength + 1.f) * distances + luminance;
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
