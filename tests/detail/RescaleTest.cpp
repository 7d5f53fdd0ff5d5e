/*
 * Checks resizing between levels of a picture with a linear ramp, whose right value at any place
 * is known from a formula. The tests cover scales up and down, the repeated edge of the rectangle
 * that is read, very large level numbers and refused arguments.
 */
#include "Emendo/Rescale.h"

#include <gtest/gtest.h>

#include "Images.h"

namespace {

// Each pixel holds its place: linear resizing keeps that.
ORVImage MakeRamp(int width, int height) {
  ORVImage image = MakeGrey({0, 0, width, height}, Orv::kSampleType32f);
  Fill(image, [](int x, int y, int) { return float(x + 100 * y); });
  return image;
}

TEST(Rescale, KeepsEverythingInItsPlace) {
  // Each level halves the size, so going from 2 to 5 means 1/8. The sizes need not fit the levels
  // exactly: 0.3 goes with two levels down, and 1.5 with none.
  const struct {
    Orv::Size from, to;
    unsigned fromLevel, toLevel;
    float scale;
  } cases[] = {
      {{100, 80}, {100, 80}, 3, 3, 1},     {{100, 80}, {50, 40}, 0, 1, 0.5f}, {{101, 81}, {51, 41}, 0, 1, 0.5f},
      {{100, 80}, {13, 10}, 2, 5, 0.125f}, {{50, 40}, {200, 160}, 2, 0, 4},   {{100, 80}, {30, 24}, 0, 2, 0.3f},
      {{100, 80}, {150, 120}, 0, 0, 1.5f}, {{50, 40}, {400, 320}, 3, 0, 8},   {{51, 41}, {101, 81}, 1, 0, 2},
      {{50, 50}, {98, 98}, 1, 0, 1.96f},
  };
  for (const auto& [from, to, fromLevel, toLevel, scale] : cases) {
    const ORVImage input = MakeRamp(from.GetWidth(), from.GetHeight());
    ORVImage output = MakeGrey(Orv::Rect::FromSize(to), Orv::kSampleType32f);
    // The middle half stays clear of the borders, where repeated edge samples would bend the ramp.
    const Orv::Rect part(to.GetWidth() / 4, to.GetHeight() / 4, to.GetWidth() / 2, to.GetHeight() / 2);
    Orv::Rescale::Rescale<2>(input, output, fromLevel, toLevel, input.GetValidRect(), part);
    ForEachSample(output, [&](float value, int x, int y, int) {
      // Pixels are matched by their centres: at a scale of 0.5, pixel 5 lies at 5.5 / 0.5 - 0.5 =
      // 10.5 in the input.
      const float place = (x + 0.5f) / scale - 0.5f + 100 * ((y + 0.5f) / scale - 0.5f);
      ASSERT_NEAR(value, part.Includes({x, y, 1, 1}) ? place : 0, 0.01) << x << " " << y << " " << scale;
    });
  }
}

TEST(Rescale, ReadsItsRectangleAlone) {
  const ORVImage input = MakeRamp(100, 80);
  ORVImage output = MakeGrey({0, 0, 50, 40}, Orv::kSampleType32f);
  // Only columns and rows 10 to 12 may be read. Pixel (5, 5) averages 10 and 11 to 10.5 + 1050 =
  // 1060.5; pixel (6, 6) would need 13 and gets the repeated 12 instead, 12 + 1200 = 1212.
  Orv::Rescale::Rescale<2>(input, output, 0, 1, {10, 10, 3, 3}, {0, 0, 50, 40});
  EXPECT_EQ(At<float>(output, 5, 5), 1060.5f);
  EXPECT_EQ(At<float>(output, 6, 6), 1212);
  EXPECT_EQ(At<float>(output, 49, 39), 1212);
  EXPECT_EQ(At<float>(output, 0, 0), 1010);
}

// A reduction to a pixel fits any number of levels.
TEST(Rescale, EndsWhateverTheLevels) {
  const ORVImage input = MakeRamp(7, 5);
  ORVImage output = MakeGrey({0, 0, 1, 1}, Orv::kSampleType32f);
  for (const unsigned level : {3u, 12u, 30u, 31u, 0x7FFFFFFFu, 0x80000000u}) {
    // The reset makes a call that writes nothing fail. The middle of the ramp is 3 + 200 = 203,
    // hence the bound of 200.
    At<float>(output, 0, 0) = -1;
    Orv::Rescale::Rescale<2>(input, output, 0, level, input.GetValidRect(), {0, 0, 1, 1});
    EXPECT_GE(At<float>(output, 0, 0), 200) << level;
  }
}

TEST(Rescale, RefusesBeforeItWrites) {
  const ORVImage input = MakeRamp(100, 80);
  ORVImage output = MakeGrey({0, 0, 50, 40}, Orv::kSampleType32f), codes = MakeGrey({0, 0, 50, 40});
  const auto rescale = [&](ORVImage& to, const Orv::Rect& from, const Orv::Rect& part) {
    return Failure([&] { Orv::Rescale::Rescale<2>(input, to, 0, 1, from, part); });
  };
  EXPECT_TRUE(rescale(codes, {0, 0, 9, 9}, {0, 0, 9, 9}).find("Incompatible sample type for output.") !=
              std::string::npos);
  // The input has 100 columns and the output 40 rows, so each rectangle is one too large, and the
  // message tells which one was refused.
  EXPECT_TRUE(rescale(output, {0, 0, 101, 9}, {0, 0, 9, 9}).starts_with("image.GetValidRect().Includes(validRect)"));
  EXPECT_TRUE(rescale(output, {0, 0, 9, 9}, {0, 0, 9, 41}).starts_with("image.GetValidRect().Includes(outputRect)"));
}

}  // namespace
