#include "Emendo/ColorProfileEstimation.h"

#include <gtest/gtest.h>

#include "Images.h"

namespace {

using Orv::ColorProfileEstimation::EstimateMeanRGBAndStDev_throws;
constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

TEST(EstimateMeanRGBAndStDev, MeasuresAPatch) {
  const Orv::Rect all(0, 0, 200, 200);
  ORVImage image = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 200; ++x) {
      At<short>(image, x, y, 0) = 20001;                             // flat
      At<short>(image, x, y, 1) = short(20000 + (x + y) % 2 * 100);  // a deviation of 50
      At<short>(image, x, y, 2) = short(x < 100 ? -30 : 1000);
    }
  const auto [mean, deviation] = EstimateMeanRGBAndStDev_throws<2>(image, kIdentity, all);
  EXPECT_EQ((std::array{mean.r, mean.g, mean.b}), (std::array{20001.f, 20050.f, 500.f}));
  EXPECT_EQ((std::array{deviation.r, deviation.g, deviation.b}), (std::array{0.f, 50.f, 500.f}));

  // In perspective: the patch's pixel (1, 0) lies at (150, 10).
  const auto placed = EstimateMeanRGBAndStDev_throws<2>(image, {{300, 0, 0, 0, 1, 20, 1, 0, 1}}, {1, 0, 1, 1});
  EXPECT_EQ(placed[0].b, 1000);
  EXPECT_EQ(placed[1].b, 0);
  // Far outside the edge is repeated, at any scale, without a copy of the way there.
  EXPECT_EQ(
      EstimateMeanRGBAndStDev_throws<2>(image, {{1e12f, 0, 1e12f, 0, 1e12f, 0, 0, 0, 1}}, {-50, -50, 20, 20})[0].b, 0);
  // The middle column is sent to infinity, and left out.
  EXPECT_EQ(EstimateMeanRGBAndStDev_throws<2>(image, {{0, 0, 150, 0, 0, 3, 1, 0, 0}}, {-1, 0, 3, 2})[0].r, 20001);

  const std::string noPixels = "numPixelsInROI > 0 && \"Patch ROI has no pixels\" ; condition failed.";
  EXPECT_EQ(Failure([&] { EstimateMeanRGBAndStDev_throws<2>(image, kIdentity, {5, 5, 0, 3}); }), noPixels);
}

}  // namespace
