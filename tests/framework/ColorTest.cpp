/*
 * Converts six colours from RGB to HSL and from HSL to RGB, each way from the table's own values.
 */
#include "OrvFramework/Color.h"

#include <gtest/gtest.h>

namespace Orv {
namespace {

TEST(Color, KnowsHueSaturationAndLightness) {
  // Hue is a fraction of the full circle, so 330 degrees are 11/12. Grey gets hue 0.
  const struct {
    std::array<float, 3> rgb, hsl;
  } cases[] = {{{1, 0, 0}, {0, 1, 0.5f}},           {{1, 0, 0.5f}, {11 / 12.f, 1, 0.5f}},
               {{0, 0.5f, 0}, {1 / 3.f, 1, 0.25f}}, {{0.5f, 0.5f, 1}, {2 / 3.f, 1, 0.75f}},
               {{0.3f, 0.3f, 0.3f}, {0, 0, 0.3f}},  {{0.25f, 0.5f, 0.5f}, {0.5f, 1 / 3.f, 0.375f}}};
  for (const auto& [rgb, hsl] : cases)
    for (std::size_t i = 0; i < 3; ++i) {
      EXPECT_NEAR(Color::RGBToHSL(rgb)[i], hsl[i], 1e-6) << rgb[0] << " " << rgb[1] << " " << rgb[2];
      EXPECT_NEAR(Color::HSLToRGB(hsl)[i], rgb[i], 1e-6) << hsl[0] << " " << hsl[1] << " " << hsl[2];
    }
}

}  // namespace
}  // namespace Orv
