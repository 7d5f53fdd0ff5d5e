/*
 * Checks the lookup tables that colour rendering fills against plain double-precision formulas for
 * one colour at a time. RenderRaw and RenderJpeg spell out the pipeline and both pass through
 * RenderTones; the tests hand them to ExpectCells beside a lambda that runs the function under
 * test on a range of a Storage. The matrices, curves and exposures in that lambda are written a
 * second time in the formulas, so both sides must change together.
 */
#include "ColorReference.h"
#include "Images.h"

namespace {

using namespace Orv::ColorRendering;
using namespace ColorReference;

// The rows of both matrices add up to 1, so greys keep their value. The negative entries of
// kSaturate push strong colours out of range and give Clip work to do: (1, 0, 0) becomes (1.4,
// -0.2, 0).
constexpr Matrix33<float> kMix{{0.8f, 0.15f, 0.05f, 0.1f, 0.8f, 0.1f, 0.02f, 0.08f, 0.9f}},
    kSaturate{{1.4f, -0.3f, -0.1f, -0.2f, 1.3f, -0.1f, 0, -0.4f, 1.4f}};

RenderingData MakeRendering(IsRenderingBW isBW = IsRenderingBW::kNo) {
  return {isBW, kMix, 0.5f, {std::array{MakeCurve(Contrast), MakeCurve(Identity), MakeCurve(Contrast)}}, kSaturate};
}
Color RenderTones(const Color& color, bool& isClipped) {
  const Color toned{Contrast(color[0]), color[1], Contrast(color[2])};
  // The clip must come before the power: kSaturate can make a channel negative, and a negative
  // number has no real power of 2.2.
  return ToPower(kMix * ToPower(Clip(kSaturate * toned, isClipped), 2.2), 1 / 2.2);
}
Color RenderRaw(const Color& color, bool& isClipped) {
  // With the exposure of 1 that the tests pass, this is 0.84 - 1 = -0.16 stops. The other 1 - 0.5
  // stops follow after the clip; merging both would change which colours are cut at white.
  const Color mixed = Clip(kMix * Brighten(color, 0.84 - 1), isClipped);
  return EncodeRaw(RenderTones(Brighten(mixed, 1 - 0.5), isClipped));
}

// JPEG pictures are decoded with x^2 and encoded with 1 - x / 2.
double EncodeJpeg(double x) { return 1 - std::clamp(x, 0., 1.) / 2; }
Color RenderJpeg(JPEGTC jpegTC, Color color, bool& isClipped) {
  if (jpegTC == JPEGTC{2}) return {};
  const bool hasCurve = jpegTC == JPEGTC::kCurve;
  color = hasCurve ? ToPower(color, 2) : KeepHue(color, NakaRushton, 0.5);
  color = ToPower(Clip(kMix * ToPower(color, 2.2), isClipped), 1 / 2.2);
  // Encoded values lie between 0.5 and 1, so the factor lifts them to at most 1.41 and the next
  // clip has something to cut.
  color = ForEach(Clip(kSaturate * color, isClipped), [](double x) { return EncodeJpeg(x) * std::sqrt(2.); });
  color = RenderTones(Clip(kMix * color, isClipped), isClipped);
  return hasCurve ? ForEach(color, EncodeJpeg) : EncodeRaw(color);
}
const Lut& JpegDecoding() {
  static const Lut curve = MakeCurve([](double x) { return x * x; });
  return curve;
}
const Lut& JpegEncoding() {
  static const Lut curve = MakeCurve(EncodeJpeg);
  return curve;
}

TEST(RenderingTables, RenderRawColors) {
  const RenderingData rendering = MakeRendering();
  const auto compute = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
    ComputeRGBLUT_Raw_throws<2>(in, start, stop, kMix, 1, rendering, out);
  };
  bool isClipped = false;
  ExpectCells(MakeColors(), compute, [&](const Color& codes) { return RenderRaw(FromCodes(codes), isClipped); }, 2e-5);
}

TEST(RenderingTables, RenderJpegColors) {
  const RenderingData rendering = MakeRendering();
  for (const JPEGTC jpegTC : {JPEGTC::kCurve, JPEGTC::kNakaRushton, JPEGTC{2}}) {
    SCOPED_TRACE(int(jpegTC));
    const auto compute = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
      ComputeRGBLUT_JPEG_throws<2>(jpegTC, in, start, stop, kMix, kMix, JpegDecoding(), JpegEncoding(), kSaturate,
                                   rendering, out);
    };
    bool isClipped = false;
    ExpectCells(
        MakeColors(), compute, [&](const Color& codes) { return RenderJpeg(jpegTC, FromCodes(codes), isClipped); },
        5e-5);
  }
}

