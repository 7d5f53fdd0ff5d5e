/*
 * Checks tone curves, contrast, masks and the master curve on 16-bit pictures against a plain
 * calculation for each pixel, and checks the histograms counted on the way. The helpers make
 * tables, a picture with codes below black and the expected counts; ApplyContrast runs a single
 * pixel and then serves as the reference for whole pictures. The order that the expectations
 * follow is contrast, curves for the channels, then the master curve. The last tests cover the
 * picker's modes, refused arguments and rendering in tiles.
 */
#include "Emendo/ToneCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::ToneCurve;
using Orv::Histogram::Arrays;
using Codes = std::array<int, 3>;
using Curves = std::array<Orv::Lut, 3>;
using Masks = std::vector<Orv::MaskWithParams<LocalContrastParams>>;

// The part covers columns 0 to 32 of row 2, so there are pixels on all sides that must stay
// untouched. Its odd width leaves a remainder for loops that take several pixels at once.
constexpr Orv::Rect kAll(-2, 1, 52, 3), kPart(0, 2, 33, 1);

// Makes a table with one entry for each code from 0 to 32767. The table starts out uninitialised,
// which is fine because the loop writes every entry.
template <class T, class Curve>
Orv::Lut MakeCurve(const Curve& curve) {
  Orv::Lut lut(Orv::SampleTypeFromType_v<T>, 32768, Orv::Lut::kLutInitNone);
  for (int i = 0; i < 32768; ++i) lut.BufferAs<T>()[i] = T(curve(i));
  return lut;
}
int Falling(int code) { return 30000 - code; }
int Halved(int code) { return code / 2; }

// Green has no curve.
const Curves& TwoCurves() {
  // The empty table in the middle stands for no curve, so green codes pass through as they are,
  // even below black.
  static const Curves curves{MakeCurve<short>(Falling), {}, MakeCurve<short>(Halved)};
  return curves;
}
// Codes below black read the first entry of a table: red -1 gives Falling(0) = 30000, while green
// -1 stays -1.
Codes ApplyTwoCurves(const Codes& codes) {
  return {Falling(std::max(codes[0], 0)), codes[1], Halved(std::max(codes[2], 0))};
}

ORVImage MakePicture() {
  ORVImage picture = MakeColour(kAll);
  // Column 3 is white and column 4 lies just below black with -1, -2 and -3. The remainder keeps
  // its sign, so red is negative left of column 0 too: -1954 + 31 = -1923 at (-2, 1).
  Fill(picture, [](int x, int y, int channel) {
    return x == 3 ? 32767 : x == 4 ? -1 - channel : (x * 977 + y * 31 + channel * 9000) % 32768;
  });
  return picture;
}
Codes CodesAt(ORVImage& picture, int x, int y) {
  return {At<short>(picture, x, y, 0), At<short>(picture, x, y, 1), At<short>(picture, x, y, 2)};
}

// How often each 8-bit value is counted, beside what was there.
class ExpectedCounts {
 public:
  // Each key starts with 4 in bin 9, in both sets, so a histogram that is cleared instead of added
  // to is noticed. Only the keys made here exist; Add throws for others.
  explicit ExpectedCounts(unsigned keys) {
    for (unsigned key = 0; key < keys; ++key) before.counts[key][9] = after.counts[key][9] = 4;
  }
  // Scales 0 to 32767 to the bins 0 to 255 and rounds to the nearest: 8192 gives 63.75 and goes to
  // bin 64. Codes below black go to bin 0.
  void Add(unsigned key, float code) {
    ++after.counts.at(key)[std::size_t(std::clamp(std::nearbyint(code * (255 / 32767.f)), 0.f, 255.f))];
  }
  Arrays before, after;
};
float Mean(const Codes& codes) { return float(codes[0] + codes[1] + codes[2]) / 3; }
// The weights add up to 1, so adding the same amount to all three codes changes the luminance by
// that amount. The test of the master curve builds on this.
float Luminance(const Codes& codes) {
  return 0.299f * float(codes[0]) + 0.587f * float(codes[1]) + 0.114f * float(codes[2]);
}

