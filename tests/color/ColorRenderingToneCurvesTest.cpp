/*
 * Compares one-dimensional tone curves, stored as tables of 32769 floats, with the formulas they
 * stand for. MakeOutput plants a mark in the last entry, the functions under test fill the table,
 * and ExpectCurve checks the codes 0 to 32767 as well as the mark, so its argument must come from
 * MakeOutput. Later tests cover exposure, the mixing of three channels and the refusal of tables
 * with the wrong type or length.
 */
#include "ColorReference.h"
#include "Images.h"

namespace {

using namespace Orv::ColorRendering;
using namespace ColorReference;
using Details::BrightnessData;

constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

float Entry(const Lut& curve, int code) { return curve.BufferAs<float>()[code]; }

// All codes of a curve. The entry behind them must be as the caller made it.
void ExpectCurve(const Lut& curve, const Curve& expected, double tolerance = 0.1) {
  for (int i = 0; i < 32768; ++i) ASSERT_NEAR(Entry(curve, i), 32767 * expected(i / 32767.), tolerance) << "code " << i;
  EXPECT_EQ(Entry(curve, 32768), -7);
}
Lut MakeOutput() {
  Lut lut = MakeCurve(Identity);
  // No curve in these tests reaches -7, so a write to the entry behind the last code can't go
  // unnoticed.
  lut.BufferAs<float>()[32768] = -7;
  return lut;
}

TEST(BrightnessCurve, IsALineThatRollsOff) {
  const BrightnessData one(1), minusOne(-1);
  EXPECT_EQ(one.gain, 2);
  EXPECT_FLOAT_EQ(one.kneeX, 0.15f);
  EXPECT_FLOAT_EQ(one.rollOffDenominator, 0.5f / 0.85f);
  EXPECT_EQ(one.rollOffNumerator, 0);
  EXPECT_FLOAT_EQ(minusOne.rollOffNumerator, 0.5f / 0.7f);
  // A brightness of 0 stops has a gain of 2^0 = 1, so the 2 read below can only come from the
  // assignment.
  BrightnessData copy(0);
  copy = one;
  EXPECT_EQ(copy.gain, 2);

  for (const float stops : {-3.f, -1.f, 0.f, 0.5f, 1.f, 4.f}) {
    const Lut curve = ComputeBrightnessCurve_throws<2>(stops);
    ASSERT_EQ(curve.Size(), 32769u);
    // Code 500 is dark enough to lie on the straight part for all these stops; at 4 stops it
    // becomes 16 * 500 = 8000. White stays white, and the loop below demands that the roll-off
    // never goes flat or turns back.
    EXPECT_NEAR(Entry(curve, 500), std::exp2(stops) * 500, 0.01) << stops;
    EXPECT_NEAR(Entry(curve, 32767), 32767, 0.01) << stops;
    EXPECT_EQ(Entry(curve, 32768), Entry(curve, 32767)) << stops;
    for (int i = 1; i < 32768; ++i) ASSERT_GT(Entry(curve, i), Entry(curve, i - 1)) << stops << " " << i;
  }
}

TEST(ToneCurves, ComposeNakaRushtonAndGamma) {
  const Lut composed = ComposeNakaRushtonAndInversionGamma22_throws<2>();
  for (int i = 0; i < 32769; ++i)
    ASSERT_NEAR(Entry(composed, i), 32767 * std::pow(NakaRushton(std::min(i, 32767) / 32767.), 2.2), 0.2) << i;

  // A DNG profile's curves end with the inverse.
  Lut output = MakeOutput();
  // An empty first table stands for the identity. The inverse then undoes the composed table, so
  // codes come out as they went in.
  ComputeTC_DCP_throws<2>({}, composed, output);
  ExpectCurve(output, Identity);
  ComputeTC_DCP_throws<2>(MakeCurve([](double x) { return x / 2; }), composed, output);
  ExpectCurve(output, [](double x) { return x / 2; }, 0.3);
  // Beyond white it goes on, up to its pole at 1.1.
  ComputeTC_DCP_throws<2>({}, MakeCurve([](double) { return std::pow(1.05, 2.2); }), output);
  ExpectCurve(output, [](double) { return InverseNakaRushton(1.05); }, 1);
}

TEST(ToneCurves, FollowTheExposureOfRawPictures) {
  Lut output = MakeOutput();
  const auto square = [](double x) { return x * x; };
  // The gain is 2^(0.84 - exposure), so a higher exposure value darkens. At 0.84 it is 1 and the
  // curve shows alone; at -0.16 it is 2, and code 1000 is read as 2000.
  ComputeTC_Raw_throws<2>(0.84f, MakeCurve(square), output);
  ExpectCurve(output, [&](double x) { return InverseNakaRushton(square(x)); });
  ComputeTC_Raw_throws<2>(-0.16f, MakeCurve(Identity), output);
  EXPECT_NEAR(Entry(output, 1000), 32767 * InverseNakaRushton(2000 / 32767.), 0.01);
}

// Codes that the exposure lifts beyond white are read as white.
TEST(ToneCurves, FollowTheExposureOfJpegPictures) {
  Lut output = MakeOutput();
  const auto curve = [](double x) { return std::sqrt(x); };
  const Lut jpeg = MakeCurve(curve), tone = MakeCurve([](double x) { return 1 - x / 2; });
  const auto toned = [](double x) { return 1 - std::min(2 * x, 1.) / 2; };
  // The exposure of 1 doubles the input here, so 0.75 is read as 1 and toned to 0.5. The picture's
  // own curve comes after the tone in this mode, but before it with kNakaRushton.
  ComputeTC_JPEG_throws<2>(JPEGTC::kCurve, jpeg, tone, 1, output);
  ExpectCurve(output, [&](double x) { return curve(toned(x)); });
  ComputeTC_JPEG_throws<2>(JPEGTC::kNakaRushton, jpeg, tone, 1, output);
  ExpectCurve(output, [&](double x) { return InverseNakaRushton(toned(curve(NakaRushton(x)))); }, 0.3);
  ComputeTC_JPEG_throws<2>(JPEGTC{2}, jpeg, tone, 1, output);
  ExpectCurve(output, [](double) { return 0; }, 0);
}

TEST(ToneCurves, MixThreeChannels) {
  const std::array curves{MakeCurve([](double x) { return x; }), MakeCurve([](double x) { return x / 2; }),
                          MakeCurve([](double x) { return 2 * x; })};  // the last one leaves the range
  std::array output{MakeOutput(), MakeOutput(), MakeOutput()};
  constexpr Matrix33<float> kSwap{{0, 1, 0, 1, 0, 0, 0, 0, 1}}, kHalf{{0.5f, 0, 0, 0, 0.5f, 0, 0, 0, 0.5f}};
  // A curve value is cut at white, then halved between the powers of 2.2, which scales it by
  // 0.5^(1 / 2.2), about 0.73. At x = 0.75 the third curve gives 1.5, read as 1.
  const auto mixed = [](double x) { return std::pow(std::pow(std::min(x, 1.), 2.2) / 2, 1 / 2.2); };
  const Lut jpeg = MakeCurve([](double x) { return 1 - x; });
  Compute3TC_JPEG_throws<2>(JPEGTC::kCurve, jpeg, curves, 0, kSwap, kHalf, output);
  // kSwap exchanges the first two channels, so output 0 follows the second curve, x / 2, and
  // output 1 the first.
  ExpectCurve(output[0], [&](double x) { return 1 - mixed(x / 2); });
  ExpectCurve(output[1], [&](double x) { return 1 - mixed(x); });
  ExpectCurve(output[2], [&](double x) { return 1 - mixed(2 * x); });

  // Naka-Rushton's inverse keeps the hue: the middle channel is not the curve's own.
  for (const bool isRaw : {false, true}) {
    // Both branches must give the same curves: 0.84 leaves raw values as they are, and
    // InverseNakaRushton as the picture's curve undoes the Naka-Rushton step that this mode starts
    // with.
    if (isRaw)
      Compute3TC_Raw_throws<2>(0.84f, curves, kSwap, kHalf, output);
    else
      Compute3TC_JPEG_throws<2>(JPEGTC::kNakaRushton, MakeCurve(InverseNakaRushton), curves, 0, kSwap, kHalf, output);
    ExpectCurve(output[0], [&](double x) { return InverseNakaRushton(mixed(x / 2)); }, 0.3);
    ExpectCurve(output[2], [&](double x) { return InverseNakaRushton(mixed(2 * x)); }, 0.3);
    const double low = std::sqrt(Entry(output[0], 8000)), high = std::sqrt(Entry(output[2], 8000));
    // The channels enter as x / 2, x and 2x, so the middle one lies (1 - 0.5) / (2 - 0.5) = 1/3 of
    // the way up. That third must hold between the square roots of the results. Code 8000 keeps 2x
    // below white, so no clip disturbs it.
    EXPECT_NEAR(std::sqrt(Entry(output[1], 8000)), low + (high - low) / 3, 0.01);
  }
}

TEST(ToneCurves, RefuseOtherTables) {
  const Lut good = MakeCurve(Identity), codes(Orv::kSampleType16s, 32769, Lut::kLutInitZero),
            tooShort(Orv::kSampleType32f, 32767, Lut::kLutInitZero);
  const std::string wrongType = "BufferAs called with the wrong sample type";
  Lut output = MakeOutput(), shortOutput = tooShort, wrongOutput = codes;
  EXPECT_EQ(Failure([&] { ComputeTC_DCP_throws<2>(codes, good, output); }), wrongType);
  // Only the first table may be empty; the composed one is needed.
  EXPECT_NE(Failure([&] { ComputeTC_DCP_throws<2>(good, {}, output); }), "none");
  EXPECT_EQ(Failure([&] { ComputeTC_Raw_throws<2>(0, good, wrongOutput); }), wrongType);
  EXPECT_NE(Failure([&] { ComputeTC_Raw_throws<2>(0, good, shortOutput); }), "none");
  EXPECT_NE(Failure([&] { ComputeTC_JPEG_throws<2>(JPEGTC::kCurve, tooShort, good, 0, output); }), "none");

  std::array outputs{output, wrongOutput, output};
  EXPECT_EQ(Failure([&] { Compute3TC_Raw_throws<2>(0, {good, good, good}, kIdentity, kIdentity, outputs); }),
            wrongType);
  // The first output is a good table, yet it must still hold the identity: the types of all three
  // are checked before one is written. Being a copy of output, it also shows that the failed calls
  // above left that table alone.
  ExpectCurve(outputs[0], Identity);
}

}  // namespace
