/*
 * Checks the step that renders whole pictures: decoding, gamut compression, a table of colours or
 * of HSV shifts, tone curves and the final coding. Call bundles the arguments with defaults, so
 * that a test names just what it changes. ExpectPicture runs a Call on a lattice of colours and
 * compares each sample with a model built from ColorReference. Further tests cover hues at the
 * ends of the circle, codes below black, overflow, and the tables that a call refuses.
 */
#include <array>

#include "ColorReference.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::ColorRendering;
using namespace ColorReference;

// The rows of both matrices sum to 1 and keep greys. kMix has no negative entries, so colours stay
// in the gamut, while kSaturate drives them out.
constexpr Matrix33<float> kMix{{0.8f, 0.15f, 0.05f, 0.1f, 0.8f, 0.1f, 0.02f, 0.08f, 0.9f}},
    kSaturate{{1.4f, -0.3f, -0.1f, -0.2f, 1.3f, -0.1f, 0, -0.4f, 1.4f}};

// What a call is given; all of it is optional.
struct Call {
  ColorModel model = ColorModel::RGB;
  IsRenderingBW isBW = IsRenderingBW::kNo;
  IsLinear isLinear = IsLinear::kYes;
  JPEGTC jpegTC = JPEGTC::kCurve;
  // Not owned: the table has to live until the call is over.
  const Storage* table = nullptr;
  std::optional<OneOrThree<Lut>> toneCurves = {};
  float mix = 1;
  std::optional<Lut> encode = {}, decode = {};
  std::optional<RenderingScalesAndColorFilterData> scales = {};

  void operator()(const ORVImage& input, const Orv::Rect& rect, ORVImage& output) const {
    std::optional<ApplyRenderingLUTData> data;
    // Tone curves and mix travel with the table, so without a table they have no effect.
    if (table) data.emplace(ApplyRenderingLUTData{*table, toneCurves, mix});
    ApplyRenderingLUTAndToneCurves_throws<2>(input, rect, model, isBW, isLinear, jpegTC, data, encode, decode, scales,
                                             output);
  }
};

// On a lattice of colours.
void ExpectPicture(const Call& call, const std::function<Color(const Color&)>& expected, double tolerance = 1) {
  // A width of 33 leaves a pixel over after two batches of 16, and the odd origin tells
  // coordinates from offsets.
  const Orv::Rect all(-1, 2, 33, 31);
  ORVImage in = MakeColour(all), out = MakeColour(all);
  Fill(in, [](int x, int y, int m) {
    const int i = (x + 1) + 33 * (y - 2);
    // Ten steps for each channel, red fastest. 9 * 3641 is 32769, and the last 23 of the 1023
    // pixels reach step 10 in blue, so the codes have to be cut to fit.
    return std::min(32767, std::array{i % 10, i / 10 % 10, i / 100}[std::size_t(m)] * 3641);
  });
  call(in, all, out);
  for (int y = 2; y < 33; ++y)
    for (int x = -1; x < 32; ++x) {
      const Color codes{double(At<short>(in, x, y, 0)), double(At<short>(in, x, y, 1)), double(At<short>(in, x, y, 2))};
      const Color want = expected(FromCodes(codes));
      // The model may leave the range of 16 bits, where samples saturate, so it is clamped alike.
      for (int m = 0; m < 3; ++m)
        ASSERT_NEAR(At<short>(out, x, y, m), std::clamp(32767 * want[std::size_t(m)], -32768., 32767.), tolerance)
            << testing::PrintToString(codes) << ", " << m;
    }
}
// The middle channel is placed by square roots before the curve and linearly after it, the reverse
// of EncodeRaw.
Color Encode(const Color& color) { return KeepHue(ClampColor(color), NakaRushton, 0.5); }

TEST(RenderedPictures, KeepTheirCoding) {
  ExpectPicture({}, Encode);
  // A picture that already has this coding comes back unchanged, and an unknown coding gives
  // black.
  ExpectPicture({.isLinear = IsLinear::kNo, .jpegTC = JPEGTC::kNakaRushton}, [](const Color& color) { return color; });
  ExpectPicture({.isLinear = IsLinear::kNo, .jpegTC = JPEGTC{2}}, [](const Color&) { return Color{}; });
  const Call jpeg{
      .isLinear = IsLinear::kNo, .encode = MakeCurve(Contrast), .decode = MakeCurve([](double x) { return 1 - x; })};
  // JPEG curves act on each channel alone, without keeping the hue.
  ExpectPicture(jpeg, [](const Color& color) { return ForEach(color, [](double x) { return Contrast(1 - x); }); });

  // Grey is 25 parts of red, 35 of green and 4 of blue.
  const auto toGrey = [](const Color& c) { return (25 * c[0] + 35 * c[1] + 4 * c[2]) / 64; };
  ExpectPicture({.isBW = IsRenderingBW::kYes}, [&](const Color& color) {
    // The grey is mixed from linear values and coded afterwards.
    const double grey = NakaRushton(toGrey(color));
    return Color{grey, grey, grey};
  });
  Call grey = jpeg;
  // A value other than kNo and kYes renders in grey as well.
  grey.isBW = IsRenderingBW{7};
  ExpectPicture(grey, [&](const Color& color) {
    // The weights sum to 1 and the decoding is a line, so decoding the grey equals mixing the
    // decoded channels.
    const double value = Contrast(1 - toGrey(color));
    return Color{value, value, value};
  });
}

