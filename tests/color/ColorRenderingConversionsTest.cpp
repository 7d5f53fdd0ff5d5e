/*
 * Checks the corrections that work on whole pictures of 16-bit codes: matrices, gamut compression,
 * the hue and saturation map, brightening and the Naka-Rushton curve. Apply puts one colour into a
 * picture, runs a correction in place and reads the same pixel back. Most expected values are
 * written out as numbers instead of being computed by a second model. The last entries hand two of
 * the corrections to the tests for tiles.
 */
#include "Emendo/ColorRendering.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::ColorRendering;
using Color = std::array<float, 3>;
using Codes = std::array<int, 3>;

constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

// What a correction makes of one colour. The picture is as wide as a batch and one pixel more.
template <class Correct>
Codes Apply(const Codes& color, const Correct& correct) {
  // Columns run from -2 to 14 and rows from 1 to 2, so a correction that mistakes coordinates for
  // offsets misses the pixel at (3, 2).
  const Orv::Rect all(-2, 1, 17, 2);
  ORVImage image = MakeColour(all);
  for (int m = 0; m < 3; ++m) At<short>(image, 3, 2, m) = short(color[std::size_t(m)]);
  // Input and output are the same picture in the callers, so corrections have to cope with working
  // in place.
  correct(image, all);
  return {At<short>(image, 3, 2, 0), At<short>(image, 3, 2, 1), At<short>(image, 3, 2, 2)};
}

Codes ToCodes(const Color& color) {
  Codes codes;
  for (std::size_t i = 0; i < 3; ++i) codes[i] = int(std::lround(32767 * color[i]));
  return codes;
}

// One code of tolerance leaves room for rounding in the expected colour and in the correction.
void ExpectNear(const Codes& codes, const Codes& expected, int tolerance = 1) {
  for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(codes[i], expected[i], tolerance) << "channel " << i;
}

TEST(ColorMatrices, MultiplyCodesAndClampThem) {
  const auto apply = [](const Codes& color, const Matrix33<float>& matrix) {
    return Apply(color,
                 [&](ORVImage& image, const Orv::Rect& all) { ApplyMatrix_throws<2>(image, all, matrix, image); });
  };
  EXPECT_EQ(apply({-100, 20000, 32767}, kIdentity), (Codes{0, 20000, 32767}));
  // The rows give 50 + 50 + 1000 = 1100, then 130000, which is cut to 32767, and -100, which is
  // cut to 0.
  EXPECT_EQ(apply({100, 200, 1000}, {{0.5f, 0.25f, 1, 100, 100, 100, -1, 0, 0}}), (Codes{1100, 32767, 0}));
}

// Colours outside the gamut end inside, greys stay, and the softness decides from where on colours give way.
TEST(ColorMatrices, DrawColorsBackIntoTheGamut) {
  const auto apply = [](const Color& color, float softness) {
    return Apply(ToCodes(color), [&](ORVImage& image, const Orv::Rect& all) {
      // The identity matrix leaves the compression as the one thing that changes a colour, and the
      // scale 32767 makes codes and fractions agree.
      ApplyDCPColorMatrix_throws<2>(image, all, 32767, kIdentity, softness, image);
    });
  };
  struct Case {
    float softness;
    Color color, expected;
  };
  // Pure red has the grey 11 / 32 = 0.34375, and each channel is at distance 1 from it in its own
  // direction. The fourth root of 3 is 1.316, so red ends at 0.34375 + 0.65625 / 1.316 = 0.8424. A
  // softness of -1 has to act like 0. The colour {0.9, 0.5, 0.3} lies at 0.789: softness 0.3 bends
  // from 0.693 on and moves it, while 0.2 bends from 0.792 on and leaves it alone.
  for (const Case& c : {Case{0, {1, 0, 0}, {0.842392f, 0.082556f, 0.082556f}},
                        {-1, {1, 0, 0}, {0.842392f, 0.082556f, 0.082556f}},
                        {1, {1, 0, 0}, {0.784082f, 0.113100f, 0.113100f}},
                        {0.3f, {0.9f, 0.5f, 0.3f}, {0.897040f, 0.500829f, 0.302723f}},
                        {0.2f, {0.9f, 0.5f, 0.3f}, {0.9f, 0.5f, 0.3f}},
                        {0, {0.6f, 0.5f, 0.4f}, {0.6f, 0.5f, 0.4f}},
                        {1, {0.25f, 0.25f, 0.25f}, {0.25f, 0.25f, 0.25f}}}) {
    SCOPED_TRACE(testing::PrintToString(c.color));
    ExpectNear(apply(c.color, c.softness), ToCodes(c.expected));
  }
}

TEST(ColorMatrices, TakeWhiteFromTheInputScale) {
  const auto apply = [](const Codes& color, float scale) {
    return Apply(color, [&](ORVImage& image, const Orv::Rect& all) {
      ApplyDCPColorMatrix_throws<2>(image, all, scale, kIdentity, 0, image);
    });
  };
  // The scale is the code that stands for white: 8000 of 16000 is half, and 20000 is beyond white
  // and gets cut.
  ExpectNear(apply({8000, 8000, 8000}, 16000), {16384, 16384, 16384});
  ExpectNear(apply({20000, 20000, 20000}, 16000), {32767, 32767, 32767});
  ExpectNear(apply({1, 1, 1}, 0), {32767, 32767, 32767});  // nothing is tested, and nothing is divided by zero
  ExpectNear(apply({0, 0, 0}, 0), {0, 0, 0});
}

