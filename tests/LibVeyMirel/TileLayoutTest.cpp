/*
 * Checks how tiles are described, laid out and filled, and how rectangles are cut and joined. The
 * typed tests run once for each of two tile types, and IsLockable marks the places where their
 * results differ. Many tests need only a tile's size, type and strides and never touch samples.
 * The filling tests allocate tiles and read samples back, including those next to the filled area,
 * which must not change.
 */
#include "LibVeyMirel/TileLayout.h"

#include "LibVeyMirel/TestTile.h"
#include "LibVeyMirel/TileFill.h"
#include "LibVeyMirel/TilePacking.h"

namespace vey::mirel {
namespace {

template <class Tile>
class TileLibrary : public testing::Test {};
using Kinds = testing::Types<vbTile, lockable::vbTile>;
TYPED_TEST_SUITE(TileLibrary, Kinds);

// Builds a tile without memory: the data pointer stays null, so it suits only functions that look
// at the description. The strides are in bytes, in the order channel, pixel, row. The upper 16
// bits of details hold the number of channels.
template <class Tile>
Tile Describe(const vbRect& rect, vbSampleType type, std::uint32_t details, std::array<int, 3> channelPixelRow = {}) {
  Tile tile{};
  SetRect(rect, &tile);
  tile.sampleType = type;
  tile.channelDetails = vbChannelDetails(details);
  tile.channelStride = channelPixelRow[0], tile.pixelStride = channelPixelRow[1], tile.rowStride = channelPixelRow[2];
  return tile;
}

TYPED_TEST(TileLibrary, TellsFormatsByDistances) {
  using Tile = TypeParam;
  const auto format = [](const vbRect& rect, std::uint32_t details, std::array<int, 3> strides) {
    const auto tile = Describe<Tile>(rect, vbSampleTypeFromType_v<std::uint8_t>, details, strides);
    return int(vbGetBitmapFormat(&tile));
  };
  const vbRect many{0, 0, 10, 5}, column{0, 0, 1, 5}, row{0, 0, 10, 1};
  // Three channels of one byte: the next channel is 1 byte away, the next pixel 3, and the next
  // row 10 * 3 = 30.
  EXPECT_EQ(format(many, 0x30001, {1, 3, 30}), 1);
  // Rows stored from bottom to top are still planes; the sign of the stride doesn't matter.
  EXPECT_EQ(format(many, 0x30001, {50, 1, -10}), 2);
  EXPECT_EQ(format(many, 0x30001, {10, 1, 30}), 3);
  EXPECT_EQ(format(many, 0x30001, {2, 2, 20}), 3);
  // From here to 7, x and y change roles: samples run down a column first, so with 5 rows and 3
  // channels the next column is 15 bytes away.
  EXPECT_EQ(format(many, 0x30001, {1, 15, 3}), 5);
  EXPECT_EQ(format(many, 0x30001, {50, 5, 1}), 6);
  EXPECT_EQ(format(many, 0x30001, {5, 15, 1}), 7);
  // Two equal strides would put different samples in the same place, so no format fits.
  EXPECT_EQ(format(many, 0x30001, {20, 1, 20}), 0);
  EXPECT_EQ(format(many, 0x30001, {1, 20, 20}), 0);
  // With a single channel, its stride is irrelevant, even if it equals the row stride or is 0.
  EXPECT_EQ(format(many, 0x10000, {30, 1, 30}), 2);
  EXPECT_EQ(format(many, 0x10000, {0, 5, -1}), 6);
  // With one pixel per row, the pixel and row strides may coincide, and the distances fit more
  // than one format. The two tile types settle this differently.
  EXPECT_EQ(format(column, 0x30001, {1, 3, 3}), IsLockable<Tile> ? 1 : 2);
  EXPECT_EQ(format(column, 0x30001, {5, 1, 1}), 2);
  EXPECT_EQ(format(row, 0x30001, {10, 1, 10}), IsLockable<Tile> ? 2 : 0);
  EXPECT_EQ(vbGetBitmapFormat<Tile>(nullptr), 0);
  EXPECT_EQ(vbGetTileByteSize<Tile>(nullptr), 0);
}

TYPED_TEST(TileLibrary, FindsChannelsThatLieFarApart) {
  const auto tile = Describe<TypeParam>({0, 0, 1, 1}, vbSampleTypeFromType_v<std::uint8_t>, 0x30002, {2'000'000'000});
  // With this channel order the first colour is the third channel, 2 * 2,000,000,000 bytes from
  // the start. A signed 32-bit product would overflow.
  EXPECT_EQ(FindChannels(tile)->colourOffset[0], 4'000'000'000);
}

TYPED_TEST(TileLibrary, LaysOutNewTiles) {
  using Tile = TypeParam;
  struct Case {
    vbBitmapFormat format;
    std::uint64_t alignment;
    std::array<int, 3> strides;
    int size;
  };
  // Five pixels by two rows of three floats. Interleaved, a row takes 5 * 3 * 4 = 60 bytes, or 64
  // when aligned to 32. In planes, a row of 20 bytes grows to 32, a plane to 64 and the tile to
  // 192. In the last format, the row of each channel is aligned, giving 3 * 32 = 96 per row.
  for (const auto& [format, alignment, strides, size] : {Case{VB_BITMAPFORMAT_INTERLEAVED, 1, {4, 12, 60}, 120},
                                                         {VB_BITMAPFORMAT_PLANAR, 1, {40, 4, 20}, 120},
                                                         {VB_BITMAPFORMAT_ROWS, 1, {20, 4, 60}, 120},
                                                         {VB_BITMAPFORMAT_INTERLEAVED, 32, {4, 12, 64}, 128},
                                                         {VB_BITMAPFORMAT_PLANAR, 32, {64, 4, 32}, 192},
                                                         {VB_BITMAPFORMAT_ROWS, 32, {32, 4, 96}, 192}}) {
    // Alignment is tried with just one of the tile types.
    if (alignment > 1 && !IsLockable<Tile>) continue;
    auto tile = Describe<Tile>({0, 0, 5, 2}, vbSampleTypeFromType_v<float>, 0x30001);
    EXPECT_EQ(vbSetDefaultStrides(&tile, format, alignment), VB_ERROR_NONE);
    EXPECT_EQ((std::array{tile.channelStride, tile.pixelStride, tile.rowStride}), strides) << format << alignment;
    EXPECT_EQ(vbGetTileByteSize(&tile), size);
  }
  // A row stride that is already set is kept. One tile type derives the plane distance from it, 2
  // * 100 = 200, while the other uses the packed row, 2 * 20 = 40. An unknown format leaves the
  // strides alone.
  auto tile = Describe<Tile>({0, 0, 5, 2}, vbSampleTypeFromType_v<float>, 0x30001, {0, 0, 100});
  EXPECT_EQ(vbSetDefaultStrides(&tile, vbBitmapFormat(4)), VB_ERROR_UNKNOWN_FORMAT);
  EXPECT_EQ(tile.pixelStride, 0);
  EXPECT_EQ(vbSetDefaultStrides(&tile, VB_BITMAPFORMAT_PLANAR), VB_ERROR_NONE);
  EXPECT_EQ(tile.rowStride, 100);
  EXPECT_EQ(tile.channelStride, IsLockable<Tile> ? 200 : 40);
  auto photograph = Describe<Tile>({0, 0, 5, 2}, vbSampleTypeFromType_v<std::uint8_t>, 0x30001);
  EXPECT_EQ(vbSetDefaultStrides(&photograph, VB_BITMAPFORMAT_INTERLEAVED), VB_ERROR_NONE);
  // 5 * 3 bytes, not rounded up to a multiple of 4 or more.
  EXPECT_EQ(photograph.rowStride, 15);

  // Every call is expected to fail, and must then leave the caller's pointer null.
  const auto create = [](const vbRect& rect, std::uint32_t details, int format) {
    Tile* none = nullptr;
    const vbError error =
        vbCreateTile(&rect, vbSampleTypeFromType_v<double>, vbChannelDetails(details), vbBitmapFormat(format), &none);
    EXPECT_EQ(none, nullptr);
    return error;
  };
  EXPECT_EQ(create({0, 0, 5, 5}, 0, 1), VB_ERROR_UNKNOWN_CHANNELS);
  EXPECT_EQ(create({0, 0, 5, 5}, 0x30001, 6), VB_ERROR_UNKNOWN_FORMAT);
  for (const int format : {1, 2, 3}) {
    EXPECT_EQ(create({0, 0, 16384, 16384}, 0x20000, format), VB_ERROR_NO_MEMORY);  // 4 GiB are 0 in 32 bits
    // There are no rows, but a single row of 2^30 pixels would already need more bytes than 32
    // bits can count.
    EXPECT_EQ(create({0, 0, 1 << 30, 0}, 0x20000, format), VB_ERROR_NO_MEMORY);
  }
}

TYPED_TEST(TileLibrary, KnowsWhereSamplesAreNeighbours) {
  using Tile = TypeParam;
  const vbRect rect{0, 0, 10, 5};
  const auto type = vbSampleTypeFromType_v<std::uint8_t>;
  // Each tile after the planar one differs in one respect: part leaves 6 bytes after each row,
  // apart leaves 10 after each plane, and sparse leaves one after each pixel. The rows tile has
  // the distances of planes five rows high, but only two rows.
  const auto planar = Describe<Tile>(rect, type, 0x30001, {50, 1, 10}),
             part = Describe<Tile>({0, 0, 4, 5}, type, 0x30001, {50, 1, 10}),
             apart = Describe<Tile>(rect, type, 0x30001, {60, 1, 10}),
             grey = Describe<Tile>(rect, type, 0x10000, {1, 1, 10}),
             interleaved = Describe<Tile>(rect, type, 0x30001, {1, 3, 30}),
             sparse = Describe<Tile>(rect, type, 0x30001, {1, 4, 40}),
             rows = Describe<Tile>({0, 0, 10, 2}, type, 0x30001, {50, 1, 10}),
             column = Describe<Tile>({0, 0, 1, 5}, type, 0x30001, {1, 1, 3});
  for (const Tile* tile : {&planar, &grey, &interleaved})
    EXPECT_TRUE(vbIsTileContiguous(tile) && vbIsTileBlockPacked(tile));
  // The last one spans as many bytes as it has samples in planes of its own, but has only some rows of each plane.
  for (const Tile* tile : {&part, &apart, &sparse, &rows}) EXPECT_FALSE(vbIsTileContiguous(tile));
  // Gaps between planes are allowed here, gaps between the rows of a plane are not.
  EXPECT_TRUE(vbIsTileBlockPacked(&apart));
  EXPECT_FALSE(vbIsTileBlockPacked(&part));
  EXPECT_TRUE(vbIsInnerStridePacked(&part) && vbIsMiddleStridePacked(&apart) && vbIsOuterStridePacked(&planar));
  EXPECT_TRUE(vbIsMiddleStridePacked(&column) && vbIsOuterStridePacked(&column));
  EXPECT_FALSE(vbIsMiddleStridePacked(&part) || vbIsOuterStridePacked(&apart));

  // Inner, middle and outer go from the smallest step to the largest. Interleaved, that is
  // channels, pixels, rows; in planes it is pixels, rows, channels.
  EXPECT_EQ(vbGetInnerStride(&interleaved), 1);
  EXPECT_EQ(vbGetInnerCount(&interleaved), 3);
  EXPECT_EQ(vbGetMiddleCount(&planar), 5);
  EXPECT_EQ(vbGetMiddleStride(&planar), 10);
  EXPECT_EQ(vbGetOuterStride(&planar), 50);
  EXPECT_EQ(vbGetOuterCount(&planar), 3);
  std::int32_t stride = 0, count = 0;
  vbGetMiddleDimension(&interleaved, &stride, &count);
  EXPECT_EQ(stride, 3);
  EXPECT_EQ(count, 10);
  // Either result may be left out by passing null. The stride then comes from the first call and
  // the count from the second.
  vbGetInnerDimension(&planar, &stride, nullptr);
  vbGetOuterDimension(&planar, nullptr, &count);
  EXPECT_EQ(stride, 1);
  EXPECT_EQ(count, 3);
}

TYPED_TEST(TileLibrary, FillsTilesOfAnyType) {
  // The first argument only selects the sample type. The sample read back is the second channel of
  // the last pixel, so a fill that stops early is noticed.
  const auto filled = []<class T>(T, const auto& fill) {
    const auto tile = NewTile<T, TypeParam>({0, 0, 5, 1}, 0x20000);
    EXPECT_EQ(fill(-3, tile.get()), VB_ERROR_NONE);
    return Get<T>(*tile, 4, 0, 1);
  };
  // Unsigned types wrap around: 256 - 3 = 253, and likewise for 16 and 32 bits.
  EXPECT_EQ(filled(std::uint8_t(), vbFillTileUInt8<TypeParam>), 253);
  EXPECT_EQ(filled(std::int8_t(), vbFillTileInt8<TypeParam>), -3);
  EXPECT_EQ(filled(std::uint16_t(), vbFillTileUInt16<TypeParam>), 65533);
  EXPECT_EQ(filled(std::int16_t(), vbFillTileInt16<TypeParam>), -3);
  EXPECT_EQ(filled(std::uint32_t(), vbFillTileUInt32<TypeParam>), 4294967293);
  EXPECT_EQ(filled(std::int32_t(), vbFillTileInt32<TypeParam>), -3);
  EXPECT_EQ(filled(float(), vbFillTile<TypeParam>), -3);
  EXPECT_EQ(filled(double(), vbFillTileDouble<TypeParam>), -3);
}

TYPED_TEST(TileLibrary, FillsTilesAndNothingBetween) {
  using Tile = TypeParam;
  for (const vbBitmapFormat format : {VB_BITMAPFORMAT_INTERLEAVED, VB_BITMAPFORMAT_PLANAR, VB_BITMAPFORMAT_ROWS})
    for (const int height : {1, 2, 4}) {  // full rows, or some of them: what lies between is other rows of the planes
      const auto tile = NewTile<float, Tile>({0, 0, 8, 4}, 0x30000, format);
      Fill<float>(*tile, [](int, int, int) { return 9; });
      // The view begins at row 1 and has 1, 2 or 3 rows, so row 0 always lies outside, and so do
      // the rows below a shorter view. It shares the tile's memory, which is why the results are
      // read from the tile.
      const vbRect rect{0, 1, 8, std::min(height, 3)};
      Tile view{};
      vbGetSubTile(tile.get(), &rect, &view);
      // Flipping may write to the tile it reads from. The fill then has to cope with a negative
      // row stride.
      if (height == 2) vbGetFlippedTile(&view, &view);
      EXPECT_EQ(vbFillTile(0.f, &view), VB_ERROR_NONE);
      // 0 * 2 + 0.5 = 0.5. A sample outside that was scaled by mistake would be 18.5 instead of 9.
      EXPECT_EQ(vbScaleAndOffsetTile(2, 0.5f, &view), VB_ERROR_NONE);
      for (int y = 0; y < 4; ++y)
        for (int k = 0; k < 3; ++k)
          EXPECT_EQ(Get<float>(*tile, 7, y, k), y >= 1 && y < 1 + rect.height ? 0.5f : 9) << format << " " << y << k;
    }
  const auto sparse = NewTile<float, Tile>({0, 0, 3, 3}, 0x40000, VB_BITMAPFORMAT_INTERLEAVED);
  Fill<float>(*sparse, [](int, int, int) { return 9; });
  // Claims three channels but keeps the stride of four, so every fourth sample becomes a gap that
  // the fill must skip. The count is put back afterwards so that the gap can be read as channel 3.
  sparse->channelDetails = vbChannelDetails(0x30000);
  EXPECT_EQ(vbFillTile(1, sparse.get()), VB_ERROR_NONE);
  sparse->channelDetails = vbChannelDetails(0x40000);
  for (int k = 0; k < 4; ++k) EXPECT_EQ(Get<float>(*sparse, 1, 1, k), k < 3 ? 1 : 9) << k;

  const auto doubles = NewTile<double, Tile>({0, 0, 3, 3}, 0x10000),
             other = NewTile<double, Tile>({0, 0, 3, 3}, 0x20000);
  EXPECT_EQ(vbFillFloatTile(0.1f, doubles.get()), VB_ERROR_NONE);
  // The float is widened as it is; the result is not the double closest to 0.1.
  EXPECT_EQ(Get<double>(*doubles, 2, 2), double(0.1f));
  EXPECT_EQ(vbFillTile(1, doubles.get()), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
  EXPECT_EQ(vbFillTileUInt8(1, doubles.get()), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
  // Scaling reports a type it doesn't handle with another error than filling does.
  EXPECT_EQ(vbScaleAndOffsetTile(1, 1, doubles.get()), VB_ERROR_OTHER_SAMPLE_TYPE);
  other->channelDetails = vbChannelDetails(0x20001);
  EXPECT_EQ(vbFillTileDouble(1, other.get()), VB_ERROR_UNKNOWN_CHANNELS);
  other->channelDetails = vbChannelDetails(0x50000);
  EXPECT_EQ(vbFillTileDouble(1, other.get()), VB_ERROR_OTHER_CHANNELS);
}

TEST(Rects, AreCutAndJoined) {
  const vbRect bounds{0, 0, 8, 8}, beside{10, 0, 5, 5}, inside{-2, 3, 5, 50}, none{7, 7, 0, 3};
  vbRect out;
  // The left edge is 10 and the right edge is 8, so the width is 8 - 10 = -2. This variant reports
  // rectangles that don't meet with a negative width, the lockable one with 0.
  vbRectIntersect(&bounds, &beside, &out);
  EXPECT_EQ(out.width, -2);
  lockable::vbRectIntersect(&bounds, &beside, &out);
  EXPECT_EQ(out.width, 0);
  // Here the result comes first, whereas vbRectIntersect takes it last.
  vbRectIntersection(&out, &bounds, &inside);
  EXPECT_TRUE(out.x == 0 && out.y == 3 && out.width == 3 && out.height == 5);
  EXPECT_TRUE(vbIsRectInside(&out, &bounds) && !vbIsRectInside(&inside, &bounds));
  const vbRect far{-2000000000, 0, 8, 8};
  vbRectIntersect(&far, &beside, &out);  // no wrapping around
  EXPECT_LT(out.width, 0);
  out = beside;
  // The arguments are x, y, width and height. Columns 10 to 14 are cut at 8 + 4 = 12, which leaves
  // 2, and rows 0 to 4 lose the first one.
  vbClipRect(8, 1, 4, 9, &out);
  EXPECT_EQ(out, (vbRect{10, 1, 2, 4}));
  // An empty rectangle adds nothing, or x would become 7.
  vbGetRectUnion(&out, &none, &beside);
  EXPECT_TRUE(out.x == 10 && out.width == 5);
  vbRectUnion(&beside, &inside, &out);
  // From -2 to 15 and from 0 to 53; the space between the two is included.
  EXPECT_TRUE(out.x == -2 && out.y == 0 && out.width == 17 && out.height == 53);
  // The count is over 64 bits.
  EXPECT_EQ(vbCountLeadingZeros(1), 63);
  EXPECT_TRUE(vbIsColourModel(VB_CHANNELS_BGR) && vbIsFourChannelColourModel(VB_CHANNELS_BGRA));
  EXPECT_FALSE(vbIsColourModel(VB_CHANNELS_YCBCR) || vbIsFourChannelColourModel(VB_CHANNELS_RGB));
}

}  // namespace
}  // namespace vey::mirel
