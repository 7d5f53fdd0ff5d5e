#pragma once

#include "Emendo/ColorRendering.h"
#include "Emendo/ColorSpaceTransform.h"
#include "pix/BatchMath.h"
#include "shared/FloatTable.h"

// Curves that shape colours from 0 to 1. On a whole colour they keep the hue: its lowest and its highest channel follow
// the curve, and the middle one keeps its place between them.

namespace Orv::ColorRendering {

// From low, where it is 0, to high, where it is 1.
template <class B>
B FindPlace(const B& low, const B& middle, const B& high) {
  return (middle - low) / Max(high - low, std::numeric_limits<float>::epsilon());
}

template <class B, class Curve>
Pix::RGB<B> ApplyHuePreserving(const Pix::RGB<B>& color, const Curve& curve) {
  const auto [low, middle, high, steps] = SortRGB(color);
  const B first = curve(low), last = curve(high);
  return UnsortRGB<B>({first, Lerp(FindPlace(low, middle, high), first, last), last}, steps);
}

template <class B>
B NakaRushton(const B& x) {
  return x * 11.f / (x * 10.f + 1.f);
}

template <class B>
B InverseNakaRushton(const B& y) {
  constexpr float k = 1.f / 11, kBeforePole = 1.0999999f;
  const B x = Min(B(kBeforePole), y);
  return x * k / (x * (k - 1) + 1.f);
}

// The middle channel keeps its place between the roots of the other two, on the side of the linear colours. These must
// not be darker than black.
template <class B>
Pix::RGB<B> NakaRushtonHuePreserving(const Pix::RGB<B>& color) {
  const auto [low, middle, high, steps] = SortRGB(color);
  const B first = NakaRushton(low), last = NakaRushton(high);
  return UnsortRGB<B>({first, Lerp(FindPlace(Sqrt(low), Sqrt(middle), Sqrt(high)), first, last), last}, steps);
}
template <class B>
Pix::RGB<B> InverseNakaRushtonHuePreserving(const Pix::RGB<B>& color) {
  const auto [low, middle, high, steps] = SortRGB(color);
  const B first = InverseNakaRushton(low), last = InverseNakaRushton(high);
  const B root = Lerp(FindPlace(low, middle, high), Sqrt(first), Sqrt(last));
  return UnsortRGB<B>({first, root * root, last}, steps);
}

// In stops: with this exposure raw pictures stay as bright as they are.
inline constexpr float kNeutralRawExposure = 0.84f;

template <class B>
B ApplyBrightnessCurve(const Details::BrightnessData& curve, const B& x) {
  const B t = x - curve.kneeX;
  const B numerator = t * curve.rollOffNumerator + curve.clipY - curve.kneeY;
  const B denominator = t * curve.rollOffDenominator + curve.clipX - curve.kneeX;
  return Select(x < curve.kneeX, x * curve.gain, numerator * t / denominator + curve.kneeY);
}
template <class B>
Pix::RGB<B> ApplyBrightnessCurveHuePreserving(const Details::BrightnessData& curve, const Pix::RGB<B>& color) {
  return ApplyHuePreserving(color, [&](const B& x) { return ApplyBrightnessCurve(curve, x); });
}

// Gamma 2.2. Nothing is darker than black, which has no power.
template <class B>
B EncodeGamma(const B& value) {
  return Pow(Max(value, 0.f), 1 / 2.2f);
}
template <class B>
Pix::RGB<B> EncodeGamma(const Pix::RGB<B>& color) {
  return PerChannel(color, [](const B& value) { return EncodeGamma(value); });
}
template <class B>
Pix::RGB<B> DecodeGamma(const Pix::RGB<B>& color) {
  return PerChannel(color, [](const B& value) { return Pow(value, 2.2f); });
}

// The curve of a colour profile, channel by channel.
template <class B>
Pix::RGB<B> ApplyProfileCurve(const ColorSpaceTransform::HomeMadeTransformData& transform, const Pix::RGB<B>& color) {
  return PerChannel(2047.f * color, FloatTable(transform.toneCurve.data(), 2047));
}

}  // namespace Orv::ColorRendering
