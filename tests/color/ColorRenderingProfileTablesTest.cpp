/*
 * Checks the builders that turn camera profiles into tables, of rendered colours or of shifts in
 * HSV. Each test writes the expected stages as a chain of ColorReference functions, and
 * ExpectCells compares a whole table with it. DCPRenderingData carries the exposure curve, an
 * optional look and the tone curve, and MakeMap stands in for the maps of a host. The later tests
 * fill partial ranges and leave out required parts.
 */
#include "ColorReference.h"
#include "Images.h"

namespace {

using namespace Orv::ColorRendering;
using namespace ColorReference;
using Orv::DNGHSV3DLut;

constexpr Matrix33<float> kMix{{0.8f, 0.15f, 0.05f, 0.1f, 0.8f, 0.1f, 0.02f, 0.08f, 0.9f}},
    kSaturate{{1.4f, -0.3f, -0.1f, -0.2f, 1.3f, -0.1f, 0, -0.4f, 1.4f}};

double Darken(double x) { return 0.9 * x; }

// A host's map: red and green exchanged, blue halved.
Color Look(const Color& codes) { return {codes[1], codes[0], codes[2] / 2}; }
std::unique_ptr<DNGHSV3DLut> MakeMap(int* calls = nullptr) {
  // The arrays have to be distinct, because in[0] is read after out[0] is written. The counter
  // isn't owned and has to outlive the map.
  return std::make_unique<DNGHSV3DLut>([calls](const float* in, float* out) {
    out[0] = in[1], out[1] = in[0], out[2] = in[2] / 2;
    if (calls) ++*calls;
  });
}

TEST(ProfileTables, RenderColorsWithEachOfTheirStages) {
  for (const bool hasLook : {false, true})
    for (const bool hasScales : {false, true})
      for (const auto isWide : {IsInputInOrvWideGamut::kNo, IsInputInOrvWideGamut{2}}) {
        SCOPED_TRACE(testing::Message() << hasLook << hasScales << int(isWide));
        // Built anew for each combination, since the data owns its look.
        const DCPRenderingData data{MakeCurve(Darken), hasLook ? MakeMap() : nullptr, MakeCurve(Contrast)};
        std::optional<RenderingScalesAndColorFilterData> scales;
        if (hasScales) scales = {&kSaturate, 0.3f};
        const auto compute = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
          ComputeDCPRenderingLUT_throws<2>(in, start, stop, scales, isWide, kMix, kSaturate, data, 0.75f, 0.2f, out);
        };
        const auto expected = [&](const Color& codes) {
          Color color = ForEach(codes, [](double x) { return x / 32767; });
          if (hasScales) color = CompressGamut(kSaturate * color, 0.3, 8);
          // A value other than kNo and the named one counts as wide too, and the matrix then
          // applies after the compression.
          if (isWide != IsInputInOrvWideGamut::kNo) color = kMix * color;
          // Clamping comes before the exposure curve, so the cells beyond black and white read its
          // ends.
          const Color plain = ForEach(ClampColor(color), Darken);
          const Color toned = KeepHue(hasLook ? Look(plain) : plain, Contrast);
          // The strength of 0.75 blends the look and the tone curve together, against the colour
          // after exposure alone: 0.4 toned to 0.6 gives 0.55.
          for (std::size_t i = 0; i < 3; ++i) color[i] = plain[i] + 0.75 * (toned[i] - plain[i]);
          // The second compression has the power 2 and its own softness, where the one for the
          // scales above has the power 8.
          color = ToPower(CompressGamut(kSaturate * color, 0.2, 2), 1 / 2.2);
          return ForEach(color, [](double x) { return 32767 * x; });
        };
        ExpectCells(MakeColors(), compute, expected, 8);  // codes, which the gamma tears apart near black
      }
}

TEST(ProfileTables, TellHowColorsShift) {
  const auto data = std::make_unique<DCPRenderingData>();
  std::unique_ptr<DNGHSV3DLut> hueSatMap;
  std::optional<OneOrThree<Lut>> curves;
  // Captures by reference, so each call below sees the stages added since the last one, in both
  // the builder and the model.
  const auto check = [&] {
    const auto compute = [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
      ComputeHSVLUT_DCP_throws<2>(in, start, stop, kMix, hueSatMap, data, kMix, curves, out);
    };
    const auto render = [&](Color color, bool& isClipped) {
      // This first clamp doesn't reject a cell. The flag is set by the clip after the second
      // matrix.
      color = ClampColor(kMix * color);
      if (hueSatMap) color = Look(color);
      // Here an empty curve skips its stage, whereas ComputeDCPRenderingLUT refuses to run without
      // it.
      if (data->exposureCompensationLUT.IsInitialized()) color = ForEach(color, Darken);
      if (data->lookTable) color = Look(color);
      if (data->toneCurveLUT.IsInitialized()) color = KeepHue(color, Contrast);
      color = EncodeRaw(ToPower(Clip(kMix * color, isClipped), 1 / 2.2));
      // The optional curves come last, after the coding, and keep the hue once more.
      return curves ? KeepHue(color, Contrast) : color;
    };
    ExpectCells(MakeHSV(), compute, [&](const Color& hsv) { return Difference(hsv, render, 1); }, 1e-3);
  };
  check();
  hueSatMap = MakeMap();
  check();
  data->toneCurveLUT = MakeCurve(Contrast);
  data->exposureCompensationLUT = MakeCurve(Darken);
  check();
  data->lookTable = MakeMap();
  curves.emplace(MakeCurve(Contrast));
  check();
}

