/*
 * Checks the scaling of colours for white balance, first alone with an upper limit, then together
 * with the recovery of clipped highlights. Recovery bundles the hue map, weight tables, scales and
 * switches that the long call needs; a test changes single fields and then calls the object.
 * Results are compared with fixed codes, with a separate model that treats one pixel at a time, or
 * with an earlier run. Refusals must leave the output as it was, which a 7 written beforehand
 * shows.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "Emendo/WhiteBalanceRAW.h"
#include "HighlightRecovery.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::WhiteBalanceRAW;
using Codes = std::array<int, 3>;

TEST(ApplyScaleAndClamp, RoundsAndLimitsFromAbove) {
  struct Case {
    float clampLevel;
    Codes codes, expected;  // scaled by 2, 0.5 and 1.5
  };
  // 1200 stops at the level of 1000.4 and becomes 1000. A level above 32767 leaves the 16-bit
  // limit in force. With a level of -7, a lower value such as -150 passes unchanged, as there is
  // no limit from below.
  const Case cases[] = {{32767, {-100, 5, 3}, {-200, 2, 4}},  // halves go to the even code
                        {32767, {100, 7, 1}, {200, 4, 2}},
                        {1000.4f, {600, 4000, 100}, {1000, 1000, 150}},
                        {40000, {17500, 1, 30000}, {32767, 0, 32767}},
                        {-7, {1, 1, -100}, {-7, -7, -150}}};
  for (const auto& [level, codes, expected] : cases) {
    // Input and output are the same picture, and columns -2 and 30, outside the rectangle, must
    // keep their codes.
    ORVImage picture = MakeColour({-2, 3, 33, 2});
    Fill(picture, [&](int, int, int channel) { return codes[channel]; });
    ApplyScaleAndClamp_throws<2>(picture, {-1, 3, 31, 2}, {2, 0.5f, 1.5f}, level, picture);
    ForEachSample(picture, [&](auto code, int x, int, int channel) {
      ASSERT_EQ(code, (x < -1 || x > 29 ? codes : expected)[channel]);
    });
  }
}

// Cells of 8 pixels whose hues differ, and weights that fall with the distance.
struct Recovery {
  explicit Recovery(int cellsX = 9, int cellsY = 6)
      : hueMap{8, {cellsX, cellsY}, Plane(0, cellsX * cellsY), Plane(1, cellsX * cellsY), Plane(2, cellsX * cellsY)} {
    for (int i = 0; i < 100; ++i) {
      distances.table.push_back(std::exp(-float(i) / 40));
      agreements.table.push_back(1 / (1 + float(i) / 10));
      confidences.table.push_back(std::exp(-float(i) / 50));
    }
  }
  static Orv::Lut Plane(int channel, int cells) {
    return MakeTable<float>(cells, [=](int i) { return float((i * 7919 + channel * 6007) % 20000) - 0.5f; });
  }
  // Reads the fields at the time of the call, so one object can serve several setups. input and
  // output may be the same image.
  void operator()(const ORVImage& input, const Orv::Rect& rect, ORVImage& output) const {
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(input, scaleLevel, rect, scales[0], scales[1], scales[2],
                                                          whiteLevel, recover, hueMap, distances, confidences,
                                                          agreements, gainMap, false, {}, output);
  }

  HueMapParameters hueMap;
  HlrLUTParameters distances{{}, 60}, confidences{{}, 200}, agreements{{}, 300};
  // At level n the sides of the picture are divided by 2 to the power of n, while the map keeps
  // its size: at level 3 one pixel covers a whole cell.
  int scaleLevel = 0;
  std::array<float, 3> scales{2, 1, 1.5f};
  float whiteLevel = 32767;
  bool recover = true;
  const Orv::GainMap* gainMap = nullptr;
};

TEST(RecoverHighlights, RunsSoftlyIntoWhite) {
  struct Case {
    std::array<float, 3> scales;
    float whiteLevel;
    Codes codes, expected;
  };
  // The limit looks at more than one colour: 20000 passes unchanged, but 30000 beside two colours
  // at 10000 comes down to 27990. A pixel at 32767 in all colours stays there whatever the scales.
  // With a white level of 16383, 13000 is kept and 16000 rises to 24064 on its way to white.
  const Case cases[] = {{{1, 1, 1}, 32767, {12345, 12345, 12345}, {12345, 12345, 12345}},
                        {{1, 1, 1}, 32767, {32767, 32767, 32767}, {32767, 32767, 32767}},
                        {{1, 1, 1}, 32767, {-5, 100, 20000}, {0, 100, 20000}},
                        {{1, 1, 1}, 32767, {30000, 10000, 10000}, {27990, 10000, 10000}},
                        {{1, 2, 1}, 32767, {20000, 10000, 10000}, {20000, 20000, 10000}},
                        {{2, 1, 1.5f}, 32767, {32767, 32767, 32767}, {32767, 32767, 32767}},
                        {{1.15f, 1.15f, 1.15f}, 32767, {23212, 23212, 23212}, {26506, 26506, 26507}},
                        {{1, 1, 1}, 16383, {16000, 16000, 16000}, {24064, 24064, 24064}},
                        {{1, 1, 1}, 16383, {13000, 13000, 13000}, {13000, 13000, 13000}}};
  for (const auto& [scales, whiteLevel, codes, expected] : cases) {
    ORVImage picture = MakeColour({0, 0, 7, 1});
    Fill(picture, [&](int, int, int channel) { return codes[channel]; });
    Recovery correct(0, 0);  // a map that nobody reads
    // With recovery on, a sampling size of 0 is refused; with it off, it must not matter.
    correct.hueMap.samplingSize = 0;
    correct.recover = false, correct.scales = scales, correct.whiteLevel = whiteLevel;
    correct(picture, {0, 0, 7, 1}, picture);
    ForEachSample(picture, [&](auto code, int, int, int channel) { ASSERT_EQ(code, expected[channel]); });
  }
}

TEST(RecoverHighlights, DoesToEachPixelWhatItWouldDoAlone) {
  Recovery correct;
  struct Case {
    int scaleLevel;
    float whiteLevel;
    std::array<float, 3> scales;
  };
  for (const auto& [scaleLevel, whiteLevel, scales] : {Case{0, 32767, {2, 1, 1.5f}},
                                                       {1, 20000, {1.2f, 1, 3}},
                                                       {3, 50000, {2, 1, 1}},
                                                       {0, 32767, {0.5f, 0.3f, 0.9f}},
                                                       {2, 30000, {0.1f, 2, 1}}})
    for (const bool recover : {false, true}) {
      const Orv::Rect all(0, 0, 72 >> scaleLevel, 48 >> scaleLevel);
      ORVImage input = MakeColour(all), output = MakeColour(all);
      unsigned random = 1;
      Fill(input, [&](int x, int, int) {
        // The unsigned product wraps around, and its top 15 bits give 0 to 32767. Adding 600 for
        // each column brings more and more samples to the limit: from column 55 on, all of them
        // are white.
        random = random * 1664525 + 1013904223;
        return std::min(int(random >> 17) + 600 * x, 32767);
      });
      correct.scaleLevel = scaleLevel, correct.whiteLevel = whiteLevel, correct.scales = scales,
      correct.recover = recover;
      correct(input, all, output);
      const HighlightRecovery::Parameters parameters{correct.hueMap,     correct.distances, correct.confidences,
                                                     correct.agreements, whiteLevel,        scaleLevel};
      ForEachSample(output, [&](auto code, int x, int y, int channel) {
        const auto at = [&](int i) { return float(At<short>(input, x, y, i)); };
        const float expected =
            HighlightRecovery::Correct(parameters, recover, {at(0), at(1), at(2)}, correct.scales, x, y)[channel];
        ASSERT_NEAR(code, std::min(expected, 32767.f), 0.51) << x << " " << y << " " << channel << " " << scaleLevel;
      });
    }
}

TEST(RecoverHighlights, KeepsWhiteWhateverTheHueAroundIt) {
  Recovery correct;
  correct.whiteLevel = 9000;
  const Orv::Rect all(0, 0, 72, 48);
  for (const std::array<float, 3>& scales : {std::array{1.5f, 0.24f, 0.6f}, {2, 0.1f, 2.3f}, {0.5f, 2.8f, 2}}) {
    correct.scales = scales;
    ORVImage picture = MakeColour(all);
    // Codes start at 9001, just above the white level, except for the green of 7000 in columns 0,
    // 9, 18 and so on. Such a pixel must not tint its white neighbours, even where green is scaled
    // by 0.1.
    Fill(picture, [](int x, int, int channel) { return x % 9 == 0 && channel == 1 ? 7000 : 9001 + 300 * x; });
    correct(picture, all, picture);
    ForEachSample(picture, [](auto code, int x, int, int) {
      if (x % 9 > 0) ASSERT_EQ(code, 32767);
    });
  }
}

// Of a damaged cell, only the pixels know that look at it: those up to a cell and a half away.
TEST(RecoverHighlights, KeepsADamagedCellFromOtherPixels) {
  const Orv::Rect all(0, 0, 72, 48);
  ORVImage input = MakeColour(all), expected = MakeColour(all), output = MakeColour(all);
  Fill(input, [](int x, int y, int channel) { return 9000 + (x * 7919 + y * 6007 + channel * 104729) % 23000; });
  Recovery correct;
  // The reference needs the intact map, so it has to be made before the cell is overwritten.
  correct(input, all, expected);
  for (const float damaged : {std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN()}) {
    // This is column 4 of row 2. The second round replaces the first value, so one cell is damaged
    // at a time.
    correct.hueMap.lutG.BufferAs<float>()[2 * 9 + 4] = damaged;  // its centre lies at (36, 20)
    correct(input, all, output);
    ForEachSample(output, [&](auto code, int x, int y, int channel) {
      if (std::abs(x - 36) > 12 || std::abs(y - 20) > 12) ASSERT_EQ(code, At<short>(expected, x, y, channel)) << x;
    });
  }
}

TEST(RecoverHighlights, ScalesRedAndBlueByTheGainMap) {
  constexpr Orv::Rect all(-2, 1, 21, 11);
  Orv::GainMap map;
  // Pixel (x, y) reads the map at (2x + 14, 2y + 18): the corners (-2, 1) and (18, 11) fall on
  // (10, 20) and (50, 40), the two ends of the map.
  ASSERT_TRUE(map.Init(2, 2, {10, 20, 41, 21}, {14, 18}));  // lies on the picture, which is half as large
  // Four gains for each colour, row by row: red goes from 1 to 2 across, blue from 1 to 3 down.
  // The nines for green must have no effect.
  map.gains = {1, 2, 1, 2, 9, 9, 9, 9, 1, 1, 3, 3};
  Recovery correct;
  correct.recover = false, correct.scales = {1, 1, 1}, correct.scaleLevel = 1, correct.gainMap = &map;
  ORVImage picture = MakeColour(all);
  Fill(picture, [](int, int, int) { return 1000; });
  correct(picture, all, picture);
  ForEachSample(picture, [](auto code, int x, int y, int channel) {
    ASSERT_NEAR(code, channel == 0 ? 1000 + 50 * (x + 2) : channel == 1 ? 1000 : 1000 + 200 * (y - 1), 0.51);
  });

  ORVImage scaled = MakeColour(all);
  // With the flag set, the factors in braces count as well: the scale of 2 alone would take green
  // to 2000, and 0.5001 brings it back to 1000.
  RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(picture, 0, all, 2, 2, 2, 32767, false, correct.hueMap, {}, {},
                                                        {}, nullptr, true, {0, 0.5001f, 0}, scaled);
  EXPECT_EQ(At<short>(scaled, 3, 3, 1), 1000);  // rounded in between
}

TEST(RecoverHighlights, RefusesBeforeItWrites) {
  const Orv::Rect all(0, 0, 72, 48);
  const ORVImage input = MakeColour(all);
  ORVImage output = MakeColour(all), smaller = MakeColour({0, 0, 72, 47});
  At<short>(output, 0, 0) = 7;
  // Each case starts from a setup that works, so the single change is what gets refused.
  const auto failure = [&](const std::function<void(Recovery&)>& change, ORVImage& to) {
    Recovery correct;
    change(correct);
    return Failure([&] { correct(input, all, to); });
  };
  const auto nothing = [](Recovery&) {};
  EXPECT_EQ(failure(nothing, smaller),
            "input.GetSize() == output.GetSize() && \"Input and Output Dimension Mismatch\" ; precondition failed.");
  EXPECT_EQ(failure([](Recovery& r) { r.hueMap.samplingSize = 0; }, output),
            "hueMapParams.samplingSize >= 1 && \"Invalid Hue Map Subsampling\" ; precondition failed.");
  // The last column, 71, falls into cell 8, but a map 8 cells wide ends with cell 7.
  EXPECT_EQ(
      failure([](Recovery& r) { r.hueMap.size = {8, 6}; }, output),
      "(inOutROI.GetBottomRightPoint().x / hueMapParams.samplingSize < hueMapParams.size.GetWidth() && "
      "inOutROI.GetBottomRightPoint().y / hueMapParams.samplingSize < hueMapParams.size.GetHeight()) && \"Hue Map "
      "is too small\" ; condition failed.");
  EXPECT_NE(
      failure([](Recovery& r) { r.hueMap.lutB = Orv::Lut(Orv::kSampleType32f, 53, Orv::Lut::kLutInitZero); }, output),
      "none");
  for (const int level : {-1, 31, 100}) EXPECT_NE(failure([&](Recovery& r) { r.scaleLevel = level; }, output), "none");
  // An empty gain map fails during interpolation, and that too has to happen before the first
  // pixel is written.
  const Orv::GainMap empty;
  EXPECT_EQ(Logged([&] {
              EXPECT_EQ(failure([&](Recovery& r) { r.gainMap = &empty; }, output), "VIRU InterpolateGainMap failed");
            }),
            std::vector<std::string>{"Orv::GainMap::InterpolateGainMap: invalid gain map"});
  EXPECT_EQ(At<short>(output, 0, 0), 7);

  // Level 30 is accepted while 31 is not. This call may write to the output, so it comes after the
  // check of the 7.
  EXPECT_EQ(failure([](Recovery& r) { r.scaleLevel = 30; }, output), "none");  // far outside the map
}

const TiledTest tiled("RecoverHighlightsAndApplyWBScales_LinearRGB", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // Built at the first call and then shared; the operator is const, so no
                        // call changes the setup for the next. The 18 by 12 cells cover 144 by 96
                        // pixels.
                        static const Recovery correct(18, 12);
                        correct(input, rect, output);
                      });

}  // namespace