TEST(RenderedPictures, GoThroughATableOfColors) {
  Storage table({65, 65, 65}, 4);  // linear, so that it can be read exactly
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i) {
    // Nodes are 1/63 apart, so white is node 63 and node 64 lies beyond it.
    const Color color = kMix * Color{double(i % 65) / 63, double(i / 65 % 65) / 63, double(i / 4225) / 63};
    for (std::size_t m = 0; m < 3; ++m) table.GetData()[4 * i + m] = float(color[m]);
  }
  for (const float mix : {0.f, 0.25f, 1.f})
    ExpectPicture({.table = &table, .mix = mix}, [=](const Color& color) {
      const Color there = kMix * color;
      Color mixed;
      // The mix blends before coding and clamping, so a mix of 0 has to give the colour without
      // the table.
      for (std::size_t m = 0; m < 3; ++m) mixed[m] = color[m] + mix * (there[m] - color[m]);
      return Encode(mixed);
    });
  ExpectPicture({.table = &table, .scales = {{&kSaturate, 0.3f}}},
                [](const Color& color) { return Encode(kMix * CompressGamut(kSaturate * color, 0.3, 8)); });
  ExpectPicture({.model = ColorModel{2}, .table = &table}, [](const Color&) { return Color{}; });
}

// Hues turn by 40 degrees, and by half their own value on the way; colours become paler and darker.
TEST(RenderedPictures, GoThroughATableOfShifts) {
  // The axes are saturation, hue and value, saturation running fastest. Hue nodes are 30 degrees
  // apart and the last one is 360. For the others 1 lies on the last node but one: saturation 1 is
  // node 3 of 0 to 4, and value 1 is node 2 of 0 to 3.
  Storage table({5, 13, 4}, 4);
  for (std::size_t i = 0; i < 5 * 13 * 4; ++i) {
    const std::array cell{40 + float(i / 5 % 13) * 15, 0.5f + float(i % 5) / 8, 1 - float(i / 65) / 8, 0.f};
    std::copy(cell.begin(), cell.end(), table.GetData().begin() + std::ptrdiff_t(4 * i));
  }
  const auto shift = [](const Color& color) {
    const auto [hue, saturation, value] = ToHSV(color);
    // Hue 300 becomes 300 + 40 + 150 = 490 and wraps to 130. The highest sum is 580, so one turn
    // is enough to take off.
    const double shifted = hue + 40 + hue / 2;
    // The lookup stops at 1, but the saturation and value that get multiplied may be larger.
    return ToColor({shifted > 360 ? shifted - 360 : shifted, saturation * (0.5 + std::min(saturation, 1.) * 3 / 8),
                    value * (1 - std::min(value, 1.) * 2 / 8)});
  };
  Call call{.model = ColorModel::HSV, .table = &table};
  ExpectPicture(call, [&](const Color& color) { return Encode(shift(color)); });
  call.scales = {{&kSaturate, 0.3f}};  // beyond the table
  // With shifts the compression follows the table, unlike with a table of colours.
  ExpectPicture(call, [&](const Color& color) { return Encode(CompressGamut(shift(kSaturate * color), 0.3, 8)); });
  call.scales.reset();
  call.toneCurves = OneOrThree<Lut>{MakeCurve(Contrast)};
  // A single curve keeps the hue, while three curves act on their channels independently.
  ExpectPicture(call, [&](const Color& color) { return Encode(KeepHue(shift(color), Contrast)); });
  call.toneCurves = OneOrThree<Lut>{std::array{MakeCurve(Contrast), MakeCurve(Identity), MakeCurve(Contrast)}};
  ExpectPicture(call, [&](const Color& color) {
    const auto [r, g, b] = shift(color);
    return Encode({Contrast(r), g, Contrast(b)});
  });

  Lut small(Orv::kSampleType32f, 256, Lut::kLutInitZero);  // holds values from 0 to 1, up to entry 254
  for (int i = 0; i < 256; ++i) small.BufferAs<float>()[i] = float(i) / 508;
  call.toneCurves = OneOrThree<Lut>{small};
  // The curve is a line, so keeping the hue and going channel by channel give the same result
  // here.
  ExpectPicture(call,
                [&](const Color& color) { return Encode(ForEach(shift(color), [](double x) { return x / 2; })); });

  Storage brighter({2, 2, 2}, 4);  // what it takes beyond white is white before it is mixed
  for (std::size_t i = 0; i < 32; i += 4) brighter.GetData()[i + 1] = 1, brighter.GetData()[i + 2] = 2;
  ExpectPicture({.model = ColorModel::HSV, .table = &brighter, .mix = 0.5f}, [](const Color& color) {
    // For x = 0.8 the table gives 1.6, cut to 1, and the mix is 0.9. Cutting after the mix would
    // give 1 instead.
    return Encode(ForEach(color, [](double x) { return (x + std::min(2 * x, 1.)) / 2; }));
  });
}

