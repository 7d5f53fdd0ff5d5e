#include "Emendo/DoubleExposure.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/BlendFormulas.h"
#include "shared/Codes.h"

namespace Orv::DoubleExposure {

namespace {

using Blending::Color;
using Pix::F16;
using Pix::F8;

using Code = std::uint16_t;

// Codes are the square roots of light. They come by colour, or as they lie in a row where colours don't matter.
template <class Samples>
Color ToLight(const Samples& codes, float gain) {
  return Pix::PerChannel(std::bit_cast<Color>(codes), [gain](const F16& code) {
    const F16 root = code * (1 / kWhite<Code>);
    return root * root * gain;
  });
}

// It is a long way back from light to codes, on which each step waits for the one before. The processor fills the time
// with other samples, but looks only some steps ahead. So many samples go a part of the way, one after the other, and
// then the next part.
using Stretch = Pix::Batch<float, 12, 8>;

template <class Step>
Stretch InTurn(const Step& step) {
  F8::Vec results[Stretch::kVectors];
#pragma clang loop unroll(disable)
  for (int i = 0; i < Stretch::kVectors; ++i) results[i] = step(i).v[0];
  return std::bit_cast<Stretch>(results);
}
F8 Part(const Stretch& stretch, int i) { return std::bit_cast<F8>(stretch.v[i]); }

// Light is drawn in softly, so that 1 becomes 0.9 and 1.5 white. Then a power from either end steepens the middle.
template <class At>
Stretch ToCodes(const At& at) {
  const auto light = at.template As<F8>();
  const Stretch drawnIn = InTurn([&](int i) {
    const F8 x = Min(light(i * F8::kPixels), 1.5f);
    return (2 * -0.46666655f * x + 2 * 1.3666666f) * x;  // twice as much: 1 is the middle
  });
  const Stretch fromEnd = InTurn([&](int i) {
    const F8 value = Part(drawnIn, i);
    return Max(Min(value, 2.f - value), 2e-10f);  // too little for a code, but not for a logarithm
  });
  const Stretch begun = InTurn([&](int i) { return BeginLog2(Part(fromEnd, i)); });
  const Stretch exponent = InTurn([&](int i) { return 1.3f * EndLog2(Part(fromEnd, i), Part(begun, i)); });
  return InTurn([&](int i) {
    const F8 power = HalfOfExp2(Part(exponent, i));
    return Sqrt(Select(Part(drawnIn, i) < 1.f, power, 1.f - power)) * kWhite<Code>;
  });
}

// The modes differ in this function alone. The batches are passed in registers.
template <BlendingMode mode>
[[gnu::regcall]] Color BlendBatch(Color a, Color b) {
  return Blending::Blend<mode>(a, b);
}

}  // namespace

template <int Variant>
void ApplyDoubleExposure(const ORVImage& a, const ORVImage& b, float gain, float opacity, BlendingMode mode,
                         ORVImage& out, const Rect& rect) {
  const auto first = Pix::InterleavedSamples<const Code, 3>(a, a.GetValidRect());
  const auto second = Pix::InterleavedSamples<const Code, 3>(b, b.GetValidRect());
  const auto destination = Pix::InterleavedSamples<Code, 3>(out, rect);
  const auto blend = Blending::SelectForMode(mode, [](auto constant) { return &BlendBatch<constant>; });

  const auto mix = [=](const auto& at) {
    const Color below = ToLight(Plane<0>(at), gain), above = ToLight(Plane<1>(at), gain);
    if (mode == BlendingMode::kNormal) return Lerp(opacity, below, above);
    const Color blended = blend(below, above);
    return opacity <= 0.5f ? Lerp(2 * opacity, below, blended) : Lerp(2 * opacity - 1, blended, above);
  };
  const auto expose = [&](const auto& light) {
    Pix::ProcessRegion(Pix::Kernel<Stretch>(light, [](const auto& at) { return ToCodes(at); }), destination);
  };
  if (Blending::MixesChannels(mode)) {
    const auto pictures = Pix::Zip(Pix::MakeGroup<3, 1>(first), Pix::MakeGroup<3, 1>(second));
    expose(Pix::Ungroup(
        Pix::Kernel<F16>(pictures, [=](const auto& at) { return std::bit_cast<Pix::Group<F16, 3>>(mix(at)); })));
  } else {
    using Samples = Pix::Batch<float, 6, 8>;
    expose(
        Pix::Kernel<Samples>(Pix::Zip(first, second), [=](const auto& at) { return std::bit_cast<Samples>(mix(at)); }));
  }
}

template EMENDO_API decltype(ApplyDoubleExposure<2>) ApplyDoubleExposure<2>;

}  // namespace Orv::DoubleExposure