TEST(ToneCurve, IsAppliedToPictureOrNegative) {
  ORVImage picture = MakePicture();
  for (const InvertImage invert : {InvertImage::kNo, InvertImage::kYes})
    for (const bool hasCurves : {false, true}) {
      const Curves* const curves = hasCurves ? &TwoCurves() : nullptr;
      ORVImage plain = MakeColour(kAll), counted = MakeColour(kAll);
      // Key 0 counts the mean of the three codes and keys 1 to 3 the single channels. There is no
      // master curve here, so key 4 for the luminance is left out.
      ExpectedCounts expected(4);
      Arrays histograms = expected.before;
      InvertImageAndApplyToneCurve<2>(picture, kPart, invert, curves, plain);
      // The curves for the histogram are passed apart from those for the picture, and stay the
      // same when the picture has none.
      InvertImageAndApplyToneCurveWithHistogram<2>(picture, kPart, invert, curves, &TwoCurves(), counted, histograms);
      for (int x = kPart.GetLeft(); x <= kPart.GetRight(); ++x) {
        Codes codes = CodesAt(picture, x, 2);
        if (invert == InvertImage::kYes)
          for (int& code : codes) code = 32767 - std::max(code, 0);  // nothing is whiter than white
        EXPECT_EQ(CodesAt(plain, x, 2), hasCurves ? ApplyTwoCurves(codes) : codes) << x;
        // The mean is taken after the histogram's curves, but the single channels are counted
        // ahead of any curve, though after the inversion.
        expected.Add(0, Mean(ApplyTwoCurves(codes)));
        for (unsigned i = 0; i < 3; ++i) expected.Add(i + 1, float(codes[i]));
      }
      EXPECT_EQ(histograms.counts, expected.after.counts);
      // Counting must not change the picture, and pixels outside the part must keep their 0.
      ForEachSample(plain, [&](int code, int x, int y, int channel) {
        EXPECT_EQ(code, At<short>(counted, x, y, channel));
        if (!kPart.Includes({x, y, 1, 1})) EXPECT_EQ(code, 0);
      });
    }
}

// Sends one grey pixel through the contrast, with input and output being the same picture, and
// returns its green code. No curves are passed, so the result shows the contrast and the masks
// alone.
int ApplyContrast(int code, int contrast, const Masks& masks = {}) {
  const Orv::Rect one(0, 0, 1, 1);
  ORVImage picture = MakeColour(one);
  Fill(picture, [&](int, int, int) { return code; });
  ApplyToneCurveAndContrast_throws<2>(picture, one, nullptr, nullptr, contrast, masks, one, picture);
  return At<short>(picture, 0, 0, 1);
}

// The curve is symmetric about the middle: 8192 loses 2048, and 24575, as far from white as 8192
// is from black, gains 2048. A contrast of -100 reverses both changes. The ends and the middle
// stay put, and results below black such as -683 are kept.
TEST(Contrast, IsSteepInTheMiddle) {
  const struct {
    int contrast, code, result;
  } cases[] = {{100, 8192, 6144},   {100, 24575, 26623}, {100, 0, 0},          {100, 16383, 16383}, {100, 16384, 16384},
               {100, 32767, 32767}, {-100, 8192, 10240}, {-100, 24575, 22527}, {300, 2731, -683},   {0, -7, -7}};
  for (const auto& [contrast, code, result] : cases)
    EXPECT_EQ(ApplyContrast(code, contrast), result) << contrast << " " << code;

  // Masks add up, to 200 at most.
  EXPECT_EQ(ApplyContrast(8192, 100, {{MakeMask(1), {50}}, {MakeMask(1), {-50}}}), 6144);
  // The weights scale what each mask adds: 0 + 0.5 * 100 + 0.25 * 200 = 100, which takes 8192 to
  // 6144 as a plain contrast of 100 does.
  EXPECT_EQ(ApplyContrast(8192, 0, {{MakeMask(0.5f), {100}}, {MakeMask(0.25f), {200}}}), 6144);
  // A mask of 0 adds nothing, yet with a mask present the total of 300 acts as 200.
  EXPECT_EQ(ApplyContrast(2731, 300, {{MakeMask(0), {100}}}), ApplyContrast(2731, 200));
}

TEST(Contrast, FollowsAMaskIntoEveryPixel) {
  const Orv::Rect masked(7, 2, 9, 1);
  // In columns 7 to 15 of row 2 the weight jumps between 1 and 0 from pixel to pixel, so a weight
  // taken from a neighbour would show. Elsewhere it is 0.5, which makes a contrast of 50.
  const Masks masks{{MakeMask(masked, 0.5f, [](int x, int) { return x % 2; }), {100}}};
  ORVImage picture = MakePicture(), result = MakeColour(kAll);
  ApplyToneCurveAndContrast_throws<2>(picture, kAll, nullptr, nullptr, 0, masks, kAll, result);
  ForEachSample(result, [&](int code, int x, int y, int channel) {
    const int contrast = masked.Includes({x, y, 1, 1}) ? x % 2 * 100 : 50;
    EXPECT_EQ(code, ApplyContrast(At<short>(picture, x, y, channel), contrast)) << x << " " << y;
  });
}

