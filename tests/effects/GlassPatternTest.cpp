/*
 * Checks that ApplyGlassPattern_throws shifts pixels along the slopes of a tiled, blurred pattern.
 * MakePattern builds the small tile, and the main test lays it out over a wide area, blurs it into
 * a thickness map and uses Read to fetch each expected pixel from its shifted place. Other tests
 * pass extreme parameters, expect refusals with the output untouched, and check the inversion of a
 * pattern, also in place.
 */
#include "Emendo/GlassPattern.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Emendo/BlurMultiscale.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::GlassPattern;
using Orv::Rect;

// Tiles that are not as large as the image, turned a little.
GlassPatternImageData MakePattern() {
  GlassPatternImageData data{.image = std::make_shared<ORVImage>(MakeGrey({0, 0, 14, 9}, Orv::kSampleType8u)),
                             .tileWidth = 13.3f,
                             .tileHeight = 9,
                             .patternExtent = {0, 0, 14, 9},
                             .transform = {0.7f, 0.2f, -3, -0.2f, 0.7f, 1.5f}};
  // The codes repeat neither along rows nor down columns in step with the tile, so a wrong offset
  // or wrap shows in the result.
  Fill(*data.image, [](int x, int y, int) { return (x * x * 7 + y * 53) % 256; });
  return data;
}

// Linear between the codes of an image whose edge is repeated.
template <class T>
float Read(ORVImage& image, const Rect& rect, float x, float y, int channel = 0) {
  // Floor, unlike a cast, also rounds negative positions down, so the fraction stays between 0 and
  // 1. Both neighbours are clamped on their own: past the last column they are the same pixel.
  const float i = std::floor(x), j = std::floor(y);
  const auto column = [&](int dx) {
    const auto code = [&](int dy) {
      return float(At<T>(image, std::clamp(int(i) + dx, rect.GetLeft(), rect.GetRight()),
                         std::clamp(int(j) + dy, rect.GetTop(), rect.GetBottom()), channel));
    };
    // Rows are blended first, then columns. The results are compared exactly, so this order must
    // stay.
    return (code(1) - code(0)) * (y - j) + code(0);
  };
  return (column(1) - column(0)) * (x - i) + column(0);
}

TEST(GlassPattern, BendsThePictureAtItsSlopes) {
  // The readable area is smaller than the picture, so pixels outside it must not show up in the
  // output. The part ends early enough for the slopes to find a neighbour to the right and below
  // in the thickness map. The tiles reach far beyond the picture to keep their own border out of
  // the blur.
  const Rect all(-5, 3, 70, 40), readable(-3, 4, 60, 37), part(-4, 3, 67, 38), around(-200, -200, 500, 500);
  const GlassPatternImageData data = MakePattern();
  ORVImage in = MakeColour(all), out = MakeColour(all), tiles = MakeGrey(around, Orv::kSampleType32f),
           thickness = MakeGrey(all, Orv::kSampleType32f);
  Fill(in, [](int x, int y, int channel) { return (x * 400 + y * 700 + channel * 5000) % 30000 - 50; });
  Fill(tiles, [&, t = data.transform](int x, int y, int) {
    // The transform takes a picture position into the pattern. Subtracting whole tiles then brings
    // it into 0 to 13.3 across and 0 to 9 down, also from negative positions.
    const float u = t[1] * float(y) + t[0] * float(x) + t[2], v = t[3] * float(x) + t[4] * float(y) + t[5];
    return Read<unsigned char>(*data.image, {0, 0, 14, 9}, u - std::floor(u / 13.3f) * 13.3f,
                               v - std::floor(v / 9) * 9);
  });
  for (const GlassPatternParams& params : {GlassPatternParams{0, 0, 0, 1}, {0.1f, 0.4f, 0, 0.8f}, {0.4f, 1, 0, 3}}) {
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(tiles, 10 * params.blur, thickness);
    Fill(out, [](int, int, int) { return -7; });
    ApplyGlassPattern_throws<2>(in, readable, data, params, 6, part, out);
    const auto expected = [&](int x, int y, int channel) {
      // The small constant in q keeps the slope above 0 where the glass is flat, which would
      // otherwise give 0 / 0. A greater softness lengthens the slope and so weakens the shift.
      const float here = At<float>(thickness, x, y), dx = At<float>(thickness, x + 1, y) - here,
                  dy = At<float>(thickness, x, y + 1) - here, q = 127.5f * params.softness + 0.0001f;
      // Each component over the slope is at most 1 in size, so at full thickness, 255, and
      // strength 1 a pixel moves by no more than 6.
      const float slope = std::sqrt(dy * dy + dx * dx + q * q), scale = 6 * params.strength / 255;
      const float code = Read<short>(in, readable, float(x) + dx / slope * here * scale,
                                     float(y) + dy / slope * here * scale, channel);
      return std::nearbyint(std::clamp(code, 0.f, 32767.f));
    };
    ForEachSample(out, [&](auto sample, int x, int y, int channel) {
      // Results are clamped to 0 and above, so -7 can only be an untouched sample.
      EXPECT_EQ(sample, part.Includes({x, y, 1, 1}) ? expected(x, y, channel) : -7)
          << params.blur << ": " << x << " " << y << " " << channel;
    });
  }
}

