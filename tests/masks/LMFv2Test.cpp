/*
 * Paints masks with Rasterize from lists of geometry and compares single pixels with values worked
 * out by hand. Paint puts a background in front of the shapes, since Rasterize expects one there,
 * and returns the mask; Convert and MakeBitmap supply the reference picture and the bitmaps that
 * some shapes read. Early tests take one kind of shape at a time, later ones cover blending,
 * changes of size, the strength channel and refusals. The last ones paint several kinds together,
 * in tiles and in wide masks.
 */
#include "Emendo/LMFv2.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::LMFv2;

constexpr Orv::Rect kAll(0, 0, 70, 40);
// A blend holds a target value, whether the shape is inverted, and an amount. The mask m becomes m
// + (target - m) * w, where w is the amount times the shape s, or times 1 - s if inverted. So kAdd
// gives m + (1 - m) * s and kIntersect gives m * s.
constexpr Blend::Interpreted kAdd{1, false, 1}, kIntersect{0, true, 1};
// Needed only when the strength is painted as well, where a shape without it is refused.
constexpr std::optional<float> kLuma = 0.25f;

// The reference image of a picture.
std::shared_ptr<ConvertedImageData> Convert(std::array<float, 3> (*color)(int x, int y), const Orv::Rect& rect = kAll,
                                            int level = 0) {
  ORVImage image = MakeColour(rect);
  Fill(image, [&](int x, int y, int channel) {
    const auto [r, g, b] = color(x, y);
    // The channels hold the mean, half of blue minus green and half of red minus green, in codes
    // up to 32767. Pure red becomes about (10922, 0, 16383), the colour that the test of colour
    // selectivity asks for.
    return 32767 * (channel == 0 ? (r + g + b) / 3 : channel == 1 ? (b - g) / 2 : (r - g) / 2);
  });
  return std::make_shared<ConvertedImageData>(std::make_shared<ORVImage>(image), level);
}
std::shared_ptr<Orv::AbsoluteBitmapMask> MakeBitmap(const Orv::Rect& rect, float (*value)(int x, int y)) {
  auto image = std::make_shared<ORVImage>(MakeGrey(rect, Orv::kSampleType32f));
  Fill(*image, [&](int x, int y, int) { return value(x, y); });
  return std::make_shared<Orv::AbsoluteBitmapMask>(image);
}

// Channel 0 is the mask itself. Channel 1 exists only if Paint was asked for the strength.
struct Mask {
  ORVImage image;
  float operator()(int x, int y, int channel = 0) { return At<float>(image, x, y, channel); }
};
Mask Paint(float background, const std::vector<Geometry>& shapes, std::shared_ptr<ConvertedImageData> reference = {},
           bool hasStrength = false, std::uint32_t level = 0) {
  Mask mask{MakeImage(kAll, Orv::kSampleType32f, hasStrength ? Orv::kSampleLayoutYA_Planar : Orv::kSampleLayoutY)};
  std::vector<Geometry> geometries{Background::Interpreted{background}};
  geometries.insert(geometries.end(), shapes.begin(), shapes.end());
  Rasterize<2>(geometries, Orv::NeedsLumaXStrength(hasStrength), reference, mask.image, level, kAll);
  return mask;
}

// Rises from 0 at x to 1 at x + width. With x = -100 and width 1 it is 1 over the whole mask,
// which later tests use as a shape that covers everything.
AxialGradient::Interpreted Linear(float x, float width, const Blend::Interpreted& blend = kAdd) {
  return {{x, 0}, {1, 0}, width, 1 / width, {}, kLuma, blend, kAll};
}
// The extent of 1000 reaches far beyond the mask, so nothing is cut off until a test lowers it.
RadialGradient::Interpreted Round(float radius) { return {{30, 20}, radius, {}, {}, kLuma, kAdd, {}, 1000, kAll}; }

TEST(Rasterize, RisesBetweenTheLinesOfAGradient) {
  Mask mask = Paint(0, {Linear(10, 20)});
  EXPECT_EQ(mask(5, 3), 0);
  EXPECT_EQ(mask(10, 3), 0);
  // The rise is smooth, t * t * (3 - 2 * t): at 15, t = 5 / 20 = 0.25 gives 0.0625 * 2.5 =
  // 0.15625.
  EXPECT_EQ(mask(15, 3), 0.15625f);
  EXPECT_EQ(mask(20, 3), 0.5f);
  EXPECT_EQ(mask(30, 3), 1);
  EXPECT_EQ(mask(69, 3), 1);
}

