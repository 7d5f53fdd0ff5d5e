/*
 * Runs the steps around a segmentation model on small made-up images: normalising and resizing
 * pictures, adding up heat maps, rescaling and clamping masks, bounding the foreground and
 * clearing a matte. Each test fills its input from a formula in the pixel's coordinates, calls the
 * function and compares samples with a scalar calculation of the same thing, done one pixel at a
 * time. Where the arithmetic must agree exactly the comparison is for equality, elsewhere with a
 * small tolerance. Bad input goes through Failure, whose text is either the broken condition or
 * "none".
 */
#include "Emendo/SemanticMasks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "Images.h"
#include "Resized.h"

namespace {

using namespace Orv::SemanticMasks;
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

ORVImage MakeFloats(const Orv::Rect& rect) { return MakeGrey(rect, Orv::kSampleType32f); }
// Repeatable scatter that fits 16 bits: 0 to 32767 while the coordinates aren't negative, so
// Noise(5, 0) is 39595 % 32768 = 6827. In row -1 the remainder can be negative, which a signed
// sample still holds.
int Noise(int x, int y, int channel = 0) { return (x * 7919 + y * 6007 + channel * 104729) % 32768; }

TEST(SemanticMasks, ShowsTheModelThePictureAndBlackAroundIt) {
  // The pictures fill the frame, are narrow, start lower, start one column in, or begin a row
  // above the frame. The size and the valid rectangle are separate arguments, so a rectangle may
  // begin at -1.
  const struct {
    Orv::Size size;
    Orv::Rect validRect;
  } cases[] = {{{1024, 768}, {0, 0, 1024, 768}},
               {{10, 1024}, {0, 0, 10, 1024}},
               {{1024, 1024}, {0, 24, 1024, 500}},
               {{1024, 1024}, {1, 0, 500, 1024}},
               {{1024, 1024}, {1, -1, 500, 1024}}};
  constexpr Orv::Rect kOutput(0, -1, 1024, 1025);  // its first row lies above what the model sees
  for (const auto& [size, validRect] : cases) {
    ORVImage picture, output;
    ASSERT_TRUE(ORVImage_Create(&picture, size, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, &validRect));
    ASSERT_TRUE(ORVImage_Create(&output, 1024, 1024, Orv::kSampleType32f, Orv::kSampleLayoutRGB_Planar, &kOutput));
    Fill(picture, Noise);
    // With 7 everywhere beforehand, a sample that was left alone can be told from one that was
    // padded with 0.
    Fill(output, [](int, int, int) { return 7; });
    NormalizeAndPadZero_throws<2>(picture, output);
    const Orv::Rect rect = validRect;
    // These coordinates lie on both sides of the edges: the third picture covers rows 24 to 523,
    // the first ends after row 767. Going through all of the million pixels isn't needed.
    ForEachSampleOf({-1, 0, 23, 24, 523, 524, 767, 768, 1023}, output, [&](float sample, int x, int y, int channel) {
      constexpr float kMean[] = {0.485f, 0.456f, 0.406f}, kDeviation[] = {0.229f, 0.224f, 0.225f};
      // Inside the picture a sample is brought to the range of 1 by 32767, then shifted and scaled
      // by its channel's constants. Outside it the padding is 0 from row 0 down, while row -1
      // keeps its 7. Only the last picture reaches row -1, and there its columns are normalised
      // too.
      if (rect.Includes({x, y, 1, 1}))
        ASSERT_NEAR(sample, (Noise(x, y, channel) / 32767.f - kMean[channel]) / kDeviation[channel], 1e-5);
      else
        ASSERT_EQ(sample, y < 0 ? 7 : 0) << x << " " << y;
    });
  }
  ORVImage picture = MakeColour({0, 0, 1024, 1024}), small = MakeColour({0, 0, 1024, 1023}, Orv::kSampleType32f),
           output = MakeColour({0, 0, 1024, 1024}, Orv::kSampleType32f);
  NormalizeImage<2>(picture, output);
  // The picture was never filled and reads as 0, so channel 2 gives (0 - 0.406) / 0.225 =
  // -1.80444.
  EXPECT_FLOAT_EQ(At<float>(output, 1023, 1023, 2), -1.8044443f);
  // One row less is enough for a refusal, but for different reasons: plain normalising wants input
  // and output alike, padding wants an output of the model's input size whatever the picture's
  // size is.
  EXPECT_EQ(Failure([&] { NormalizeImage<2>(picture, small); }),
            "CheckPixelDataValidAndSameSizes(*input.GetPixelData(), *output.GetPixelData()) ; precondition failed.");
  EXPECT_EQ(Failure([&] { NormalizeAndPadZero_throws<2>(picture, small); }),
            "output.GetSize() == kSAMInputSize ; precondition failed.");
}

TEST(SemanticMasks, ResizesPictures) {
  ORVImage picture = MakeColour({0, 0, 37, 21});
  Fill(picture, Noise);
  // One axis shrinks while the other grows, then neither changes, then the roles are swapped. Each
  // axis has its own scale, so the proportions aren't kept.
  for (const Orv::Size size : {Orv::Size(10, 50), Orv::Size(37, 21), Orv::Size(100, 7)}) {
    ORVImage output = MakeColour(Orv::Rect::FromSize(size));
    ResizeImage_throws<2>(picture, output);
    const float scaleX = size.GetWidth() / 37.f, scaleY = size.GetHeight() / 21.f;
    ForEachSample(output, [&](int sample, int x, int y, int channel) {
      // The result is stored as whole numbers, and nearbyint rounds halves to even by default, so
      // 2.5 is expected as 2 and 3.5 as 4.
      ASSERT_EQ(sample, std::nearbyint(Resized<std::int16_t>(picture, scaleX, scaleY, x, y, channel))) << x << " " << y;
    });
  }
}

TEST(SemanticMasks, AddsUpHeatMaps) {
  std::vector<ORVImage> images;
  // The functions take references, so somebody must own the views. Behind unique_ptr they keep
  // their addresses when the vector grows, and the references in heatMaps stay good.
  std::vector<std::unique_ptr<const Orv::PixelData>> views;
  std::vector<std::reference_wrapper<const Orv::PixelData>> heatMaps;
  for (int i = 0; i < 3; ++i) {
    images.push_back(MakeFloats({0, 0, 256, 256}));
    Fill(images[i], [&](int x, int y, int) {  // blobs and a dead pixel
      return i == 2 && x == 9 && y == 9 ? kNaN : std::sin(x * 0.05f + i) * std::cos(y * 0.07f * (i + 1)) - 0.5f;
    });
    views.push_back(const_cast<const ORVImage&>(images[i]).GetPixelData());
    heatMaps.push_back(*views[i]);
  }
  ORVImage sum = MakeFloats({0, 0, 300, 200});  // their edge is repeated
  AccumulateSAMHeatMapsForMatting<2>(heatMaps, *sum.GetPixelData());
  ForEachSample(sum, [&](float sample, int x, int y, int) {
    float expected = 0;
    // Negative samples count as 0, and so does the dead pixel, since fmax returns its other
    // argument for NaN. Column 299 reads column 255. The maps are added in their order, which
    // matters because the sums are compared exactly.
    for (ORVImage& image : images) expected += std::fmax(At<float>(image, std::min(x, 255), y), 0.f);
    ASSERT_EQ(sample, expected) << x << " " << y;
  });

  for (const bool invert : {false, true}) {
    ORVImage mask;
    ApproximatelyAccumulateSAMHeatMaps<2>(heatMaps, invert, mask);
    ASSERT_EQ(mask.GetSize(), Orv::Size(1024, 1024));
    int differences = 0;
    ForEachSample(mask, [&](float sample, int x, int y, int) {
      bool isInside = false;
      // A pixel is inside when at least one map, enlarged from 256 to 1024, is above zero there.
      // This isn't the sign of their sum: 0.2 and -0.5 make it inside. NaN fails the comparison
      // and adds nothing.
      for (ORVImage& image : images) isInside |= Resized<float>(image, 4, 4, x, y) > 0;
      differences += sample != float(isInside != invert);
    });
    EXPECT_LE(differences, 2);  // at an edge, where the last bit decides
  }

  ORVImage mask = MakeFloats({0, 0, 3, 3});
  // One map has samples of another type and one is empty. Each comes after three good maps, and
  // the mask must still be 3 by 3 afterwards, so a late refusal may not leave a replaced output
  // behind.
  for (const ORVImage& refused : {MakeGrey({0, 0, 256, 256}), MakeFloats({0, 0, 0, 0})}) {
    const auto view = refused.GetPixelData();
    std::vector<std::reference_wrapper<const Orv::PixelData>> withOneMore = heatMaps;
    withOneMore.push_back(*view);
    EXPECT_NE(Failure([&] { ApproximatelyAccumulateSAMHeatMaps<2>(withOneMore, false, mask); }), "none");
    EXPECT_EQ(mask.GetSize(), Orv::Size(3, 3));
  }
  // The lambda holds heatMaps by reference, so each call sees what the list contains at that
  // moment.
  const auto add = [&] { return Failure([&] { AccumulateSAMHeatMapsForMatting<2>(heatMaps, *sum.GetPixelData()); }); };
  const auto view = sum.GetPixelData();
  heatMaps = {*view};
  EXPECT_EQ(add(), "samHeatMaps[0].get().Size() == kSAMMaskSize ; condition failed.");
  heatMaps.clear();
  EXPECT_EQ(add(), "!samHeatMaps.empty() ; precondition failed.");
}

TEST(SemanticMasks, RescalesMasksByTheirLongerSide) {
  ORVImage mask = MakeFloats({0, 0, 40, 30});
  // The values run from -1 to just below 1, so binarizing at zero meets both signs.
  Fill(mask, [](int x, int y, int) { return Noise(x, y) / 16384.f - 1; });
  for (const Orv::Size size : {Orv::Size(100, 90), Orv::Size(9, 20), Orv::Size(40, 30)}) {
    // One scale serves both axes, longer side to longer side. For 100 by 90 it is 2.5, so the 30
    // rows make 75; for 9 by 20 it is 0.5, so the 40 columns make 20, of which 9 are in the
    // output.
    const float scale = size.Max() / 40.f;
    for (const DoBinarization binarize : {DoBinarization::No, DoBinarization::Yes}) {
      ORVImage output = MakeFloats(Orv::Rect::FromSize(size));
      RescaleAndMaybeBinarizeMask<2>(mask, binarize, output);
      ForEachSample(output, [&](float sample, int x, int y, int) {
        const float value = Resized<float>(mask, scale, scale, x, y);
        ASSERT_EQ(sample, binarize == DoBinarization::Yes ? value > 0 : value) << x << " " << y;
      });
    }
  }
}

TEST(SemanticMasks, ClampsAndInvertsMasks) {
  // Each row holds a sample, its clamped value and its clamped value inverted. NaN is taken for 0
  // and therefore becomes 1 when inverted.
  const float values[][3] = {{-0.5f, 0, 1}, {0.25f, 0.25f, 0.75f}, {3, 1, 0}, {kNaN, 0, 1}};
  ORVImage mask = MakeFloats({0, 0, 4, 1}), output;
  Fill(mask, [&](int x, int, int) { return values[x][0]; });
  ClampAndMaybeInvertMask<2>(mask, false, output);
  for (int x = 0; x < 4; ++x) EXPECT_EQ(At<float>(output, x, 0), values[x][1]);
  // This has to come after the call above, since it overwrites the input of both.
  ClampAndMaybeInvertMask<2>(mask, true, mask);  // takes its own place
  for (int x = 0; x < 4; ++x) EXPECT_EQ(At<float>(mask, x, 0), values[x][2]);
  ORVImage codes = MakeGrey({0, 0, 4, 1});
  EXPECT_NE(Failure([&] { ClampAndMaybeInvertMask<2>(codes, true, output); }), "none");
  EXPECT_EQ(At<float>(output, 2, 0), 1);
}

TEST(SemanticMasks, FindsTheForeground) {
  const struct {
    std::vector<std::array<int, 2>> places;
    Orv::Rect bounds;
  } cases[] = {{{}, {}},
               {{{12, 7}}, {12, 7, 1, 1}},
               {{{10, 20}, {30, 5}}, {10, 5, 21, 16}},
               {{{10, 31}, {39, 3}}, {39, 3, 1, 1}}};
  for (const auto& [places, bounds] : cases) {
    // The mask has two rows more than the valid rectangle passed below. The dot in row 31 of the
    // last case is therefore ignored, and the one at (39, 3) is left alone in its box.
    ORVImage mask = MakeFloats({0, 0, 40, 32});
    // Column 0 holds 0 and the others are negative, so zero itself must not count as foreground.
    // Two dots at (10, 20) and (30, 5) span columns 10 to 30 and rows 5 to 20, both ends included:
    // 21 by 16.
    Fill(mask, [](int x, int, int) { return -x; });
    for (const auto& [x, y] : places) At<float>(mask, x, y) = 0.1f;
    EXPECT_EQ(ComputeForegroundBoundingBox<2>(mask, {0, 0, 40, 30}), bounds);
  }
  const ORVImage mask = MakeFloats({0, 0, 40, 32}), upright = MakeFloats({0, 0, 32, 40});
  // The upright mask lets the longer sides agree at 40 although the width is -2, so the call gets
  // past the precondition and has to cope with the empty range.
  EXPECT_EQ(ComputeForegroundBoundingBox<2>(upright, {9, 0, -2, 40}), Orv::Rect());  // no columns
  EXPECT_EQ(Failure([&] { ComputeForegroundBoundingBox<2>(mask, {0, 0, 30, 30}); }),
            "mask.GetSize().Max() == validRect.GetSize().Max() ; precondition failed.");
}

TEST(SemanticMasks, ClearsTheMatteFarFromTheMask) {
  ORVImage mask = MakeFloats({0, 0, 256, 192});
  // The foreground is one dot at (10, 10) and a triangle in the lower right corner. The column of
  // NaN must not count as foreground.
  Fill(mask, [](int x, int y, int) { return (x == 10 && y == 10) || x + y > 400 ? 0.3f : x == 100 ? kNaN : -1; });
  for (const int radius : {-5, 1, 2, 5, 24, 1000}) {
    // The distance in mask pixels that is kept around the foreground: the radius rounded down to
    // even and held between 0 and 24. So 1 gives 0, 5 gives 4, -5 gives 0 and 1000 gives 24.
    const int reach = std::clamp(radius / 2 * 2, 0, 24);
    const Orv::Rect rect(2, 1, 1024, 700);  // cuts through the mask's pixels
    ORVImage matte = MakeFloats({0, 0, 1030, 768});
    const auto alpha = [](int x, int y) { return Noise(x, y) / 32768.f - 0.1f; };
    Fill(matte, [&](int x, int y, int) { return alpha(x, y); });
    FilterAlphaMatte<2>(mask, {0, 0, 256, 192}, rect, radius, matte);
    ForEachSample(matte, [&](float sample, int x, int y, int) {
      // One mask pixel covers 4 by 4 of the matte. The matte is 1030 wide, so columns from 1024 on
      // use the last mask column.
      const int column = std::min(x / 4, 255), row = y / 4;
      const bool isNearDot = std::max(std::abs(column - 10), std::abs(row - 10)) <= reach;
      // Within a square around the pixel, column plus row is largest at the lower right, so
      // testing that one place, held inside the mask, is enough. With a reach of 4, (250, 145)
      // gives 254 + 149 = 403 and is kept; with 0 it gives 395 and is cleared.
      const bool isNearCorner = std::min(column + reach, 255) + std::min(row + reach, 191) > 400;
      const bool isKept = !rect.Includes({x, y, 1, 1}) || isNearDot || isNearCorner;
      ASSERT_EQ(sample, isKept ? alpha(x, y) : 0) << radius << ": " << x << " " << y;
    });
  }
  ORVImage matte = MakeFloats({0, 0, 1024, 768});
  EXPECT_EQ(Failure([&] { FilterAlphaMatte<2>(matte, {0, 0, 256, 9}, {0, 0, 1024, 9}, 1, matte); }),
            "samMask.GetSize().Max() == kSAMMaskDim ; precondition failed.");
}

}  // namespace