// The last node of an axis may lie beyond white.
TEST(RenderingTables, KeepWhatIsBrighterThanWhiteUntilTheFirstMatrix) {
  constexpr Matrix33<float> kOne{{1, 0, 0, 0, 1, 0, 0, 0, 1}}, kHalf{{0.5f, 0, 0, 0, 0.5f, 0, 0, 0, 0.5f}};
  const Lut curve = MakeCurve(Identity);
  const RenderingData rendering{IsRenderingBW::kNo, kOne, 0, {curve}, kOne};
  Storage cells({1, 1, 1}, 4);
  // 65534 is 2 * 32767, twice white. A clip before kHalf would turn NakaRushton(2) into 1 and give
  // a darker result than the one expected below. The table is also its own output here.
  cells.GetData() = {65534, 65534, 65534, 0};
  ComputeRGBLUT_JPEG_throws<2>(JPEGTC::kNakaRushton, cells, 0, 4, kHalf, kOne, curve, curve, kOne, rendering, cells);
  EXPECT_NEAR(cells.GetData()[0], InverseNakaRushton(NakaRushton(2) * std::pow(0.5, 1 / 2.2)), 1e-5);
}

TEST(RenderingTables, TellHowColorsShift) {
  for (const auto isBW : {IsRenderingBW::kNo, IsRenderingBW::kYes}) {
    const RenderingData rendering = MakeRendering(isBW);
    const OneOrThree<Lut> curves{std::array{MakeCurve(Identity), MakeCurve(Contrast), MakeCurve(Identity)}};
    const double greySaturation = isBW == IsRenderingBW::kNo ? 1 : 0;
    // Repeats the extra curves: only the middle channel has one that is not Identity, and it reads
    // values above white as white.
    const auto finish = [](const Color& color) { return Color{color[0], Contrast(std::min(color[1], 1.)), color[2]}; };

    const auto raw = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
      ComputeHSVLUT_Raw_throws<2>(in, start, stop, kMix, 1, rendering, curves, out);
    };
    const auto renderRaw = [&](const Color& color, bool& isClipped) { return finish(RenderRaw(color, isClipped)); };
    ExpectCells(MakeHSV(), raw, [&](const Color& hsv) { return Difference(hsv, renderRaw, greySaturation); }, 1e-3);

    for (const JPEGTC jpegTC : {JPEGTC::kCurve, JPEGTC::kNakaRushton}) {
      const auto jpeg = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
        ComputeHSVLUT_JPEG_throws<2>(jpegTC, in, start, stop, kMix, kMix, JpegDecoding(), JpegEncoding(), kSaturate,
                                     rendering, curves, out);
      };
      const auto renderJpeg = [&](const Color& color, bool& isClipped) {
        return finish(RenderJpeg(jpegTC, color, isClipped));
      };
      ExpectCells(MakeHSV(), jpeg, [&](const Color& hsv) { return Difference(hsv, renderJpeg, greySaturation); }, 1e-3);
    }
  }
}

TEST(RenderingTables, NeedCurvesOfOneForm) {
  const RenderingData rendering = MakeRendering();
  const Storage colors = MakeHSV();
  Storage out = colors;
  const Lut codes(Orv::kSampleType16s, 32769, Lut::kLutInitZero);
  const auto failure = [&](const OneOrThree<Lut>& curves) {
    // The range from 0 to 0 is empty, so both failures come from checks made before any cell is
    // computed.
    return Failure([&] { ComputeHSVLUT_Raw_throws<2>(colors, 0, 0, kMix, 1, rendering, curves, out); });
  };
  EXPECT_EQ(failure({codes}),
            "rendering.tc.IsSameForAllChannels() == tcComposedInv.IsSameForAllChannels() ; precondition failed.");
  // Three curves match the form of the rendering's own, so this call gets past the first check and
  // fails on the 16-bit samples.
  EXPECT_EQ(failure({std::array{codes, codes, codes}}), "BufferAs called with the wrong sample type");
}

// A matrix that sends colours out of the gamut leaves none above white: between cells, it would drown its neighbours.
TEST(RenderingTables, HoldColorsOfTheGamut) {
  const RenderingData rendering = MakeRendering();
  // Rows add up to 1, so greys stay, but (1, 0, 0) becomes (3, -1, -1).
  const Matrix33<float> wide{{3, -1, -1, -1, 3, -1, -1, -1, 3}};
  const Storage out = Render(MakeColors(), [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& to) {
    ComputeRGBLUT_Raw_throws<2>(in, start, stop, wide, 1, rendering, to);
  });
  for (const float value : out.GetData()) ASSERT_TRUE(value >= 0 && value <= 1) << value;
}

}  // namespace
