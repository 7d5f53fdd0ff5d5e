#include "Emendo/DoubleExposure.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/BlendFormulas.h"
#include "shared/Codes.h"

namespace Orv::DoubleExposure {

namespace {

using Blending::Color;
using Pix::F16;

using Code = std::uint16_t;
using Samples = Pix::F64;  // many, since each step of the tone curve waits for the one before

// Light is drawn in softly, so that 1 becomes 0.9, and white is reached at 1.43. Then a power from either end steepens
// the middle.
Samples ApplyToneCurve(const Samples& light) {
  const Samples x = Min(light, 1.5f), drawnIn = (-0.46666655f * x + 1.3666666f) * x;
  const Samples fromEnd = Max(2.f * Min(drawnIn, 1.f - drawnIn), 2e-10f);  // a logarithm needs more than 0
  const Samples power = 0.5f * Exp2(1.3f * Log2OfNormal(fromEnd));
  return Select(drawnIn < 0.5f, power, 1.f - power);
}

// Codes are the square roots of light.
Samples ToCodes(const Samples& light) { return Sqrt(light) * kWhite<Code>; }

// And back. They come by colour, or as they lie in a row where colours don't matter.
template <class Codes>
Color ToLight(const Codes& codes, float gain) {
  const Color roots = 1 / kWhite<Code> * std::bit_cast<Color>(codes);
  return gain * (roots * roots);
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
    const auto codes = Pix::Kernel<Samples>(light, [](const auto& at) { return ToCodes(ApplyToneCurve(at())); });
    Pix::ProcessRegion(codes, destination);
  };
  if (Blending::MixesChannels(mode)) {
    const auto pictures = Pix::Zip(Pix::MakeGroup<3, 1>(first), Pix::MakeGroup<3, 1>(second));
    expose(Pix::Ungroup(
        Pix::Kernel<F16>(pictures, [=](const auto& at) { return std::bit_cast<Pix::Group<F16, 3>>(mix(at)); })));
  } else {
    using Three = Pix::Batch<float, 6, 8>;  // as many samples as three channels have
    expose(Pix::Kernel<Three>(Pix::Zip(first, second), [=](const auto& at) { return std::bit_cast<Three>(mix(at)); }));
  }
}

template EMENDO_API decltype(ApplyDoubleExposure<2>) ApplyDoubleExposure<2>;

}  // namespace Orv::DoubleExposure
