#include "BacklitPicture.h"

#include <array>
#include <cmath>
#include <stdexcept>
#include <vector>

#include "Emendo/LightingV3.h"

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

ORVImage MakeGrey(const Orv::Size& size) {
  ORVImage image;
  if (!ORVImage_Create(&image, size, Orv::kSampleType16s, Orv::kSampleLayoutY))
    throw std::runtime_error("No memory for the luminance");
  return image;
}

}  // namespace

void MakeBacklit(const ORVImage& input, ORVImage& output) {
  const auto gains = Table<float>([](int code) { return std::pow(code / 32767., 1.3) + 0.02; });
  const Orv::Rect all = input.GetValidRect();
  ORVImage luminance = MakeGrey(input.GetSize());
  Orv::LightingV3::ComputeLuminanceAndApplyTC_throws<2>(input, all, kLuminanceWeights, kSameCodes.data(), luminance);
  Orv::LightingV3::ApplyGain_throws<2>(input, luminance, all, gains.data(), nullptr, nullptr, output);
}

void OpenShadows(const ORVImage& input, ORVImage& output) {
  ORVImage backlit;
  if (!ORVImage_Create(&backlit, &input)) throw std::runtime_error("No memory for the backlit picture");
  MakeBacklit(input, backlit);

  // The darker the surroundings of a pixel, the brighter it gets.
  const auto gains = Table<float>([](int code) { return 1 + 5 * std::exp(-code / 4000.); });
  Orv::LightingV3Mask mask(std::make_shared<ORVTileImage>(MakeGrey(input.GetSize())),
                           std::make_shared<ORVTileImage>(MakeGrey(input.GetSize())));
  const Orv::Rect all = input.GetValidRect();
  Orv::LightingV3::ApplyGlobalLightingV3_throws<2>(backlit, all, all, kLuminanceWeights, kSameCodes.data(), 40,
                                                   gains.data(), nullptr, nullptr, mask, output);
}
