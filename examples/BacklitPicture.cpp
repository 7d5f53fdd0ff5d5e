#include <array>
#include <cmath>
#include <vector>

#include "Emendo/LightingV3.h"
#include "Pictures.h"

namespace {

// A value for each code.
template <class T, class F>
std::vector<T> Table(F value) {
  std::vector<T> table(32768);
  for (int code = 0; code < 32768; ++code) table[code] = T(value(code));
  return table;
}

constexpr std::array kLuminanceWeights{0.3f, 0.59f, 0.11f};
const std::vector<int> kSameCodes = Table<int>([](int code) { return code; });

// The picture exposed for its sky: whatever is not as bright lies in the dark.
void MakeBacklit(const ORVImage& input, ORVImage& output) {
  const auto gains = Table<float>([](int code) { return std::pow(code / 32767., 1.3) + 0.02; });
  const Orv::Rect all = input.GetValidRect();
  ORVImage luminance = MakeGrey(all);
  Orv::LightingV3::ComputeLuminanceAndApplyTC_throws<2>(input, all, kLuminanceWeights, kSameCodes.data(), luminance);
  Orv::LightingV3::ApplyGain_throws<2>(input, luminance, all, gains.data(), nullptr, nullptr, output);
}

// The same after the lighting correction.
void OpenShadows(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  ORVImage backlit = MakeColour(all);
  MakeBacklit(input, backlit);

  // The darker the surroundings of a pixel, the brighter it gets.
  const auto gains = Table<float>([](int code) { return 1 + 5 * std::exp(-code / 4000.); });
  Orv::LightingV3Mask mask(std::make_shared<ORVTileImage>(MakeGrey(all)),
                           std::make_shared<ORVTileImage>(MakeGrey(all)));
  Orv::LightingV3::ApplyGlobalLightingV3_throws<2>(backlit, all, all, kLuminanceWeights, kSameCodes.data(), 40,
                                                   gains.data(), nullptr, nullptr, mask, output);
}

const Picture pictures[] = {{"backlit", MakeBacklit}, {"backlit-opened", OpenShadows}};

}  // namespace
