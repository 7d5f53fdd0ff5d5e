/*
 * Checks two kinds of lookup through three-dimensional tables. The first grades 16-bit pictures
 * with a table of 65 nodes per axis. The second works in place on float cells, which pass through
 * one transform into the table's space, through the table, and through another transform back.
 * Most tables here are linear or leave colours alone, so the expected colours follow from plain
 * arithmetic. One feature toggle selects the way of interpolating and is shared by all lookups, so
 * the test that sets it must reset it.
 */
#include "Emendo/ColorLookup.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"
#include "OrvFramework/FeatureToggles.h"

namespace {

using Orv::ColorSpaceTransform::HomeMadeTransformData;

TEST(Apply3DLUT, LooksColorsUp) {
  std::vector<float> table(65 * 65 * 65 * 4);  // green, red + blue, and 40000 less all of them
  // The first three values are linear in r, g and b, so interpolation between nodes reproduces
  // them up to rounding. The fourth, 1e9, would spoil a colour visibly if it leaked into one.
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i) {
    const float r = float(i % 65), g = float(i / 65 % 65), b = float(i / 4225);
    for (std::size_t m = 0; m < 4; ++m)
      table[4 * i + m] = std::array{g * 500, r * 250 + b * 250, 40000 - (r + g + b) * 500, 1e9f}[m];
  }
  const Orv::Rect all(0, 0, 40, 3), part(2, 1, 35, 2);
  ORVImage in = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar),
           out = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
  // The remainder yields codes below 0 as well: at x = 13 blue gets 33150 % 33000 - 230 = -80,
  // which must be read as 0.
  for (int x = 0; x < 40; ++x)
    for (int m = 0; m < 3; ++m) At<short>(in, x, 1, m) = short(x * 850 * (m + 1) % 33000 - 230);
  Orv::ColorLookup::Apply3DLUT_throws<2>(in, part, table.data(), out);
  for (int x = 0; x < 40; ++x) {
    // Code 32767 lands on node 63, not on the last node, 64.
    const auto node = [&](int m) { return std::max<int>(At<short>(in, x, 1, m), 0) * (63 / 32767.); };
    const bool isInside = x >= 2 && x < 37;
    ASSERT_NEAR(At<short>(out, x, 1, 0), isInside ? node(1) * 500 : 0, 0.51) << x;
    ASSERT_NEAR(At<short>(out, x, 1, 1), isInside ? (node(0) + node(2)) * 250 : 0, 0.51) << x;
    ASSERT_NEAR(At<short>(out, x, 1, 2),
                isInside ? std::clamp(40000 - (node(0) + node(1) + node(2)) * 500, -32768., 32767.) : 0, 0.51)
        << x;
  }
  EXPECT_NE(Failure([&] { Orv::ColorLookup::Apply3DLUT_throws<2>(in, part, nullptr, out); }), "none");
}

// Looks colours up with transforms that change nothing, so that only the table and the way of
// interpolating decide the result. Colours go in and come out in linear light: the helper encodes
// them with the power 1 / 2.2 and undoes this afterwards.
class ApplyColorLookup : public testing::Test {
 protected:
  HomeMadeTransformData identity{
      {{1, 0, 0, 0, 1, 0, 0, 0, 1}}, {}, HomeMadeTransformData::ComputeToneCurve([](float x) { return x; })};

  // One cell, through a table that spans the colours from `low` to 1.
  std::array<float, 4> LookUp(std::array<float, 3> linear, Orv::Lut3D::StorageWithInputDomain& table, float amount = 1,
                              int count = 1) {
    Orv::Lut3D::Storage cells({std::size_t(count), 1, 1}, 4);
    for (std::size_t i = 0; i < cells.GetData().size(); ++i)
      cells.GetData()[i] = i % 4 < 3 ? 32767 * std::pow(linear[i % 4], 1 / 2.2f) : 7;
    // The range is counted in floats, four to a cell, and not in cells.
    Orv::ColorLookup::ApplyColorLookup_throws<2>(cells, 0, 4 * count, identity, identity, table, table.GetShape(),
                                                 amount, cells);
    const auto& v = cells.GetData();
    // All cells start alike, so a difference would mean that the result depends on a cell's
    // position in the range.
    for (std::size_t i = 4; i < v.size(); ++i) EXPECT_EQ(v[i], v[i % 4]);  // in place, whatever the place
    const auto decode = [](float code) { return std::pow(code / 32767, 2.2f); };
    return {decode(v[0]), decode(v[1]), decode(v[2]), v[3]};
  }
};

