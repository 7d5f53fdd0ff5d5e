/*
 * Checks pixel iterators, tile sets with their views and release rules, and the conversion between
 * RGB and YCbCr, on tiles a few pixels in size. TestGrid builds samples whose values tell their
 * place, so that one number shows which pixel an iterator or a view reached. RoundTrip sends one
 * pixel through both conversions and hands back the values in between as well. Descriptors may
 * share samples, so the tests also follow who releases them and when.
 */
#include "LibVeyMirel/TileSets.h"

#include "LibVeyMirel/ColourConversion.h"
#include "LibVeyMirel/PixelIterator.h"
#include "LibVeyMirel/TestTile.h"

namespace vey::mirel {
namespace {

// A grid of two by two tiles from (10, 20) on, with columns of 3 and 4 pixels and rows of 2 and 5. Its samples tell
// where they are.
struct TestGrid {
  // The owners hold the sample memory; `tiles` holds copies of their descriptors that point to the
  // same samples, so the owners must live as long as they do.
  std::vector<vbTilePointer<vbTile>> owners;
  std::vector<vbTile> tiles;
  // Its `tiles` points into the vector above, so a copied TestGrid would still lead to the tiles
  // of its source.
  vbTileGrid grid;

  explicit TestGrid(std::uint32_t details = 0x30001) {
    for (const auto& [y, height] : {std::pair(20, 2), {22, 5}})
      for (const auto& [x, width] : {std::pair(10, 3), {13, 4}}) {
        owners.push_back(NewTile<std::uint8_t>({x, y, width, height}, details));
        // Channel 1 at (12, 26) gets 12 + 60 + 100 = 172. The largest value is 176, so nothing
        // wraps in a byte.
        Fill<std::uint8_t>(*owners.back(), [](int px, int py, int k) { return px + 10 * (py - 20) + 100 * (k == 1); });
        tiles.push_back(*owners.back());
      }
    SetRect({10, 20, 7, 7}, &grid);
    grid.sampleType = vbSampleTypeFromType_v<std::uint8_t>;
    grid.channelDetails = vbChannelDetails(details);
    grid.columns = grid.rows = 2;
    // Taken after the last push_back, since a growing vector moves its elements and would leave
    // this pointer dangling.
    grid.tiles = tiles.data();
  }
};

TEST(PixelIterator, GoesFromTileToTile) {
  TestGrid test;
  vbPixelIterator it;
  const auto green = [&] { return int(vbIteratorGetSample<std::uint8_t>(&it, it.colourOffset[1])); };
  ASSERT_EQ(vbGetTileGridPixelIterator(&it, &test.grid), VB_ERROR_NONE);
  for (int x = 10; x < 17; ++x, vbIteratorMoveRight(&it)) EXPECT_EQ(green(), 100 + x);
  EXPECT_EQ(green(), 116);  // at the end it stays
  vbIteratorMoveTo(&it, 12, 26);
  EXPECT_EQ(green(), 172);
  vbIteratorMoveTo(&it, 99, 26);  // beyond the grid it stays in its tile
  EXPECT_EQ(green(), 172);
  vbIteratorMoveTo(&it, 12, 26);
  vbIteratorMoveUp(&it);
  // From (12, 25) to (14, 25), over the border between tiles 2 and 3: 14 + 50 + 100 = 164.
  vbIteratorMoveRightBy(&it, 2);
  EXPECT_EQ(green(), 164);
  // Steps shift the address alone: it reaches (13, 26), 13 + 60 + 100 = 173, while the position
  // stays (14, 25). vbIteratorUpdateAddress derives the address from the position again, hence
  // 164.
  vbIteratorStepLeft(&it);
  vbIteratorStepDown(&it);
  EXPECT_EQ(green(), 173);
  vbIteratorUpdateAddress(&it);
  EXPECT_EQ(green(), 164);
  vbIteratorSetSample<std::uint8_t>(&it, it.plainOffset[1], 7);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[3], 14, 25, 1), 7);

  ASSERT_EQ(vbGetPixelIterator(&it, &test.tiles[0]), VB_ERROR_NONE);
  vbIteratorMoveTo(&it, 8, 21);
  // This is pixel (10, 21), the nearest one in the tile: 10 + 10 + 100.
  EXPECT_EQ(green(), 120);
  vbIteratorMoveRight(&it);
  EXPECT_EQ(green(), 120);  // the position is still to the left of the tile
  vbIteratorMoveRight(&it);
  EXPECT_EQ(green(), 120);  // and now on its first pixel
  test.tiles[0].channelDetails = vbChannelDetails(0x20001);
  EXPECT_EQ(vbGetPixelIterator(&it, &test.tiles[0]), VB_ERROR_UNKNOWN_CHANNELS);
  vbTileSet set;
  EXPECT_EQ(vbGetTileSetPixelIterator(&it, &set), VB_ERROR_NOT_FOUND);
}

