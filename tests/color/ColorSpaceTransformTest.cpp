/*
 * Checks how the matrices and the tone curve of a colour profile become conversion data to and
 * from a working space. Profile returns the same data for both directions, so one object serves
 * both functions, and its curve records the points at which it is asked. The expected numbers are
 * mostly exact fractions, since matrix entries are rounded to 65536ths with rows that add up to
 * exactly 1.
 */
#include "Emendo/ColorSpaceTransform.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"

namespace {

using namespace Orv::ColorSpaceTransform;

constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}};
constexpr Matrix33<float> Diagonal(float v) { return {{v, 0, 0, 0, v, 0, 0, 0, v}}; }

TEST(ForceRowSumTo1, KeepsWhiteWhite) {
  constexpr float third = 1.f / 3;
  const auto m = Orv::ForceRowSumTo1({{0.4f, 0.6f, 1, third, third, third, 0, 0, -5}}).m;
  // The first row is divided by its sum of 2: 0.2 * 65536 = 13107.2 gives 13107 and 0.3 * 65536 =
  // 19660.8 gives 19661. In the second row the last entry takes what rounding leaves over, hence
  // 21846.
  EXPECT_EQ(m, (std::array{13107 / 65536.f, 19661 / 65536.f, 0.5f, 21845 / 65536.f, 21845 / 65536.f, 21846 / 65536.f,
                           0.f, 0.f, 1.f}));
  // 0 / -5 is -0, which the comparison above takes for 0; only the sign bit tells them apart.
  EXPECT_FALSE(std::signbit(m[6]));
  EXPECT_EQ(Orv::ForceRowSumTo1({{2e38f, 1e38f, 1e38f, 0, 1, 0, 0, 0, 1}}).m[0], 0.5f);  // though the sum is infinite
  EXPECT_EQ(HomeMadeTransformData::ComputeToneCurve([](float) { return std::nanf(""); })[7], 0);
  EXPECT_EQ(Failure([] { Orv::ForceRowSumTo1({{1, -1, 0, 0, 1, 0, 0, 0, 1}}); }),
            "i[0] + i[1] + i[2] != 0 ; condition failed.");
  EXPECT_NE(Failure([] { Orv::ForceRowSumTo1({{1, -1, 1e-7f, 0, 1, 0, 0, 0, 1}}); }),
            "none");  // senseless, not just large
}

struct Profile : ORVColorManagementProfile {
  std::optional<ProfileConversionData> data;
  std::optional<ProfileConversionData> GetConversionDataToProfile() const override { return data; }
  std::optional<ProfileConversionData> GetConversionDataFromProfile() const override { return data; }
};

TEST(ColorSpaceTransform, DescribesAProfileInBothDirections) {
  Profile profile;
  EXPECT_FALSE(ComputeHomeMadeConversionDataFromProfile(profile, Matrix33<float>()) ||
               ComputeHomeMadeConversionDataToProfile(profile, Matrix33<float>()));

  std::vector<float> asked;
  profile.data = {[&](float x) { return asked.push_back(x), 2 * x - 0.25f; },
                  {{0.5f, 0.25f, 0.25f, 0.25f, 0.5f, 0.25f, 0, 0.25f, 0.75f}}};
  const Matrix33<float> working{{0.75f, 0.25f, 0, 0.25f, 0.5f, 0.25f, 0, 0, 1}};
  const auto from = ComputeHomeMadeConversionDataFromProfile(profile, working),
             to = ComputeHomeMadeConversionDataToProfile(profile, working);
  ASSERT_TRUE(from && to);
  // The profile's matrix times the working space's; the first entry is 0.5 * 0.75 + 0.25 * 0.25 =
  // 0.4375.
  EXPECT_EQ(to->matrix.m, (std::array{0.4375f, 0.25f, 0.3125f, 0.3125f, 0.3125f, 0.375f, 0.0625f, 0.125f, 0.8125f}));
  // The middle row of the profile's matrix.
  EXPECT_EQ(from->luminanceWeights, (std::array{0.25f, 0.5f, 0.25f}));
  const std::array<float, 9> expected{0.6f,   0.05f, 0.35f, 0.2f, 0.85f,
                                      -0.05f, 0,     0.25f, 0.75f};  // the inverse times the profile's
  for (std::size_t i = 0; i < 9; ++i) EXPECT_NEAR(from->matrix.m[i], expected[i], 2e-5) << i;
  // The cofactor 0.375 divided by the determinant 0.125.
  EXPECT_NEAR(to->luminanceWeights[1], 3.f, 2e-4);  // of the profile's matrix, inverted

  // Each direction samples 2049 points in steps of 1 / 2047. Point 2047 is white, point 2048 is
  // held at white, and 2049 starts the second direction.
  ASSERT_EQ(asked.size(), 2 * 2049u);
  EXPECT_EQ(asked[5], 5 * (1.f / 2047));
  EXPECT_TRUE(asked[2047] == 1 && asked[2048] == 1 && asked[2049] == 0);
  // 2 * 100 / 2047 - 0.25 is negative and held at 0; at the other end, 1.75 is held at 1.
  EXPECT_EQ(from->toneCurve[100], 0);
  EXPECT_EQ(from->toneCurve[1024], 2 * asked[1024] - 0.25f);
  EXPECT_EQ(from->toneCurve[2048], 1);

  profile.data->matrix = kIdentity;
  // The working matrix gets inverted, and the limit lies just below a scale of 0.1, where the
  // inverse has entries of 10.
  EXPECT_EQ(Failure([&] { ComputeHomeMadeConversionDataFromProfile(profile, Diagonal(0.1f)); }), "none");
  EXPECT_EQ(Failure([&] { ComputeHomeMadeConversionDataFromProfile(profile, Diagonal(0.0999f)); }),
            "Ill conditionned matrix");
}

}  // namespace
