/*
 * Checks ApplyUnsharpMask against values worked out by hand. Sharpen draws the given part into a
 * new image, with defaults for whatever Settings leaves unnamed, and MakeColumn supplies a flat
 * picture with one raised column at x = 20, so each expected code follows from a height, an amount
 * and the weights of the blur. Other cases cover corners, masks, refused arguments and tiles.
 */
#include "Emendo/UnsharpMask.h"

#include <gtest/gtest.h>

#include <limits>

#include "Images.h"
#include "Tiles.h"

namespace {

using Masks = std::vector<Orv::MaskWithParams<float>>;

constexpr Orv::Rect kAll(-3, 2, 41, 25);

struct Settings {
  bool isGlobal = true;
  float globalSigma = 1, localSigma = 0, amount = 1, cornerOffset = 0, threshold = 0;
  Masks masks{};
};
ORVImage Sharpen(const ORVImage& input, const Settings& s, const Orv::Rect& part = kAll) {
  ORVImage output = MakeColour(kAll);
  Orv::UnsharpMask::ApplyUnsharpMask<2>(input, s.isGlobal, s.globalSigma, s.localSigma, s.amount, s.cornerOffset,
                                        s.threshold, s.masks, kAll, part, output);
  return output;
}

// A column that stands out. A blur of sigma 1 leaves 3/8 of it, and gives 1/4 and 1/16 to its neighbours.
ORVImage MakeColumn(std::array<int, 3> heights) {
  ORVImage image = MakeColour(kAll);
  Fill(image, [&](int x, int, int channel) { return 10000 + (x == 20 ? heights[channel] : 0); });
  return image;
}

TEST(UnsharpMask, AddsWhatTheBlurTakesAway) {
  const ORVImage picture = MakeColumn({1600, 0, 160});
  // Of the 1600 in channel 0 the blur keeps 600, so the detail is 1000 and half of it is added:
  // 11600 + 500 = 12100. At x = 19 the blur gains 400, which gives 10000 - 200 = 9800.
  ORVImage sharp = Sharpen(picture, {.amount = 0.5f});
  for (const auto& [x, value] : {std::pair(17, 10000), {18, 9950}, {19, 9800}, {20, 12100}, {21, 9800}})
    EXPECT_EQ(At<short>(sharp, x, 9), value);
  EXPECT_EQ(At<short>(sharp, 20, 9, 1), 10000);
  EXPECT_EQ(At<short>(sharp, 20, 9, 2), 10210);
  EXPECT_EQ(At<short>(sharp, 37, 9, 0), 10000);

  sharp = Sharpen(picture, {.isGlobal = false, .amount = 9});
  EXPECT_EQ(At<short>(sharp, 20, 9), 11600);
  sharp = Sharpen(picture, {.amount = 30});
  EXPECT_EQ(At<short>(sharp, 20, 9), 32767);
  EXPECT_EQ(At<short>(sharp, 19, 9), 0);
}

TEST(UnsharpMask, LeavesNoiseAlone) {
  const float code = 255 / 32767.f;  // of a threshold
  // The threshold is taken off the size of a detail, so 100 over 50 adds 50. A channel that stands
  // out alone gets nothing, as in the first row. A negative threshold enlarges 10 to 15 but leaves
  // 0 at 0.
  const struct {
    std::array<int, 3> details;  // at the column
    float threshold, amount;
    std::array<int, 3> added;
  } cases[] = {
      {{10, 10, 100}, 50, 1, {0, 0, 0}},
      {{10, 100, 100}, 50, 1, {0, 50, 50}},
      {{-100, 100, 10}, 50, 1, {-50, 50, 0}},
      {{10, 10, 100}, 50, -1, {-10, -10, -100}},  // softening takes the noise too
      {{10, 0, -100}, -5, 1, {15, 0, -105}},
  };
  for (const auto& c : cases) {
    std::array<int, 3> heights;
    // The blur removes 5/8 of a column, so a detail of 100 needs a height of 160.
    for (int i = 0; i < 3; ++i) heights[i] = c.details[i] * 8 / 5;
    ORVImage sharp = Sharpen(MakeColumn(heights), {.amount = c.amount, .threshold = c.threshold * code * 1.0001f});
    for (int i = 0; i < 3; ++i) EXPECT_EQ(At<short>(sharp, 20, 9, i), 10000 + heights[i] + c.added[i]);
  }
}

TEST(UnsharpMask, ChangesTowardsTheCorners) {
  constexpr Orv::Rect all(0, 0, 41, 31);
  ORVImage input = MakeColour(all), output = MakeColour(all);
  Fill(input, [](int x, int, int) { return x % 2 == 0 ? 8000 : 0; });
  // The stripes blur to 4000, which leaves a detail of 4000 on even columns. The amount goes from
  // 0.5 at the centre to 0 in the corner: 15 of 25 pixels give 0.5 - 0.5 * 0.6 = 0.2, or 800.
  Orv::UnsharpMask::ApplyUnsharpMask<2>(input, true, 1, 0, 0.5f, -0.5f, 0, {}, all, all, output);
  EXPECT_EQ(At<short>(output, 20, 15) - 8000, 2000);
  EXPECT_NEAR(At<short>(output, 32, 24) - 8000, 800, 1);  // at 15 of 25 pixels to the corner
  EXPECT_EQ(At<short>(output, 0, 0), 8000);
}

TEST(UnsharpMask, AddsUpTheAmountsOfMasks) {
  const Masks masks{{MakeMask({0, 0, 21, 9}, 0.25f, [](int, int) { return 0.75; }), 2},
                    {MakeMask({20, 3, 9, 9}, 0, [](int, int) { return 0.5; }), 1}};
  const ORVImage picture = MakeColumn({1600, 1600, 1600});
  // Each mask adds its value times its factor: at y = 5 both apply, 0.75 * 2 + 0.5 = 2, and the
  // detail is 1000. The threshold of 255 does not hold back what masks add.
  ORVImage sharp = Sharpen(picture, {.isGlobal = false, .localSigma = 1, .threshold = 255, .masks = masks});
  EXPECT_EQ(At<short>(sharp, 20, 2), 11600 + 1500);
  EXPECT_EQ(At<short>(sharp, 20, 5), 11600 + 2000);
  EXPECT_EQ(At<short>(sharp, 20, 10), 11600 + 1000);
  EXPECT_EQ(At<short>(sharp, 20, 20), 11600 + 500);
  sharp = Sharpen(picture, {.localSigma = 1, .amount = 0.25f, .masks = masks});
  EXPECT_EQ(At<short>(sharp, 20, 20), 11600 + 750);
}

TEST(UnsharpMask, RefusesBeforeItWrites) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity(), kNaN = std::numeric_limits<float>::quiet_NaN();
  const ORVImage picture = MakeColumn({0, 0, 0});
  for (const float sigma : {kInfinity, -kInfinity, kNaN, 1e30f})
    EXPECT_NE(Failure([&] { Sharpen(picture, {.globalSigma = sigma}); }), "none") << sigma;
  EXPECT_TRUE(Failure([&] { Sharpen(picture, {.globalSigma = kNaN}); }).ends_with(" not in range."));
  EXPECT_NE(Failure([&] { Sharpen(picture, {.masks = {{nullptr, 1}}}); }), "none");
  EXPECT_NE(Failure([&] { Sharpen(picture, {}, {0, 0, 10, 10}); }), "none");
  EXPECT_NE(Failure([&] { Sharpen(MakeGrey(kAll), {}); }), "none");
  // A pixel has no corners.
  ORVImage pixel = MakeColour({0, 0, 1, 1}), output = pixel;
  At<short>(pixel, 0, 0) = 500;
  // The distance to the corner is 0, so a plain ratio of distances would be 0 / 0.
  Orv::UnsharpMask::ApplyUnsharpMask<2>(pixel, true, 300, 0, 1, 1, 0, {}, {0, 0, 1, 1}, {0, 0, 1, 1}, output);
  EXPECT_EQ(At<short>(output, 0, 0), 500);
}

const TiledTest tiled("UnsharpMask", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        static const auto mask =
                            MakeMask({20, 20, 60, 50}, 0.2f, [](int x, int y) { return (x * y) % 10 / 10.; });
                        // The full valid rect goes in beside the tile because the corner offset is
                        // measured over the whole picture.
                        Orv::UnsharpMask::ApplyUnsharpMask<2>(input, true, 1.3f, 25, 0.8f, 0.4f, 3, {{mask, 0.7f}},
                                                              input.GetValidRect(), rect, output);
                      });

}  // namespace