TEST(MasterCurve, ChangesTheLuminanceAlone) {
  // The table holds int because its values may exceed white: from 30000 on it gives 40000, which
  // the result must clamp.
  const Orv::Lut master = MakeCurve<int>([](int code) { return code < 30000 ? 2000 + code / 2 : 40000; });
  ORVImage picture = MakePicture(), result = MakeColour(kAll);
  ApplyToneCurveAndContrast_throws<2>(picture, kPart, nullptr, &master, 0, {}, kPart, result);
  for (int x = kPart.GetLeft(); x <= kPart.GetRight(); ++x) {
    const Codes codes = CodesAt(picture, x, 2), toned = CodesAt(result, x, 2);
    // The luminance is clamped to find the entry, but the change is measured from the unclamped
    // value. For the codes -1, -2 and -3 it is about -1.8, the entry is 2000, and each channel
    // rises by about 2001.8.
    const float before = std::clamp(Luminance(codes), 0.f, 32767.f);
    const float change = float(master.BufferAs<int>()[int(std::nearbyint(before))]) - Luminance(codes);
    // All channels move by the same change before they are clamped. The tolerance of 1 leaves room
    // for rounding.
    for (std::size_t i = 0; i < 3; ++i)
      EXPECT_NEAR(toned[i], std::clamp(float(codes[i]) + change, 0.f, 32767.f), 1) << x;
  }
}

// Keys 1 to 3 count the codes after the contrast and ahead of the curves, key 0 their mean after
// the histogram's curves, and key 4 the luminance after the picture's curves, which is what the
// master curve receives.
TEST(ToneCurveWithHistogram, CountsWhatReachesEachCurve) {
  const Orv::Lut master = MakeCurve<int>([](int code) { return code / 3; });
  const Curves halved{MakeCurve<short>(Halved), MakeCurve<short>(Halved), {}};
  constexpr int kContrast = 300;  // leads below black
  ORVImage picture = MakePicture(), plain = MakeColour(kAll), counted = MakeColour(kAll);
  ExpectedCounts expected(5);
  Arrays histograms = expected.before;
  ApplyToneCurveAndContrast_throws<2>(picture, kAll, &TwoCurves(), &master, kContrast, {}, kAll, plain);
  ApplyToneCurveAndContrastWithHistogram_throws<2>(picture, kAll, &TwoCurves(), &halved, &master, kContrast, {}, kAll,
                                                   counted, histograms);
  for (int y = kAll.GetTop(); y <= kAll.GetBottom(); ++y)
    for (int x = kAll.GetLeft(); x <= kAll.GetRight(); ++x) {
      Codes codes = CodesAt(picture, x, y);
      for (int& code : codes) code = ApplyContrast(code, kContrast);
      for (unsigned i = 0; i < 3; ++i) expected.Add(i + 1, float(codes[i]));
      // Blue has no curve here, so its codes below black enter the mean unclamped, unlike red and
      // green.
      expected.Add(0, Mean({Halved(std::max(codes[0], 0)), Halved(std::max(codes[1], 0)), codes[2]}));
      expected.Add(4, Luminance(ApplyTwoCurves(codes)));
      EXPECT_EQ(CodesAt(counted, x, y), CodesAt(plain, x, y));
    }
  EXPECT_EQ(histograms.counts, expected.after.counts);
}

TEST(ToneCurvePicker, ShowsWhatACurveIsAbout) {
  ORVImage picture = MakePicture(), colors = MakeColour(kAll, Orv::kSampleType8u),
           grey = MakeGrey(kAll, Orv::kSampleType8u);
  const auto toByte = [](float code) { return int(std::clamp(std::nearbyint(code * (255 / 32767.f)), 0.f, 255.f)); };
  const auto show = [&](int mode, ORVImage& output) {
    ApplyToneCurveAndContrastForPicker_throws<2>(picture, kPart, &TwoCurves(), 0, ToneCurveMode(mode), {}, kPart,
                                                 output);
  };
  show(1, colors);
  // Mode 1 shows the codes as they are ahead of the curves. Blue has a curve that halves, so a
  // curve applied by mistake would show.
  for (int x = 0; x < 33; ++x) EXPECT_EQ(At<std::uint8_t>(colors, x, 2, 2), toByte(At<short>(picture, x, 2, 2))) << x;
  for (const int mode : {2, 3}) {
    show(mode, grey);
    for (int x = 0; x < 33; ++x) {
      const Codes toned = ApplyTwoCurves(CodesAt(picture, x, 2));
      EXPECT_EQ(At<std::uint8_t>(grey, x, 2), toByte(mode == 2 ? Mean(toned) : Luminance(toned))) << x;
    }
  }

  const auto records = Logged([&] {
    // Modes 0 and 4 are expected to leave one record each, and 5 and -1 none.
    for (const int mode : {0, 4, 5, -1}) show(mode, grey);
  });
  const std::string text = "Orv::ToneCurve::ApplyToneCurveAndContrastForPicker_throws unexpected ToneCurveMode: ";
  EXPECT_EQ(records, (std::vector{text + "0 ", text + "4 "}));
}

