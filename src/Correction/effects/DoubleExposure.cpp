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

// Codes are the square roots of light.
Color ToLight(const Color& codes, float gain) {
  return Pix::PerChannel(codes, [gain](const F16& code) {
    const F16 root = code * (1 / kWhite<Code>);
    return root * root * gain;
  });
}

// Light is drawn in softly, so that 1 becomes 0.9 and 1.5 white, and the middle is steepened by a power from either
// end. Each step of a power waits for the one before. All colours of a batch at once fill the time, and so do two
// kernels: the first finds the exponent of 2, which is positive where the power counts from white.
using Samples = Pix::Batch<float, 6, 8>;

Color FindExponents(const Color& light) {
  const Samples x = Min(std::bit_cast<Samples>(light), 1.5f), shoulder = (-0.46666655f * x + 1.3666666f) * x;
  const Samples fromEnd = Max(Min(shoulder, 1.f - shoulder), 1e-10f);  // too little for a code, but not for a logarithm
  const Samples exponent = 1.3f * Log2OfNormal(fromEnd * 2.f);
  return std::bit_cast<Color>(Select(shoulder < 0.5f, exponent, -exponent));
}

Color ToCodes(const Color& exponents) {
  const auto exponent = std::bit_cast<Samples>(exponents);
  const auto isDark = exponent < 0.f;
  const Samples power = Exp2OfSmall(-Abs(exponent));
  return std::bit_cast<Color>(Sqrt(Fma(power, Select(isDark, 0.5f, -0.5f), Select(isDark, 0.f, 1.f))) * kWhite<Code>);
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

  const auto pictures = Pix::Zip(Pix::MakeGroup<3, 1>(first), Pix::MakeGroup<3, 1>(second));
  const auto light = Pix::Kernel<F16>(pictures, [=](const auto& at) {
    const Color below = ToLight(Plane<0>(at), gain), above = ToLight(Plane<1>(at), gain);
    if (mode == BlendingMode::kNormal) return Lerp(opacity, below, above);
    const Color blended = blend(below, above);
    return opacity <= 0.5f ? Lerp(2 * opacity, below, blended) : Lerp(2 * opacity - 1, blended, above);
  });
  const auto exponents = Pix::Kernel<F16>(light, [](const auto& at) { return FindExponents(at()); });
  const auto exposed = Pix::Kernel<F16>(exponents, [](const auto& at) { return ToCodes(at()); });
  Pix::ProcessRegion(exposed, Pix::MakeGroup<3, 1>(destination));
}

template EMENDO_API decltype(ApplyDoubleExposure<2>) ApplyDoubleExposure<2>;

}  // namespace Orv::DoubleExposure
