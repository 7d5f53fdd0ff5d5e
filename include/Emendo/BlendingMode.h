#pragma once

#include <array>
#include <ostream>
#include <string>
#include <vector>

namespace Orv {

// How a picture is combined with the one that it is laid onto. Hosts store the numbers.
enum class BlendingMode : int {
  kNormal,
  kMultiply,
  kScreen,
  kScreen2,  // the upper picture counts twice
  kDarken,
  kLighten,
  kDifference,
  kExclusion,
  kOverlay,
  kHue,
  kSaturation,
  kLuminosity,
  kColor,
  kColorBurn,
  kColorDodge,
  kSoftLight,
  kHardLight,
  kRelighten,  // darkens like HardLight, brightens by a power that keeps black and white
};

// In the order of the modes. Corrections refuse a mode without a name.
inline constexpr std::array kBlendingModeNames = {
    "Normal", "Multiply",   "Screen",     "Screen2", "Darken",    "Lighten",    "Difference", "Exclusion", "Overlay",
    "Hue",    "Saturation", "Luminosity", "Color",   "ColorBurn", "ColorDodge", "SoftLight",  "HardLight", "Relighten"};

inline std::vector<std::string> GetBlendingModeNames() {
  return {kBlendingModeNames.begin(), kBlendingModeNames.end()};
}

// Writes the name; nothing for a number that is no mode.
inline std::ostream& operator<<(std::ostream& stream, const BlendingMode& mode) {
  const auto number = std::size_t(mode);
  return number < kBlendingModeNames.size() ? stream << kBlendingModeNames[number] : stream;
}

}  // namespace Orv
