/*
 * Compares the image steps around two networks, depth estimation and face detection, sample by
 * sample with values worked out independently. Pictures and maps are filled from formulas of x, y
 * and channel, passed through one step, and the output is checked against the helper Resized or
 * against plain arithmetic. Most comparisons are exact, so the expected values repeat the same
 * order of float operations. Wrong sizes and scales have to be refused with a given message.
 */
#include "Emendo/DepthEstimation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Emendo/DeepFaceDetection.h"
#include "Images.h"
#include "Resized.h"
#include "Tiles.h"

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
constexpr Orv::Rect kDepthMap(0, 0, 1540, 1036);

ORVImage MakeFloats(const Orv::Rect& rect) { return MakeGrey(rect, Orv::kSampleType32f); }
ORVImage MakePicture(const Orv::Rect& rect) {
  ORVImage picture = MakeColour(rect);
  // Codes run from -100 to 32667, so a few are below black. Neighbours differ by thousands, which
  // makes a sample taken from the wrong place show up.
  Fill(picture, [](int x, int y, int channel) { return (x * 7919 + y * 6007 + channel * 104729) % 32768 - 100; });
  return picture;
}

TEST(DepthEstimation, ShowsTheNetworkAStretchedPicture) {
  constexpr float kMean[] = {0.485f, 0.456f, 0.406f}, kDeviation[] = {0.229f, 0.224f, 0.225f};
  for (const Orv::Size size : {Orv::Size(300, 200), Orv::Size(1540, 1036)}) {
    const ORVImage picture = MakePicture(Orv::Rect::FromSize(size));
    ORVImage output = MakeColour(kDepthMap, Orv::kSampleType32f);
    Orv::DepthEstimation::ResizeAndNormalize<2>(picture, output);
    // The axes are scaled apart, without keeping the proportions: 300 x 200 grows by 5.13 across
    // and 5.18 down.
    const float scaleX = 1540.f / size.GetWidth(), scaleY = 1036.f / size.GetHeight();
    ForEachSampleOf({0, 1, 500, 1035}, output, [&](float sample, int x, int y, int channel) {
      const float code = std::nearbyint(Resized<std::int16_t>(picture, scaleX, scaleY, x, y, channel));
      // The resized value is rounded to a whole code before it is normalized. The factor is a
      // reciprocal because dividing could differ in the last bit, which ASSERT_EQ would not
      // forgive.
      ASSERT_EQ(sample, (code - kMean[channel] * 32767) * (1 / (kDeviation[channel] * 32767))) << x << " " << y;
    });
  }
  // Width and height are swapped, so the count of pixels is right and only the shape is wrong.
  ORVImage turned = MakeColour({0, 0, 1036, 1540}, Orv::kSampleType32f);
  EXPECT_EQ(Failure([&] { Orv::DepthEstimation::ResizeAndNormalize<2>(turned, turned); }),
            "(output.GetSize() == Orv::Size{PredictorDepthEstimation::kDepthEstimationW, "
            "PredictorDepthEstimation::kDepthEstimationH}) ; precondition failed.");
}