TEST(Rasterize, FallsAroundTheCentreOfARadialGradient) {
  RadialGradient::Interpreted round = Round(10);
  Mask mask = Paint(0, {round});
  EXPECT_EQ(mask(30, 20), 1);
  EXPECT_NEAR(mask(40, 20), 0.5, 1e-3);
  // The value is 1 / (1 + (distance / radius)^3): one half at the radius and 1 / 9 at twice the
  // radius.
  EXPECT_NEAR(mask(30, 0), 1 / 9., 1e-3);

  // The matrix turns an offset into a distance along and across the long axis. (12, 16), which is
  // 20 pixels away, becomes (10, 0) and so lies on the radius, as does (8, -6), which becomes (0,
  // -10).
  round.transform = {0.3f, 0.4f, -0.8f, 0.6f};  // twice as long along (3, 4)
  // Multiplies the power of 3. At (46, 8) the offset (16, -12) becomes (0, -20), twice the radius,
  // hence 1 / (1 + 2^6) = 1 / 65.
  round.exponent = 2.f;
  mask = Paint(0, {round});
  EXPECT_NEAR(mask(42, 36), 0.5, 1e-3);
  EXPECT_NEAR(mask(38, 14), 0.5, 1e-3);
  EXPECT_NEAR(mask(46, 8), 1 / 65., 1e-3);

  // The extent bounds a square in pixels of the mask, not a circle and not the turned shape. The
  // offset (12, 12) is still inside although it is 17 pixels away, while (13, 0) and (0, 13) are
  // outside.
  round.extent = 12;
  mask = Paint(0, {round});
  EXPECT_GT(mask(42, 32), 0);
  EXPECT_EQ(mask(43, 20), 0);
  EXPECT_EQ(mask(30, 33), 0);
}

TEST(Rasterize, TakesRangesOfDepthAndBrightness) {
  // The depth at column x is x and the brightness x / 100, so one table of limits serves both
  // kinds of shape.
  const auto depthMap = MakeBitmap(kAll, [](int x, int) { return float(x); });
  const auto grey = Convert([](int x, int) { return std::array{x / 100.f, x / 100.f, x / 100.f}; });
  const struct {
    float start, first, last, end;
    float at10, at15, at20, at30, at35, at40;
  } cases[] = {
      {10, 20, 30, 40, 0, 0.5f, 1, 1, 0.5f, 0},
      {10, 10, 30, 40, 1, 1, 1, 1, 0.5f, 0},  // hard edges lie inside
      {20, 20, 20, 20, 0, 0, 1, 0, 0, 0},
  };
  for (const auto& c : cases) {
    Mask depth = Paint(0, {Depth::Interpreted{c.start, c.first, c.last, c.end, depthMap, 0, {}, kAdd, kAll}});
    // Widens the range by more than the rounding of a code, about 1.5e-5, so that a pixel right on
    // a hard edge stays inside. On the slopes this moves the value by 5e-4, well within the
    // tolerance of 2e-3.
    const float e = 5e-5f;  // codes are rounded
    Mask light = Paint(0,
                       {LuminosityMask::Interpreted{
                           c.start / 100 - e, c.first / 100 - e, c.last / 100 + e, c.end / 100 + e, {}, kAdd, kAll}},
                       grey);
    for (const auto& [x, value] :
         {std::pair(10, c.at10), {15, c.at15}, {20, c.at20}, {30, c.at30}, {35, c.at35}, {40, c.at40}, {41, 0.f}}) {
      EXPECT_FLOAT_EQ(depth(x, 7), value) << x;
      EXPECT_NEAR(light(x, 7), value, 2e-3) << x;
    }
  }
}

// From red over yellow at 60 and so on, six degrees a pixel.
std::array<float, 3> Rainbow(int x, int y) {
  const auto channel = [&](float shift) {
    // One channel is full for 120 degrees around its own hue, falls to 0 within 60 degrees on both
    // sides and stays 0 for the other 120. The shifts 240 and 120 move the peak to green at 120
    // and to blue at 240.
    return std::clamp(std::abs(std::fmod(x * 6 + shift, 360.f) / 60 - 3) - 1, 0.f, 1.f);
  };
  if (y > 20) return {0.5f, 0.5f, 0.5f};
  return {channel(0), channel(240), channel(120)};
}

