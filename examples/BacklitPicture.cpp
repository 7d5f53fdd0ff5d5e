/*
 * Darkens a picture by a gain that depends on its luminance, then shows how the lighting
 * correction opens the shadows again. OpenShadows calls MakeBacklit itself, so both pictures start
 * from the same input.
 */
#include <array>
#include <cmath>

#include "Emendo/LightingV3.h"
#include "Pictures.h"

namespace {

// The weights add up to 1, so a grey pixel's luminance is its own code.
constexpr std::array kLuminanceWeights{0.3f, 0.59f, 0.11f};
// Each code maps to itself, for calls that want a curve where none is needed.
const Orv::Lut kSameCodes = MakeTable<int>(32768, [](int code) { return code; });

void MakeBacklit(const ORVImage& input, ORVImage& output) {
  // White keeps its light with a gain of 1.02, a middle code of 16384 gets 0.43, and black 0.02.
  const Orv::Lut gains = MakeTable<float>(32768, [](int code) { return std::pow(code / 32767., 1.3) + 0.02; });
  const Orv::Rect all = input.GetValidRect();
  ORVImage luminance = MakeGrey(all);
  Orv::LightingV3::ComputeLuminanceAndApplyTC_throws<2>(input, all, kLuminanceWeights, kSameCodes.BufferAs<int>(),
                                                        luminance);
  Orv::LightingV3::ApplyGain_throws<2>(input, luminance, all, gains.BufferAs<float>(), nullptr, nullptr, output);
}

void OpenShadows(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  ORVImage backlit = MakeColour(all);
  MakeBacklit(input, backlit);

  // The darker the surroundings of a pixel, the brighter it gets.
  const Orv::Lut gains = MakeTable<float>(32768, [](int code) { return 1 + 5 * std::exp(-code / 4000.); });
  Orv::LightingV3Mask mask(std::make_shared<ORVTileImage>(MakeGrey(all)),
                           std::make_shared<ORVTileImage>(MakeGrey(all)));
  // The gains run from 6 for black over 2.8 at code 4000 to nearly 1 for white.
  Orv::LightingV3::ApplyGlobalLightingV3_throws<2>(backlit, all, all, kLuminanceWeights, kSameCodes.BufferAs<int>(), 40,
                                                   gains.BufferAs<float>(), nullptr, nullptr, mask, output);
}

const Picture pictures[] = {{"backlit", "LightingV3.h", "exposed for the sky: all else lies in the dark", MakeBacklit},
                            {"backlit-opened", "LightingV3.h", "the same with opened shadows", OpenShadows}};

}  // namespace