// Red and blue are swapped, as in infrared pictures. Shifts jump from 180 to -180 degrees at the hues 30 and 210.
TEST(RenderedPictures, TurnHuesTheShorterWay) {
  Storage table({3, 37, 3}, 4);
  for (std::size_t i = 0; i < 3 * 37 * 3; ++i) {
    // A shift of 240 - 2 * hue sends each hue to 240 - hue, which exchanges red at 0 with blue at
    // 240 and leaves green at 120. Between the nodes 20 and 30 the shifts go from -160 to 180. Hue
    // 25 needs -170, the middle of the shorter way, where a plain average would give 10.
    const std::array cell{float(std::remainder(240 - 20. * double(i / 3 % 37), 360)), 1.f, 1.f, 0.f};
    std::copy(cell.begin(), cell.end(), table.GetData().begin() + std::ptrdiff_t(4 * i));
  }
  ExpectPicture({.model = ColorModel::HSV, .table = &table},
                [](const Color& color) { return Encode({color[2], color[1], color[0]}); });

  Storage turn({5, 13, 4}, 4);  // by half a turn, either way from cell to cell
  for (std::size_t i = 0; i < 5 * 13 * 4; ++i) {
    // Neighbours along each axis have opposite signs, yet both mean the same half turn. A plain
    // average between them would cancel to no turn.
    const std::array cell{(i % 5 + i / 5 % 13 + i / 65) % 2 == 0 ? 180.f : -180.f, 1.f, 1.f, 0.f};
    std::copy(cell.begin(), cell.end(), turn.GetData().begin() + std::ptrdiff_t(4 * i));
  }
  ExpectPicture(
      {.model = ColorModel::HSV, .table = &turn},
      [](const Color& color) {
        const auto [hue, saturation, value] = ToHSV(color);
        return Encode(ToColor({std::fmod(hue + 180, 360), saturation, value}));
      },
      30);
}

// A hair of blue in pure red gives a hue of exactly 360, the last node of a table. There it turns to blue.
TEST(RenderedPictures, FindTheLastHue) {
  Storage table({3, 4, 3}, 4);
  for (std::size_t i = 0; i < 3 * 4 * 3; ++i) {
    // The four hue nodes are 0, 120, 240 and 360. Taking 360 for 0 would find no shift and leave
    // the pixel red.
    const std::array cell{i / 3 % 4 == 3 ? -120.f : 0.f, 1.f, 1.f, 0.f};
    std::copy(cell.begin(), cell.end(), table.GetData().begin() + std::ptrdiff_t(4 * i));
  }
  // From white this makes red 1, green 0 and blue 1e-9. Its hue is so little below 360 that a
  // float rounds it to 360.
  const Matrix33<float> hair{{1, 0, 0, 0, 0, 0, 0, 0, 1e-9f}};
  const Orv::Rect pixel(0, 0, 1, 1);
  ORVImage image = MakeColour(pixel);
  Fill(image, [](int, int, int) { return 32767; });
  Call{.model = ColorModel::HSV, .table = &table, .scales = {{&hair, 0}}}(image, pixel, image);
  EXPECT_GT(At<short>(image, 0, 0, 2), 30000);
  EXPECT_LT(At<short>(image, 0, 0, 0), 20000);
}

// Codes below black have no place in a table and no root.
TEST(RenderedPictures, TakeNegativeCodesForBlack) {
  const Orv::Rect pixel(0, 0, 1, 1);
  ORVImage image = MakeColour(pixel);
  Fill(image, [](int, int, int m) { return std::array{-5, 100, 200}[std::size_t(m)]; });
  Call()(image, pixel, image);
  EXPECT_EQ(At<short>(image, 0, 0, 0), 0);
  // 200 becomes 2200 / 1.061 = 2073. The middle channel keeps its place between the roots:
  // sqrt(100 / 200) * 2073 = 1466.
  EXPECT_EQ(At<short>(image, 0, 0, 1), 1466);
  EXPECT_EQ(At<short>(image, 0, 0, 2), 2073);

  // A grey is black where it is below black as a whole.
  for (const auto& [red, grey] : {std::pair(-5, 704), {-200, 0}}) {
    Fill(image, [&](int, int, int m) { return std::array{red, 100, 200}[std::size_t(m)]; });
    Call{.isBW = IsRenderingBW::kYes}(image, pixel, image);
    ForEachSample(image, [&](auto code, int, int, int) { EXPECT_EQ(code, grey); });
  }
}

