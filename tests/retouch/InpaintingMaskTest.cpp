/*
 * Checks how brush strokes become labels in a mask and which box encloses the hole they leave.
 * MakeMaskOf draws strokes over a known pattern, and the cases state the expected label from the
 * distance to a path, so both a missing and a stray pixel show. Path points are fractions of the
 * picture, while thicknesses are in pixels. The tests of the bounding box compare rectangles
 * alone, for a picture of the same size.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Emendo/Inpainting.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using Orv::BrushStroke, Orv::RawStroke, Orv::Inpainting::kOutsideHole;
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
constexpr auto kAdd = RawStroke::kAdd, kRemove = RawStroke::kRemove;

// Of a picture of 100 x 50 pixels.
constexpr Orv::Size kSize(100, 50);
ORVImage MakeMaskOf(const std::vector<BrushStroke>& strokes, const Orv::Rect& rect, float reductionFactor = 1) {
  ORVImage mask = MakeGrey(Orv::Rect::FromSize(kSize), Orv::kSampleType8u);
  // The pattern runs from 100 to 149, which tells untouched samples from label 0.
  Fill(mask, [](int x, int y, int) { return 100 + (x + y) % 50; });
  Orv::Inpainting::ConvertPathToLabeledMask<2>(strokes, mask, rect, reductionFactor);
  return mask;
}

TEST(InpaintingMask, DrawsRoundBrushesAlongPaths) {
  const struct {
    std::vector<BrushStroke> strokes;
    Orv::Rect rect;
    // Scales the brush but not the path: at 0.5 a thickness of 10 gives a radius of 2.5 about the
    // same centre.
    float reductionFactor;
    int (*label)(int x, int y);  // or -1 where nothing is drawn
  } cases[] = {
      // A dot, whose edge belongs to it.
      {{{{{0.25f, 0.5f}}, 10, kAdd}},
       {0, 0, 100, 50},
       1,
       [](int x, int y) { return std::hypot(x - 25, y - 25) <= 5 ? 0 : -1; }},
      {{{{{0.25f, 0.5f}}, 10, kAdd}},
       {23, 0, 1, 50},
       0.5f,
       [](int x, int y) { return x == 23 && std::hypot(x - 25, y - 25) <= 2.5 ? 0 : -1; }},
      // A line to the left with round ends, one up over it that takes away, and a stroke without thickness.
      {{{{{0.8f, 0.2f}, {0.2f, 0.2f}}, 8, kAdd},
        {{{0.5f, 0.4f}, {0.5f, 0}, {0.5f, 0}}, 6, kRemove},
        {{{0.5f, 0.2f}}, 0, kAdd}},
       {5, 0, 80, 14},
       1,
       [](int x, int y) {
         if (x < 5 || x >= 85 || y >= 14) return -1;
         // Tested before the line, as the later stroke wins where both cover a pixel. Clamping a
         // coordinate to the path gives its nearest point, from which the round ends follow.
         if (std::hypot(x - 50, y - std::clamp(y, 0, 20)) <= 3) return int(kOutsideHole);
         return std::hypot(x - std::clamp(x, 20, 80), y - 10) <= 4 ? 0 : -1;
       }},
      // Outside, far outside, and nowhere.
      {{{{{-3, -3}}, 8, kAdd},
        {{{1e30f, 0.5f}, {1e35f, 0.5f}}, 8, kAdd},
        {{{kNaN, 0.5f}, {0.5f, 0.5f}}, 8, kAdd},
        {{{0.5f, 0.5f}, {kInfinity, 0.5f}}, 8, kAdd},
        {{}, 8, kAdd}},
       {0, 0, 100, 50},
       1,
       [](int, int) { return -1; }},
  };
  for (const auto& c : cases) {
    const ORVImage mask = MakeMaskOf(c.strokes, c.rect, c.reductionFactor);
    ForEachSample(mask, [&](int sample, int x, int y, int) {
      const int label = c.label(x, y);
      EXPECT_EQ(sample, label < 0 ? 100 + (x + y) % 50 : label) << &c - cases << ": " << x << " " << y;
    });
  }
}

TEST(InpaintingMask, RefusesBrushesAndImagesOfAnotherKind) {
  // Zero is not among these, since the cases above take it as a stroke that draws nothing.
  for (const float thickness : {-1.f, kNaN, kInfinity})
    EXPECT_EQ(Failure([&] { MakeMaskOf({{{{0.5f, 0.5f}}, thickness, kAdd}}, {0, 0, 100, 50}); }),
              "GetBrushSamplingPoints(pathScaled, stroke.thickness / 2.f * reductionFactor, 0.f, residualDistance, "
              "stamps) ; condition failed.");
  ORVImage codes = MakeGrey({0, 0, 9, 9});
  const auto draw = [&](const std::vector<BrushStroke>& strokes) {
    return Failure([&] { Orv::Inpainting::ConvertPathToLabeledMask<2>(strokes, codes, {0, 0, 9, 9}, 1); });
  };
  EXPECT_EQ(draw({{{{0.5f, 0.5f}}, 3, kAdd}}),
            "image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && \"Incompatible sample type for input.\" ; "
            "precondition failed.");
  // With no stroke to draw, the sample type refused above causes no failure.
  EXPECT_EQ(draw({}), "none");
}

TEST(InpaintingMask, FindsWhereTheHoleIs) {
  const struct {
    std::vector<RawStroke> strokes;
    // A dot of thickness 4 at (50, 25) reaches 2 pixels each way, so columns 48 to 52 and rows 23
    // to 27 give {48, 23, 5, 5}. Fractions round outwards: a left edge at 10 - 1.5 = 8.5 starts
    // the box at 8.
    Orv::Rect bounds;
  } cases[] = {
      {{}, {}},
      {{{{{0.5f, 0.5f}}, 4, kAdd}}, {48, 23, 5, 5}},
      {{{{{0.1f, 0.2f}, {0.305f, 0.1f}}, 3, kAdd}, {{{0.5f, 0.5f}}, 4, kAdd}, {{}, 9, kAdd}}, {8, 3, 45, 25}},
      // Points that lie nowhere.
      {{{{{kNaN, 0.5f}, {0.5f, 0.5f}, {0.5f, kNaN}, {kInfinity, 0.5f}}, 4, kAdd}, {{{kNaN, 0}}, 9, kAdd}},
       {48, 23, 5, 5}},
      {{{{{0.5f, 0.5f}}, 4, kRemove}}, {}},
      // Taken away on the left, or wholly.
      {{{{{0.2f, 0.4f}, {0.8f, 0.4f}}, 8, kAdd}, {{{0.2f, 0}, {0.2f, 1}}, 60, kRemove}}, {52, 16, 34, 10}},
      {{{{{0.5f, 0.4f}}, 8, kAdd}, {{{0.5f, 0.4f}}, 20, kRemove}}, {}},
      {{{{{0.5f, 0.4f}}, 20, kRemove}, {{{0.5f, 0.4f}}, 8, kAdd}}, {46, 16, 10, 10}},
      // Drawn far out of the picture, which takes no memory.
      {{{{{0.5f, 0.5f}, {1e5f, 1e5f}}, 4, kAdd}, {{{0, 0}}, 1, kRemove}}, {50, 24, 350, 176}},
  };
  // In the last case the box ends at 50 + 350 = 400 and 24 + 176 = 200, four times the picture's
  // width and height, however far away the point lies.
  for (const auto& c : cases)
    EXPECT_EQ(Orv::Inpainting::ComputeMaskBoundingBox<2>(c.strokes, kSize), c.bounds) << &c - cases;
  // The added line runs from corner to corner, so a mask of its box would take about 2^58 bytes.
  // That failure has to reach the caller.
  EXPECT_EQ(Failure([] {
              Orv::Inpainting::ComputeMaskBoundingBox<2>({{{{0, 0}, {1, 1}}, 1, kAdd}, {{{0, 0}}, 1, kRemove}},
                                                         {1 << 29, 1 << 29});
            }),
            "ORVImage_Create(&labeledMask, shiftedBB.GetSize(), SampleType::kSampleType8u, "
            "SampleLayout::kSampleLayoutY) ; condition failed.");
}

const TiledTest tiled("ConvertPathToLabeledMask", Orv::kSampleType8u, Orv::kSampleLayoutY,
                      [](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
                        // BrushStroke is spelled out because a braced list gives the compiler
                        // nothing to deduce it from.
                        Orv::Inpainting::ConvertPathToLabeledMask<2, BrushStroke>(
                            {{{{0.1f, 0.2f}, {0.7f, 0.3f}, {0.2f, 0.9f}}, 9.5f, kRemove}}, output, rect, 1);
                      });

}  // namespace
