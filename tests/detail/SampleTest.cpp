/*
 * Checks a box filter with a gain against sums taken sample by sample, for 8-bit and 16-bit colour
 * pictures. It also checks the input area the filter asks for, how it refuses unsuitable images
 * and that tiles match the whole.
 */
#include "Emendo/Sample.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Images.h"
#include "Tiles.h"

namespace {

constexpr Orv::Rect kAll(-3, 2, 70, 20);

// The output is filled with 7 first, so writes outside the part are noticed. Samples beyond the
// readable area are taken from its nearest edge.
template <class T>
void CompareWithSums(const Orv::Rect& readable, const Orv::Rect& part, int radius, float gain) {
  ORVImage input = MakeColour(kAll, Orv::SampleTypeFromType_v<T>), output = MakeColour(kAll, input.GetSampleType());
  Fill(input, [](int x, int y, int channel) { return x * 7919 + y * 6007 + channel * 31; });
  Fill(output, [](int, int, int) { return 7; });
  Orv::Sample::ApplyConvolution_throws<2>(input, output, readable, part, gain, radius);
  // Gain and mean are one factor: at radius 1 and gain 0.5 a sum of 900 gives 900 * 0.5 / 9 = 50.
  const float factor = gain / float((2 * radius + 1) * (2 * radius + 1));
  ForEachSample(output, [&](auto sample, int x, int y, int channel) {
    int sum = 0;
    for (int dy = -radius; dy <= radius; ++dy)
      for (int dx = -radius; dx <= radius; ++dx)
        sum += At<T>(input, std::clamp(x + dx, readable.GetLeft(), readable.GetRight()),
                     std::clamp(y + dy, readable.GetTop(), readable.GetBottom()), channel);
    using Limits = std::numeric_limits<T>;
    // Clamping comes before rounding, so a gain of 1e30 ends at the limits of the type, and
    // negative results become 0 for 8-bit samples.
    const float mean = std::nearbyint(std::clamp(float(sum) * factor, float(Limits::min()), float(Limits::max())));
    EXPECT_EQ(sample, part.Includes({x, y, 1, 1}) ? mean : 7)
        << x << " " << y << ", radius " << radius << ", gain " << gain;
  });
}

TEST(Convolution, IsTheMeanOfTheBox) {
  for (const int radius : {0, 1, 2, 5})
    for (const float gain : {1.f, 0.5f, -1.f, 3.f, 1e30f}) {
      CompareWithSums<std::uint8_t>(kAll, kAll, radius, gain);
      CompareWithSums<std::int16_t>(kAll, kAll, radius, gain);
      // This readable area is 3 columns wide, narrower than the box from radius 2 on, so both
      // edges repeat within one box.
      CompareWithSums<std::uint8_t>({4, 5, 3, 9}, {0, 3, 33, 18}, radius, gain);
      CompareWithSums<std::int16_t>({4, 5, 40, 1}, {1, 4, 15, 7}, radius, gain);
    }
}

TEST(Convolution, SaysWhatItReads) {
  // The width is rounded up before the radius is added on each side, the height is not: 20 by 10
  // at radius 2 gives 32 + 4 = 36 by 10 + 4 = 14. A width of 64 stays as it is.
  const struct {
    Orv::Rect output;
    int radius;
    Orv::Rect input;
  } cases[] = {
      {{100, 50, 20, 10}, 0, {100, 50, 32, 10}},
      {{100, 50, 20, 10}, 2, {98, 48, 36, 14}},
      {{100, 50, 20, 10}, 5, {95, 45, 42, 20}},
      {{0, 0, 64, 64}, 1, {-1, -1, 66, 66}},
  };
  for (const auto& [output, radius, input] : cases)
    EXPECT_EQ(Orv::Sample::ComputeInputROIForConvolution_throws<2>(output, 1, radius), input);
}

TEST(Convolution, RefusesBeforeItWrites) {
  ORVImage codes = MakeColour(kAll), bytes = MakeColour(kAll, Orv::kSampleType8u),
           floats = MakeColour(kAll, Orv::kSampleType32f);
  At<std::int16_t>(codes, 0, 5) = 9;
  const auto convolve = [](const ORVImage& input, ORVImage& output, const Orv::Rect& part) {
    return Failure([&] { Orv::Sample::ApplyConvolution_throws<2>(input, output, kAll, part, 1, 0); });
  };
  EXPECT_TRUE(
      convolve(codes, bytes, kAll).ends_with("\"Incompatible sample type when making zip.\" ; precondition failed."));
  // The rectangle begins at row 0, but the images begin at row 2.
  EXPECT_TRUE(convolve(codes, codes, {0, 0, 10, 10}).starts_with("Pix::Detail::MakeZip::185::"));
  // Float input does not fail: it leaves one record and writes nothing, even with the rectangle
  // that was refused above.
  EXPECT_EQ(Logged([&] { EXPECT_EQ(convolve(floats, bytes, {0, 0, 10, 10}), "none"); }).size(), 1u);
  EXPECT_EQ(At<std::uint8_t>(bytes, 0, 5), 0);
}

const TiledTest tiled("ApplyConvolution", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // Each tile may read the whole input, so boxes of radius 5 that cross a
                        // tile's border see the same samples as in one piece.
                        Orv::Sample::ApplyConvolution_throws<2>(input, output, input.GetValidRect(), rect, 1.5f, 5);
                      });

}  // namespace