TEST(PixelIterator, NeedsTheSamplesAlone) {
  std::uint8_t samples[] = {1, 2, 3, 4, 5, 6};
  const vbRect rect{0, 0, 3, 2};
  vbTile* tile = nullptr;
  vbCreateTileDescriptor(&rect, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_ONE, VB_BITMAPFORMAT_PLANAR, &tile);
  // The descriptor borrows the array on the stack. Freeing it below leaves the samples alone, and
  // the iterator works on without it.
  tile->data = samples;
  vbPixelIterator it;
  EXPECT_EQ(vbGetPixelIterator(&it, tile), VB_ERROR_NONE);
  vbFreeTile(tile);
  vbPixelIterator copy = it;
  vbIteratorStepDown(&copy);
  vbIteratorMoveRight(&copy);  // from where the step led
  EXPECT_EQ(vbIteratorGetSample<std::uint8_t>(&copy, 0), 5);
  // A move to a place finds the address from the position again, so the earlier step no longer
  // counts; x = 9 ends at the last pixel of row 0.
  vbIteratorMoveTo(&copy, 9, 0);
  EXPECT_EQ(vbIteratorGetSample<std::uint8_t>(&copy, 0), 3);
}

TEST(PixelIterator, ReadsAConstantEverywhere) {
  vbPixelIterator it;
  const auto constant = [&]<class T>(T, double value) {
    EXPECT_EQ(vbGetConstantPixelIterator(&it, nullptr, vbSampleTypeFromType_v<T>, value), VB_ERROR_NONE);
    vbIteratorMoveTo(&it, 100, -7);
    return vbIteratorGetSample<T>(&it, it.colourOffset[2]);
  };
  EXPECT_EQ(constant(std::uint8_t(), 300.7), 255);
  EXPECT_EQ(constant(std::uint8_t(), -5), 0);
  EXPECT_EQ(constant(std::int8_t(), 200), 127);
  EXPECT_EQ(constant(std::int16_t(), -40000), -32768);
  // These 32-bit codes are not bounded as the narrower ones are: 3e9 gives the least int32, and
  // -1.5 loses its fraction and wraps to the largest uint32.
  EXPECT_EQ(constant(std::int32_t(), 3e9), INT32_MIN);
  EXPECT_EQ(constant(std::uint32_t(), -1.5), UINT32_MAX);
  EXPECT_EQ(constant(std::uint64_t(), 0x1p63), std::uint64_t{1} << 63);
  EXPECT_EQ(constant(float(), 0.1), 0.1f);
  EXPECT_EQ(vbGetConstantPixelIterator(&it, nullptr, vbSampleType{}, 1), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
}

TEST(TileSets, LocateAndFlipTiles) {
  TestGrid test;
  std::int32_t index = -1;
  EXPECT_EQ(vbLocateTileInGrid(&test.grid, 13, 21, &index), VB_ERROR_NONE);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(vbLocateTileInGrid(&test.grid, 17, 21, &index), VB_ERROR_OUTSIDE_GRID);
  vbTileGrid empty;
  EXPECT_EQ(vbLocateTileInGrid(&empty, 0, 0, &index), VB_ERROR_OUTSIDE_GRID);

  vbTileGrid* flipped = nullptr;
  ASSERT_EQ(vbCreateFlippedGridView(&test.grid, &flipped), VB_ERROR_NONE);
  // The lower row, 5 high, now comes first, so the upper one starts at 20 + 5 = 25. Row 20 of the
  // view shows row 26 of the grid: 11 + 60 = 71.
  EXPECT_EQ(flipped->tiles[0].y, 20);
  EXPECT_EQ(flipped->tiles[2].y, 25);
  EXPECT_EQ(Get<std::uint8_t>(flipped->tiles[0], 11, 20), 71);
  vbFreeTileGrid(flipped);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[0], 10, 20), 10);  // what it showed is still there
}

