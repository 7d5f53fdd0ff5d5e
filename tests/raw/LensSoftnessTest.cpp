/*
 * Checks steps that prepare and compare raw pictures: green estimated at every pixel, uneven light
 * divided out by a fitted plane, histograms, a picture of two values, a small blur and a sum of
 * squared differences. The tests build their input from formulas, mostly through Codes, and either
 * recompute the result pixel by pixel or compare it with numbers that can be worked out by hand.
 * Others pass input that must be refused or must leave the picture unchanged. One test lowers the
 * shared largestBlock and has to restore it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Allocated.h"
#include "Emendo/LensSoftness.h"
#include "Images.h"

namespace {

using namespace Orv::LensSoftness;

template <class Value>
ORVImage Codes(int width, int height, const Value& value) {
  ORVImage image = MakeGrey({0, 0, width, height});
  Fill(image, [&](int x, int y, int) { return value(x, y); });
  return image;
}
TEST(ExtractGreenChannel, EstimatesGreenAlongEdges) {
  // Codes range from -200 to 32699, so a black of 100 can take them below 0 and one of -100 above
  // 32767.
  const ORVImage mosaic = Codes(40, 30, [](int x, int y) { return (x * 7919 + y * 6007) % 32900 - 200; });
  const auto check = [&](const Orv::Rect& part, std::variant<Orv::BayerLayout, Orv::XtransLayout> layout, short black,
                         const auto& isGreen) {
    const auto green = ExtractGreenChannel<2>(mosaic, part, black, layout);
    ASSERT_EQ(green->GetSize(), part.GetSize());
    for (int y = 0; y < part.GetHeight(); ++y)
      for (int x = 0; x < part.GetWidth(); ++x) {
        // Of the part alone, as far as it lies in the image.
        const auto code = [&](int column, int row) {
          // Clamping comes before the shift by the corner, so pixels outside the part are never
          // used, even where the image has them. A part 50 wide at left 3 has only 40 - 3 = 37
          // columns to read, and the last one repeats.
          return int(At<short>(
              mosaic, std::clamp(column, 0, std::min(part.GetWidth(), 40 - part.GetLeft()) - 1) + part.GetLeft(),
              std::clamp(row, 0, std::min(part.GetHeight(), 30 - part.GetTop()) - 1) + part.GetTop()));
        };
        const auto next = [&](int dx, int dy) {  // the next green in a direction
          int k = 1;
          while (!isGreen(x + k * dx, y + k * dy)) ++k;
          return code(x + k * dx, y + k * dy);
        };
        int value = code(x, y);
        if (!isGreen(x, y)) {
          const int left = next(-1, 0), right = next(1, 0), above = next(0, -1), below = next(0, 1);
          const int across = std::abs(left - right), down = std::abs(above - below);
          // Averages along the direction that changes less. With 100 and 300 at the sides and 200
          // and 210 above and below, the pixel gets (200 + 210) / 2 = 205.
          value = across > down   ? (above + below) / 2
                  : down > across ? (left + right) / 2
                                  : (left + right + above + below) / 4;
        }
        ASSERT_EQ(At<short>(*green, x, y), std::clamp(value - black, 0, 32767)) << x << " " << y;
      }
  };
  for (const int left : {0, 3})
    for (const int width : {1, 16, 25, 50}) {
      const Orv::Rect part(left, 5, width, 20);
      for (const int layout : {0, 1, 2, 3})
        check(part, Orv::BayerLayout(layout), 100, [&](int x, int y) {
          // Bayer greens are counted from the image's origin, hence left and 5. The X-Trans greens
          // below are counted from the part's own corner.
          return ((x + left + y + 5) % 2 == 0) == (layout == Orv::kBayerGBRG || layout == Orv::kBayerGRBG);
        });
      // Adding 30, a multiple of 3, keeps the operands of % from going negative when next looks
      // past the left or top.
      check(part, Orv::XtransLayout(), -100, [](int x, int y) { return ((x + 30) % 3 == 0) == ((y + 30) % 3 == 0); });
    }

  // A part may reach beyond the right edge, as the width of 50 does above, but it must not begin
  // outside the image.
  for (const Orv::Rect& part : {Orv::Rect(-1, 0, 9, 9), {40, 0, 9, 9}, {0, -2, 9, 9}})
    EXPECT_EQ(Failure([&] { ExtractGreenChannel<2>(mosaic, part, 0, Orv::kBayerRGGB); }),
              "inputImage.GetClippedSubBuffer(&inputValidROI, imageROI) ; condition failed.");
}

TEST(ExtractGreenChannel, TakesPartsOfPictures) {
  const auto code = [](int x, int y) { return (x * 7919 + y * 6007) % 32900; };
  const auto expected = ExtractGreenChannel<2>(Codes(40, 30, code), {0, 0, 40, 30}, 0, Orv::kBayerGRBG);
  ORVImage part = MakeGrey({100, 33, 40, 30});
  Fill(part, [&](int x, int y, int) { return code(x - 100, y - 33); });
  // The layout follows the picture's own coordinates. The corner (100, 33) has an odd sum, where
  // RGGB has green, just as GRBG has at (0, 0).
  const auto green = ExtractGreenChannel<2>(part, part.GetValidRect(), 0, Orv::kBayerRGGB);
  ForEachSample(*green, [&](auto value, int x, int y, int) { ASSERT_EQ(value, At<short>(*expected, x, y)) << x; });
}

TEST(CompensateIllumination, DividesByThePlaneThroughTheLightPixels) {
  const auto light = [](int x, int y) { return 10000 + 100 * (x - 20) - 50 * (y - 15); };
  const ORVImage image = Codes(41, 31, [&](int x, int y) { return (x + y) % 3 ? light(x, y) : 10; });
  int count = 0;
  ForEachSample(image, [&](auto code, int, int, int) { count += code > 10; });
  const auto [plane, centre] = FitPlaneToImage<2>(image, 10, count);
  // The centre is half the size, 41 / 2, so the plane's third value is the light half a pixel
  // right of and below (20, 15): 10000 + 50 - 25.
  EXPECT_EQ(centre.x, 20.5f);
  EXPECT_NEAR(plane[0], 100, 1e-3);
  EXPECT_NEAR(plane[1], -50, 1e-3);
  EXPECT_NEAR(plane[2], 10000 + 50 - 25, 1e-2);

  const auto even = CompensateIllumination<2>(image, 10, count);
  // Each pixel is multiplied by the centre's 10025 and divided by the plane's value at its place.
  // At (0, 0) the plane is 8750, so a dark 10 becomes about 11.46.
  for (int y = 0; y < 31; ++y)
    for (int x = 0; x < 41; ++x)
      ASSERT_NEAR(At<short>(*even, x, y), (x + y) % 3 ? 10025 : 10025.0 * 10 / light(x, y), 0.6) << x << " " << y;
  // The count passed in must equal the number of pixels above the threshold; one too many is an
  // error, not a hint.
  EXPECT_EQ(Failure([&] { FitPlaneToImage<2>(image, 10, count + 1); }),
            "i == numValidPixels && \"Inconsistency in the number of valid pixels used for the plane fitting\" ; "
            "condition failed.");
  EXPECT_NE(Failure([&] { CompensateIllumination<2>(image, 10, -1); }), "none");
}

// Pixels that no plane is determined by leave the picture as it is.
TEST(CompensateIllumination, NeedsThreePixelsThatAreNotInLine) {
  struct Case {
    int count;
    std::function<bool(int, int)> isLight;
  };
  const Case cases[] = {{0, [](int, int) { return false; }},
                        {1, [](int x, int y) { return x == 5 && y == 7; }},
                        {2, [](int x, int y) { return x == 5 && y > 7 && y < 10; }},
                        {33, [](int, int y) { return y == 7; }},
                        {17, [](int x, int y) { return x == 2 * y; }},
                        {3, [](int x, int y) { return 3 * x == 11 * y; }}};  // a slope that rounds
  for (const auto& [count, isLight] : cases) {
    const ORVImage image = Codes(33, 20, [&](int x, int y) { return isLight(x, y) ? 1000 + x * y : -x; });
    // A fit that isn't determined gives a plane of zeros, which CompensateIllumination has to take
    // as no change instead of dividing by it.
    const auto plane = std::get<0>(FitPlaneToImage<2>(image, 900, count));
    EXPECT_EQ(plane, Eigen::Vector3f(0, 0, 0)) << count;
    const auto even = CompensateIllumination<2>(image, 900, count);
    ForEachSample(image, [&](auto code, int x, int y, int) { ASSERT_EQ(At<short>(*even, x, y), code); });
  }
  // One pixel beside the line is enough, even far away.
  const ORVImage image = Codes(400, 2, [](int x, int y) { return (y == 0 ? x < 2 : x == 399) ? 1000 + 8 * x : 0; });
  EXPECT_NEAR(std::get<0>(FitPlaneToImage<2>(image, 900, 3))[0], 8, 1e-3);
}

// The plane through a steep edge is dark at the centre.
TEST(CompensateIllumination, NeedsAPlaneThatIsLightAtTheCentre) {
  const ORVImage image = Codes(33, 20, [](int x, int) { return x < 30 ? 60 : 1000 * (x - 29); });
  // The slope is 1000, so at the centre, x = 16.5, the plane is 1000 * (16.5 - 29) = -12500.
  // Scaling by that would turn light pixels negative.
  EXPECT_LT(std::get<0>(FitPlaneToImage<2>(image, 900, 60))[2], 0);
  const auto even = CompensateIllumination<2>(image, 900, 60);
  ForEachSample(image, [&](auto code, int x, int y, int) { ASSERT_EQ(At<short>(*even, x, y), code); });
}

TEST(FitPlaneToImage, FindsThePlaneOfASmallAreaFarFromTheCentre) {
  const ORVImage image = Codes(
      3000, 2000, [](int x, int y) { return x >= 2997 && y >= 1997 ? 12000 + 8 * (x - 2997) + 4 * (y - 1997) : 0; });
  // The nine pixels lie about 1500 columns from the centre but at most 2 apart, so sums of low
  // precision would lose the slopes.
  const auto plane = std::get<0>(FitPlaneToImage<2>(image, 100, 9));
  EXPECT_NEAR(plane[0], 8, 1e-3);
  EXPECT_NEAR(plane[1], 4, 1e-3);
  EXPECT_NEAR(plane[2], 12000 - 8 * 1497 - 4 * 997, 1);
}

TEST(ComputeHistograms, CountsWhatTheTablesHold) {
  const ORVImage image = Codes(20, 10, [](int x, int) { return x < 5 ? -3 : x < 10 ? 2 : x < 15 ? 9 : 32767; });
  Orv::Lut counts(Orv::kSampleType32s, 32768, Orv::Lut::kLutInitZero),
      few(Orv::kSampleType32s, 5, Orv::Lut::kLutInitZero), means(Orv::kSampleType32f, 32772, Orv::Lut::kLutInitZero);
  largestBlock = 100'000;                                                                 // no memory for another table
  for (int i = 0; i < 2; ++i) ComputeHistograms<2>(image, {1, 1, 18, 8}, counts, means);  // never adds up
  largestBlock = SIZE_MAX;
  // The area covers columns 1 to 18 and rows 1 to 8, so five columns of code 2 make 40, and four
  // of 32767 make 32.
  EXPECT_EQ(counts.BufferAs<int>()[2], 40);
  EXPECT_EQ(counts.BufferAs<int>()[9], 40);
  EXPECT_EQ(counts.BufferAs<int>()[32767], 32);
  const float* const mean = means.BufferAs<float>();
  // Entry i is the mean of the counts i - 3 to i + 3. Here 40 comes from code 2 alone, so the
  // codes of -3 aren't counted as 0.
  EXPECT_EQ(mean[0], 40 * (1 / 7.f));
  EXPECT_EQ(mean[6], 40 * (1 / 7.f));
  EXPECT_EQ(mean[13], 0);
  // Past the table's end its last count repeats: the window from 32763 to 32769 takes it 3 times,
  // the one around 32771 all 7 times.
  EXPECT_EQ(mean[32766], 3 * 32 * (1 / 7.f));
  EXPECT_EQ(mean[32771], 7 * 32 * (1 / 7.f));

  ComputeHistograms<2>(image, {0, 0, 20, 10}, few, means);
  EXPECT_EQ(few.BufferAs<int>()[2], 50);
  // Codes 9 and 32767 have no place among five entries and are dropped. If they were counted in
  // the last entry, this mean would be larger.
  EXPECT_EQ(mean[4], 50 * (1 / 7.f));
  EXPECT_EQ(mean[30000], 0);

  Orv::Lut none;
  EXPECT_EQ(Failure([&] { ComputeHistograms<2>(image, {}, none, means); }),
            "histogram.IsInitialized() && histogramSmooth.IsInitialized() ; condition failed.");
  EXPECT_EQ(Failure([&] { ComputeHistograms<2>(image, {}, means, means); }),
            "histogram.Type() == Orv::kSampleType32s && histogramSmooth.Type() == Orv::kSampleType32f ; condition "
            "failed.");
}

// Only areas that hold a square of 5 x 5 pixels keep the lower value. At an edge they go on outside.
TEST(ComputePseudoBinary, ClosesSmallHoles) {
  const ORVImage image = Codes(40, 20, [](int x, int) {
    const bool isDark = x < 2 || (x >= 10 && x < 14) || (x >= 20 && x < 25);
    return isDark ? -5 : -4;
  });
  const auto twoValues = ComputePseudoBinary<2>(image, {-5, 99, -100, 32767}),
             swapped = ComputePseudoBinary<2>(image, {-5, 99, 200, 100});
  for (int x = 0; x < 40; ++x) {
    // The 4 dark columns from 10 hold no 5 x 5 square and take the light value; the 5 columns from
    // 20 just hold one.
    EXPECT_EQ(At<float>(*twoValues, x, 10), x < 2 || (x >= 20 && x < 25) ? -100 : 32767) << x;
    // Now light has the lower value. Its stripes are all at least 6 wide and stay, and so do the 4
    // dark columns.
    EXPECT_EQ(At<float>(*swapped, x, 10), (x >= 14 && x < 20) || x >= 25 || (x >= 2 && x < 10) ? 100 : 200) << x;
  }
  EXPECT_EQ(At<float>(*ComputePseudoBinary<2>(Codes(1, 1, [](int, int) { return 3; }), {3, 0, 1, 2}), 0, 0), 1);
}

TEST(BlurImage, WeighsAPixelAndItsNeighbours) {
  ORVImage image = MakeGrey({0, 0, 19, 5}, Orv::kSampleType32f);
  Fill(image, [](int x, int y, int) { return float((x * 31 + y * 57) % 100); });
  const auto blurred = BlurImage<2>(image, {0.5f, 0.3f});
  const auto value = [&](int x, int y) { return At<float>(image, std::clamp(x, 0, 18), std::clamp(y, 0, 4)); };
  // The weights of a direction add up to 0.5 + 2 * 0.3 = 1.1 and aren't normalised. The sums run
  // in a fixed order, columns first and the outer pair before the middle, because the floats are
  // compared exactly.
  const auto column = [&](int x, int y) { return (value(x, y - 1) + value(x, y + 1)) * 0.3f + 0.5f * value(x, y); };
  ForEachSample(image, [&](auto, int x, int y, int) {
    ASSERT_EQ(At<float>(*blurred, x, y), (column(x - 1, y) + column(x + 1, y)) * 0.3f + 0.5f * column(x, y));
  });
}

TEST(ComputeImageL2Diff, AddsSquares) {
  const ORVImage image = Codes(20, 7, [](int x, int y) { return x - y; });
  ORVImage filtered = MakeGrey({0, 0, 20, 7}, Orv::kSampleType32f),
           other = MakeGrey({0, 0, 20, 8}, Orv::kSampleType32f);
  Fill(filtered, [](int x, int y, int) { return float(x - y) + (y == 3 ? 2.f : 0.5f); });
  // Row 3 differs by 2 in 20 pixels and the other 120 pixels by 0.5, which makes 80 + 30 = 110.
  EXPECT_EQ(ComputeImageL2Diff<2>(image, filtered), 20 * 4 + 120 * 0.25f);
  EXPECT_NE(Failure([&] { ComputeImageL2Diff<2>(image, other); }).find("The images must have the same valid region"),
            std::string::npos);
  EXPECT_NE(Failure([&] { ComputeImageL2Diff<2>(filtered, image); }), "none");
}

// A single float would swallow all that follows a large square.
TEST(ComputeImageL2Diff, KeepsSmallSquaresInLargePictures) {
  // 32000^2 is 1.024e9, where neighbouring floats are 64 apart, so adding a square of 25 would
  // change nothing. The other 159999 pixels add about 4e6 together.
  const ORVImage image = Codes(400, 400, [](int x, int y) { return x + y == 0 ? 32000 : 5; });
  EXPECT_NEAR(ComputeImageL2Diff<2>(image, MakeGrey({0, 0, 400, 400}, Orv::kSampleType32f)), 1.028e9f, 3e5f);
}

}  // namespace