TEST(Rasterize, TakesHuesThroughRed) {
  // A range across red is written past 360: 372 stands for 12 degrees and 390 for 30. The slopes
  // are straight, so hue 24, or 384, gives (390 - 384) / (390 - 372) = 1 / 3.
  Mask mask = Paint(0, {HueMask::Interpreted{330, 348, 372, 390, 180, {}, kAdd, kAll}}, Convert(Rainbow));
  for (const auto& [hue, value] : {std::pair(0, 1.f),
                                   {12, 1.f},
                                   {24, 1 / 3.f},
                                   {30, 0.f},
                                   {120, 0.f},
                                   {240, 0.f},
                                   {330, 0.f},
                                   {336, 1 / 3.f},
                                   {354, 1.f}}) {
    EXPECT_NEAR(mask(hue / 6, 3), value, 1e-3) << hue;
    EXPECT_NEAR(mask(hue / 6, 30), 0, 1e-6);  // greys have no hue
  }
}

// Half of the mask is left where a colour has a 21st of the range of channels that is possible with its highest one.
TEST(Rasterize, TakesPaleColoursInPart) {
  const auto pale = Convert([](int x, int) {
    // Both halves are pure red in hue, in the middle of the range, so only their paleness can
    // halve the mask. On the left the channels are 1 and 1 - 1 / 21, on the right 0.5 and 0.5 -
    // 0.8 / 21.
    const float highest = x < 35 ? 1 : 0.5f, possible = x < 35 ? 1 : 0.8f, others = highest - possible / 21;
    return std::array{highest, others, others};
  });
  Mask mask = Paint(0, {HueMask::Interpreted{330, 348, 372, 390, 180, {}, kAdd, kAll}}, pale);
  for (const int x : {10, 50}) EXPECT_NEAR(mask(x, 3), 0.5, 5e-3) << x;
}

// Neighbours of one hue are judged together.
TEST(Rasterize, TakesAHueWhateverIsBesideIt) {
  // Here the hue jumps by 42 degrees from pixel to pixel along a row; in the other picture a row
  // has a single hue. Pixel (i, 3) of the first and (3, i) of the second have the same colour, so
  // their masks must agree to the last bit.
  const auto mixed = Convert([](int x, int) { return Rainbow(x * 7 % 60, 0); });
  const auto even = Convert([](int, int y) { return Rainbow(y * 7 % 60, 0); });
  for (const HueMask::Interpreted& hues : {HueMask::Interpreted{180, 200, 250, 280, 0, {}, kAdd, kAll},
                                           {330, 348, 372, 390, 180, {}, kAdd, kAll},
                                           {330, 348, 372, 390, 0, {}, kAdd, kAll},
                                           {50, 80, 300, 310, 0, {}, kAdd, kAll}}) {
    Mask one = Paint(0, {hues}, mixed), other = Paint(0, {hues}, even);
    for (int i = 0; i < 40; ++i) EXPECT_EQ(one(i, 3), other(3, i)) << hues.rangeStart << " " << i;
  }
}

TEST(Rasterize, KeepsAShapeToOneColour) {
  // Where the colour matches, the blend moves 0.25 halfway to 0.75, which is 0.5. Inverting swaps
  // the two: red keeps 0.25 and the green at column 20 gets 0.5.
  AxialGradient::Interpreted everywhere = Linear(-100, 1, {0.75f, false, 0.5f});
  everywhere.colorSelectivity = {{10922, 0, 16383}, {0.1f, 0.1f, 0.1f}};
  const auto rainbow = Convert(Rainbow);
  Mask mask = Paint(0.25f, {everywhere}, rainbow);
  EXPECT_NEAR(mask(0, 3), 0.5f, 1e-3);  // red
  EXPECT_NEAR(mask(20, 3), 0.25f, 1e-3);
  everywhere.blend.invert = true;
  mask = Paint(0.25f, {everywhere}, rainbow);
  EXPECT_NEAR(mask(0, 3), 0.25f, 1e-3);
  EXPECT_NEAR(mask(20, 3), 0.5f, 1e-3);

  // Near the colour, the mask yields the less the higher it is.
  const float match = 0.5f, weight = 0.8f * match, weightOfOdds = 0.8f * std::pow(match, 16.f), odds = 0.9f / 0.1f;
  everywhere = Linear(-100, 1, {0, false, 0.8f});
  everywhere.colorSelectivity = {{0, 0, 0}, {74.527f / 3276.7f, 0, 0}};  // where the match is a half
  mask = Paint(0.9f, {everywhere}, Convert([](int, int) { return std::array{0.1f, 0.1f, 0.1f}; }));
  EXPECT_NEAR(mask(9, 9), odds * (1 - weight) / (1 + odds * (1 - weight + weightOfOdds)), 1e-4);
}