TEST(DepthEstimation, StretchesDepthMaps) {
  const struct {
    float low, high, other;
  } cases[] = {{2, 6, 3}, {-4, -2, -3.5f}, {-1, 1, kNaN}, {5, 5, 5}};
  // The lowest value goes to 0 and the highest to 1: with 2 to 6, a 3 becomes (3 - 2) / 4 = 0.25.
  // NaN neither spoils the range nor gets through, but becomes 0. A flat map, 5 to 5, has no range
  // to divide by and becomes 0 throughout.
  for (const auto& [low, high, other] : cases) {
    ORVImage map = MakeFloats(kDepthMap), output = MakeFloats({0, 0, 33, 9});
    Fill(map, [value = (low + high) / 2](int, int, int) { return value; });
    At<float>(map, 1539, 1035) = low, At<float>(map, 7, 0) = high, At<float>(map, 1, 0) = other,
                         At<float>(map, 2, 0) = low;
    // The output is far smaller than the map but isn't a reduced copy: pixel (7, 0) still shows
    // the map's (7, 0), so the values come from its top left corner.
    Orv::DepthEstimation::NormalizeDepthMap<2>(map, output);
    const float range = high - low;
    EXPECT_EQ(At<float>(output, 7, 0), range > 0);
    EXPECT_EQ(At<float>(output, 1, 0), other > low ? (other - low) / range : 0);
    EXPECT_EQ(At<float>(output, 2, 0), 0);
    EXPECT_EQ(At<float>(output, 32, 8), range > 0 ? 0.5f : 0);
  }
  ORVImage small = MakeFloats({0, 0, 33, 9});
  EXPECT_EQ(Failure([&] { Orv::DepthEstimation::NormalizeDepthMap<2>(small, small); }),
            "(input.GetSize() == Orv::Size{PredictorDepthEstimation::kDepthEstimationW, "
            "PredictorDepthEstimation::kDepthEstimationH}) ; precondition failed.");
}

TEST(DepthEstimation, ResizesDepthMaps) {
  ORVImage map = MakeFloats({0, 0, 19, 11});
  Fill(map, [](int x, int y, int) { return (x * 7919 + y * 6007) % 1000 / 500.f - 1; });
  for (const Orv::Size size : {Orv::Size(38, 22), Orv::Size(19, 11), Orv::Size(7, 40)}) {
    ORVImage output = MakeFloats(Orv::Rect::FromSize(size));
    // Leaves out column 0, rows 0 and 1 and what lies below row 10. Those pixels have to keep the
    // 0 they started with, as a tile may write only inside its own rectangle.
    const Orv::Rect rect(1, 2, size.GetWidth() - 1, 9);
    Orv::DepthEstimation::ResizeDepthMapTile<2>(map, rect, output);
    ForEachSample(output, [&](float sample, int x, int y, int) {
      const float expected = Resized<float>(map, size.GetWidth() / 19.f, size.GetHeight() / 11.f, x, y);
      ASSERT_EQ(sample, rect.Includes({x, y, 1, 1}) ? expected : 0) << x << " " << y;
    });
  }
}

// The window may leave the picture, whose edge is repeated.
TEST(DepthEstimation, CopiesWindows) {
  const ORVImage picture = MakePicture({2, 1, 50, 30});
  ORVImage map = MakeFloats({2, 1, 50, 30});
  // The infinite column 9 is reached by the second window alone, in its last column (39 - 30). It
  // must be copied as it is.
  Fill(map, [](int x, int y, int) { return x == 9 ? kInfinity : x - 100 * y; });
  // Only left and top count, so the sizes vary without effect. The first window lies inside, the
  // second sticks out at the left and the bottom, and the third is so far off that each of its
  // pixels shows the corner (51, 1).
  for (const Orv::Rect& offset :
       {Orv::Rect(10, 7, 0, 0), Orv::Rect(-30, 20, 5, 5), Orv::Rect(2000000000, -2000000000, 1, 1)}) {
    ORVImage depths = MakeFloats({0, 0, 40, 15}), colours = MakeColour({0, 0, 40, 15}, Orv::kSampleType32f);
    Orv::DepthEstimation::CopyYWithOffset<2>(map, offset, depths);
    Orv::DepthEstimation::NormalizeAndCopyRGBWithOffset<2>(picture, offset, colours);
    const auto column = [&](int x) { return int(std::clamp<std::int64_t>(x + std::int64_t(offset.GetLeft()), 2, 51)); };
    const auto row = [&](int y) { return int(std::clamp<std::int64_t>(y + std::int64_t(offset.GetTop()), 1, 30)); };
    ForEachSample(depths,
                  [&](float sample, int x, int y, int) { ASSERT_EQ(sample, At<float>(map, column(x), row(y))); });
    ForEachSample(colours, [&](float sample, int x, int y, int channel) {
      ASSERT_EQ(sample, At<std::int16_t>(picture, column(x), row(y), channel) * (1 / 32767.f));
    });
  }
}