TEST(TileSets, ReleaseWhatTheyOwn) {
  // Static, because the hooks are lambdas without captures and can reach no other local counter.
  static int released;
  released = 0;
  constexpr vbAllocatorHooks kHooks{[](std::int64_t size, void*) { return std::malloc(std::size_t(size)); },
                                    [](void* memory) { std::free(memory), ++released; }};
  constexpr vbAllocatorHooks kNothing{[](std::int64_t, void*) -> void* { return nullptr; }, kHooks.release};
  const vbRect rect{0, 0, 4, 3};
  const auto create = [&](const vbAllocatorHooks& hooks) {
    vbTile* tile = nullptr;
    const vbError error = vbCreateTileWithHooks(&rect, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB,
                                                VB_BITMAPFORMAT_PLANAR, &tile, &hooks, nullptr);
    EXPECT_EQ(error, tile ? VB_ERROR_NONE : VB_ERROR_NO_MEMORY);
    return tile;
  };
  EXPECT_EQ(create(kNothing), nullptr);
  vbTile* tile = create(kHooks);
  EXPECT_EQ(tile->flags, 11u);
  vbTile* view = nullptr;
  ASSERT_EQ(vbCreateTileView(tile, &view), VB_ERROR_NONE);
  vbFreeTile(view);
  EXPECT_EQ(released, 0);
  vbTile channel;  // which corrections of planes must not take for one
  ASSERT_EQ(vbGetChannelTile(tile, 1, &channel), VB_ERROR_NONE);
  EXPECT_EQ(channel.bitmapFormat, VB_BITMAPFORMAT_NONE);

  // The set takes a copy of the descriptor, flags included, so freeing the set releases samples to
  // which `tile` still points. Clearing its flags then lets vbFreeTile go without a second
  // release.
  auto* const set = new vbTileSet{.kind = VB_TILESET_TILE, .tile = *tile};
  EXPECT_EQ(vbFreeTileSet(set), VB_ERROR_NONE);
  EXPECT_EQ(released, 1);
  tile->flags = 0;
  vbFreeTile(tile);
  EXPECT_EQ(released, 1);
  vbTileSet empty;
  EXPECT_EQ(vbFreeTileSet(&empty), VB_ERROR_NOTHING_TO_FREE);
  EXPECT_EQ(vbFreeTile(nullptr), VB_ERROR_NONE);
  EXPECT_EQ(vbFreeTileGrid(nullptr), VB_ERROR_NONE);

  ASSERT_EQ(
      vbCreateTileDescriptor(&rect, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, &tile),
      VB_ERROR_NONE);
  EXPECT_TRUE(!tile->data && !tile->flags && tile->rowStride == 16);
  vbFreeTile(tile);
  // 30000 * 30000 * 3 bytes exceed 2^31 - 1, so a size in 32 signed bits would overflow.
  const vbRect large{0, 0, 30000, 30000};  // 2.7 GB, which hosts may have
  ASSERT_EQ(vbCreateTileDescriptor(&large, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_RGB,
                                   VB_BITMAPFORMAT_INTERLEAVED, &tile),
            VB_ERROR_NONE);
  vbFreeTile(tile);
}

// Takes one pixel from bytes to YCbCr samples of type Value and back. `from` holds its channels in
// the reverse order of `to`, hence rgb[2 - k]; equal colours at the end show that the conversions
// heed the channel order of each tile.
template <class Value>
std::array<int, 3> RoundTrip(std::array<int, 3> rgb, std::array<float, 3>* between) {
  const auto from = NewTile<std::uint8_t>({0, 0, 1, 1}, 0x30002), to = NewTile<std::uint8_t>({0, 0, 1, 1}, 0x30001);
  const auto yCbCr = NewTile<Value>({0, 0, 1, 1}, 0x30003);
  Fill<std::uint8_t>(*from, [&](int, int, int k) { return rgb[2 - k]; });
  const vbTileSet source{.kind = VB_TILESET_TILE, .tile = *from};
  vbTileSet target{.kind = VB_TILESET_TILE, .tile = *to};
  EXPECT_EQ(vbConvertRGBToYCbCr(&source, yCbCr.get()), VB_ERROR_NONE);
  EXPECT_EQ(vbConvertYCbCrToRGB(yCbCr.get(), &target), VB_ERROR_NONE);
  for (int k = 0; k < 3; ++k) (*between)[k] = float(Get<Value>(*yCbCr, 0, 0, k));
  return {Get<std::uint8_t>(*to, 0, 0, 0), Get<std::uint8_t>(*to, 0, 0, 1), Get<std::uint8_t>(*to, 0, 0, 2)};
}