TEST(Rasterize, BlendsInOrder) {
  Mask mask = Paint(0.5f, {Linear(10, 20), Linear(20, 20, kIntersect), Linear(-100, 1, {0.5f, false, 0.25f})});
  // At 25 the first gradient is 0.84375 and lifts 0.5 to 0.921875. The second is 0.15625 and
  // multiplies it down to 0.144, then the third takes a quarter of the way to 0.5, which leaves
  // 0.233. Any other order would give another value.
  EXPECT_FLOAT_EQ(mask(25, 5), (0.5f + 0.5f * 0.84375f) * 0.15625f * 0.75f + 0.125f);
  EXPECT_FLOAT_EQ(mask(5, 5), 0.125f);
}

TEST(Rasterize, BringsBitmapsToTheLevelOfTheMask) {
  // Rows begin 0 1 0 1 1 and 2 3 2 3 3, by turns. The last column is one higher than the pattern,
  // which makes a repeated edge recognizable.
  const auto bitmap = MakeBitmap({0, 0, 5, 4}, [](int x, int y) { return float(x % 2 + y % 2 * 2 + x / 4); });
  const auto paint = [&](int levels) {
    return Paint(0, {GeometryFromBitmap::Interpreted<Brush>{bitmap, levels, {}, {}, kAdd, kAll}});
  };
  Mask mask = paint(0);
  EXPECT_EQ(mask(1, 1), 3);
  EXPECT_EQ(mask(60, 1), 3);  // its edge goes on
  // Negative levels shrink the bitmap: (0, 1) averages columns 0 and 1 of rows 2 and 3, (0 + 1 + 2
  // + 3) / 4 = 1.5. At (2, 0) the missing column 5 repeats column 4, hence (1 + 3) / 2 = 2.
  mask = paint(-1);
  EXPECT_EQ(mask(0, 1), 1.5f);
  EXPECT_EQ(mask(2, 0), 2);
  // Positive levels enlarge it between pixel centres: column 1 lies at 1.5 / 2 - 0.5 = 0.25 of the
  // bitmap and column 2 at 0.75.
  mask = paint(1);
  EXPECT_EQ(mask(1, 0), 0.25f);
  EXPECT_EQ(mask(2, 0), 0.75f);
  // Thirty levels either way are the furthest used. Shrunk, pixel (3, 3) lies far beyond the
  // bitmap and takes its last corner, 3; enlarged, it lies next to the first corner, 0.
  EXPECT_NEAR(paint(-30)(3, 3), 3, 1e-5);
  EXPECT_NEAR(paint(30)(3, 3), 0, 1e-5);

  // No pixel exists, so the null function is not called. An empty bitmap counts as 0: added it
  // leaves 0.5 alone, and inverted it covers everything and moves 0.5 halfway to 1.
  const auto nothing = MakeBitmap({0, 0, 0, 0}, nullptr);
  mask = Paint(0.5f, {GeometryFromBitmap::Interpreted<Binary>{nothing, 0, {}, {}, kAdd, kAll},
                      GeometryFromBitmap::Interpreted<Polygon>{nothing, 0, {}, {}, {1, true, 0.5f}, kAll}});
  EXPECT_EQ(mask(3, 3), 0.75f);
}

TEST(Rasterize, BringsTheReferenceToTheSizeOfTheMask) {
  // Rises from 0 to 1 with the brightness, so the mask shows the resized reference directly.
  const Geometry bright = LuminosityMask::Interpreted{0, 1, 1, 1, {}, kAdd, kAll};
  const auto ramp = [](int x, int) { return std::array{x / 140.f, x / 140.f, x / 140.f}; };
  EXPECT_NEAR(Paint(0, {bright}, Convert(ramp))(20, 20), 20 / 140., 1e-3);
  // From half the size, column 20 is read at 20.5 / 2 - 0.5 = 9.75. From twice the size, below, it
  // averages columns 40 and 41.
  EXPECT_NEAR(Paint(0, {bright}, Convert(ramp, {0, 0, 35, 20}, 1))(20, 20), 9.75 / 140, 1e-3);
  for (const int level : {0, 9})  // which the size doesn't agree with
    EXPECT_NEAR(Paint(0, {bright}, Convert(ramp, {0, 0, 35, 20}, level))(20, 20), 9.75 / 140, 1e-3);
  EXPECT_NEAR(Paint(0, {bright}, Convert(ramp, {0, 0, 140, 80}, -1))(20, 20), 40.5 / 140, 1e-3);
  // White, black, black, white, repeated. Four columns go into one, so their mean is 0.5, while
  // taking just the middle two would give 0.
  const auto stripe = [](int x, int) { return x % 4 % 3 == 0 ? std::array{1.f, 1.f, 1.f} : std::array{0.f, 0.f, 0.f}; };
  EXPECT_NEAR(Paint(0, {bright}, Convert(stripe, {0, 0, 280, 160}), false, 2)(20, 20), 0.5, 1e-3);
}

