/*
 * Checks ApplyDoubleExposure by blending flat colours and comparing the codes with a reference in
 * double precision. Expose runs one blend and reads back a single pixel; ToLight squares a code
 * into light, the expected blend is computed on light times gain, and ToCode takes it back through
 * a tone curve. Opacity 0.5 is the full blend in modes such as kScreen, with the first picture
 * alone at 0 and the second alone at 1. The remaining tests cover extreme values, greys, repeated
 * edges, refusals and tiles.
 */
#include "Emendo/DoubleExposure.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "Images.h"
#include "Tiles.h"

namespace {

using Orv::Rect;
using enum Orv::BlendingMode;
using Color = std::array<int, 3>;

// A width of 17 leaves one column over after groups of 2, 4, 8 or 16, and Expose reads exactly
// that last one.
ORVImage Uniform(const Color& color, const Rect& rect = {0, 0, 17, 2}) {
  ORVImage image = MakeImage(rect, Orv::kSampleType16u, kInterleavedRGB);
  Fill(image, [&](int, int, int channel) { return color[channel]; });
  return image;
}

Color Expose(const Color& a, const Color& b, float gain, float opacity, Orv::BlendingMode mode) {
  // The three different codes would show up in the result if the blend left the pixel unwritten.
  ORVImage out = Uniform({1, 2, 3});
  Orv::DoubleExposure::ApplyDoubleExposure<2>(Uniform(a), Uniform(b), gain, opacity, mode, out, {0, 0, 17, 2});
  Color color{};
  for (int i = 0; i < 3; ++i) color[i] = At<unsigned short>(out, 16, 1, i);
  return color;
}

double ToLight(double code) { return code / 65535 * code / 65535; }
// Light 1 does not become 65535: the shoulder gives 0.9, the contrast curve 0.938, and its root
// 63481. This is the white that later tests expect wherever a blend is held at light 1.
double ToCode(double light) {
  const double shoulder = (41. / 30 - 7. / 15 * light) * light;
  // Past 10/7 the shoulder exceeds 1, and pow would get a negative base and return NaN; beyond
  // 41/28 it even falls again. Light above 1.4 is therefore plain white.
  if (light > 1.4) return 65535;
  return 65535 * std::sqrt(shoulder < 0.5 ? std::pow(2 * shoulder, 1.3) / 2 : 1 - std::pow(2 - 2 * shoulder, 1.3) / 2);
}

TEST(DoubleExposure, BlendsLight) {
  constexpr Color kFirst{50000, 20000, 300}, kSecond{10000, 45000, 60000};
  const auto expect = [&](Orv::BlendingMode mode, float gain, float opacity, auto blend) {
    const Color result = Expose(kFirst, kSecond, gain, opacity, mode);
    for (int i = 0; i < 3; ++i)
      EXPECT_NEAR(result[i], ToCode(blend(gain * ToLight(kFirst[i]), gain * ToLight(kSecond[i]))), 0.6)
          << mode << " " << opacity << " " << i;
  };
  for (const float gain : {0.3f, 1.f, 1.6f}) {
    for (const double t : {0., 0.4, 1.})
      expect(kNormal, gain, float(t), [=](double a, double b) { return a + (b - a) * t; });
    const auto screen = [](double a, double b) { return a + b - a * b; };
    expect(kScreen, gain, 0, [](double a, double) { return a; });
    // Between 0 and 0.5 the result moves from the first picture to the full screen blend, so 0.25
    // is halfway; from 0.5 to 1 it moves on to the second.
    expect(kScreen, gain, 0.25f, [=](double a, double b) { return (a + screen(a, b)) / 2; });
    expect(kScreen, gain, 0.5f, screen);
    expect(kScreen, gain, 0.75f, [=](double a, double b) { return (b + screen(a, b)) / 2; });
    expect(kScreen, gain, 1, [](double, double b) { return b; });
  }
}

// Where both colours are as saturated, one takes the brightness of the other.
TEST(DoubleExposure, BlendsColours) {
  constexpr Color kFirst{46340, 35895, 29308}, kSecond{35895, 46340, 50763};  // light 0.5, 0.3, 0.2; 0.3, 0.5, 0.6
  // Both colours span 0.3 from their lowest to their highest light. With weights 0.3, 0.59 and
  // 0.11 their brightness is 0.349 and 0.451, so exchanging it shifts each channel by 0.102, down
  // for the second colour and up for the first.
  const auto expect = [&](Orv::BlendingMode mode, const Color& color, double brighter) {
    const Color result = Expose(kFirst, kSecond, 1, 0.5f, mode);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(result[i], ToCode(ToLight(color[i]) + brighter), 2) << mode << " " << i;
  };
  expect(kHue, kSecond, -0.102);
  expect(kSaturation, kFirst, 0);
  expect(kLuminosity, kFirst, 0.102);
  expect(kColor, kSecond, -0.102);
}

TEST(DoubleExposure, KeepsCodesAtTheirEnds) {
  EXPECT_EQ(Expose({0, 1, 65535}, {0, 1, 65535}, 1, 0.5f, kNormal), (Color{0, 0, 63481}));
  // Light 1.6 lies beyond the end of the tone curve and gives the full 65535, unlike the 63481 of
  // light 1.
  EXPECT_EQ(Expose({0, 1, 65535}, {0, 0, 0}, 1.6f, 0, kNormal), (Color{0, 0, 65535}));
  EXPECT_EQ(Expose({0, 900, 65535}, {0, 900, 65535}, -1, 0.5f, kNormal), (Color{}));  // no light at all
  // So bright a source makes white of all but black.
  for (const Orv::BlendingMode mode : {kRelighten, kColorDodge})
    EXPECT_EQ(Expose({0, 900, 65535}, {65535, 65535, 65535}, 57, 0.5f, mode), (Color{0, 63481, 63481})) << mode;
  // Arrays compare in order of their channels, so the first one that differs decides, here and in
  // the comparison for kColorBurn below.
  for (const Orv::BlendingMode mode : {kScreen, kScreen2, kOverlay, kHardLight, kSoftLight})
    EXPECT_GE(Expose({65535, 65535, 65535}, {65535, 65535, 65535}, 2, 0.5f, mode), (Color{63481, 63481, 63481}))
        << mode;
  // Under blue light, white does not turn yellow.
  EXPECT_EQ(Expose({60000, 60000, 60000}, {23000, 36000, 59000}, 1.5f, 0.5f, kScreen),
            Expose({60000, 60000, 60000}, {}, 1.5f, 0.5f, kScreen));
  // So bright a backdrop stays white under black, but no brighter, or it would outshine the second picture to the last.
  EXPECT_EQ(Expose({50000, 65535, 65535}, {}, 1.2f, 0.5f, kColorBurn), (Color{0, 63481, 63481}));
  EXPECT_LT(Expose({65535, 65535, 65535}, {}, 1.2f, 0.9f, kColorBurn), (Color{32768, 32768, 32768}));
  // A NaN gain must come out as white and not as an arbitrary code.
  EXPECT_EQ(Expose({9, 9, 9}, {9, 9, 9}, std::nanf(""), 0.5f, kNormal), (Color{65535, 65535, 65535}));
}

// A grey that rounding takes below black, or one that is brighter than white, has no colour to be drawn along.
TEST(DoubleExposure, LeavesNoSpecksInGreys) {
  constexpr Color kBlack{};
  for (int grey = 0; grey < 65536; grey += 31) {
    const Color color{grey, grey, grey};
    // At opacity 0 both modes show the first picture, so the colour modes may not alter a grey
    // even by rounding.
    ASSERT_EQ(Expose(color, kBlack, 1, 0, kLuminosity), Expose(color, kBlack, 1, 0, kNormal)) << grey;
    ASSERT_LE(Expose(color, kBlack, 1, 0.5f, kLuminosity)[0], 3) << grey;
    ASSERT_LE(Expose(kBlack, color, 1, 0.5f, kColor)[0], 3) << grey;
    const Color saturated = Expose(color, {50000, 20000, 300}, 1, 0.5f, kSaturation);
    // The brightness may be anything here; what counts is that three equal channels stay equal,
    // whatever the saturation of the second colour.
    ASSERT_EQ(saturated, (Color{saturated[0], saturated[0], saturated[0]})) << grey;
  }
  constexpr Color kWhite{63481, 63481, 63481};
  EXPECT_EQ(Expose({60000, 60000, 60000}, {65535, 65535, 65535}, 3, 0.5f, kLuminosity), kWhite);
  EXPECT_EQ(Expose({20, 20, 8}, {62998, 62998, 62998}, 2, 0.5f, kLuminosity), kWhite);  // grey but for its last bits
  // Times 1.5 the light is about 1.14, 1.22 and 1.34. With all channels above 1 the blend has to
  // end at white and keep no tint.
  constexpr Color kSky{57000, 59000, 62000};
  for (const Orv::BlendingMode mode : {kHue, kSaturation, kLuminosity, kColor})
    EXPECT_EQ(Expose(kSky, kSky, 1.5f, 0.5f, mode), kWhite) << mode;  // not yellow
}

TEST(DoubleExposure, RepeatsEdgesAndRefusesBeforeItWrites) {
  const Rect all(-20, -3, 40, 9);
  // The first picture covers only columns -2 to 2 and rows 1 to 2, and the second is one pixel far
  // away, so nearly all of the output depends on repeated edges.
  ORVImage a = Uniform({}, {-2, 1, 5, 2}), b = Uniform({}, {30, 30, 1, 1}), out = Uniform({7, 7, 7}, all);
  Fill(a, [](int x, int y, int channel) { return 20000 + 5000 * x + 900 * y + 11000 * channel; });
  const auto expose = [&](const ORVImage& first, int mode, const Rect& rect) {
    return Failure(
        [&] { Orv::DoubleExposure::ApplyDoubleExposure<2>(first, b, 1, 0, Orv::BlendingMode(mode), out, rect); });
  };
  // Leaves out columns -20 and 19, which must still hold 7 after the successful call.
  const Rect part(-19, -3, 38, 9);
  for (const int mode : {int(Orv::kBlendingModeNames.size()), -1})
    EXPECT_NE(expose(a, mode, part).find("Unsupported Value : ."), std::string::npos);
  EXPECT_NE(expose(a, 0, {0, 0, 21, 1}).find("Channel::508::image.GetValidRect().Includes(outputRect) ;"),
            std::string::npos);
  const ORVImage codes = MakeImage(all, Orv::kSampleType16s, kInterleavedRGB),
                 grey = MakeGrey(all, Orv::kSampleType16u),
                 alpha = MakeImage(all, Orv::kSampleType16u, Orv::kSampleLayoutRGBA_Interlaced);
  // Each image breaks one demand, on sample type or on channels, and must be refused by a check of
  // its own.
  for (const auto& [image, line] : {std::pair(&codes, "::445"), {&grey, "::448"}, {&alpha, "::451"}})
    EXPECT_NE(expose(*image, 0, part).find(line), std::string::npos) << line;
  EXPECT_EQ(At<unsigned short>(out, 0, 0, 1), 7);

  ASSERT_EQ(expose(a, 0, part), "none");
  ForEachSample(out, [&](auto sample, int x, int y, int channel) {
    const int code = At<unsigned short>(a, std::clamp(x, -2, 2), std::clamp(y, 1, 2), channel);
    // Even at gain 1 and opacity 0 the tone curve applies, so the code of the first picture does
    // not come back unchanged.
    EXPECT_NEAR(sample, part.Includes({x, y, 1, 1}) ? ToCode(ToLight(code)) : 7, 0.6) << x << " " << y;
  });
}

const TiledTest tiled("DoubleExposure", Orv::kSampleType16u, kInterleavedRGB,
                      [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                        // One flat colour with repeated edges looks the same from anywhere, so the
                        // tiles differ only in their input.
                        const ORVImage second = Uniform({9000, 50000, 30000}, {20, 20, 40, 30});
                        Orv::DoubleExposure::ApplyDoubleExposure<2>(input, second, 1.2f, 0.4f, kSoftLight, output,
                                                                    rect);
                      });

}  // namespace
