/*
 * Checks a lighting correction of three steps that pass images on: a luminance is made from the
 * picture through tables, a guided filter smooths it, and a gain found from the smoothed luminance
 * is applied to the colours. The filter is compared with a reference built of Fields, the tables
 * with results worked out for single pixels. Host holds what the exposure steps need, with tables
 * that change nothing, and a test replaces those it is about. The later tests cover refusals, the
 * kept luminances and pictures corrected in parts.
 */
#include "Emendo/LightingV3.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>

#include "Field.h"
#include "Images.h"
#include "OrvFramework/PixelData.h"
#include "Tiles.h"

namespace {

using namespace Orv;

constexpr Rect kAll(0, 0, 64, 48);
ORVImage Grey() { return MakeGrey(kAll); }
ORVImage Picture() { return MakeColour(kAll); }

// The steps down and up are factors of size, the first one at full size.
Field GuidedFilter(const Field& image, const std::vector<int>& steps, int radius) {
  // Guide and blur are made at the reduced size. The coefficients are enlarged step by step in
  // reverse order and applied to the full image, so that its detail survives.
  Field guide = image;
  for (const int n : steps) guide = Reduce(guide, n);
  // The weights add up to 1. Radius 3 gives 0.875 and 0.03125, radius 12 gives 0.5 and 0.125, and
  // radius 0 doesn't blur.
  const float center = 1 - float(radius) * (1.f / 24), side = (1 - center) * 0.25f;
  const Field blurred([=](int x, int y) {
    return center * guide(x, y) + side * (((guide(x - 1, y) + guide(x, y - 1)) + guide(x + 1, y)) + guide(x, y + 1));
  });
  auto [slope, offset] = GuidedFilterCoefficients(guide, blurred, radius, 966308.5625f);
  for (auto n = steps.rbegin(); n != steps.rend(); ++n) slope = Expand(slope, *n), offset = Expand(offset, *n);
  return Field(
      [=, a = slope, b = offset](int x, int y) { return std::clamp(a(x, y) * image(x, y) + b(x, y), 0.f, 32767.f); });
}

// A bright disc before a dark ground, with noise; some codes are negative.
short Backlit(int x, int y) {
  const bool isBright = (x - 30) * (x - 30) + (y - 20) * (y - 20) < 150;
  // For x and y from 0 on, the ground runs from -100 to 2399 and the disc from 25000 to 27499.
  return short((isBright ? 26000 : 900) + (x * 7919 + y * 6007) % 2500 - 1000);
}

TEST(LightingGuidedFilter, ComputesWhatItsFormulasSay) {
  const Rect readable(2, 1, 59, 45);
  ORVImage input = Grey();
  Fill(input, [](int x, int y, int) { return Backlit(x, y); });
  // Repeats the edge of readable: its last column is 2 + 59 - 1 = 60 and its last row 45.
  const Field image([&](int x, int y) { return Backlit(std::clamp(x, 2, 60), std::clamp(y, 1, 45)); });

  struct {
    int radius;
    std::vector<int> steps;
    int radiusAtLowScale;
    Rect part;
  } const cases[] = {
      {0, {}, 0, {0, 0, 64, 48}},      {3, {}, 3, {20, 10, 17, 9}},       {4, {}, 4, {20, 10, 5, 3}},
      {12, {}, 12, {18, 4, 21, 5}},    {13, {2}, 7, {3, 5, 33, 7}},       {50, {4}, 12, {0, 0, 64, 48}},
      {60, {4, 2}, 8, {1, 3, 50, 20}}, {1000, {4, 4}, 12, {7, 7, 40, 9}},
  };
  // In these cases radii up to 12 are filtered at full size. Larger ones go down by 2, 4, 8 or 16
  // with a scaled radius of at most 12: 13 / 2 = 6.5 becomes 7, 60 / 8 = 7.5 becomes 8, and 1000 /
  // 16 is cut to 12.
  for (const auto& [radius, steps, radiusAtLowScale, part] : cases) {
    ORVImage output = Grey();
    Fill(output, [](int, int, int) { return -7; });
    LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(input, readable, radius, output, part);
    const Field filtered = GuidedFilter(image, steps, radiusAtLowScale);
    ForEachSample(output, [&, r = radius, &area = part](int code, int x, int y, int) {
      ASSERT_EQ(code, area.Includes({x, y, 1, 1}) ? std::nearbyint(filtered(x, y)) : -7)
          << "radius " << r << " at " << x << ", " << y;
    });
  }
}

TEST(LightingGuidedFilter, TellsWhatItReads) {
  const struct {
    int radius;
    std::pair<int, int> scalesAndRadius;
    Rect output, input;
  } cases[] = {
      {0, {0, 0}, {0, 0, 1, 1}, {-1, -1, 18, 3}},
      {5, {0, 5}, {0, 0, 100, 50}, {-11, -11, 122, 72}},
      {24, {1, 12}, {0, 0, 256, 256}, {-52, -52, 360, 360}},
      {50, {2, 12}, {100, 100, 300, 200}, {-4, -4, 508, 408}},
      {192, {4, 12}, {0, 0, 1000, 1000}, {-432, -432, 1856, 1856}},
  };
  // The pair begins with the number of halvings: 192 takes four, as 192 / 16 = 12. Without
  // halvings the margin is 2 * radius + 1, so 11 for radius 5: twice the radius for the filter and
  // one for the blur. A single pixel is widened to a batch of 16 columns.
  for (const auto& [radius, scalesAndRadius, output, input] : cases) {
    EXPECT_EQ(LightingV3::Details::GetNumScalesAndRadiusAtLowScale(radius), scalesAndRadius) << radius;
    EXPECT_EQ(LightingV3::GetInputROIForFastGuidedFilter_throws<2>(output, radius), input) << radius;
  }
  ORVImage grey = Grey(), result = Grey();
  const std::string text = "radius >= 0 && \"Invalid radius.\" ; condition failed.";
  EXPECT_EQ(Failure([&] { LightingV3::GetInputROIForFastGuidedFilter_throws<2>(kAll, -3); }), text);
  EXPECT_EQ(Failure([&] { LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(grey, kAll, -3, result, kAll); }), text);
}

constexpr const char* kMissingTable = "LUT pointer must not be NULL\" ; precondition failed.";

// A table of 32769 entries, more than any correction reads.
template <class T, class F>
Lut Table(F f) {
  Lut table(SampleTypeFromType_v<T>, 32769, Lut::kLutInitNone);
  for (int i = 0; i < 32769; ++i) table.BufferAs<T>()[i] = T(f(i));
  return table;
}

using Color = std::array<int, 3>;
void Set(ORVImage& picture, int x, int y, const Color& color) {
  for (unsigned i = 0; i < 3; ++i) At<short>(picture, x, y, i) = short(color[i]);
}
Color Get(ORVImage& picture, int x, int y) {
  return {At<short>(picture, x, y, 0), At<short>(picture, x, y, 1), At<short>(picture, x, y, 2)};
}

// Sums are rounded, halves to even, and limited to 0..32767 before the lookup; the entry is then
// limited to a short. Red 1 weighs 0.5 and reads entry 0, where -40000 becomes -32768. Red 3 and 5
// weigh 1.5 and 2.5, and both read entry 2. -400 + 25 = -375 reads entry 0 as well, and white, at
// 1.75 times full scale, reads the last code.
TEST(Lighting, LooksUpTheWeightedSum) {
  const Lut table = Table<int>([](int i) { return i == 0 ? -40000 : i == 32767 ? 40000 : i; });
  const std::pair<Color, int> cases[] = {{{1, 0, 0}, -32768},  {{3, 0, 0}, 2},
                                         {{5, 0, 0}, 2},       {{-800, 100, 0}, -32768},
                                         {{600, 100, 0}, 325}, {{32767, 32767, 32767}, 32767}};
  for (const int width : {5, 20}) {
    ORVImage picture = Picture(), luminance = Grey();
    for (int x = 0; x < width; ++x) Set(picture, 3 + x, 2, cases[x % 6].first);
    const auto compute = [&](const int* codes) {
      LightingV3::ComputeLuminanceAndApplyTC_throws<2>(picture, {3, 2, width, 1}, {0.5f, 0.25f, 1}, codes, luminance);
    };
    compute(table.BufferAs<int>());
    for (int x = 0; x < width; ++x) EXPECT_EQ(At<short>(luminance, 3 + x, 2), cases[x % 6].second) << x;
    EXPECT_EQ(At<short>(luminance, 2, 2), 0);
    EXPECT_EQ(At<short>(luminance, 3 + width, 2), 0);
    EXPECT_TRUE(Failure([&] { compute(nullptr); }).ends_with(kMissingTable));
  }
}

TEST(Lighting, CompressesHighlightsAndKeepsTheirHue) {
  // Products up to about 24576 stay as they are, higher ones are compressed towards 32767. The
  // middle channel keeps its relative place: 10000, 20000 and 30000 become 23397, 27958 and 32519,
  // still halfway, whichever channels hold them. With gain 0.5, 500.5 and 16383.5 are rounded to
  // the even code.
  const struct {
    Color color;
    float gain;
    Color result;
  } cases[] = {
      {{1000, 32767, 0}, 1, {1000, 32767, 0}},
      {{1001, 32767, -500}, 0.5f, {500, 16384, -250}},
      {{12287, 100, 3}, 2, {24574, 200, 6}},
      {{12288, 0, 0}, 2, {24576, 0, 0}},
      {{32767, 0, 0}, 3, {32767, 8100, 8100}},
      {{16000, 16000, 16000}, 2, {28879, 28879, 28879}},
      {{32767, 32767, 32767}, 5, {32767, 32767, 32767}},
      {{20000, 10000, 30000}, 2, {27958, 23397, 32519}},
      {{10000, 30000, 20000}, 2, {23397, 32519, 27958}},
  };
  constexpr int kCases = std::size(cases);
  std::vector<float> gains(32768);
  ORVImage picture = Picture(), luminance = Grey();
  for (int i = 0; i < 33; ++i) {
    Set(picture, i, 0, cases[i % kCases].color);
    At<short>(luminance, i, 0) =
        short(i % kCases == 0 ? -7 : 3000 * (i % kCases));  // a code before the table counts as 0
    // Luminances are 3000 apart, so each case finds its own gain; the ninth is at 24000, well
    // within the table.
    gains[3000 * (i % kCases)] = cases[i % kCases].gain;
  }
  const auto apply = [&](int width, const float* gain, const short* before, const short* after, ORVImage& output) {
    LightingV3::ApplyGain_throws<2>(picture, luminance, {0, 0, width, 1}, gain, before, after, output);
  };
  for (const int width : {kCases, 33}) {
    ORVImage output = Picture();
    apply(width, gains.data(), nullptr, nullptr, output);
    for (int i = 0; i < width; ++i) EXPECT_EQ(Get(output, i, 0), cases[i % kCases].result) << i;
    EXPECT_EQ(Get(output, width, 0), Color());
  }
  EXPECT_TRUE(Failure([&] { apply(33, nullptr, nullptr, nullptr, picture); }).ends_with(kMissingTable));

  // Tables of codes before and after the gain, which works on rounded codes.
  std::vector<short> inverted(32768), odd(32768);
  for (int i = 0; i < 32768; ++i) inverted[i] = short(32767 - i), odd[i] = short(i % 2 ? -i : i);
  apply(33, gains.data(), inverted.data(), odd.data(), picture);  // in place
  // The table inverted makes 31767, 0 and 32767 of this pixel, gain 1 keeps them, and the table
  // odd negates the odd ones.
  EXPECT_EQ(Get(picture, 0, 0), (Color{-31767, 0, -32767}));
  // 31766, 0 and 32767 times 0.5 are 15883, 0 and 16383.5, which is rounded to 16384 before the
  // last lookup, so it keeps its sign.
  EXPECT_EQ(Get(picture, 1, 0), (Color{-15883, 0, 16384}));  // -500 counts as 0
}

// What a host keeps for a correction with exposures: here a chain whose tables change nothing.
struct Host {
  // Has to stay in front of data, whose initialisers use it: members are initialised in the order
  // of their declaration.
  Lut same = Table<float>([](int i) { return i; });
  LightingV3::ApplyData_Pix data{.photographicExposure = true,
                                 .luminanceWeights = {0.25f, 0.5f, 0.25f},
                                 .composedLuminanceLUT = Table<int>([](int i) { return i; }),
                                 .gainScale = 1,
                                 .inverseFakeISOGainLUT = {},
                                 .bodyTCLUT = same,
                                 .inverseBodyTCLUT = same,
                                 .contrastLUT = same,
                                 .inverseContrastLUT = same};
  std::vector<MaskWithParams<float>> masks;
  ORVImage luminance = Grey(), filtered = Grey();
  // Built on the two images above, so a test can read the kept luminances from them.
  LightingV3Mask kept{std::make_shared<ORVTileImage>(luminance), std::make_shared<ORVTileImage>(filtered)};

