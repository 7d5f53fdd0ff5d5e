#pragma once

#include <limits>

#include "shared/HueMath.h"

// Colours as hue, chroma and luma: the hue in degrees, the chroma the distance between the highest and the lowest
// channel, the luma a weighted mean of the channels.

namespace Orv::HSL {

template <class B>
B GetChroma(const Pix::RGB<B>& color) {
  return Highest(color) - Lowest(color);
}

// Brings a hue back into the circle, from 0 to 360; the end is reached by rounding.
template <class B>
B WrapHue(const B& hue) {
  return hue - Floor(hue / 360.f) * 360.f;
}

// The chroma after a change of the saturation by -1 to 1. Neither greys nor pure colours get more of it.
template <class B>
B Saturate(const B& chroma, const B& saturation) {
  const B rest = 1.f - chroma, rest3 = rest * (rest * rest);
  return Select(saturation > 0.f, (rest - rest3 * rest3) * 0.5f, chroma) * saturation + chroma;
}

// The luma that the colours of a hue have with this chroma. `pure` is the purest of them.
template <class B>
struct LumaRange {
  LumaRange(const Pix::RGB<B>& pure, const B& chroma)
      : darkest(chroma * Luma(pure)), lightest(darkest + 1.f - chroma) {}
  B darkest, lightest;
};

// How far a colour follows a change of the lightness: greys not at all, pure colours fully.
template <class B>
B GetLightnessWeight(const B& chroma, float factor) {
  const B scaled = factor * chroma, rest = 1.f - chroma;
  return scaled * scaled / Max(rest * rest + scaled * scaled, std::numeric_limits<float>::min());
}

// The luma after a change of the lightness by -1 to 1.
template <class B>
B Lighten(const B& luma, const B& lightness, const B& weight, const LumaRange<B>& range) {
  const B reach = Select(lightness >= 0.f, range.darkest - luma, luma - range.lightest) + 1.f;
  return reach * lightness * weight + luma;
}

// The colour of a hue with this chroma and luma. Where there is none, chroma is given up until all channels lie between
// 0 and 1.
template <class B>
Pix::RGB<B> MakeColor(const Pix::RGB<B>& pure, const B& chroma, const B& luma) {
  const LumaRange<B> range(pure, chroma);
  const auto isTooLight = luma > range.lightest, isTooDark = luma < range.darkest;
  const B darkestChannel = luma - range.darkest;
  const B fittingChroma = Select(isTooLight, 1.f - darkestChannel, Select(isTooDark, chroma + darkestChannel, chroma));
  const B ownLuma = fittingChroma * Luma(pure);
  const B fittingLuma = Select(isTooLight, 1.f - fittingChroma + ownLuma, Select(isTooDark, ownLuma, luma));

  const Pix::RGB<B> color = fittingChroma * pure;
  return color + (fittingLuma - Luma(color));
}

}  // namespace Orv::HSL