// Scales may lead beyond all numbers.
TEST(RenderedPictures, DrawColorsIntoTheGamutWhateverIsBesideThem) {
  constexpr float kMost = std::numeric_limits<float>::max();
  // For a white pixel red is the sum of two largest floats, which overflows to infinity. The blue
  // pixel in front has no red or green and stays finite.
  const Matrix33<float> scales{{kMost, kMost, 0, 0, 1, 0, 0, 0, 1}};
  const Call call{.scales = {{&scales, 0}}};
  const Orv::Rect row(0, 0, 64, 1);
  ORVImage alone = MakeColour(row), mixed = MakeColour(row);
  Fill(alone, [](int, int, int) { return 32767; });
  Fill(mixed, [](int x, int, int m) { return x > 0 || m == 2 ? 32767 : 0; });  // a pure blue in front
  call(alone, row, alone);
  call(mixed, row, mixed);
  ForEachSample(alone, [&](auto code, int x, int, int m) {
    // The codes themselves are left open. What counts is that a pixel doesn't depend on its
    // neighbours in a batch.
    if (x > 0) ASSERT_EQ(At<short>(mixed, x, 0, m), code);
  });
}

TEST(RenderedPictures, NeedTheirTables) {
  const Orv::Rect all(0, 0, 4, 4);
  ORVImage image = MakeColour(all);
  const auto failure = [&](const Call& call) { return Failure([&] { call(image, all, image); }); };
  const Lut codes(Orv::kSampleType16s, 32769, Lut::kLutInitZero);
  // The curve for encoding is checked before the one for decoding, so the second case has to
  // supply the first.
  EXPECT_EQ(failure({.isLinear = IsLinear::kNo}), "tcJPEG ; precondition failed.");
  EXPECT_EQ(failure({.isLinear = IsLinear::kNo, .encode = codes}), "tcJPEGInv ; precondition failed.");
  // The type is checked even though a linear picture doesn't use this curve.
  EXPECT_EQ(failure({.encode = codes}), "BufferAs called with the wrong sample type");
  const Storage flat({1, 65, 65}, 4), table({4, 4, 4}, 4), narrow({4, 4, 4}, 3), colors({65, 65, 65}, 4);
  // The same small table is refused for colours and accepted for shifts, which take other sizes
  // but need more than one node on the first axis and four channels.
  EXPECT_NE(failure({.table = &table}), "none");
  EXPECT_EQ(failure({.model = ColorModel::HSV, .table = &table}), "none");
  EXPECT_NE(failure({.model = ColorModel::HSV, .table = &flat}), "none");
  EXPECT_NE(failure({.model = ColorModel::HSV, .table = &narrow}), "none");
  EXPECT_NE(failure({.scales = RenderingScalesAndColorFilterData{nullptr, 0}}), "none");

  // A curve may be short where it isn't read, but not of another type.
  const Lut small(Orv::kSampleType32f, 300, Lut::kLutInitZero), full = MakeCurve(Identity);
  const std::optional<OneOrThree<Lut>> one{{small}}, three{{std::array{full, full, codes}}};
  EXPECT_EQ(failure({.encode = small, .decode = small}), "none");
  EXPECT_NE(failure({.isLinear = IsLinear::kNo, .encode = small, .decode = full}), "none");
  EXPECT_NE(failure({.isLinear = IsLinear::kNo, .encode = full, .decode = small}), "none");
  // One tone curve isn't read with a table of colours, so its length passes there and fails with
  // shifts.
  EXPECT_EQ(failure({.table = &colors, .toneCurves = one}), "none");
  EXPECT_NE(failure({.model = ColorModel::HSV, .table = &table, .toneCurves = one}), "none");
  EXPECT_EQ(failure({.table = &colors, .toneCurves = three}), "BufferAs called with the wrong sample type");
}

const TiledTest tiled("ApplyRenderingLUTAndToneCurves", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // Static, since Call keeps a pointer to it, and built once for the calls
                        // that follow.
                        static const Storage table({4, 4, 4}, 4);
                        const Call call{.model = ColorModel::HSV,
                                        .isLinear = IsLinear::kNo,
                                        .jpegTC = JPEGTC::kNakaRushton,
                                        .table = &table,
                                        .mix = 0.5f,
                                        .scales = {{&kSaturate, 0.3f}}};
                        call(input, rect, output);
                      });

}  // namespace