TEST(Rasterize, TellsTheStrengthBesideTheMask) {
  Mask mask = Paint(1, {}, {}, true);
  // With no shape painted, a full background has a luma of 0.5.
  EXPECT_FLOAT_EQ(mask(3, 3, 1), 0.5f);
  AxialGradient::Interpreted first = Linear(10, 20), second = Linear(20, 20, {1, false, 0.5f});
  first.referenceLuma = 0.2f, second.referenceLuma = 0.6f;
  mask = Paint(0, {first, second}, {}, true);
  // Follows the pixel at 25. The first shape's luma, 0.2, is mixed with the second's 0.6 where the
  // first is thin: its 0.84375 to the power of a quarter is 0.958, which gives 0.217. The second
  // shape then pulls this towards 0.6 by its weight of 0.078, to about 0.247.
  const float before = std::pow(0.84375f, 0.25f) * (0.2f - 0.6f) + 0.6f, weight = 0.5f * 0.15625f;
  const float luma = (0.6f - before) * weight + before, value = 0.84375f + 0.15625f * weight;
  EXPECT_FLOAT_EQ(mask(25, 3), value);
  // Short of a full mask, the strength is the luma times the odds of the mask and 1e-6. Where the
  // mask is full, as at 60, it is the luma itself, halfway from 0.2 to 0.6.
  EXPECT_NEAR(mask(25, 3, 1), value / (1 - value) * 1e-6f * luma, 1e-9);
  EXPECT_FLOAT_EQ(mask(60, 3, 1), 0.4f);
  EXPECT_EQ(mask(5, 3, 1), 0);
  EXPECT_EQ(Paint(0, std::vector<Geometry>(40, first), {}, true)(60, 3), 1);  // at a cost that does not multiply
}

TEST(Rasterize, RefusesBeforeItWrites) {
  // The background of 1 would show in the output if anything were painted before the refusal.
  const Geometry background = Background::Interpreted{1}, linear = Linear(0, 1);
  const auto bitmap = [](std::shared_ptr<Orv::AbsoluteBitmapMask> mask, int levels) -> Geometry {
    return GeometryFromBitmap::Interpreted<Brush>{mask, levels, {}, {}, kAdd, kAll};
  };
  AxialGradient::Interpreted selective = Linear(0, 1), without = Linear(0, 1);
  selective.colorSelectivity.emplace();
  without.referenceLuma.reset();
  // The default sample type isn't the 32-bit float that bitmaps need.
  const auto codes = std::make_shared<Orv::AbsoluteBitmapMask>(std::make_shared<ORVImage>(MakeGrey(kAll)));
  const auto empty = std::make_shared<Orv::AbsoluteBitmapMask>(nullptr);
  const struct {
    std::vector<Geometry> geometries;
    const char* text;
    bool hasStrength = false;
  } cases[] = {
      {{}, "Orv::LMFv2::Rasterize: An empty sequence of geometry can't be processed"},
      {{linear}, "std::get: wrong index for variant"},
      {{background, linear, background}, "Not Implemented"},
      {{background, HueMask::Interpreted{0, 0, 0, 0, 0, {}, kAdd, kAll}}, "Missing reference image."},
      {{background, selective}, "Missing reference image."},
      {{background, bitmap(nullptr, 0)}, "Missing bitmap."},
      {{background, bitmap(empty, 0)}, "Missing bitmap."},
      {{background, bitmap(codes, 0)}, "Incompatible sample type for input."},
      {{background, bitmap(MakeBitmap(kAll, [](int, int) { return 1.f; }), 31)}, "IsLevelDifference"},
      {{background, bitmap(MakeBitmap(kAll, [](int, int) { return 1.f; }), INT32_MIN)}, "IsLevelDifference"},
      {{background, without}, "LumaXStrength requires reference color", true},
      {{background}, "Incompatible sample layout.", true},
  };
  // The output has a single channel, so the last case fails on its layout. The one before it
  // reports the missing reference colour although the layout is wrong too.
  for (const auto& [geometries, text, hasStrength] : cases) {
    ORVImage output = MakeGrey(kAll, Orv::kSampleType32f);
    const std::string failure =
        Failure([&] { Rasterize<2>(geometries, Orv::NeedsLumaXStrength(hasStrength), nullptr, output, 0, kAll); });
    EXPECT_NE(failure.find(text), std::string::npos) << failure;
    EXPECT_EQ(At<float>(output, 3, 3), 0);
  }
  // An empty reference is refused even though a background doesn't read it. A null one is
  // accepted, as Paint relies on.
  ORVImage output = MakeGrey(kAll, Orv::kSampleType32f);
  EXPECT_NE(Failure([&] {
              Rasterize<2>({background}, Orv::kMaskOnly, std::make_shared<ConvertedImageData>(), output, 0, kAll);
            }),
            "none");
}