// A map that exchanges red and blue.
TEST(ColorMatrices, ReadTheHueAndSaturationMap) {
  // White lies at node 63 of 0 to 64, so the last node is beyond white and even white has a
  // neighbour above it.
  std::vector<float> map(65 * 65 * 65 * 4);
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i)
    for (std::size_t m = 0; m < 3; ++m)
      map[4 * i + m] = float(std::array{i / 4225, i / 65 % 65, i % 65}[m]) * (32767.f / 63);
  const auto apply = [&](const Codes& color) {
    return Apply(color, [&](ORVImage& image, const Orv::Rect& all) {
      ApplyDCPColorMatrixAndHueSatMap_throws<2>(image, all, 32767, kIdentity, 0, map.data(), image);
    });
  };
  ExpectNear(apply({20000, 15000, 12000}), {12000, 15000, 20000});
  ExpectNear(apply({32767, 32767, 32767}), {32767, 32767, 32767});
}

// Below the knee the curve is a line, and white stays white. The middle channel keeps its place.
TEST(ColorMatrices, BrightenSensorColors) {
  // The call takes 0.84 stops as no change, so the lambda adds them and the cases can speak of the
  // change alone.
  const auto apply = [](const Codes& color, float stops) {
    return Apply(color, [&](ORVImage& image, const Orv::Rect& all) {
      ConvertFromSensorColorToWorkingColor_throws<2>(image, all, stops + 0.84f, kIdentity, 0, image);
    });
  };
  // One stop doubles codes up to a knee at 0.15 of white, about 4915, and 4000 is still below it.
  ExpectNear(apply({4000, 3000, 2000}, 1), {8000, 6000, 4000});
  ExpectNear(apply({20000, 18000, 16000}, 0), {20000, 18000, 16000});
  ExpectNear(apply({32767, 32767, 32767}, 2), {32767, 32767, 32767});
  const Codes bright = apply({20000, 18000, 16000}, 1);
  EXPECT_GT(bright[2], 20000);
  // 18000 is halfway between 16000 and 20000, so it has to end halfway between the two results.
  EXPECT_NEAR(bright[1], (bright[0] + bright[2]) / 2, 1);
}

TEST(NakaRushton, BendsCodesAndBack) {
  const auto apply = [](int code) {
    return Apply({code, 0, 32767},
                 [](ORVImage& image, const Orv::Rect& all) { ApplyNakaRushton_throws<2>(image, all, image); })[0];
  };
  const auto unapply = [](int code) {
    return Apply({code, 0, 32767},
                 [](ORVImage& image, const Orv::Rect& all) { UnapplyNakaRushton_throws<2>(image, all, image); })[0];
  };
  // The divisor 10x + 1 changes sign between -3276 and -3277. Just before that the quotient is
  // hugely negative and saturates at -32768, just after it is hugely positive and saturates at
  // 32767. Small codes grow elevenfold.
  for (const auto [code, expected] : {std::pair(0, 0),
                                      {1, 11},
                                      {32766, 32767},
                                      {32767, 32767},
                                      {-1, -11},
                                      {-3276, -32768},
                                      {-3277, 32767},
                                      {-32768, 32767}})
    EXPECT_EQ(apply(code), expected) << code;
  // The slope at black is 1 / 11 here: 5 gives 0.45, which rounds to 0, and 11 gives 1.
  for (const auto [code, expected] : {std::pair(0, 0), {5, 0}, {11, 1}, {32767, 32767}})
    EXPECT_EQ(unapply(code), expected) << code;
  // Near white the curve rises by one code for eleven, so rounding by half a code can cost about
  // five on the way back.
  for (int code = 0; code < 32768; code += 1000) EXPECT_NEAR(unapply(apply(code)), code, 5);
}

TEST(ColorMatrices, RefuseOtherPictures) {
  const Orv::Rect all(0, 0, 8, 4), larger(0, 0, 9, 4);
  // A correct output and a varying input, so a failure comes from the type, layout, rectangle or
  // map of the case.
  const auto failure = [&](Orv::SampleType type, Orv::SampleLayout layout, const Orv::Rect& rect, const float* map) {
    const ORVImage in = MakeImage(all, type, layout);
    ORVImage out = MakeColour(all);
    return Failure([&] { ApplyDCPColorMatrixAndHueSatMap_throws<2>(in, rect, 1, kIdentity, 0, map, out); });
  };
  // One float is enough for a map, because each call that gets it has to fail before reading it.
  const float map = 0;
  constexpr auto k16 = Orv::kSampleType16s;
  // The layout is wrong here too, which pins that the map is checked first.
  EXPECT_EQ(failure(k16, Orv::kSampleLayoutRGBA_Planar, all, nullptr),
            "hueSatLutData && \"Hue-Sat Lut is missing\" ; precondition failed.");
  EXPECT_EQ(failure(k16, Orv::kSampleLayoutRGBA_Planar, all, &map),
            "image.GetSampleLayout() == Orv::kSampleLayoutRGB_Planar && \"Incompatible sample layout.\" ; precondition "
            "failed.");
  // The rectangle is one column wider than the pictures.
  EXPECT_TRUE(failure(k16, Orv::kSampleLayoutRGB_Planar, larger, &map).starts_with("Pix::Detail::MakeZip::185::"));
}

// Each row sums to 1, so greys stay, while the negative entries push strong colours out of the
// gamut and give the compression work to do.
constexpr Matrix33<float> kSaturate{{1.4f, -0.3f, -0.1f, -0.2f, 1.3f, -0.1f, 0, -0.4f, 1.4f}};

// White is at 30000 in the first entry, so the codes above it start beyond white.
const TiledTest tiled[] = {
    {"ApplyDCPColorMatrix", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyDCPColorMatrix_throws<2>(input, rect, 30000, kSaturate, 0.2f, output);
     }},
    {"ConvertFromSensorColorToWorkingColor", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ConvertFromSensorColorToWorkingColor_throws<2>(input, rect, 1.5f, kSaturate, 0.2f, output);
     }},
};

}  // namespace
