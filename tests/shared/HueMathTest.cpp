/*
 * Checks hues in degrees and the pure colors made from them. For {0, 8, 2} green leads, so the hue
 * is 120 + 60 * 2 / 8 = 135, and the pure color drops grey and brightness.
 */
#include "shared/HueMath.h"

#include <gtest/gtest.h>

namespace {

using Pix::F16;

TEST(HueMath, FindsHuesAndTheirPureColors) {
  const struct {
    std::array<float, 3> color;
    float hue;
    std::array<float, 3> pure;
  } cases[] = {
      {{0.5f, 0.5f, 0.5f}, 0, {1, 0, 0}},  // a grey has none
      {{8, 4, 0}, 30, {1, 0.5f, 0}},       {{4, 4, 2}, 60, {1, 1, 0}},
      {{0.25f, 1, 0.25f}, 120, {0, 1, 0}}, {{0, 8, 2}, 135, {0, 1, 0.25f}},
      {{0, 3, 3}, 180, {0, 1, 1}},         {{2, 0, 8}, 255, {0.25f, 0, 1}},
      {{4, 0, 4}, 300, {1, 0, 1}},         {{8, 0, 2}, 345, {1, 0, 0.25f}},
      {{1, 0, 1e-9f}, 360, {1, 0, 0}},  // rounded up
  };
  for (const auto& [color, hue, pure] : cases) {
    const Pix::RGB<F16> batch{F16(color[0]), F16(color[1]), F16(color[2])};
    const F16 found = Orv::GetHue(batch);
    EXPECT_EQ(found[7], hue);
    const auto [r, g, b] = Orv::GetPureColor(found);
    // A hue of 360 must give the same red as 0.
    EXPECT_EQ((std::array{r[7], g[7], b[7]}), pure) << hue;
  }
}

}  // namespace
