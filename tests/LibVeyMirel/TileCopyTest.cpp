/*
 * Checks what arrives in a tile when samples are copied between types, channel layouts, formats
 * and strides, and what a refused copy leaves behind. The tests fill a source through the
 * iterators of TestTile.h, copy it, and read the result back through the same iterators, so the
 * copying code isn't used to judge itself. Each test runs once for each kind of tile, and
 * IsLockable picks the expected value where the two kinds differ. Converted and Mean shrink a case
 * to a single pixel.
 */
#include "LibVeyMirel/TileCopy.h"

#include <cmath>

#include "LibVeyMirel/TestTile.h"

namespace vey::mirel {
namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

// A sample after its way from one tile into another, by the road that all channels take alone, and as a mean of three.
template <class To, class Tile, class From>
To Converted(From sample) {
  // Both tiles have two channels of the same layout, so nothing is averaged or moved. The result
  // is read from channel 1, which shows that the conversion got past the first channel.
  const auto from = NewTile<From, Tile>({0, 0, 1, 1}, 0x20000), to = NewTile<To, Tile>({0, 0, 1, 1}, 0x20000);
  Fill<From>(*from, [=](int, int, int) { return sample; });
  EXPECT_EQ(vbCopyTileRect(from.get(), nullptr, 0, 0, to.get()), VB_ERROR_NONE);
  return Get<To>(*to, 0, 0, 1);
}
template <class To, class Tile, class From>
To Mean(From red, From green, From blue) {
  const auto from = NewTile<From, Tile>({0, 0, 1, 1}, 0x30002), to = NewTile<To, Tile>({0, 0, 1, 1}, 0x10001);
  // Layout 0x30002 stores blue first, so the array turns the arguments, given as red, green and
  // blue, into storage order.
  const From bgr[] = {blue, green, red};
  Fill<From>(*from, [&](int, int, int k) { return bgr[k]; });
  EXPECT_EQ(vbCopyTileRect(from.get(), nullptr, 0, 0, to.get()), VB_ERROR_NONE);
  return Get<To>(*to, 0, 0);
}
template <class To, class Tile, class From>
To Mean(From grey) {
  return Mean<To, Tile>(grey, grey, grey);
}

template <class Tile>
class TileCopy : public testing::Test {};
using Kinds = testing::Types<vbTile, lockable::vbTile>;
TYPED_TEST_SUITE(TileCopy, Kinds);

TYPED_TEST(TileCopy, ConvertsSamples) {
  using Tile = TypeParam;
  using u8 = std::uint8_t;
  using u16 = std::uint16_t;
  // Integers are not stretched to the full range. A byte going to 16 bits is multiplied by 256, so
  // 255 gives 65280 and not 65535, and the way back keeps the high byte, 0x12 of 0x12ff.
  EXPECT_EQ((Converted<u16, Tile>(u8{255})), 65280);
  EXPECT_EQ((Converted<std::int8_t, Tile>(u8{200})), -56);
  EXPECT_EQ((Converted<float, Tile>(u8{128})), 128 / 255.f);
  EXPECT_EQ((Converted<std::uint64_t, Tile>(u8{200})), 200u);
  EXPECT_EQ((Converted<u8, Tile>(u16{0x12ff})), 0x12);
  // Here the low byte is kept, not the high one: 0xff read as signed is -1. In the same way 40000
  // becomes 40000 - 65536 = -25536 in 16 signed bits.
  EXPECT_EQ((Converted<std::int8_t, Tile>(u16{0x12ff})), -1);
  EXPECT_EQ((Converted<std::int16_t, Tile>(u16{40000})), -25536);
  EXPECT_EQ((Converted<std::int32_t, Tile>(u16{40000})), 40000);
  EXPECT_EQ((Converted<double, Tile>(u16{1})), 1 / 65535.);
  EXPECT_EQ((Converted<std::uint32_t, Tile>(4000000000u)), 4000000000u);

  constexpr bool isLockable = IsLockable<Tile>;  // rounds what the other cuts off
  // 0.5 * 255 is 127.5, which rounds to 128 and is cut to 127; 0.999 * 255 is about 254.7, and 0.5
  // * 65535 is 32767.5.
  EXPECT_EQ((Converted<u8, Tile>(0.5f)), isLockable ? 128 : 127);
  EXPECT_EQ((Converted<u8, Tile>(0.999f)), isLockable ? 255 : 254);
  EXPECT_EQ((Converted<u16, Tile>(0.5)), isLockable ? 32768 : 32767);
  // Bytes made from floats are clamped: whatever is 1 or more gives 255, and negative values and
  // NaN give 0.
  for (const float high : {1.f, 1.5f, 1e12f, kInfinity}) EXPECT_EQ((Converted<u8, Tile>(high)), 255);
  for (const float low : {0.f, -0.2f, -kInfinity, kNaN}) EXPECT_EQ((Converted<u8, Tile>(low)), 0);
  // These integer targets get neither scaling nor clamping. The fraction is dropped towards zero
  // and the rest wraps: 300.7 becomes 300, then 300 - 256 = 44, and -1.5 becomes -1, which is
  // 4294967295 in 32 unsigned bits.
  EXPECT_EQ((Converted<std::int8_t, Tile>(300.7f)), 44);
  EXPECT_EQ((Converted<std::int16_t, Tile>(-1.7)), -1);
  EXPECT_EQ((Converted<std::uint32_t, Tile>(-1.5f)), 4294967295u);
  EXPECT_EQ((Converted<std::int64_t, Tile>(-1e15)), -1000000000000000);
  // 1.5 * 2^63 is too large for a signed 64-bit integer, so a conversion that went through one
  // would lose it, while the next line needs negative values to wrap.
  EXPECT_EQ((Converted<std::uint64_t, Tile>(0x1.8p63)), 0xc000000000000000u);
  EXPECT_EQ((Converted<std::uint64_t, Tile>(-2.5)), std::uint64_t(-2));
  EXPECT_EQ((Converted<float, Tile>(0.1)), 0.1f);
}

TYPED_TEST(TileCopy, AveragesColoursIntoGrey) {
  using Tile = TypeParam;
  using u8 = std::uint8_t;
  using u16 = std::uint16_t;
  // The sum is 61, and 61 / 3 is cut to 20.
  EXPECT_EQ((Mean<u8, Tile, u8>(10, 20, 31)), 20);
  // The scale to 16 bits has to be applied before the result is cut: 256 / 3 gives 85, while 1 / 3
  // cut first would give 0.
  EXPECT_EQ((Mean<u16, Tile, u8>(1, 0, 0)), 85);
  // 767 / 3 is cut to 255, whose high byte is 0.
  EXPECT_EQ((Mean<u8, Tile, u16>(256, 256, 255)), 0);
  EXPECT_EQ((Mean<u8, Tile, u16>(65535)), 255);
  // Into double both kinds keep the code 255. Into float the lockable kind scales to the range
  // from 0 to 1, where 65535 ends one float step below 1, and the other kind keeps the code.
  EXPECT_EQ((Mean<double, Tile, u8>(255)), 255);
  EXPECT_EQ((Mean<std::uint32_t, Tile>(4000000000u)), 4000000000u);
  EXPECT_EQ((Mean<float, Tile, u8>(255)), IsLockable<Tile> ? 1.f : 255.f);
  EXPECT_EQ((Mean<float, Tile, u16>(65535)), IsLockable<Tile> ? std::nextafter(1.f, 0.f) : 65535.f);
  // Means of floats round to 128 in both kinds, unlike the single channels above, and they aren't
  // clamped: 1.2 * 255 = 306 leaves 306 - 256 = 50.
  EXPECT_EQ((Mean<u8, Tile>(0.5f)), 128);
  EXPECT_EQ((Mean<u8, Tile>(1.2f)), 50);  // 306, which wraps
  EXPECT_EQ((Mean<u16, Tile>(0.5f)), 32768);
  // A double isn't scaled on its way to a byte; only its fraction goes.
  EXPECT_EQ((Mean<u8, Tile>(200.7)), 200);
  // 1e8f + 1.f is still 1e8f, so red plus green plus blue is 0. Adding red and blue first would
  // leave the 1 and give a third.
  EXPECT_EQ((Mean<float, Tile>(1e8f, 1.f, -1e8f)), 0);  // red and green come first, wherever they are stored
  EXPECT_EQ((Mean<std::int32_t, Tile>(-7.9f)), -7);
}

TYPED_TEST(TileCopy, PutsChannelsInTheirPlaces) {
  using Tile = TypeParam;
  // Source channel k holds k + 1, so expected[k] names the source channel, counted from 1, that
  // must land in destination channel k. {3, 2, 1} swaps red and blue, {1, 1, 1} spreads the first
  // channel over three, and {2} is the mean of 1, 2 and 3.
  struct Case {
    std::uint32_t from, to;
    std::vector<int> expected;
  };
  for (const auto& [from, to, expected] : std::vector<Case>{{0x30002, 0x30001, {3, 2, 1}},
                                                            {0x30001, 0x30002, {3, 2, 1}},
                                                            {0x40002, 0x30001, {3, 2, 1}},
                                                            {0x40002, 0x40001, {1, 2, 3, 4}},
                                                            {0x30002, 0x30003, {1, 2, 3}},
                                                            {0x10001, 0x30001, {1, 1, 1}},
                                                            {0x20000, 0x30002, {1, 1, 1}},
                                                            {0x20000, 0x20000, {1, 2}},
                                                            {0x40001, 0x10001, {2}}}) {
    for (const vbBitmapFormat format : {VB_BITMAPFORMAT_INTERLEAVED, VB_BITMAPFORMAT_PLANAR, VB_BITMAPFORMAT_ROWS}) {
      const auto source = NewTile<std::uint8_t, Tile>({0, 0, 5, 3}, from, VB_BITMAPFORMAT_PLANAR),
                 destination = NewTile<std::uint8_t, Tile>({2, 1, 9, 9}, to, format);
      Fill<std::uint8_t>(*source, [](int, int, int k) { return k + 1; });
      Fill<std::uint8_t>(*destination, [](int, int, int) { return 99; });
      // The width of 100 is clipped to the source, which leaves x from 1 to 4 in row 1. The
      // arguments 3 and 2 are added to these positions, so the samples land at x from 4 to 7 in
      // row 3, and the rest must still be 99.
      const vbRect rect{1, 1, 100, 1};
      EXPECT_EQ(vbCopyTileRect(source.get(), &rect, 3, 2, destination.get()), VB_ERROR_NONE);
      for (int y = 1; y < 10; ++y)
        for (int x = 2; x < 11; ++x)
          for (int k = 0; k < int(expected.size()); ++k)
            ASSERT_EQ(Get<std::uint8_t>(*destination, x, y, k), y == 3 && x >= 4 && x < 8 ? expected[k] : 99)
                << std::hex << from << " " << to << " " << format << " at " << x << " " << y;
    }
  }
}

// Those who know their tiles may choose the kernel themselves.
TYPED_TEST(TileCopy, HasAKernelForEachKindOfPixel) {
  const auto bgr = NewTile<std::uint8_t, TypeParam>({0, 0, 2, 1}, 0x30002);
  const auto rgb = NewTile<std::uint16_t, TypeParam>({5, 0, 2, 1}, 0x30001);
  Fill<std::uint8_t>(*bgr, [](int x, int, int k) { return 10 * x + k; });
  // The copy runs while the arguments are evaluated, so the body already reads its result. Pixel 6
  // of rgb comes from pixel 1 of bgr, which holds 10, 11 and 12.
  const auto expect = [&](vbError error, int first, int last) {
    EXPECT_EQ(error, VB_ERROR_NONE);
    EXPECT_EQ(Get<std::uint16_t>(*rgb, 6, 0, 0), 256 * first);
    EXPECT_EQ(Get<std::uint16_t>(*rgb, 6, 0, 2), 256 * last);
  };
  const vbRect rect{1, 0, 1, 1};
  // The order of these three calls matters. kColours matches channels by colour, and 3 keeps them
  // in stored order. The kernel for 1 writes the mean, 11, to the first channel alone, so the 12
  // in the last one is left over from the call before.
  expect(vbSelectCopyConvertKernel<kColours>(bgr.get(), &rect, 5, 0, rgb.get()), 12, 10);
  expect(vbSelectCopyConvertKernel<3>(bgr.get(), &rect, 5, 0, rgb.get()), 10, 12);
  expect(vbCopyConvertKernel<std::uint8_t, std::uint16_t, 1>(bgr.get(), nullptr, 5, 0, rgb.get()), 11, 12);
  rgb->channelDetails = vbChannelDetails(0x20001);  // nobody knows its colours
  EXPECT_EQ((vbCopyConvertKernel<std::uint8_t, std::uint16_t, 1>(bgr.get(), nullptr, 5, 0, rgb.get())),
            VB_ERROR_UNKNOWN_CHANNELS);
}

TYPED_TEST(TileCopy, RefusesBeforeItWrites) {
  using Tile = TypeParam;
  const vbRect rect{0, 0, 4, 4};
  const auto copy = [&](vbSampleType fromType, std::uint32_t from, vbSampleType toType, std::uint32_t to) {
    // The memory is laid out as four channels of doubles and only relabelled afterwards, so
    // Get<double> can look for the 5s whatever the copy was told about the tiles.
    const auto source = NewTile<double, Tile>(rect, 0x40000), destination = NewTile<double, Tile>(rect, 0x40000);
    Fill<double>(*destination, [](int, int, int) { return 5; });
    source->sampleType = fromType, destination->sampleType = toType;
    source->channelDetails = vbChannelDetails(from), destination->channelDetails = vbChannelDetails(to);
    const vbError error = vbCopyTileRect(source.get(), nullptr, 0, 0, destination.get());
    // The layout is put back so that channel k is read as it was filled. The sample type may stay
    // changed, because Get goes by its template argument.
    destination->channelDetails = vbChannelDetails(0x40000);
    for (int k = 0; k < 4; ++k) EXPECT_EQ(Get<double>(*destination, 3, 3, k), 5);
    // This rectangle starts just right of the tile, which is 4 wide. An empty copy succeeds even
    // with labels that were refused a moment ago.
    const vbRect outside{4, 0, 9, 9};
    EXPECT_EQ(vbCopyTileRect(source.get(), &outside, 0, 0, destination.get()), VB_ERROR_NONE);
    return error;
  };
  const auto u8 = vbSampleTypeFromType_v<std::uint8_t>, s16 = vbSampleTypeFromType_v<std::int16_t>,
             u32 = vbSampleTypeFromType_v<std::uint32_t>, f32 = vbSampleTypeFromType_v<float>, other = vbSampleType(24);
  EXPECT_EQ(copy(s16, 0x30000, u8, 0x30000), VB_ERROR_NO_CONVERSION);
  EXPECT_EQ(copy(u32, 0x30000, f32, 0x30000), VB_ERROR_NO_CONVERSION);
  // The source is judged before the target: to the unknown type 24, u32 reports that there is no
  // conversion, while u8 reports an unknown type.
  EXPECT_EQ(copy(u32, 0x30000, other, 0x30000), VB_ERROR_NO_CONVERSION);
  EXPECT_EQ(copy(other, 0x30000, u8, 0x30000), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
  EXPECT_EQ(copy(u8, 0x30000, other, 0x30000), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
  EXPECT_EQ(copy(u8, 0x30000, f32, 0x10000), VB_ERROR_UNKNOWN_CHANNELS);
  EXPECT_EQ(copy(u8, 0x50000, f32, 0x50000), VB_ERROR_NO_CONVERSION);
  EXPECT_EQ(copy(u8, 0x20001, f32, 0x10001), VB_ERROR_UNKNOWN_CHANNELS);  // nobody knows its colours
}

// Samples are copied in runs where nothing lies between them.
TYPED_TEST(TileCopy, LeavesAloneWhatLiesBetweenTheSamples) {
  using Tile = TypeParam;
  for (const vbBitmapFormat format : {VB_BITMAPFORMAT_INTERLEAVED, VB_BITMAPFORMAT_PLANAR, VB_BITMAPFORMAT_ROWS})
    for (const bool isMirrored : {false, true}) {
      const auto source = NewTile<std::uint8_t, Tile>({0, 0, 9, 5}, 0x30000, format),
                 destination = NewTile<std::uint8_t, Tile>({0, 0, 9, 5}, 0x30000, format);
      // The largest value is 50 * 2 + 9 * 4 + 8 = 144, so 200 can only mean a sample that wasn't
      // written.
      Fill<std::uint8_t>(*source, [](int x, int y, int k) { return 50 * k + 9 * y + x; });
      Fill<std::uint8_t>(*destination, [](int, int, int) { return 200; });
      Tile view{};
      const vbRect rect{2, 1, 4, 2};
      // The view shares the destination's memory and covers x from 2 to 5 and y from 1 to 2. The
      // copy is given the whole source and has to clip it to the view.
      vbGetSubTile(destination.get(), &rect, &view);
      if (isMirrored) vbGetMirroredTile(&view, &view);
      EXPECT_EQ(vbCopyTileRect(source.get(), nullptr, 0, 0, &view), VB_ERROR_NONE);
      for (int y = 0; y < 5; ++y)
        for (int x = 0; x < 9; ++x)
          for (int k = 0; k < 3; ++k) {
            const bool isInside = x >= 2 && x < 6 && y >= 1 && y < 3;
            // Mirroring swaps the columns within the view, so 2 takes from 5 and 3 from 4, each
            // pair adding up to 7.
            const int from = isMirrored ? 7 - x : x;
            ASSERT_EQ(Get<std::uint8_t>(*destination, x, y, k), isInside ? 50 * k + 9 * y + from : 200)
                << format << isMirrored << " at " << x << " " << y << " " << k;
          }
    }
  // Channels that run backwards.
  const auto source = NewTile<std::uint8_t, Tile>({0, 0, 3, 1}, 0x30000, VB_BITMAPFORMAT_INTERLEAVED),
             destination = NewTile<std::uint8_t, Tile>({0, 0, 3, 1}, 0x30000, VB_BITMAPFORMAT_INTERLEAVED);
  Fill<std::uint8_t>(*source, [](int x, int, int k) { return 10 * x + k; });
  Tile backwards{};
  // Starting 2 samples in with a channel stride of -1 puts channel k of the view on channel 2 - k
  // of the destination.
  Memory<Tile>::Borrow(*destination, 2, &backwards);
  backwards.channelStride = -1;
  EXPECT_EQ(vbCopyTileRect(source.get(), nullptr, 0, 0, &backwards), VB_ERROR_NONE);
  for (int x = 0; x < 3; ++x)
    for (int k = 0; k < 3; ++k) EXPECT_EQ(Get<std::uint8_t>(*destination, x, 0, 2 - k), 10 * x + k);
}

TYPED_TEST(TileCopy, MakesANewTile) {
  using Tile = TypeParam;
  const auto source = NewTile<std::uint16_t, Tile>({5, 5, 20, 4}, 0x30001);
  Fill<std::uint16_t>(*source, [](int x, int y, int k) { return (x + y + k) * 256; });
  // The source covers x from 5 to 24 and y from 5 to 8, so 10 columns and 3 rows are left. A row
  // takes 10 * 3 = 30 bytes, which the lockable kind pads to 32.
  const vbRect rect{0, 6, 15, 90};
  Tile* copy = nullptr;
  EXPECT_EQ(vbCopyTileRectToNewTile(source.get(), &rect, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_BGR,
                                    VB_BITMAPFORMAT_INTERLEAVED, &copy),
            VB_ERROR_NONE);
  EXPECT_EQ(copy->x, 5);
  EXPECT_EQ(copy->height, 3);
  EXPECT_EQ(copy->rowStride, IsLockable<Tile> ? 32 : 30);
  // Blue comes first in the copy and is channel 2 of the source: (9 + 8 + 2) * 256, whose high
  // byte is 19.
  EXPECT_EQ(Get<std::uint8_t>(*copy, 9, 8, 0), 19);
  vbFreeTile(copy);
  // Cleared, so that the last check shows that a refused copy hands out no tile.
  copy = nullptr;
  EXPECT_EQ(vbCopyTileRectToNewTile(source.get(), &rect, vbSampleTypeFromType_v<float>, VB_CHANNELS_ONE,
                                    VB_BITMAPFORMAT_PLANAR, &copy),
            VB_ERROR_UNKNOWN_CHANNELS);
  EXPECT_EQ(copy, nullptr);
}

}  // namespace
}  // namespace vey::mirel
