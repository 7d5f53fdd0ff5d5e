/*
 * Converts table cells to another colour space: codes are made linear with a power of 2.2,
 * multiplied by the matrix, compressed towards their luminance, clamped, and sent through the tone
 * curve back to codes. A cell's fourth component passes through unchanged.
 */
#include "Emendo/ColorManagement.h"
#include "color/CellRange.h"
#include "pix/BatchMath.h"
#include "shared/Codes.h"

namespace Orv::ColorManagement {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

F16 ToPower16(const F16& value) {
  const F16 power2 = value * value, power4 = power2 * power2, power8 = power4 * power4;
  return power8 * power8;
}

// Draws a colour towards its luminance when it lies outside the cube of colours from 0 to 1. How far away it lies is a
// smooth maximum over its channels: 1 on the surface of the cube.
Color Compress(const Color& color, const std::array<float, 3>& weights, float strength) {
  // Keeps the divisions below finite when the luminance is 0 or 1.
  constexpr float kLeast = 0x1p-16f;
  const Color inside = Clamp(color, 0.f, 1.f);
  const F16 luminance = weights[0] * inside[0] + weights[1] * inside[1] + weights[2] * inside[2];
  const F16 toBlack = -1.f / Max(luminance, kLeast), toWhite = 1.f / Max(1.f - luminance, kLeast);
  const auto [r, g, b] = PerChannel(color, [&](const F16& value) {
    // With luminance 0.5, both 1.25 and -0.25 lie at distance 1.5.
    return ToPower16((value - luminance) * Select(value < luminance, toBlack, toWhite));
  });
  const F16 distance = Sqrt(Sqrt(Sqrt(Sqrt(r + g + b))));
  // Distances up to 1 give a share of 1. At distance 1.5, strength 1 takes 1.25 to 1, and strength
  // 0.5 takes it to 1.1.
  const F16 share = 1.f / Max(F16(1.f), (distance - 1.f) * strength + 1.f);
  return PerChannel(color, [&](const F16& value) { return (value - luminance) * share + luminance; });
}

}  // namespace

template <int Variant>
void ApplyHomeMadeColorSpaceTransform_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                             const ColorSpaceTransform::HomeMadeTransformData& transformData,
                                             float compressionStrength, RenderingLUT& outputLUT) {
  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    const auto [r, g, b, rest] = at();
    const Color linear = PowRGB(kPerCode * Color{r, g, b}, 2.2f);
    const Color color = Compress(transformData.matrix * linear, transformData.luminanceWeights, compressionStrength);
    // Compression below full strength leaves colours outside, so they are clamped before becoming
    // table positions, where 2047 stands for 1.
    const Color toned = InterpolateLut1DRGB(2047.f * Clamp(color, 0.f, 1.f), transformData.toneCurve.data());
    return std::array{kWhite<> * toned[0], kWhite<> * toned[1], kWhite<> * toned[2], rest};
  });
}

template EMENDO_API decltype(ApplyHomeMadeColorSpaceTransform_throws<2>) ApplyHomeMadeColorSpaceTransform_throws<2>;

}  // namespace Orv::ColorManagement