TEST(DepthEstimation, CopiesValuesFrom0To1) {
  const float values[][2] = {{-0.5f, 0}, {0.25f, 0.25f}, {7, 1}, {kNaN, 0}, {kInfinity, 1}, {-kInfinity, 0}};
  ORVImage from = MakeFloats({0, 0, 6, 1}), to = MakeFloats({0, 0, 8, 2});
  Fill(from, [&](int x, int, int) { return values[x][0]; });
  Orv::DepthEstimation::CopyYPixelData<2>(*from.GetPixelData(), *to.GetPixelData());
  // The target has two more columns and one more row than the source. Columns 6 and 7 repeat the
  // last value, and row 1 repeats row 0.
  ForEachSample(to, [&](float sample, int x, int, int) { EXPECT_EQ(sample, values[std::min(x, 5)][1]) << x; });
}

TEST(DeepFaceDetection, LaysThePictureIntoTheCorner) {
  const struct {
    Orv::Size size;
    float scale;
  } cases[] = {{{100, 50}, 6.4f}, {{1280, 960}, 0.5f}, {{700, 600}, 1}, {{300, 300}, 1e-3f}, {{9, 9}, 1e-37f}};
  for (const auto& [size, scale] : cases) {
    const ORVImage picture = MakePicture(Orv::Rect::FromSize(size));
    // With a black frame around it, the edge of the picture fades into black by itself.
    ORVImage framed = MakeColour({0, 0, size.GetWidth() + 2, size.GetHeight() + 2});
    // The size is captured under a new name because lambdas could not capture structured bindings
    // before C++20. The same goes for the scale below.
    Fill(framed, [&, &columns = size](int x, int y, int channel) {
      const bool isInside = x > 0 && x <= columns.GetWidth() && y > 0 && y <= columns.GetHeight();
      return isInside ? At<std::int16_t>(picture, x - 1, y - 1, channel) : 0;
    });
    ORVImage output = MakeColour({0, 0, 640, 640}, Orv::kSampleType32f);
    Orv::DeepFaceDetection::ResizeAndNormalize<2>(picture, output, scale);
    // At 1e-37 a position such as 639 / scale exceeds the largest float, so the expected value is
    // worked out at 1e-20, where the picture is just as invisibly small.
    ForEachSampleOf(
        {0, 1, 319, 320, 480, 639}, output, [&, s = std::max(scale, 1e-20f)](float sample, int x, int y, int channel) {
          ASSERT_EQ(sample, std::nearbyint(Resized<std::int16_t>(framed, s, s, x, y, channel, 1)) * (1 / 32767.f))
              << s << ": " << x << " " << y;
        });
  }
  const ORVImage picture = MakePicture({0, 0, 9, 9});
  ORVImage output = MakeColour({0, 0, 640, 640}, Orv::kSampleType32f),
           other = MakeColour(kDepthMap, Orv::kSampleType32f);
  for (const float scale : {0.f, -0.5f, kNaN, kInfinity})
    EXPECT_EQ(Failure([&] { Orv::DeepFaceDetection::ResizeAndNormalize<2>(picture, output, scale); }), "Invalid scale");
  EXPECT_EQ(Failure([&] { Orv::DeepFaceDetection::ResizeAndNormalize<2>(picture, other, 1); }),
            "(output.GetSize() == Orv::DeepFaceDetection::kModelInputSize) && (output.GetValidRect().GetSize() == "
            "Orv::DeepFaceDetection::kModelInputSize) ; precondition failed.");
}

const TiledTest resized("ResizeDepthMapTile", Orv::kSampleType32f, Orv::kSampleLayoutY,
                        [](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
                          ORVImage map = MakeFloats({0, 0, 39, 40});
                          Fill(map, [](int x, int y, int) { return (x * 7919 + y * 6007) % 1000 / 500.f - 1; });
                          Orv::DepthEstimation::ResizeDepthMapTile<2>(map, rect, output);
                        });

}  // namespace