// Also where a shape misses a tile, or a part of it.
TiledTest::Correction PaintAllKinds(Orv::NeedsLumaXStrength needsStrength) {
  return [=](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
    // Static, so tiles and both kinds of output read the same inputs, built once on the first
    // call.
    static const auto reference = Convert(Rainbow, {0, 0, 150, 83});
    static const auto bitmap = MakeBitmap({3, 3, 19, 22}, [](int x, int y) { return float(x * y % 7) / 7; });
    // The square spans 16 pixels either side of the centre (58, 43), which agrees with the extent
    // of 16.
    constexpr Orv::Rect everywhere(-100, -100, 400, 400), square(42, 27, 33, 33);
    RadialGradient::Interpreted round{{58, 43}, 9, 1.5f, {}, 0.3f, {0.2f, true, 0.6f}, {}, 16, square};
    // Copies the gradient before the colour is set. The third version below keeps the colour and
    // changes only blend and luma.
    const Geometry dark = round;
    round.colorSelectivity = {{9000, 2000, -3000}, {0.02f, 0.02f, 0.02f}};
    const Geometry darkColor = round;
    round.blend = {0.9f, false, 0.7f};
    round.referenceLuma = 0.8f;
    const std::vector<Geometry> geometries{
        Background::Interpreted{0.3f},
        AxialGradient::Interpreted{{-10, 10}, {0.6f, 0.8f}, 90, 1 / 90.f, {}, 0.6f, kAdd, everywhere},
        dark,
        HueMask::Interpreted{100, 130, 200, 260, 0, 0.1f, {0, false, 0.9f}, everywhere},
        darkColor,
        round,
        GeometryFromBitmap::Interpreted<Brush>{bitmap, 1, {}, 0.4f, kAdd, {6, 6, 38, 44}},
    };
    Rasterize<2>(geometries, needsStrength, reference, output, 0, rect);
  };
}
const TiledTest maskInTiles("Rasterize", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Orv::kSampleType32f,
                            Orv::kSampleLayoutY, PaintAllKinds(Orv::kMaskOnly));
const TiledTest strengthInTiles("RasterizeWithStrength", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                                Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar, PaintAllKinds(Orv::kMaskAndStrength));

// Shapes begin and end in the midst of the strips in which wide masks are painted.
TEST(Rasterize, PaintsWideMasksLikeNarrowOnes) {
  // Reaches past both sides of the large shapes, which cover columns -100 to 299, so these begin
  // and end inside it.
  constexpr Orv::Rect wide(-150, 20, 620, 9);
  const auto paint = PaintAllKinds(Orv::kMaskAndStrength);
  ORVImage whole = MakeImage(wide, Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar);
  ORVImage parts = MakeImage(wide, Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar);
  paint({}, wide, whole);
  // Ten parts of 62 columns make up the 620. They go into an image of full size, so the reference
  // is fitted to the same size as for the whole, and the samples have to be equal to the last bit.
  for (int x = wide.GetLeft(); x <= wide.GetRight(); x += 62) paint({}, {x, 20, 62, 9}, parts);
  ForEachSample(parts, [&](const auto& sample, int x, int y, int channel) {
    EXPECT_EQ(sample, At<float>(whole, x, y, channel)) << x << ", " << y;
  });
}

}  // namespace
