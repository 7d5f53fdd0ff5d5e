/*
 * Checks the steps between a raw mosaic and a finished picture: adding noise, filling float
 * tensors, turning tensors back into 16-bit codes, dithering, and smoothing or sharpening. The
 * tests fill images by integer formulas, run the code and work out the expected samples again in
 * plain float arithmetic. Since they mostly compare exactly, the order of operations in those
 * expressions matters. Refusals go through Failure, which gives the message, or "none" if nothing
 * was thrown.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "Emendo/DeepRaw2RGB.h"
#include "Images.h"
#include "OrvFramework/FeatureToggles.h"
#include "Tiles.h"

namespace {

using namespace Orv::DeepRaw2RGB;
using Mosaic = std::variant<Orv::BayerLayout, Orv::XtransLayout>;
using Dither = std::array<unsigned char, 65536>;

constexpr Orv::SampleLayout kPairs{8};
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

ORVImage Make(int width, int height, Orv::SampleType type, Orv::SampleLayout layout) {
  return MakeImage({0, 0, width, height}, type, layout);
}
// Codes run from -200 to 32699, so negative samples occur as well as ones close to the 16-bit
// limit. Two calls of the same size give the same mosaic, so one can serve as the original of the
// other.
ORVImage MakeMosaic(int width, int height) {
  ORVImage mosaic = MakeGrey({0, 0, width, height});
  Fill(mosaic, [](int x, int y, int) { return (x * 7919 + y * 6007) % 32900 - 200; });
  return mosaic;
}
int ColourAt(const Mosaic& layout, int x, int y) { return Orv::LayoutHelpers::GetRGBChannelAtXY_throws(layout, x, y); }

TEST(AddWhiteGaussianNoise, ScalesThePatternForEachColour) {
  std::array<unsigned char, 16384> noise;
  for (int i = 0; i < 16384; ++i) noise[i] = static_cast<unsigned char>(i * 7919 % 251);
  for (const Mosaic& layout : {Mosaic(Orv::kBayerGRBG), Mosaic(Orv::XtransLayout())}) {
    // 144 by 126 is a multiple of 24 across and of both 2 and 6 down, as the size checks demand,
    // and exceeds 120 both ways, so the noise tile has to repeat.
    const ORVImage before = MakeMosaic(144, 126);
    ORVImage after = MakeMosaic(144, 126);
    AddWhiteGaussianNoise_throws<2>(*after.GetPixelData(), layout, noise, 3, {-3, 12, 75});
    ForEachSample(before, [&](auto code, int x, int y, int) {
      // These are the square roots of 12 / 3 and 75 / 3, with 0 for the negative entry: that
      // colour gets no noise.
      const float deviation = std::array{0.f, 2.f, 5.f}[ColourAt(layout, x, y)];
      const float expected = (float(noise[120 * (y % 120) + x % 120]) - 128) * deviation + float(code);
      ASSERT_EQ(At<short>(after, x, y), short(std::nearbyint(std::min(expected, 32767.f)))) << x << " " << y;
    });
  }
  const auto add = [&](const ORVImage& image, const Mosaic& layout) {
    return Failure(
        [&] { AddWhiteGaussianNoise_throws<2>(*ORVImage(image).GetPixelData(), layout, noise, 1, {1, 1, 1}); });
  };
  // A width of 100 breaks the batch rule too, but the sample type is tested first, so its message
  // arrives.
  EXPECT_EQ(add(Make(100, 12, Orv::kSampleType16u, Orv::kSampleLayoutY), Orv::kBayerRGGB),
            "image.SampleType() == Orv::kSampleType16s ; precondition failed.");
  EXPECT_EQ(add(MakeMosaic(100, 12), Orv::kBayerRGGB),
            "`anonymous-namespace'::AddWhiteGaussianNoiseImpl::70::image.Width() % batchSize == 0 ; condition failed. "
            "Image width 100 is not multiple of batchSize 24");
  EXPECT_TRUE(add(MakeMosaic(24, 8), Orv::XtransLayout()).ends_with("Image height 8 is not multiple of patternSize 6"));
  EXPECT_TRUE(add(MakeMosaic(24, 7), Orv::kBayerRGGB).ends_with("Image height 7 is not multiple of patternSize 2"));
}

TEST(FillTwoChannelsFloatTensor, HoldsSignalAndNoise) {
  constexpr float kScale = 16000;
  // With the third curve the variance reaches 0 at a signal of 0.125, which is code 2000: 0.125 *
  // 2 / 16000 equals 4000 / (16000 * 16000). Below that the noise has to be 0, not the root of a
  // negative number.
  const std::array<NoiseCurve, 3> curves{{{{}, 0.5f, 100}, {{}, 1, 50}, {{}, 2, -4000}}};  // below 0 in shadows
  const ORVImage mosaic = MakeMosaic(21, 11);
  for (const Mosaic& layout : {Mosaic(Orv::kBayerBGGR), Mosaic(Orv::XtransLayout())})
    for (const int width : {7, 21, 25}) {  // larger tensors go on with the edge
      ORVImage pairs = Make(width, 13, Orv::kSampleType32f, kPairs),
               planes = Make(width, 13, Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar);
      FillTwoChannelsFloatTensorInterleaved_throws<2>(*mosaic.GetPixelData(), kScale, curves, layout,
                                                      *pairs.GetPixelData());
      FillTwoChannelsFloatTensor_throws<2>(*mosaic.GetPixelData(), kScale, curves, layout, *planes.GetPixelData());
      ForEachSample(pairs, [&](auto value, int x, int y, int channel) {
        // The last code repeats beyond column 20 and row 10, but the colour still follows the
        // tensor's own x and y.
        const short code = At<short>(mosaic, std::min(x, 20), std::min(y, 10));
        const NoiseCurve& curve = curves[ColourAt(layout, x, y)];
        // Multiplying by the reciprocal can differ from a division in the last bit, and the
        // comparison is exact. Codes above 16000 stop at 1; negative ones stay negative here and
        // count as 0 for the variance.
        const float signal = std::min(float(code) * (1 / kScale), 1.f);
        const float variance = std::max(signal, 0.f) * (curve.slope / kScale) + curve.intercept / (kScale * kScale);
        const float noise = std::sqrt(std::max(variance, 0.f));
        ASSERT_EQ(value, channel ? noise : signal) << x << " " << y;
        ASSERT_EQ(At<float>(planes, x, y, channel), value);
      });
    }
  ORVImage planes = Make(5, 5, Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar);
  EXPECT_NE(Failure([&] {
              FillTwoChannelsFloatTensorInterleaved_throws<2>(*mosaic.GetPixelData(), 1, curves, Orv::kBayerRGGB,
                                                              *planes.GetPixelData());
            }).find("Pix::Detail::MakeGroup::387"),
            std::string::npos);
}

// With the host's switch, the same values get a change between -3 and 3 before they are rounded.
template <class Retrieve, class Value>
void CheckRetrieval(int width, int height, const Retrieve& retrieve, const Value& value) {
  Dither pattern;
  for (int i = 0; i < 65536; ++i) pattern[i] = static_cast<unsigned char>(i * 7919 >> 3);
  for (const bool dithers : {false, true}) {
    ORVImage output = MakeColour({0, 0, width, height});
    // The toggle is shared state, so it is set just before the call and cleared right after it,
    // ahead of the comparisons.
    Orv::FeatureToggles::Set(Orv::FeatureToggles::Key{59}, dithers);
    retrieve(pattern, *output.GetPixelData());
    Orv::FeatureToggles::Set(Orv::FeatureToggles::Key{59}, false);
    ForEachSample(output, [&](auto code, int x, int y, int channel) {
      // NaN fails the test v > 0 and so becomes 0, like negative infinity; positive infinity
      // becomes 1.
      const float v = value(x, y, channel), clamped = v > 0 ? std::min(v, 1.f) : 0.f;
      float expected = 30000 * clamped;
      // Byte 0 takes 3 off, 127 changes nothing and 254 adds 3. Dark samples could fall below 0,
      // while 30000 leaves enough room under 32767.
      if (dithers) expected = std::max((float(pattern[256 * (y % 256) + x % 256]) - 127) * (3 / 127.f) + expected, 0.f);
      ASSERT_EQ(code, short(std::nearbyint(expected))) << x << " " << y << " " << channel << " " << dithers;
    });
  }
}
// Values from -0.20 to 1.19 pass both ends of the range 0 to 1, and column 3 adds a non-finite
// value for each channel.
float TensorValue(int x, int y, int channel) {
  if (x == 3) return std::array{kNaN, -kInfinity, kInfinity}[channel];
  return float((x * 31 + y * 57 + channel * 11) % 140 - 20) / 100;
}

TEST(RetrieveFloatTensors, ClampsScalesAndRounds) {
  for (const int width : {1, 8, 270}) {
    ORVImage planes = Make(width, 5, Orv::kSampleType32f, Orv::kSampleLayoutRGB_Planar),
             pixels = Make(width, 5, Orv::kSampleType32f, kInterleavedRGB);
    Fill(planes, TensorValue);
    Fill(pixels, TensorValue);
    // The planar output is two columns wider than its tensor and repeats the last column there.
    // For the interleaved output, which has the tensor's width, this limit does nothing.
    const auto value = [&](int x, int y, int channel) { return TensorValue(std::min(x, width - 1), y, channel); };
    CheckRetrieval(
        width + 2, 5,
        [&](const Dither& pattern, Orv::PixelData& output) {
          Retrieve3ChannelFloatTensors_throws<2>(*planes.GetPixelData(), 30000, pattern, output);
        },
        value);
    CheckRetrieval(
        width, 4,
        [&](const Dither& pattern, Orv::PixelData& output) {
          Retrieve3ChannelFloatTensorsInterleaved_throws<2>(*pixels.GetPixelData(), 30000, pattern, output);
        },
        value);
  }
}

TEST(RetrieveFloatTensors, PutsTwelvePlanesIntoBlocks) {
  constexpr int kWidth = 21, kHeight = 3, kPlane = kWidth * kHeight + 5;  // with a gap between planes
  std::vector<float> tensor(12 * kPlane, 9);
  // Plane p holds colour p % 3 for position p / 3 in a block of 2 by 2 pixels, counted left to
  // right and then down. Positions differ by 1/8, so that mixed-up planes show.
  for (int plane = 0; plane < 12; ++plane)
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        tensor[plane * kPlane + y * kWidth + x] = TensorValue(x, y, plane % 3) + float(plane / 3) / 8;
  for (const int width : {1, 2, 15, 41, 42, 50})  // odd ones cut through the last blocks
    CheckRetrieval(
        width, 5,
        [&](const Dither& pattern, Orv::PixelData& output) {
          Retrieve12ChannelFloatTensors_throws<2>(tensor.data(), kWidth, kPlane, 30000, pattern, output);
        },
        [&](int x, int y, int channel) {
          // Pixel (3, 1) lies in block (1, 0) at position 3, so it comes from planes 9 to 11.
          // Beyond column 41 the last block repeats.
          return TensorValue(std::min(x / 2, kWidth - 1), y / 2, channel) + float(2 * (y % 2) + x % 2) / 8;
        });

  ORVImage output = MakeColour({0, 0, 4, 4});
  const auto retrieve = [&](const float* data, std::int64_t width, std::int64_t planeSize) {
    return Failure(
        [&] { Retrieve12ChannelFloatTensors_throws<2>(data, width, planeSize, 1, Dither(), *output.GetPixelData()); });
  };
  EXPECT_EQ(retrieve(nullptr, 2, 4), "Received nullptr.");
  // Refused are a width or plane size of zero or less, and a row of 5 values that does not fit
  // into a plane of 4.
  for (const auto& [width, planeSize] : {std::pair(0, 4), {5, 4}, {-2, 4}, {2, -4}, {0, 0}})
    EXPECT_NE(retrieve(tensor.data(), width, planeSize), "none") << width;
}

TEST(Dithering, RoundsTheWholePictureWhateverIsValid) {
  const Orv::Rect valid(20, 2, 40, 3);
  ORVImage codes, output, empty;
  ASSERT_TRUE(ORVImage_Create(&codes, 300, 9, Orv::kSampleType32f, Orv::kSampleLayoutRGB_Planar, &valid));
  ASSERT_TRUE(ORVImage_Create(&output, 300, 9, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, &valid));
  // This sample lies far outside the valid rectangle. Its pattern entry adds 3, and 1003.5 goes to
  // the even code 1004.
  At<float>(codes, 299, 8, 2) = 1000.5f;
  Dither pattern{};
  pattern[256 * 8 + 299 % 256] = 254;
  Orv::DeepRaw2RGB::Detail::Dithering<2>(codes, pattern, output);
  EXPECT_EQ(At<short>(output, 299, 8, 2), 1004);
  EXPECT_EQ(Failure([&] { Orv::DeepRaw2RGB::Detail::Dithering<2>(codes, pattern, empty); }), "none");
}

TEST(Dithering, NeedsAnInputAsLargeAsTheOutput) {
  const ORVImage small = Make(300, 9, Orv::kSampleType32f, Orv::kSampleLayoutRGB_Planar);
  ORVImage output = MakeColour({0, 0, 300, 10});
  At<short>(output, 0, 0) = 7;
  EXPECT_NE(Failure([&] { Orv::DeepRaw2RGB::Detail::Dithering<2>(small, Dither(), output); }), "none");
  EXPECT_EQ(At<short>(output, 0, 0), 7);
}

TEST(SmoothAndUnsharpMask, WeighAPixelAndItsNeighbours) {
  // Pixels outside the readable rectangle exist and hold other values, but the nearest readable
  // one has to stand in for them.
  const Orv::Rect all(-3, 2, 40, 20), readable(-2, 3, 35, 17);
  ORVImage input = MakeColour(all), smooth = MakeColour(all), sharp = MakeColour(all);
  Fill(input, [](int x, int y, int channel) { return (x * 7919 + y * 6007 + channel * 5003 + 99999) % 33900 - 1200; });
  ApplySmooth_throws<2>(input, readable, 0.6f, smooth, all);
  ApplyUnsharpMask_throws<2>(input, readable, 0.6f, 1.5f, sharp, all);
  const float side = (1 - 0.6f) * 0.5f;
  // The weights add up to 1, here 0.2, 0.6 and 0.2. Smoothing limits the values after each of its
  // two passes, down and then across; sharpening uses the unlimited blur and limits its final
  // result.
  const auto blend = [&](float a, float b, float c, bool clamps) {
    const float v = side * a + 0.6f * b + side * c;
    return clamps ? std::clamp(v, 0.f, 32767.f) : v;
  };
  ForEachSample(smooth, [&](auto code, int x, int y, int channel) {
    const auto value = [&](int column, int row) {
      return float(At<short>(input, std::clamp(column, -2, 32), std::clamp(row, 3, 19), channel));
    };
    const auto blur = [&](bool clamps) {
      const auto down = [&](int column) {
        return blend(value(column, y - 1), value(column, y), value(column, y + 1), clamps);
      };
      return blend(down(x - 1), down(x), down(x + 1), clamps);
    };
    ASSERT_EQ(code, short(std::nearbyint(blur(true)))) << x << " " << y;
    const float here = value(x, y), expected = std::clamp((here - blur(false)) * 1.5f + here, 0.f, 32767.f);
    ASSERT_EQ(At<short>(sharp, x, y, channel), short(std::nearbyint(expected))) << x << " " << y;
  });

  const auto sharpen = [&](float weight, float amount) {
    return Failure([&] { ApplyUnsharpMask_throws<2>(input, all, weight, amount, sharp, all); });
  };
  // The weight has to be above 1/3 and at most 1. NaN fails the first comparison. The next float
  // above 1/3 passes both, so there the negative amplification is what gets refused.
  EXPECT_EQ(sharpen(1.01f, 1), "centerWeight <= 1.f ; precondition failed.");
  EXPECT_EQ(sharpen(kNaN, 1), "centerWeight <= 1.f ; precondition failed.");
  EXPECT_EQ(sharpen(1 / 3.f, 1), "centerWeight > 1.f / 3.f ; precondition failed.");
  EXPECT_EQ(sharpen(std::nextafter(1 / 3.f, 1.f), -1), "amplificationFactor >= 0.f ; precondition failed.");
  EXPECT_EQ(Failure([&] { ApplySmooth_throws<2>(input, all, 1.01f, smooth, all); }),
            "centerWeight <= 1.f ; precondition failed.");
}

const TiledTest tiled("ApplyUnsharpMask", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // The whole valid rectangle stays readable while rect limits what is
                        // written, so pixels at the edge of rect still see their real neighbours.
                        ApplyUnsharpMask_throws<2>(input, input.GetValidRect(), 0.5f, 2, output, rect);
                      });

}  // namespace
