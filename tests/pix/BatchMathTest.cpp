/*
 * Compares arithmetic on whole batches with known or scalar results, most of it for exact
 * equality. The results depend on where each step rounds, so a fused multiplication or a changed
 * order of additions shows up as a difference in the last bits. Inputs are laid out over the lanes
 * of a batch, so one call covers many cases, and the lanes are then read back one by one. Sorting
 * and unsorting share a record of the steps taken, and are checked against each other as well as
 * against a scalar sort.
 */
#include "pix/BatchMath.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace Pix {
namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();

std::uint32_t Bits(float value) { return std::bit_cast<std::uint32_t>(value); }

// The same bits, or neither a number.
testing::AssertionResult Same(float value, float expected) {
  // Comparing bits keeps 0 and -0 apart, which == would call equal. Two NaNs may differ in their
  // bits.
  if (Bits(value) == Bits(expected) || (std::isnan(value) && std::isnan(expected))) return testing::AssertionSuccess();
  return testing::AssertionFailure() << value << " (" << std::hex << Bits(value) << ") instead of " << expected;
}

TEST(BatchMath, PowersAreExactToTheLastBit) {
  // Not all of this agrees with std::pow, which returns 1 for 0 to the 0, infinity to the 0 and 1
  // to infinity, where NaN is expected here. It also keeps the sign of -0 to the power 3. Near the
  // lower end, 2 to the -126.4 still gives a subnormal number, while -127 already gives zero.
  const struct {
    float x, y, power;
  } cases[] = {
      // Worked out with exact fractions, rounded where the formula rounds. The first four change when a fused step is
      // not fused, or a sum is taken in another order.
      {1.323f, 8.88f, std::bit_cast<float>(0x41401E93)},
      {1.84f, 2.79f, std::bit_cast<float>(0x40AF627C)},
      {3.032f, -3.38f, std::bit_cast<float>(0x3CC0D125)},
      {0.023f, -8.83f, std::bit_cast<float>(0x5784F538)},
      {0.18f, 2.2f, std::bit_cast<float>(0x3CBC5C3C)},
      {0.73f, 1.f / 2.2f, std::bit_cast<float>(0x3F5DE0BC)},
      {10.f, 38.f, std::bit_cast<float>(0x7E9676C1)},
      {1.5e-40f, 0.5f, std::bit_cast<float>(0x1E675913)},
      {1e-45f, 0.5f, std::bit_cast<float>(0x1A3504EE)},
      {2.f, -126.4f, std::bit_cast<float>(0x00610166)},
      // The ends of the range.
      {2.f, -127.f, 0.f},
      {10.f, 39.f, kInfinity},
      {0.5f, 1e38f, 0.f},
      // Signs.
      {-8.f, 3.f, -512.f},
      {-8.f, 2.f, 64.f},
      {-8.f, 0.5f, NAN},
      {-2.f, -1.0000001f, NAN},
      {-2.f, kInfinity, kInfinity},
      {-0.5f, kInfinity, 0.f},
      {-kInfinity, 3.f, -kInfinity},
      {-kInfinity, -1.f, -0.f},
      // Zeros, ones and what is no number.
      {0.f, 3.f, 0.f},
      {-0.f, 3.f, 0.f},
      {-0.f, -3.f, kInfinity},
      {0.f, 0.f, NAN},
      {kInfinity, 0.f, NAN},
      {1.f, kInfinity, NAN},
      {1.f, 1e30f, 1.f},
      {-7.3f, 0.f, 1.f},
      {NAN, 2.f, NAN},
      {2.f, NAN, NAN},
  };
  F32 x, y;
  // Each case takes one lane of a single batch, so the table can't have more rows than F32 has
  // lanes.
  for (int i = 0; i < std::ssize(cases); ++i) x.Set(i, cases[i].x), y.Set(i, cases[i].y);
  const F32 powers = Pow(x, y), powersOfNormal = PowOfNormal(x, y);
  for (int i = 0; i < std::ssize(cases); ++i) {
    EXPECT_TRUE(Same(powers[i], cases[i].power)) << cases[i].x << " to the power " << cases[i].y;
    // The shorter function is only held to positive normal bases and normal results. The subnormal
    // power of -126.4 is therefore left out, as are zeros, infinities and NaN.
    if (std::isnormal(cases[i].x) && cases[i].x > 0 && std::isnormal(cases[i].power))
      EXPECT_EQ(powersOfNormal[i], cases[i].power) << cases[i].x << " to the power " << cases[i].y;
  }
}

TEST(BatchMath, BinaryLogarithmsAreExactToTheLastBit) {
  const std::pair<float, float> cases[] = {
      {3.368f, std::bit_cast<float>(0x3FE03E01)},
      {2.704f, std::bit_cast<float>(0x3FB7B133)},
      {0.18f, std::bit_cast<float>(0xC01E54E3)},
      {1.f, 0.f},
      {8.f, 3.f},
  };
  for (const auto& [x, logarithm] : cases) EXPECT_EQ(Log2OfNormal(F16(x))[7], logarithm) << x;

  // Between -125 and 125 the powers stay normal numbers, which the logarithm needs. The step of
  // 0.37 gives many different fractions.
  for (float exponent = -124.9f; exponent < 125; exponent += 0.37f) {
    const F16 power = Exp2(F16(exponent));
    // The error of a power is measured relative to its size, that of a logarithm as a plain
    // difference.
    EXPECT_NEAR(power[7] / std::exp2(exponent), 1, 1e-6);
    EXPECT_NEAR(Log2OfNormal(power)[7], exponent, 1e-5);
  }
}