TEST(GlassPattern, ReadsNothingOutside) {
  const Rect all(0, 0, 40, 20);
  GlassPatternImageData data = MakePattern();
  ORVImage in = MakeColour(all), out = MakeColour(all);
  Fill(in, [](int, int, int) { return 7; });
  for (const float wild : {0.f, -3.f, 1e-30f, 1e30f, std::nanf("")}) {
    data.tileWidth = wild;
    // The same wild value serves as tile width, softness and strength. The picture is 7
    // throughout, so a sample other than 7 or 0 would have to come from a read outside it.
    ApplyGlassPattern_throws<2>(in, all, data, {0.1f, wild, 0, wild}, 2'000'000'000, all, out);
    ForEachSample(out, [](auto sample, int, int, int) { EXPECT_TRUE(sample == 7 || sample == 0); });
  }
}

TEST(GlassPattern, RefusesBeforeItWrites) {
  const Rect all(0, 0, 40, 20);
  GlassPatternImageData data = MakePattern();
  ORVImage in = MakeColour(all), out = MakeColour(all);
  Fill(in, [](int, int, int) { return 9; });
  const auto failure = [&](float blur) {
    return Failure([&] { ApplyGlassPattern_throws<2>(in, all, data, {blur, 0, 0, 1}, 5, all, out); });
  };
  // 1e4 is finite and must be refused all the same, so a test for infinity and NaN alone would not
  // do.
  for (const float blur : {1e4f, -1e30f, std::numeric_limits<float>::infinity(), std::nanf("")})
    EXPECT_NE(failure(blur).find("Invalid blur."), std::string::npos) << blur;
  *data.image = MakeGrey(all);
  EXPECT_NE(failure(0).find("Incompatible sample type for input."), std::string::npos);
  data.image = nullptr;
  EXPECT_NE(failure(0).find("Missing pattern."), std::string::npos);
  EXPECT_EQ(At<short>(out, 3, 3), 0);
}

TEST(GlassPattern, InvertsItself) {
  ORVImage in = MakeGrey({0, 0, 33, 5}, Orv::kSampleType8u), out = MakeGrey({0, 0, 49, 7}, Orv::kSampleType8u);
  Fill(in, [](int x, int y, int) { return x * 7 + y; });
  InvertPatternImage_throws<2>(in, out);
  ForEachSample(out, [](auto sample, int x, int y, int) {
    // The output is larger than the input, and its surplus columns and rows repeat the last ones:
    // x = 40, y = 6 gives 255 - 224 - 4 = 27.
    EXPECT_EQ(sample, 255 - std::min(x, 32) * 7 - std::min(y, 4)) << x << " " << y;
  });
  // Input and output are the same image, so each pixel has to be read before it is overwritten.
  InvertPatternImage_throws<2>(in, in);
  ForEachSample(in, [](auto sample, int x, int y, int) { EXPECT_EQ(sample, 255 - x * 7 - y) << x << " " << y; });
  EXPECT_NE(Failure([&] {
              // Dereferencing the pointer gives an lvalue, which a temporary image is not, and the
              // image lives until the call has returned.
              InvertPatternImage_throws<2>(in, *std::make_unique<ORVImage>(MakeGrey({0, 0, 9, 9})));
            }).find("Incompatible sample type for output."),
            std::string::npos);
}

const TiledTest tiled("GlassPattern", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                        // The pattern is rebuilt with equal content on each call and placed by
                        // picture coordinates, so neighbouring tiles continue it without a seam.
                        ApplyGlassPattern_throws<2>(input, input.GetValidRect(), MakePattern(), {0.3f, 0.2f, 0, 1}, 9,
                                                    rect, output);
                      });

}  // namespace