// Hosts fill a table range by range. Their map sees each cell of a range once, and nothing else is written.
TEST(ProfileTables, FillAnyRangeAlike) {
  int calls = 0;
  // Each builder below reaches exactly one counting map, either this one or the look in the data,
  // so calls equals the number of cells.
  const auto map = MakeMap(&calls);
  const auto data = std::make_unique<DCPRenderingData>(MakeCurve(Darken), MakeMap(&calls), MakeCurve(Contrast));
  const Compute builders[] = {[&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
                                ComputeDCPRenderingLUT_throws<2>(in, start, stop, {}, {}, kMix, kMix, *data, 1, 0, out);
                              },
                              [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
                                ComputeHSVLUT_DCP_throws<2>(in, start, stop, kMix, nullptr, data, kMix, {}, out);
                              },
                              [&](const Storage& in, std::int64_t start, std::int64_t stop, Storage& out) {
                                ComputeHueSatLUT_throws<2>(in, start, stop, *map, out);
                              }};
  const Storage colors = MakeHSV();
  for (const Compute& compute : builders) {
    const Storage whole = Render(colors, compute);
    // Counted in cells: single ones, a full batch of 16, one more than that, and 389, the last of
    // the 390.
    for (const auto [first, count] : {std::pair(7, 1), {0, 3}, {40, 16}, {100, 17}, {389, 1}}) {
      Storage expected = colors, out = colors;
      // Cells outside the range keep the input, including the marker 99, so a stray write shows
      // up.
      std::copy_n(whole.GetData().begin() + 4 * first, 4 * count, expected.GetData().begin() + 4 * first);
      calls = 0;
      compute(colors, 4 * first, 4 * (first + count), out);
      EXPECT_EQ(calls, count);
      // Compared exactly: a cell has to come out the same to the last bit however the range is
      // split.
      EXPECT_EQ(out.GetData(), expected.GetData()) << first << " " << count;
    }
  }
}

TEST(ProfileTables, RefuseWhatIsMissing) {
  const Storage colors = MakeColors();
  Storage out = colors;
  DCPRenderingData data;
  const Lut codes(Orv::kSampleType16s, 32769, Lut::kLutInitZero);
  std::optional<RenderingScalesAndColorFilterData> scales;
  const auto failure = [&](std::int64_t stop) {
    return Failure([&] { ComputeDCPRenderingLUT_throws<2>(colors, 0, stop, scales, {}, kMix, kMix, data, 1, 0, out); });
  };
  // Even an empty range checks the curves, exposure before tone.
  EXPECT_EQ(failure(0),
            "dcpRenderingData.exposureCompensationLUT.IsInitialized() && \"DCP exposure compensation LUT is not "
            "initialized\" ; precondition failed.");
  // Each step supplies what the last failure asked for, so the next check is reached. The order of
  // the steps matters.
  data.exposureCompensationLUT = MakeCurve(Identity);
  EXPECT_EQ(failure(0),
            "dcpRenderingData.toneCurveLUT.IsInitialized() && \"DCP tone curve LUT is not initialized\" ; precondition "
            "failed.");
  data.toneCurveLUT = codes;
  EXPECT_EQ(failure(4), "BufferAs called with the wrong sample type");
  data.toneCurveLUT = MakeCurve(Identity);
  scales = {nullptr, 0};
  EXPECT_NE(failure(4), "none");
  EXPECT_NE(Failure([&] { ComputeHSVLUT_DCP_throws<2>(colors, 0, 4, kMix, nullptr, nullptr, kMix, {}, out); }), "none");
  EXPECT_EQ(Failure([&] {
              // The type of the curves is reported although the data is missing as well and the
              // range starts inside a cell.
              ComputeHSVLUT_DCP_throws<2>(colors, 2, 4, kMix, nullptr, nullptr, kMix, OneOrThree<Lut>{codes}, out);
            }),
            "BufferAs called with the wrong sample type");
  // None of the refused calls may have written anything.
  EXPECT_EQ(out.GetData(), colors.GetData());
}

}  // namespace