TEST(ToneCurve, RefusesBeforeItWrites) {
  ORVImage picture = MakePicture(), output = MakeColour(kAll);
  const Curves none, floats{Orv::Lut(), MakeCurve<float>(Halved), Orv::Lut()},
      tooShort{Orv::Lut(), Orv::Lut(), Orv::Lut(Orv::kSampleType16s, 32767, Orv::Lut::kLutInitZero)};
  const Orv::Lut shortMaster(Orv::kSampleType32s, 32767, Orv::Lut::kLutInitZero);
  const Orv::Lut master = MakeCurve<int>(Halved);
  auto codesAsMask = std::make_shared<Orv::RasterizedMask>();
  codesAsMask->image = MakeGrey(kAll);
  // Each case spoils one argument of a call that is otherwise valid. Empty tables are accepted as
  // curves for the channels, but an empty table passed as the master curve is refused; the short
  // tables lack just the entry for 32767.
  const struct {
    const Curves *curves, *histogramCurves;
    const Orv::Lut* master;
    Masks masks;
    unsigned keys;
    Orv::Rect rect;
    std::string text;
  } cases[] = {
      {&floats, &none, &master, {}, 5, kAll, "BufferAs called with the wrong sample type"},
      {&none, &floats, &master, {}, 5, kAll, "BufferAs called with the wrong sample type"},
      {&none, &none, &floats[1], {}, 5, kAll, "BufferAs called with the wrong sample type"},
      {&none, &none, &none[0], {}, 5, kAll, "BufferAs called with the wrong sample type"},
      {&tooShort, &none, &master, {}, 5, kAll, "The table is too short."},
      {&none, &tooShort, &master, {}, 5, kAll, "The table is too short."},
      {&none, &none, &shortMaster, {}, 5, kAll, "The table is too short."},
      {&none, &none, &master, {{nullptr, {}}}, 5, kAll, "Missing mask."},
      {&none, &none, &master, {{codesAsMask, {}}}, 5, kAll, "Incompatible sample type for mask."},
      {&none, &none, &master, {}, 4, kAll, "invalid unordered_map<K, T> key"},
      {&none, &none, &master, {}, 5, kPart, "Output regions differ."},
  };
  for (const auto& c : cases) {
    const ExpectedCounts expected(c.keys);
    Arrays histograms = expected.before;
    EXPECT_NE(Failure([&] {
                ApplyToneCurveAndContrastWithHistogram_throws<2>(picture, kAll, c.curves, c.histogramCurves, c.master,
                                                                 0, c.masks, c.rect, output, histograms);
              }).find(c.text),
              std::string::npos)
        << c.text;
    // Even a refusal for a missing key must come before anything is counted. The output is shared
    // by all cases and is checked once at the end.
    EXPECT_EQ(histograms.counts, expected.before.counts);
  }
  ForEachSample(output, [](int code, int, int, int) { EXPECT_EQ(code, 0); });
}

const TiledTest tiled("ToneCurveAndContrast", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // Table and masks are made at the first call and then shared by all tiles.
                        // The contrast runs from 40 to 40 + 150 = 190 inside the mask's rectangle
                        // and is 40 + 0.3 * 150 = 85 outside, so it stays below the limit of 200.
                        static const Orv::Lut master = MakeCurve<int>(Halved);
                        static const Masks masks{
                            {MakeMask({20, 10, 31, 50}, 0.3f, [](int x, int y) { return (x + y) % 7 / 6.f; }), {150}}};
                        ApplyToneCurveAndContrast_throws<2>(input, rect, &TwoCurves(), &master, 40, masks, rect,
                                                            output);
                      });

}  // namespace
