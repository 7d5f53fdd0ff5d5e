/*
 * Compares DomainTable, which looks up 16 colours at once in a three-dimensional table, with a
 * scalar version of the same arithmetic. LookUp repeats each rounding step, since the test asks
 * for equal floats and not for close ones; rewriting a formula there in an equivalent form can
 * break it. Random tables with one, three and four components per cell go through both kinds of
 * interpolation.
 */
#include "color/DomainTable.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace Orv {
namespace {

// One component of a colour, with every step rounded as it must be.
float LookUp(const Lut3D::StorageWithInputDomain& table, const std::array<float, 3>& color, std::size_t component,
             bool isTetrahedral) {
  const std::size_t components = table.GetComponentsPerCell();
  // A table with one component gives the same value to all three channels.
  const float* cell = table.GetData().data() + (components == 1 ? 0 : component);
  std::array<float, 3> f;
  std::array<std::size_t, 3> steps;
  std::size_t stride = components;
  for (std::size_t i = 0; i < 3; ++i) {
    const float low = table.GetLowerBounds()[i], high = table.GetUpperBounds()[i];
    const std::size_t last = table.GetShape()[i] - 1;
    // The scale is computed first and then multiplied, because another order may round
    // differently. The first axis varies fastest, so the stride starts at one cell and grows by
    // the length of each axis.
    const float x = (std::clamp(color[i], low, high) - low) * (float(last) / (high - low));
    f[i] = x - std::floor(x);
    cell += std::size_t(x) * stride;
    // On the last node the step is 0, so no read goes past the axis. With four nodes and the upper
    // bound as input, x is 3 and the fraction is 0.
    steps[i] = std::size_t(x) < last ? stride : 0;
    stride *= last + 1;
  }
  const auto [r, g, b] = steps;
  if (!isTetrahedral) {
    const auto blend = [](float t, float from, float to) { return (1 - t) * from + t * to; };
    const auto blue = [&](std::size_t i) { return blend(f[2], cell[i], cell[i + b]); };
    return blend(f[0], blend(f[1], blue(0), blue(g)), blend(f[1], blue(r), blue(r + g)));
  }
  const float most = std::max({f[0], f[1], f[2]}), least = std::min({f[0], f[1], f[2]});
  const float middle = f[0] + f[1] + f[2] - most - least;
  // On a tie the first axis wins. The choice matters although the weight between tied axes should
  // be 0: middle comes from a rounded sum and may leave a tiny rest. Ties for the least fraction
  // depend on the number of components for the same reason.
  const std::size_t first = f[0] == most ? r : f[1] == most ? g : b;
  const std::size_t last = components == 4 ? (f[0] == least   ? r
                                              : f[1] == least ? g
                                                              : b)
                                           : (f[2] == least   ? b
                                              : f[1] == least ? g
                                                              : r);
  // Walks from the lower corner to the upper one, along the axis with the largest fraction first.
  // Fractions of 0.7, 0.2 and 0.5 weigh the corners 0, r, r + b and r + g + b by 0.3, 0.2, 0.3 and
  // 0.2.
  return (1 - most) * cell[0] + (most - middle) * cell[first] + (middle - least) * cell[r + g + b - last] +
         least * cell[r + g + b];
}

TEST(DomainTable, InterpolatesToTheLastBit) {
  std::mt19937 random(1);
  const auto any = [&] { return float(random() % 10007) / 10006; };
  for (const std::uint64_t components : {1, 3, 4}) {
    Lut3D::StorageWithInputDomain table({4, 5, 3}, components, {0, -0.25f, 0.1f}, {1, 1, 0.9f});
    for (float& value : table.GetData()) value = any();
    const DomainTable lookUp(table);
    for (int round = 0; round < 200; ++round) {
      Pix::RGB<Pix::F16> colors;
      for (int i = 0; i < 16; ++i) {
        const float x = any();  // in every second colour all axes have about the same fraction
        // The factors undo each axis's scale: 0.3125 * 4 / 1.25 = 1 and 0.4 * 2 / 0.8 = 1, so all
        // three positions are about x and rounding decides the ties. Free values on the third axis
        // may also fall outside 0.1 to 0.9 and get clamped.
        for (std::size_t m = 0; m < 3; ++m)
          colors[m].Set(i, i % 2 ? any() : std::array{x / 3, -0.25f + x * 0.3125f, 0.1f + x * 0.4f}[m]);
      }
      for (const bool isTetrahedral : {false, true}) {
        // The toggle changes after lookUp was built, so it must take effect at the call. It is
        // global, hence the reset at the end.
        FeatureToggles::Set(FeatureToggles::Key(26), isTetrahedral);
        const auto values = lookUp(colors);
        for (int i = 0; i < 16; ++i)
          for (std::size_t m = 0; m < 3; ++m)
            ASSERT_EQ(values[m][i], LookUp(table, {colors[0][i], colors[1][i], colors[2][i]}, m, isTetrahedral))
                << components << " " << isTetrahedral;
      }
    }
  }
  FeatureToggles::Set(FeatureToggles::Key(26), false);
}

}  // namespace
}  // namespace Orv