TEST(BatchMath, MatricesRoundEveryProductAndAddFromTheLeft) {
  // The exact square is 1 + 2^-11 + 2^-24, and the last term is half a unit, so it is rounded
  // away. Then a * a - square is 0 when the product is rounded first, but 2^-24 when it is fused
  // with the subtraction.
  const float a = 1.f + 0x1p-12f, square = a * a;
  const Matrix33<float> matrix{{a, -1.f, 0.f,  // a fused product would leave a rest
                                1e8f, -1e8f, 1.f, 0.f, 0.f, 2.f}};
  const auto [r, g, b] = matrix * RGB<F8>{a, square, 3.f};
  EXPECT_EQ(r[0], 0.f);
  // Floats near 1e8 are 8 apart, so a 3 added to one of the products would be lost. It survives
  // only if the large products are subtracted first.
  EXPECT_EQ(g[7], (1e8f * a - 1e8f * square) + 3.f);
  EXPECT_EQ(b[3], 6.f);
}

TEST(BatchMath, ClampTakesNotANumberForTheLowerBound) {
  const auto [r, g, b] = Clamp(RGB<F8>{NAN, -3.f, 7.f}, 0.25f, 1.f);
  EXPECT_EQ(r[0], 0.25f);
  EXPECT_EQ(g[0], 0.25f);
  EXPECT_EQ(b[0], 1.f);
}

TEST(BatchMath, SortsChannelsAndPutsThemBack) {
  const float values[] = {-1.f, 0.f, -0.f, 1.f};  // the zeros are equal, yet can be told apart
  for (const float first : values) {
    RGB<F16> color = {first};
    // The second and third channels run through all 16 pairs of values, and with the loop over the
    // first every one of the 64 triples is tried, ties included.
    for (int i = 0; i < 16; ++i) color[1].Set(i, values[i / 4]), color[2].Set(i, values[i % 4]);

    const auto [low, middle, high, steps] = SortRGB(color);
    const auto back = UnsortRGB({low, middle, high}, steps);
    // Unsorting 0, 1, 2 tells each channel its place in the order. For the color (0, -0, -1) that
    // is (1, 2, 0).
    const auto ranks = UnsortRGB<F16>({0.f, 1.f, 2.f}, steps);
    // Given the steps, the sort repeats them on other values, so the ranks must come back as 0, 1,
    // 2.
    const auto again = SortRGB(ranks, steps);
    for (int i = 0; i < 16; ++i) {
      const std::array sorted = {low[i], middle[i], high[i]};
      std::array order = {0, 1, 2};
      // Pairing the value with its channel makes equal values keep their channel order. 0 and -0
      // count as equal here, and Same then shows whether they were exchanged.
      std::ranges::sort(order, {}, [&](int channel) { return std::pair(color[channel][i], channel); });
      for (int rank = 0; rank < 3; ++rank) {
        EXPECT_TRUE(Same(sorted[rank], color[order[rank]][i]));
        EXPECT_EQ(ranks[order[rank]][i], float(rank));
        EXPECT_EQ(again[rank][i], float(rank));
        EXPECT_TRUE(Same(back[rank][i], color[rank][i]));
      }
    }
  }
}

TEST(BatchMath, ReadsTablesOfColorsBetweenTheirCells) {
  std::mt19937 random(1);
  // Four components for each of 65 nodes along three axes. The generator has a fixed seed, so the
  // table is the same in every run.
  std::vector<float> cells(65 * 65 * 65 * 4);
  for (float& value : cells) value = float(random() % 32768);

  RGB<F16> positions;
  // The first three lanes sit at 0, 31.5 and 63 on all axes. No position exceeds 63, because the
  // node after it is read too, and 64 is the last.
  for (F16& channel : positions)
    for (int i = 0; i < 16; ++i)  // the last eight lie in one cell
      channel.Set(i, i < 3 ? float(i * 31.5f) : float(random() % (i < 8 ? 63000 : 1000)) / 1000.f);
  const auto components = TrilinearLookup<4>(positions, cells.data(), 65, 65);

  for (int i = 0; i < 16; ++i)
    for (int component = 0; component < 4; ++component) {
      const float r = positions[0][i], g = positions[1][i], b = positions[2][i];
      const auto blend = [](float position, auto at) {
        const float f = position - std::floor(position);
        return (1.f - f) * at(int(position)) + f * at(int(position) + 1);
      };
      // The innermost blend runs along b, then g, then r. Each blend rounds, so another nesting
      // could differ in the last bit. Red moves fastest through the table, and 4225 is 65 * 65.
      const float expected = blend(r, [&](int x) {
        return blend(
            g, [&](int y) { return blend(b, [&](int z) { return cells[4 * (x + 65 * y + 4225 * z) + component]; }); });
      });
      EXPECT_EQ(components[component][i], expected) << r << " " << g << " " << b;
    }
  // Lane 2 lies exactly on node (63, 63, 63), so the neighbours have no weight and the table's own
  // value must come out.
  EXPECT_EQ(components[3][2], cells[4 * 63 * (1 + 65 + 4225) + 3]);
}

}  // namespace
}  // namespace Pix
