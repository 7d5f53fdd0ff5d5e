/*
 * Checks kernels that write the sum of four float tiles to a grey tile or to one channel of a
 * colour tile, and a kernel that raises three channels to the fourth power. The tests fill images,
 * describe parts of them as tiles, run a kernel, and compare the image sample by sample with a
 * plain calculation. The expected values clamp coordinates to the input's edge, and the
 * surroundings of the output must keep their old value. Other tests hand over tiles that don't fit
 * and compare the text of the failure. A table at the end pairs kernels with sample types and
 * layouts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "LibVeyMirel/FloatTile.h"
#include "Tiles.h"

namespace vey {
namespace {

using mirel::vbTile;

// A sample type that the float kernels have to refuse.
constexpr mirel::vbSampleType kBytes = mirel::vbSampleTypeFromType_v<std::uint8_t>;
constexpr Orv::Rect kRoom(-12, -3, 90, 30);  // around all outputs

ORVImage Floats(const Orv::Rect& rect, Orv::SampleLayout layout, float value = 0) {
  ORVImage image = MakeImage(rect, Orv::kSampleType32f, layout);
  Fill(image, [value](int, int, int) { return value; });
  return image;
}
// The expected value for inputs smaller than the output: a coordinate outside the image moves to
// the closest edge. The clamp takes GetRight() and GetBottom() as the last column and row.
float Nearest(ORVImage& image, int x, int y, int channel = 0) {
  const Orv::Rect rect = image.GetValidRect();
  return At<float>(image, std::clamp(x, rect.GetLeft(), rect.GetRight()),
                   std::clamp(y, rect.GetTop(), rect.GetBottom()), channel);
}

// Whether the rectangle holds wanted(x, y, channel), and everything around it is still -7.
template <class Wanted>
void ExpectInside(const Orv::Rect& rect, ORVImage& image, const Wanted& wanted) {
  ForEachSample(image, [&](auto sample, int x, int y, int channel) {
    const float expected = rect.Includes(Orv::Rect(x, y, 1, 1)) ? wanted(x, y, channel) : -7;
    ASSERT_EQ(sample, expected) << x << " " << y << " " << channel << " in " << rect;
  });
}

// Indexed by the interleaved channel that the function writes.
const TileSum kSums[] = {&mirel::vwave_sum_y<2>, &mirel::vwave_sum_cb<2>, &mirel::vwave_sum_cr<2>};

// Inputs that cover the output in part, or lie beside it, go on with their edge.
TEST(TileSums, FillTheRectangleAndNothingElse) {
  ORVImage inputs[4];
  vbTile tiles[4];
  // The first two cover every output below, the third only a few of its pixels, and the fourth
  // lies beside it, so its single sample is repeated everywhere.
  constexpr Orv::Rect kRects[] = {{-3, 5, 40, 9}, {-20, -20, 90, 90}, {7, 6, 2, 3}, {100, 100, 1, 1}};
  for (int i = 0; i < 4; ++i) {
    inputs[i] = MakeGrey(kRects[i], Orv::kSampleType32f);
    // The values reach about 3.3e7, beyond the 2^24 up to which a float holds every whole number,
    // and are often not whole. Sums are therefore rounded, and the order of additions can show in
    // the exact comparison.
    Fill(inputs[i], [i](int x, int y, int) { return float((x * 7919 + y * 6007 + i * 31) % 1000) * 1e5f / 3; });
    tiles[i] = FloatTile(inputs[i], kRects[i]);
  }
  // Adds in the order of the arguments, as the kernels must, because the results are compared
  // without tolerance.
  const auto sum = [&](int x, int y) {
    return Nearest(inputs[0], x, y) + Nearest(inputs[1], x, y) + Nearest(inputs[2], x, y) + Nearest(inputs[3], x, y);
  };
  // No pixels at all, very few, and counts around 16 and above 32, so that work in blocks and the
  // rest after the last block are both covered.
  for (const int width : {0, 1, 2, 15, 16, 17, 33}) {
    const Orv::Rect rect(-3, 5, width, 4);
    ORVImage grey = Floats(kRoom, Orv::kSampleLayoutY, -7);
    vbTile output = FloatTile(grey, rect);
    mirel::vwave_sum_grayscale<2>(&tiles[0], &tiles[1], &tiles[2], &tiles[3], &output);
    ExpectInside(rect, grey, [&](int x, int y, int) { return sum(x, y); });

    for (int channel = 0; channel < 3; ++channel) {
      // Only the chosen channel changes; the two others keep -7 even inside the rectangle.
      const auto wanted = [&](int x, int y, int k) { return k == channel ? sum(x, y) : -7; };
      ORVImage colour = Floats(kRoom, kInterleavedRGB, -7), chosen = Floats(kRoom, kInterleavedRGB, -7);
      output = FloatTile(colour, rect);
      kSums[channel](&tiles[0], &tiles[1], &tiles[2], &tiles[3], &output);
      ExpectInside(rect, colour, wanted);

      // This kernel takes the channel from the tile. The data pointer is moved to that channel's
      // first sample too, in steps of one float.
      output = FloatTile(chosen, rect);
      output.channel = channel;
      output.data = static_cast<float*>(output.data) + channel;
      mirel::vwave_sum_ycbcr<2>(&tiles[0], &tiles[1], &tiles[2], &tiles[3], &output);
      ExpectInside(rect, chosen, wanted);
    }
  }
}

TEST(TileSums, AddFromLeftToRightInRowsOfAnyOrder) {
  // Near 1e8 neighbouring floats are 8 apart, so adding 1 is lost. From left to right the first
  // row gives (1e8 - 1e8) + 1 = 1 and the second (1 + 1e8) - 1e8 = 0. From right to left the
  // results would be 0 and 1.
  constexpr float kValues[2][4] = {{1e8f, -1e8f, 1, 0}, {1, 1e8f, -1e8f, 0}};
  const Orv::Rect rect(0, 0, 1, 2);
  ORVImage bands = MakeImage(rect, Orv::kSampleType32f, Orv::kSampleLayoutRGBA_Planar), sums = bands;
  Fill(bands, [&](int, int y, int band) { return kValues[y][band]; });
  vbTile tiles[4];
  for (unsigned i = 0; i < 4; ++i) tiles[i] = FloatTile(bands, rect, i);
  vbTile output = tiles[0];  // the output may be an input
  mirel::vwave_sum_grayscale<2>(&tiles[0], &tiles[1], &tiles[2], &tiles[3], &output);
  EXPECT_EQ(At<float>(bands, 0, 0), 1);
  EXPECT_EQ(At<float>(bands, 0, 1), 0);

  // The first sum overwrote band 0, so the inputs must be filled again.
  Fill(bands, [&](int, int y, int band) { return kValues[y][band]; });
  for (vbTile& tile : tiles) {
    // Starts at the second and last row and walks upwards. The output below stays upright, so the
    // two results change places. Strides count bytes, hence the cast.
    tile.data = static_cast<std::byte*>(tile.data) + tile.rowStride;
    tile.rowStride = -tile.rowStride;
  }
  ORVImage upright = MakeGrey(rect, Orv::kSampleType32f);
  output = FloatTile(upright, rect);
  mirel::vwave_sum_grayscale<2>(&tiles[0], &tiles[1], &tiles[2], &tiles[3], &output);
  EXPECT_EQ(At<float>(upright, 0, 0), 0);
  EXPECT_EQ(At<float>(upright, 0, 1), 1);
}

TEST(TileSums, RefuseBeforeTheyWrite) {
  const auto text = [](const std::string& condition, const std::string& what = "layout") {
    return "tile->" + condition + " && \"Incompatible sample " + what + ".\" ; precondition failed.";
  };
  const std::string kType = text("sampleType == vbSampleTypeFromType_v<SampleType>", "type"),
                    kPlanar = text("bitmapFormat == VB_BITMAPFORMAT_PLANAR"),
                    kInterleaved = text("bitmapFormat == VB_BITMAPFORMAT_INTERLEAVED");
  const Orv::Rect rect(0, 0, 20, 4);
  ORVImage ones = Floats(rect, Orv::kSampleLayoutY, 1), grey = Floats(rect, Orv::kSampleLayoutY),
           colour = Floats(rect, kInterleavedRGB);
  // The variants start as copies of a fitting tile, so just the fields changed below are wrong.
  vbTile good = FloatTile(ones, rect), bytes = good, sparse = good, greyOutput = FloatTile(grey, rect),
         output = FloatTile(colour, rect), wide = output;
  bytes.sampleType = kBytes;
  bytes.bitmapFormat = mirel::VB_BITMAPFORMAT_INTERLEAVED;
  sparse.pixelStride = 8;
  wide.pixelStride = 16;

  const auto sum = [&](auto function, vbTile& first, vbTile& fourth, vbTile& to) {
    return Failure([&] { function(&first, &good, &good, &fourth, &to); });
  };
  const TileSum toGrey = mirel::vwave_sum_grayscale<2>, toCb = mirel::vwave_sum_cb<2>;
  // This tile has the wrong format as well, which shows that the sample type is checked first.
  EXPECT_EQ(sum(toGrey, good, bytes, greyOutput), kType);
  // All three tiles are wrong here: the first input is interleaved, the fourth is sparse and the
  // output has bytes. The message about the stride shows which is looked at first.
  EXPECT_EQ(sum(toGrey, output, sparse, bytes), text("pixelStride == sizeof(SampleType)"));  // the last input first
  EXPECT_EQ(sum(toGrey, good, good, output), kPlanar);
  EXPECT_EQ(sum(toCb, bytes, good, greyOutput), kInterleaved);  // the output first
  EXPECT_EQ(sum(toCb, good, good, wide), text("pixelStride == components * sizeof(SampleType)"));
  EXPECT_EQ(sum(toCb, output, good, output), kPlanar);
  vbTile empty = good;
  empty.width = 0;
  EXPECT_NE(sum(toCb, empty, good, output), "none");  // there is no edge to repeat
  // The values next to the valid range of 0 to 2.
  for (const int channel : {3, -1}) {
    output.channel = channel;
    EXPECT_EQ(sum(TileSum(mirel::vwave_sum_ycbcr<2>), good, good, output),
              "vey::mirel::vwave_sum_ycbcr:151: Invalid channel: " + std::to_string(channel));
  }
  // Both outputs started at 0, so a sum written before a refusal would show up here.
  for (ORVImage* image : {&grey, &colour})
    ForEachSample(*image, [](auto sample, int, int, int) { EXPECT_EQ(sample, 0); });
}

TEST(TilePower, RaisesEverySampleToTheFourth) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // Signs disappear, as in (-3)^4 = 81, and 2^32 overflows to infinity, since 2^128 is too large
  // for a float. None of the values gives NaN, which would never compare equal.
  constexpr float kValues[] = {0, -0.f, 2, 0.5f, -3, -kInfinity, 0x1p32f, 1.1f, 0.3f};
  ORVImage input = Floats({-5, 2, 50, 3}, kInterleavedRGB);
  Fill(input, [&](int x, int y, int k) { return kValues[(x + 5 + 2 * y + k) % 9]; });
  const vbTile source = FloatTile(input, input.GetValidRect());
  // The whole input, a part of it, more than it, a place beside it, and no columns. At (60, 20)
  // each pixel repeats the corner (44, 4), whose samples 0.5, -3 and -infinity become 0.0625, 81
  // and infinity.
  for (const Orv::Rect& rect : {Orv::Rect(-5, 2, 50, 3), Orv::Rect(1, 3, 7, 1), Orv::Rect(-9, 0, 33, 9),
                                Orv::Rect(60, 20, 5, 5), Orv::Rect(0, 0, 0, 9)}) {
    ORVImage image = Floats(kRoom, kInterleavedRGB, -7);
    vbTile output = FloatTile(image, rect);
    EXPECT_EQ(quellan::csPowerThreeChannels<2>(&source, &output), mirel::VB_ERROR_NONE);
    ExpectInside(rect, image, [&](int x, int y, int k) {
      // Squares twice, because multiplying one factor at a time may round differently for values
      // such as 1.1.
      const float square = Nearest(input, x, y, k) * Nearest(input, x, y, k);
      return square * square;
    });
  }
}

TEST(TilePower, SaysWhatIsWrongWithTheTiles) {
  const Orv::Rect rect(0, 0, 9, 2);
  // Source and output share one image of 2s, so a kernel that ran before failing would leave 16s.
  // Only the condition in front of the first " && " is returned.
  const auto failure = [&](auto change) {
    ORVImage image = Floats(rect, kInterleavedRGB, 2);
    vbTile source = FloatTile(image, rect), output = source;
    change(source, output);
    const std::string text = Failure([&] { quellan::csPowerThreeChannels<2>(&source, &output); });
    ForEachSample(image, [](auto sample, int, int, int) { EXPECT_EQ(sample, 2); });
    return text.substr(0, text.find(" && "));
  };
  EXPECT_EQ(failure([](vbTile& source, vbTile&) { source.width = 1, source.rowStride = 12; }),  // looks like planes
            "vbGetBitmapFormat(src) == VB_BITMAPFORMAT_INTERLEAVED");
  EXPECT_EQ(failure([](vbTile&, vbTile& output) { output.channelStride = 1000; }),
            "vbGetBitmapFormat(dst) == VB_BITMAPFORMAT_INTERLEAVED");
  EXPECT_EQ(failure([](vbTile& source, vbTile&) { source.channelStride = 2; }),
            "src->channelStride == sizeof(float32)");
  EXPECT_EQ(failure([](vbTile& source, vbTile&) { source.pixelStride = -12; }), "src->pixelStride > 0");
  // Both the channel count and the sample type are wrong; the count is reported.
  EXPECT_EQ(failure([](vbTile& source, vbTile&) {
              source.channelDetails = mirel::VB_CHANNELS_RGBA;
              source.sampleType = kBytes;
            }),
            "vbGetChannelCount(src->channelDetails) == 3");
  // The source's stride is reported before the output's sample type.
  EXPECT_EQ(failure([](vbTile& source, vbTile& output) { source.pixelStride = 16, output.sampleType = kBytes; }),
            "tile->pixelStride == components * sizeof(SampleType)");
  // The strides still describe interleaved samples, so the format derived from them passes; the
  // stored field has to agree as well.
  EXPECT_EQ(failure([](vbTile&, vbTile& output) { output.bitmapFormat = mirel::VB_BITMAPFORMAT_PLANAR; }),
            "tile->bitmapFormat == VB_BITMAPFORMAT_INTERLEAVED");
  EXPECT_NE(Failure([] { quellan::csPowerThreeChannels<2>(nullptr, nullptr); }), "none");
}

constexpr Orv::SampleType kFloat = Orv::kSampleType32f;
constexpr Orv::SampleLayout kFourPlanes = Orv::kSampleLayoutRGBA_Planar;
// Each row gives a name, the type and layout of the input, those of the output, and the function
// to run. For the sums, the four inputs are the planes of one image, and bind_front fixes the
// kernel as the first argument of SumPlanes.
const TiledTest tiled[] = {
    {"vwave_sum_grayscale", kFloat, kFourPlanes, kFloat, Orv::kSampleLayoutY,
     std::bind_front(SumPlanes, mirel::vwave_sum_grayscale<2>)},
    {"vwave_sum_cb", kFloat, kFourPlanes, kFloat, kInterleavedRGB, std::bind_front(SumPlanes, mirel::vwave_sum_cb<2>)},
    {"csPowerThreeChannels", kFloat, kInterleavedRGB, Power},
};

}  // namespace
}  // namespace vey
