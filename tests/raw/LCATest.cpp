/*
 * Tests the step that takes red and blue out of a Bayer mosaic into a picture of half its size,
 * brightened by a curve, and the step that reverses it. A round trip over four layouts and several
 * widths compares every sample with a value computed here. The other tests cover lights beyond the
 * curve's range and the order in which bad input is refused.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "Emendo/LCA.h"
#include "Images.h"

namespace {

using namespace Orv::LCA;

int Code(int x, int y) { return (x * 7919 + y * 6007) % 30000 - 100; }

TEST(LCA, TakesRedAndBlueOutOfAMosaicAndPutsThemBack) {
  struct Case {
    Orv::BayerLayout layout;
    int redX, redY;
  };
  for (const auto& [layout, redX, redY] :
       {Case{Orv::kBayerGBRG, 0, 1}, {Orv::kBayerBGGR, 1, 1}, {Orv::kBayerRGGB, 0, 0}, {Orv::kBayerGRBG, 1, 0}})
    for (const int width : {1, 7, 8, 9, 33}) {
      ORVImage mosaic = MakeGrey({0, 0, 2 * width, 6}), picture = MakeColour({0, 0, width, 3});
      Fill(mosaic, [](int x, int y, int) { return Code(x, y); });
      CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>(mosaic, layout, 2, 16384, picture);
      const auto brighten = [](float code) { return short(std::nearbyint(2 * code / (1 + std::abs(code) / 16384))); };
      ForEachSample(picture, [&](auto& code, int x, int y, int channel) {
        // Blue lies diagonally opposite red in each 2 x 2 cell.
        const int siteX = 2 * x + (channel ? 1 - redX : redX), siteY = 2 * y + (channel ? 1 - redY : redY);
        ASSERT_EQ(code, channel == 1 ? 0 : brighten(float(Code(siteX, siteY)))) << x << " " << y << " " << channel;
        if (channel == 1) code = 99;  // is not looked at
      });

      // The shifted codes show which samples are written: green must keep them, while red and blue
      // get their former codes back.
      Fill(mosaic, [](int x, int y, int) { return Code(x + 1, y); });
      UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>(picture, 2, 16384, layout, mosaic);
      // At the top code of 29899 the curve's slope is only 2 / 2.82^2, about 0.25, so rounding by
      // half a code grows to about 2.
      ForEachSample(mosaic, [&](auto code, int x, int y, int) {
        const bool isGreen = (x % 2 == redX) != (y % 2 == redY);
        if (isGreen)
          ASSERT_EQ(code, Code(x + 1, y)) << x << " " << y;
        else
          ASSERT_NEAR(code, Code(x, y), 2) << x << " " << y;
      });
    }
}

// Filters make edges of lights brighter than white.
TEST(LCA, KeepsLightsBrightBeyondTheCurve) {
  ORVImage mosaic = MakeGrey({0, 0, 2, 2}), picture = MakeColour({0, 0, 1, 1});
  Fill(picture, [](int, int, int) { return 9500; });  // white is 8835
  // The curve 8c / (1 + 7c / 8000) gives 8835 for white and stays below 9143, so no code belongs
  // to 9500 and the result has to saturate.
  UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>(picture, 8, 8000, Orv::kBayerRGGB, mosaic);
  EXPECT_EQ(At<short>(mosaic, 0, 0), 32767);
  CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>(mosaic, Orv::kBayerRGGB, 0.125f, 8000, picture);
  EXPECT_EQ(At<short>(picture, 0, 0), 32767);
}

TEST(LCA, RefusesBeforeItWrites) {
  const ORVImage mosaic = MakeGrey({0, 0, 10, 10}), bytes = MakeGrey({0, 0, 10, 10}, Orv::kSampleType8u);
  ORVImage picture = MakeColour({0, 0, 5, 5}), larger = MakeColour({0, 0, 5, 6});
  At<short>(picture, 1, 1) = 7;
  const auto copy = [](const ORVImage& from, int layout, ORVImage& to) {
    return Failure(
        [&] { CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>(from, Orv::BayerLayout(layout), 1, 32767, to); });
  };
  EXPECT_EQ(copy(picture, 0, picture),
            "inputCFA.GetSampleLayout() == Orv::kSampleLayoutY && \"Requires input cfa image\" ; precondition failed.");
  // Layout 9 is bad as well, so this message shows that the size is checked first. The next call
  // likewise shows the layout checked before the sample type.
  EXPECT_EQ(copy(mosaic, 9, larger),
            "outputRGB.GetSize() * 2 == inputCFA.GetSize() && \"Size of output RGB must be a half of input CFA\" ; "
            "precondition failed.");
  EXPECT_TRUE(copy(bytes, 4, picture).ends_with(" not in range."));
  EXPECT_NE(copy(bytes, 0, picture).find("Incompatible sample type for input."), std::string::npos);
  EXPECT_EQ(At<short>(picture, 1, 1), 7);
}

}  // namespace