  // Columns 20 to 39 of the picture, at half strength.
  void AddMask(float amount) {
    // Half strength means half of amount: 2 adds one stop in these columns.
    masks.push_back({MakeMask({20, 0, 20, 48}, 0, [](int, int) { return 0.5f; }), amount});
  }

  void Apply(ORVImage& picture, float exposure, ORVImage& output) {
    LightingV3::ApplyExposureAndGlobalSelectiveTone_throws<2>(picture, kAll, kAll, masks, data, exposure, same, same, 0,
                                                              same, kept, output);
  }
};

// No two of these tables could change places.
TEST(Lighting, ReadsTheTablesInTheirOrder) {
  const auto line = [](double slope, int offset) { return Table<float>([=](int i) { return slope * i + offset; }); };
  const Lut forwardOutput = line(1, 1), backwardInput = line(1, 200), inverseAutoLighting = line(0.5, 0);
  Host host;
  host.data.photographicExposure = false;
  host.data.bodyTCLUT = line(0.75, 0);
  host.data.inverseBodyTCLUT = line(1, -100);
  host.data.contrastLUT = line(2, 0);
  host.data.inverseContrastLUT = line(1, 24);
  host.data.inverseFakeISOGainLUT = line(0.25, 1000);
  ORVImage picture = Picture();
  const Rect pixel(3, 2, 1, 1);

  // The luminance goes through inverseBodyTCLUT, contrastLUT, the exposure, inverseContrastLUT,
  // bodyTCLUT and forwardOutput. Without photographicExposure an exposure of 1 multiplies by about
  // 1.2647 instead of 2.
  Set(picture, 3, 2, {5000, 5000, 5000});
  LightingV3::ComputeLuminanceWithoutLocalSelectiveTone_throws<2>(picture, pixel, 1, forwardOutput, {}, host.data,
                                                                  host.luminance);
  EXPECT_EQ(At<short>(host.luminance, 3, 2), 9315);  // ((5000 - 100) * 2 * 1.2647 + 24) * 0.75 + 1

  // Here the contrast tables are read in the other order: the picture passes inverseContrastLUT
  // before the gain and contrastLUT after it.
  Set(picture, 3, 2, {1000, 1000, 1000});
  At<short>(host.filtered, 3, 2) = 8000;
  LightingV3::ComputeGainAndApplyToImage_throws<2>(picture, host.filtered, pixel, 0, {}, host.data, backwardInput,
                                                   inverseAutoLighting, picture);
  // The gain is (8000 - 100) / (((8000 + 200) * 0.5 - 100) * 0.25 + 1000) = 3.95.
  EXPECT_EQ(Get(picture, 3, 2), (Color{8090, 8090, 8090}));  // (1000 + 24) * 3.95 * 2
}

// Only an infinite gain would take a darker code to full scale, so white counts as a little less.
TEST(Lighting, FindsAGainForWhite) {
  Host host;
  ORVImage picture = Picture();
  Set(picture, 3, 2, {16384, 16384, 16384});
  At<short>(host.filtered, 3, 2) = 32767;
  LightingV3::ComputeGainAndApplyToImage_throws<2>(picture, host.filtered, {3, 2, 1, 1}, 0, {}, host.data, host.same,
                                                   Table<float>([](int i) { return i / 2.; }), picture);
  // The last table halves, so the gain comes out just below 2 and 16384 ends at 32763.
  EXPECT_EQ(Get(picture, 3, 2), (Color{32763, 32763, 32763}));
}

// Whatever happens to its neighbours: the tables are for pixels that change.
TEST(Lighting, KeepsPixelsThatNoMaskExposes) {
  Host host;
  host.data.bodyTCLUT = Table<float>([](int i) { return i + 5; });
  // One stop in column 20 alone, which gives 2 * 1000 + 5 there; the others must not get the 5 of
  // bodyTCLUT.
  host.masks.push_back({MakeMask({20, 0, 1, 48}, 0, [](int, int) { return 1; }), 1.f});
  ORVImage picture = Picture();
  for (int x = 0; x < 48; ++x) Set(picture, x, 0, {1000, 1000, 1000});
  LightingV3::ComputeLuminanceWithoutLocalSelectiveTone_throws<2>(picture, {0, 0, 48, 1}, 0, host.same, host.masks,
                                                                  host.data, host.luminance);
  for (int x = 0; x < 48; ++x) EXPECT_EQ(At<short>(host.luminance, x, 0), x == 20 ? 2005 : 1000) << x;
}

// Shadows get the plain factor. White stays white, unless it is darkened by more than two stops or in steps.
TEST(Lighting, RollsExposedHighlightsOff) {
  const struct {
    bool isPhotographic;
    float gainScale, exposure;
    int code, exposed;
  } cases[] = {
      {true, 1, 1, 4000, 8000},     {true, 1, 1, 16000, 23516},   {true, 1, 1, 32767, 32767},
      {true, 1, -2, 32767, 32767},  {true, 1, -3, 32767, 13656},  {true, 0.5f, -3, 32767, 13656},
      {true, 2, -3, 32767, 32767},  {true, 1, -9, 32767, 2048},  // as -4
      {false, 1, 1, 20000, 25294},  {false, 1, 1, 30000, 32021},  {false, 1, 9, 8000, 29911},
      {false, 1, -1, 20000, 15814}, {false, 4, -1, 32767, 25910},
  };
  // In photographic mode exposures count in stops: 4000 doubles to 8000, while 16000 gives 23516
  // instead of 32000. An exposure of -9 is limited to -4, and 32767 / 16 is 2048. In the other
  // mode a step is a factor of about 1.2647: 20000 becomes 25294, or 15814 for -1.
  for (const auto& [isPhotographic, gainScale, exposure, code, exposed] : cases) {
    Host host;
    host.data.photographicExposure = isPhotographic;
    host.data.gainScale = gainScale;
    ORVImage picture = Picture();
    Set(picture, 3, 2, {code, code, code});
    LightingV3::ComputeLuminanceWithoutLocalSelectiveTone_throws<2>(picture, {3, 2, 1, 1}, exposure, host.same, {},
                                                                    host.data, host.luminance);
    EXPECT_EQ(At<short>(host.luminance, 3, 2), exposed) << exposure << " " << code;
  }
}

// The gain that is found for an exposed luminance must bring the picture to that luminance: the curves of the exposure
// and their inverses agree.
TEST(Lighting, ExposesThePictureLikeItsLuminance) {
  ORVImage picture = Picture(), output = Picture();
  Fill(picture, [](int, int y, int) { return 690 * y; });
  for (const bool isPhotographic : {true, false})
    for (const float gainScale : {0.5f, 1.f, 2.f})
      for (const float exposure : {-5.f, -1.f, 0.f, 1.f, 2.5f}) {
        Host host;
        host.data.photographicExposure = isPhotographic;
        host.data.gainScale = gainScale;
        host.AddMask(2);
        host.masks.push_back({MakeMask(NAN), 0.f});  // whatever it holds, it does nothing
        host.Apply(picture, exposure, output);
        // 0 means that no plain factor is checked; without photographic exposure there is one for
        // a sum of 1 alone.
        const auto gain = [&](float sum) { return isPhotographic ? std::exp2(sum) : sum == 1 ? 1.2647f : 0; };
        for (int y = 0; y < 48; ++y)
          for (const int x : {0, 19, 20, 39, 40, 63}) {
            // The limit applies to the sum of exposure and mask: -5 + 1 gives -4, and 2.5 + 1
            // gives 3.5. x / 20 is 1 for the columns 20 to 39.
            const float sum = std::clamp(exposure + (x / 20 == 1 ? 1.f : 0.f), -4.f, 4.f);
            const int exposed = At<short>(host.luminance, x, y);
            // The plain factor is checked below a quarter of full scale, before the curve bends:
            // at one stop row 5 gives 6900 and counts, row 6 gives 8280 and doesn't.
            if (const float g = gain(sum); g > 0 && 690 * y * std::max(g, 1.f) < 0.25f * 32767)
              ASSERT_NEAR(exposed, 690 * y * g, 1) << exposure << " " << x << " " << y;
            ASSERT_NEAR(At<short>(output, x, y, 1), exposed, 3) << exposure << " " << x << " " << y;
            ASSERT_EQ(At<short>(output, x, y, 0), At<short>(output, x, y, 2));
          }
      }
}

// Large pictures are corrected with tables of the chain's values.
TEST(Lighting, TreatsLargePicturesLikeSmallOnes) {
  // The whole has 257 * 130 = 33410 pixels, more than there are codes from 0 to 32767; the parts
  // have 17990 and 15420. Both ways have to give the same codes.
  const Rect all(-3, 1, 257, 130), rows[] = {{-3, 1, 257, 70}, {-3, 71, 257, 60}};
  ORVImage picture = MakeColour(all), smoothed = MakeGrey(all);
  // The plus sign makes an int of the short, so that the three elements of the array have one
  // type.
  Fill(picture,
       [](int x, int y, int channel) { return std::array{+Backlit(x, y), 100 * x, 32767 - 200 * y}[channel]; });
  Fill(smoothed, [](int x, int y, int) { return 257 * y + x - 500; });
  const Lut dark = Table<float>([](int i) { return i * i / 32768.; });
  for (const bool isPhotographic : {true, false}) {
    Host host;
    host.data.photographicExposure = isPhotographic;
    host.data.inverseBodyTCLUT = dark;
    if (!isPhotographic) host.AddMask(1);  // the table is for the pixels around it
    ORVImage luminances[] = {MakeGrey(all), MakeGrey(all)}, outputs[] = {MakeColour(all), MakeColour(all)};
    const auto correct = [&](const Rect& rect, int i) {
      LightingV3::ComputeLuminanceWithoutLocalSelectiveTone_throws<2>(picture, rect, 1.5f, dark, host.masks, host.data,
                                                                      luminances[i]);
      LightingV3::ComputeGainAndApplyToImage_throws<2>(picture, smoothed, rect, 1.5f, host.masks, host.data, host.same,
                                                       dark, outputs[i]);
    };
    correct(all, 0);
    for (const Rect& part : rows) correct(part, 1);
    ForEachSample(luminances[0], [&](short code, int x, int y, int) {
      ASSERT_EQ(code, At<short>(luminances[1], x, y)) << x << " " << y;
      ASSERT_EQ(Get(outputs[0], x, y), Get(outputs[1], x, y)) << x << " " << y;
    });
  }
}

TEST(Lighting, RefusesTablesThatItReads) {
  ORVImage picture = Picture(), output = Picture();
  Set(picture, 5, 5, {100, 200, 300});
  Host host;
  host.AddMask(0);
  host.data.bodyTCLUT = host.data.contrastLUT = host.data.inverseContrastLUT = Lut();
  host.Apply(picture, 0, output);  // without an exposure there is nothing to look up
  EXPECT_EQ(Get(output, 5, 5), (Color{100, 200, 300}));

  Set(output, 5, 5, {7, 7, 7});
  const auto expectFailure = [&](float exposure, const std::string& text) {
    EXPECT_NE(Failure([&] { host.Apply(picture, exposure, output); }).find(text), std::string::npos) << text;
  };
  expectFailure(1, "BufferAs called with the wrong sample type");
  // One entry less than the codes from 0 to 32767 need.
  host.data.bodyTCLUT = Lut(kSampleType32f, 32767, Lut::kLutInitZero);
  expectFailure(1, "The table is too short.");
  // Without photographicExposure the contrast tables are read even at exposure 0, and both of them
  // are still empty.
  host.data.photographicExposure = false;
  expectFailure(0, "BufferAs called with the wrong sample type");
  host.data.composedLuminanceLUT = host.same;
  expectFailure(0, "BufferAs called with the wrong sample type");
  // contrastLUT is still empty, so this report shows that composedLuminanceLUT is looked at before
  // it.
  host.data.composedLuminanceLUT = Lut(kSampleType32s, 100, Lut::kLutInitZero);
  expectFailure(0, "The table is too short.");
  EXPECT_EQ(Get(output, 5, 5), (Color{7, 7, 7}));
}

// The whole correction is its three steps, and the host keeps what passed between them.
TEST(Lighting, KeepsTheLuminances) {
  ORVImage picture = Picture(), output = Picture(), expected = Picture();
  Fill(picture, [](int x, int y, int channel) { return Backlit(x + (channel == 1), y + (channel == 2)); });
  // The rectangle out begins 6 columns inside in, fewer than the 2 * 9 + 1 that a radius of 9
  // reads, so the repeated edge of in takes part in the result.
  const Rect in(4, 2, 50, 44), out(10, 5, 33, 30);
  const std::vector<float> gains(32768, 1.5f);
  Host host;
  const int* codes = host.data.composedLuminanceLUT.BufferAs<int>();
  const auto apply = [&](LightingV3Mask& kept, ORVImage& result) {
    LightingV3::ApplyGlobalLightingV3_throws<2>(picture, in, out, host.data.luminanceWeights, codes, 9, gains.data(),
                                                nullptr, nullptr, kept, result);
  };
  apply(host.kept, output);

  // The three steps one by one. They have to run before the correction in place, which overwrites
  // the picture they read.
  ORVImage luminance = Grey(), filtered = Grey();
  LightingV3::ComputeLuminanceAndApplyTC_throws<2>(picture, in, host.data.luminanceWeights, codes, luminance);
  LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(luminance, in, 9, filtered, out);
  LightingV3::ApplyGain_throws<2>(picture, filtered, out, gains.data(), nullptr, nullptr, expected);
  apply(host.kept, picture);  // in place
  // The luminance is computed for in, but kept for out alone.
  ForEachSample(host.luminance, [&](short code, int x, int y, int) {
    const bool isInside = out.Includes({x, y, 1, 1});
    ASSERT_EQ(code, isInside ? At<short>(luminance, x, y) : 0);
    ASSERT_EQ(At<short>(host.filtered, x, y), At<short>(filtered, x, y));
    ASSERT_EQ(Get(output, x, y), Get(expected, x, y));
    if (isInside) ASSERT_EQ(Get(picture, x, y), Get(expected, x, y));
  });

  // Tile images that can't take them.
  ORVImage small = MakeGrey({0, 0, 20, 20}), untouched = Picture();
  // The second mask has two faults, a luminance image that is too small and no filtered image. The
  // latter is reported, so the filtered image is kept first.
  LightingV3Mask tooSmall(std::make_shared<ORVTileImage>(small), std::make_shared<ORVTileImage>(host.filtered)),
      missing(std::make_shared<ORVTileImage>(small), nullptr);
  EXPECT_EQ(Failure([&] { apply(tooSmall, untouched); }),
            "lightingMask.GetLuminanceImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, luminance) ; "
            "precondition failed.");
  EXPECT_EQ(Failure([&] { apply(missing, untouched); }),
            "lightingMask.GetFilteredImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, filtered) ; "
            "precondition failed.");
  // The lambda holds codes by reference, so the next call sees the null.
  codes = nullptr;  // the first step has its say first
  EXPECT_TRUE(Failure([&] { apply(missing, untouched); }).ends_with(kMissingTable));
  EXPECT_EQ(Get(untouched, 12, 12), Color());
}

// The luminance of this picture would take more memory than there is. All its rows are the same one.
TEST(Lighting, ReadsWhatATileNeeds) {
  std::vector<short> row(64, 9000);
  void* const planes[] = {row.data(), row.data(), row.data()};
  // Three planes share the single row, and a step of 0 from row to row repeats it 2'000'000'000
  // times. A luminance of the whole picture would take 256 GB, so the steps have to limit
  // themselves to the output rectangle and its margin.
  const PixelData rows({}, planes, 3, kSampleType16s, kSampleLayoutRGB_Planar, 64, 2'000'000'000, 0);
  const ORVImage picture = WrapPixelDataInORVImage(rows);
  ORVImage output = Picture();
  const std::vector<float> gains(32768, 1.5f);
  Host host;
  LightingV3::ApplyGlobalLightingV3_throws<2>(
      picture, picture.GetValidRect(), {10, 5, 33, 30}, host.data.luminanceWeights,
      host.data.composedLuminanceLUT.BufferAs<int>(), 9, gains.data(), nullptr, nullptr, host.kept, output);
  EXPECT_EQ(Get(output, 12, 12), (Color{13500, 13500, 13500}));
}

// A chain that loses codes, and a mask with an edge inside the tiles.
Host MaskedHost() {
  Host host;
  // The inverse table stays as it is, so codes change on their way through the chain, and an
  // unexposed pixel that was sent through it would show.
  host.data.bodyTCLUT = Table<float>([](int i) { return i * 0.99; });
  // Covers the columns up to 36 and the rows 5 to 34. From column 3 on, one in seven is 0, so
  // exposed and unexposed pixels lie side by side; the other values grow from 0.125 to 0.85 with
  // y.
  host.masks.push_back({MakeMask({-20, 5, 57, 30}, 0, [](int x, int y) { return x % 7 == 3 ? 0 : y / 40.f; }), 1.f});
  return host;
}

const TiledTest tiled[] = {
    {"LightingMaskedExposure", kSampleType16s, kSampleLayoutRGB_Planar, kSampleType16s, kSampleLayoutY,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       // Built once and shared by the calls for all rectangles, which only read it.
       static const Host host = MaskedHost();
       LightingV3::ComputeLuminanceWithoutLocalSelectiveTone_throws<2>(input, rect, 0, host.same, host.masks, host.data,
                                                                       output);
     }},
    {"LightingGainOfMaskedExposure", kSampleType16s, kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       static const Host host = MaskedHost();
       ORVImage luminance = MakeGrey(input.GetValidRect());
       Fill(luminance, [](int x, int y, int) { return Backlit(x, y); });
       LightingV3::ComputeGainAndApplyToImage_throws<2>(input, luminance, rect, 0, host.masks, host.data, host.same,
                                                        host.same, output);
     }},
    {"LightingGuidedFilter", kSampleType16s, kSampleLayoutY,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(input, input.GetValidRect(), 30, output, rect);
     }},
    {"LightingGain", kSampleType16s, kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       ORVImage luminance = MakeGrey(input.GetValidRect());
       Fill(luminance, [](int x, int y, int) { return Backlit(x, y); });
       // Gains fall from 3 at code 0 over 2 at 8192 to about 1 at white.
       const Lut gains = Table<float>([](int code) { return 3 - 2 * std::sqrt(float(code) / 32768); });
       LightingV3::ApplyGain_throws<2>(input, luminance, rect, gains.BufferAs<float>(), nullptr, nullptr, output);
     }},
};

}  // namespace