TEST_F(ApplyColorLookup, InterpolatesInBothWays) {
  for (const std::uint64_t components : {1, 3, 4}) {
    Orv::Lut3D::StorageWithInputDomain table({3, 2, 2}, components, {0, 0, 0}, {1, 1, 0.5f});
    // Red runs fastest, so in a table of 3 x 2 x 2 nodes this one has the number 1 + 3 * 1 = 4.
    for (std::size_t m = 0; m < components; ++m) table.GetData()[components * 4 + m] = 1;  // node (1, 1, 0)
    // Halfway to its red and a quarter away from its green, on the lowest blue.
    const std::array<float, 3> color{0.25f, 0.75f, 0};
    // Red 0.25 is halfway between nodes 0 and 1 of three, green 0.75 is three quarters of the way.
    // The only node that isn't 0 thus weighs 0.5 * 0.75 = 0.375.
    EXPECT_NEAR(LookUp(color, table)[0], 0.375f, 1e-4) << components;
    EXPECT_NEAR(LookUp(color, table)[2], 0.375f, 1e-4);
    EXPECT_EQ(LookUp(color, table, 1, 21)[3], 7);
    Orv::FeatureToggles::Set(Orv::FeatureToggles::Key(26), true);
    // This way goes along the axis with the larger fraction first: green 0.75, then red 0.5, then
    // blue 0. The node reached after green and red weighs 0.5 - 0 = 0.5.
    EXPECT_NEAR(LookUp(color, table)[1], 0.5f, 1e-4) << components;
    EXPECT_NEAR(LookUp({1, 1, 1}, table)[1], 0, 1e-4);  // the last node of all axes
    // The toggle outlives this lookup, and the next round expects 0.375 again.
    Orv::FeatureToggles::Set(Orv::FeatureToggles::Key(26), false);
    EXPECT_NEAR(LookUp({1, 1, 1}, table)[1], 0, 1e-4);
    EXPECT_NEAR(LookUp(color, table, 0)[1], 0.75f, 1e-4);  // an amount of 0 changes nothing
  }
}

TEST_F(ApplyColorLookup, GoesThereAndBack) {
  // A table that leaves colours alone, in a space where red and green are exchanged and values squared.
  Orv::Lut3D::StorageWithInputDomain table({17, 17, 17}, 3, {0, 0, 0}, {1, 1, 1});
  for (std::size_t i = 0; i < 17 * 17 * 17; ++i)
    for (std::size_t m = 0; m < 3; ++m)
      table.GetData()[3 * i + m] = float(std::array{i % 17, i / 17 % 17, i / 289}[m]) / 16;
  Orv::Lut3D::Storage cells({1, 1, 1}, 4);
  cells.GetData() = {20000, 30000, 10000, 5};
  // Exchanging twice restores the order, so the same matrix serves both directions.
  const Matrix33<float> exchange{{0, 1, 0, 1, 0, 0, 0, 0, 1}};
  const HomeMadeTransformData there{
      exchange, {}, HomeMadeTransformData::ComputeToneCurve([](float x) { return x * x; })};
  const HomeMadeTransformData back{
      exchange, {}, HomeMadeTransformData::ComputeToneCurve([](float x) { return std::sqrt(x); })};
  Orv::ColorLookup::ApplyColorLookup_throws<2>(cells, 0, 4, there, back, table, table.GetShape(), 1, cells);
  EXPECT_NEAR(cells.GetData()[0], 20000, 5);
  EXPECT_NEAR(cells.GetData()[1], 30000, 5);
  // Blue is only about 0.0054 once squared. The square root is steep there and magnifies small
  // errors, hence the wider margin.
  EXPECT_NEAR(cells.GetData()[2], 10000, 60);

  HomeMadeTransformData strong = identity;  // leads out of the gamut
  strong.matrix = {{2, -1, 0, 0, 2, -1, 0, 0, 1}};
  Orv::Lut3D::Storage vivid({1, 1, 1}, 4);
  vivid.GetData() = {10000, 30000, 20000, 5};
  // In linear light the colour is about (0.07, 0.82, 0.34). The matrix makes red 2 * 0.07 - 0.82,
  // below 0, and green 2 * 0.82 - 0.34 = 1.3, above 1, so they end at 0 and 32767.
  Orv::ColorLookup::ApplyColorLookup_throws<2>(vivid, 0, 4, identity, strong, table, table.GetShape(), 1, vivid);
  EXPECT_NEAR(vivid.GetData()[0], 0, 1);
  EXPECT_NEAR(vivid.GetData()[1], 32767, 1);

  const auto failure = [&](std::uint64_t components, const std::array<std::uint64_t, 3>& shape, bool isShort) {
    Orv::Lut3D::StorageWithInputDomain other({2, 2, 2}, components, {0, 0, 0}, {1, 1, 1});
    if (isShort) other.GetData().pop_back();
    return Failure(
        [&] { Orv::ColorLookup::ApplyColorLookup_throws<2>(cells, 0, 4, there, back, other, shape, 1, cells); });
  };
  EXPECT_TRUE(failure(2, {2, 2, 2}, false).ends_with(" : 2 not in range."));
  EXPECT_NE(failure(3, {2, 2, 3}, false), "none");
  EXPECT_NE(failure(3, {2, 2, 2}, true), "none");
  // The same call with nothing wrong passes, so the refusals above come from the component count,
  // the shape and the missing float.
  EXPECT_EQ(failure(3, {2, 2, 2}, false), "none");

  // On so fine an axis white would lie beyond the last node, since floats can't tell all of them apart.
  const Orv::Lut3D::StorageWithInputDomain tooFine({(1 << 24) + 4, 1, 1}, 1, {0, 0, 0}, {1, 1, 1});
  // The last node is number 2^24 + 3. Floats of that size step by 2, and the tie rounds to 2^24 +
  // 4, one past the end.
  EXPECT_NE(Failure([&] {
              Orv::ColorLookup::ApplyColorLookup_throws<2>(cells, 0, 4, there, back, tooFine, tooFine.GetShape(), 1,
                                                           cells);
            }),
            "none");
}

}  // namespace