TEST(ColourConversion, GoesThereAndBack) {
  using Colour = std::array<int, 3>;
  using Value = std::array<float, 3>;
  Value value;
  for (const Colour& colour : {Colour{255, 255, 255}, {0, 0, 0}, {255, 0, 0}, {0, 0, 255}, {200, 100, 50}})
    EXPECT_EQ(RoundTrip<float>(colour, &value), colour);
  // Integers drop fractions: half of 255 is 127.5 and becomes 127. Chroma half a code under its
  // centre takes red to 255 - 0.7 and blue to 255 - 0.9, which both end as 254.
  EXPECT_EQ(RoundTrip<std::int32_t>({255, 255, 255}, &value), (Colour{254, 255, 254}));
  EXPECT_EQ(value, (Value{255, 127, 127}));
  RoundTrip<std::int32_t>({255, 0, 0}, &value);
  EXPECT_EQ(value, (Value{76, 84, 255}));
  RoundTrip<float>({255, 255, 255}, &value);
  EXPECT_EQ(value, (Value{1, 0.5f, 0.5f}));

  float y, cb, cr;
  vbConvertRGBPixelToYCbCr(1.2f, 0, 0, &y, &cb, &cr);
  // 0.5 + 0.5 * 1.2 = 1.1, bounded to 1.
  EXPECT_EQ(cr, 1);
}

TEST(ColourConversion, BoundsCodesAndCrossesTiles) {
  TestGrid test;
  vbTileSet set{.kind = VB_TILESET_GRID, .grid = test.grid};
  set.grid.height = 6;  // the lower tiles reach beyond it
  // Both share x from 12 to 16 and y from 21 to 25, a rectangle that touches all four tiles.
  const auto yCbCr = NewTile<float>({12, 21, 90, 90}, 0x30003);
  const float kNaN = std::numeric_limits<float>::quiet_NaN();
  Fill<float>(*yCbCr, [=](int x, int, int k) {
    return x == 12 ? (k == 0 ? 1.f : k == 1 ? 0.f : 1.f) : x == 13 ? kNaN : 1e30f;
  });
  EXPECT_EQ(vbConvertYCbCrToRGB(yCbCr.get(), &set), VB_ERROR_NONE);
  // Y = 1, Cb = 0, Cr = 1 gives green 1 + 0.172 - 0.357 = 0.815, or 208 of 255, and blue 1 - 0.886
  // = 0.114, or 29.
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[0], 12, 21, 1), 208);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[2], 12, 22, 2), 29);
  // NaN has to end as 0 and 1e30 as 255; a plain cast of either to a byte would be undefined.
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[3], 13, 22, 0), 0);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[3], 14, 22, 0), 255);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[0], 12, 20, 1), 112);  // beside the rectangle that both have
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[2], 12, 26, 1), 172);

  const auto codes = NewTile<std::uint16_t>({12, 21, 1, 1}, 0x30001);
  vbTileSet wide{.kind = VB_TILESET_TILE, .tile = *codes};
  // The extra argument is the code of white: red would be 1.7 and is bounded to 1000, not to the
  // 65535 that the type could hold.
  EXPECT_EQ(vbConvertYCbCrToRGB(yCbCr.get(), 1000, &wide), VB_ERROR_NONE);
  EXPECT_EQ(Get<std::uint16_t>(*codes, 12, 21), 1000);

  const auto grey = NewTile<float>({0, 0, 1, 1}, 0x10000);
  EXPECT_EQ(vbConvertRGBToYCbCr(&wide, grey.get()), VB_ERROR_OTHER_CHANNELS);
  EXPECT_EQ(vbConvertRGBToYCbCr(&wide, codes.get()), VB_ERROR_OTHER_SAMPLE_TYPE);
  vbTileSet empty;
  EXPECT_EQ(vbConvertYCbCrToRGB(yCbCr.get(), &empty), VB_ERROR_OTHER_SAMPLE_TYPE);
  EXPECT_EQ(vbConvertRGBToYCbCr(&empty, yCbCr.get()), VB_ERROR_OTHER_SAMPLE_TYPE);

  test.tiles[3].channelDetails = VB_CHANNELS_YCBCR;  // then the tiles before it stay as they are, too
  // Zeros would turn the green below into 135, so 208 shows that the channels of the last tile are
  // checked before the first write.
  Fill<float>(*yCbCr, [](int, int, int) { return 0.f; });
  EXPECT_EQ(vbConvertYCbCrToRGB(yCbCr.get(), &set), VB_ERROR_OTHER_CHANNELS);
  EXPECT_EQ(Get<std::uint8_t>(test.tiles[0], 12, 21, 1), 208);
}

}  // namespace
}  // namespace vey::mirel
