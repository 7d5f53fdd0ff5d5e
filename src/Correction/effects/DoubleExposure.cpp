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

// All colours of a batch at once: where each step waits for the one before, more values fill the time.
using Samples = Pix::Batch<float, 6, 8>;

// Codes are the square roots of light.
Samples ToLight(const Color& codes, float gain) {
  const Samples root = std::bit_cast<Samples>(codes) * (1 / kWhite<Code>);
  return root * root * gain;
}

// Draws light in softly, so that 1 becomes 0.9 and 1.5 white, and steepens the middle by a power from either end.
Color ToCodes(const Samples& light) {
  const Samples x = Min(light, 1.5f), shoulder = (-0.46666655f * x + 1.3666666f) * x;
  const Samples fromEnd = Max(Min(shoulder, 1.f - shoulder), 1e-10f);  // too little for a code, but not for a logarithm
  const auto isDark = shoulder < 0.5f;
  const Samples power = Exp2OfSmall(1.3f * Log2OfNormal(fromEnd * 2.f));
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
  const auto exposed = Pix::Kernel<F16>(pictures, [=](const auto& at) {
    const Samples below = ToLight(Plane<0>(at), gain), above = ToLight(Plane<1>(at), gain);
    if (mode == BlendingMode::kNormal) return ToCodes(Lerp(opacity, below, above));
    const auto blended = std::bit_cast<Samples>(blend(std::bit_cast<Color>(below), std::bit_cast<Color>(above)));
    return ToCodes(opacity <= 0.5f ? Lerp(2 * opacity, below, blended) : Lerp(2 * opacity - 1, blended, above));
  });
  Pix::ProcessRegion(exposed, Pix::MakeGroup<3, 1>(destination));
}

template EMENDO_API decltype(ApplyDoubleExposure<2>) ApplyDoubleExposure<2>;

}  // namespace Orv::DoubleExposure
