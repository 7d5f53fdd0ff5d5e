/*
 * Checks that pictures keep their samples on the way into tiles and back, through ToTile and
 * FromTile. The first test runs for both kinds of tile and looks at clipping and position; the
 * second takes plain tiles through the whole range of codes and checks the scaling.
 */
#include "../examples/TileHost.h"

#include "LibVeyMirel/TestTile.h"

namespace {

// Rows of lockable tiles are padded.
template <class Tile>
struct TileHost : testing::Test {};
using Kinds = testing::Types<vey::mirel::vbTile, vey::mirel::lockable::vbTile>;
TYPED_TEST_SUITE(TileHost, Kinds);

TYPED_TEST(TileHost, TakesPicturesThereAndBack) {
  using namespace vey::mirel;
  const vbRect rect{-3, 4, 35, 7};
  TypeParam* tile = nullptr;
  ASSERT_EQ(
      vbCreateTile(&rect, vbSampleTypeFromType_v<std::uint16_t>, VB_CHANNELS_BGR, VB_BITMAPFORMAT_INTERLEAVED, &tile),
      VB_ERROR_NONE);
  const vbTilePointer<TypeParam> owner(tile);
  ORVImage picture = MakeColour({-9, 1, 50, 20});  // of which the tile takes its part
  // Within the tile these values run from 3100 to 300 * 31 + 1000 * 10 + 5000 * 2 = 29300, which a
  // short can hold.
  Fill(picture, [](int x, int y, int channel) { return 300 * x + 1000 * y + 5000 * channel; });
  ToTile(picture, tile);
  // The tile ends at x = 31, so this call must change nothing.
  ToTile(MakeColour({100, 4, 5, 5}), tile);  // which lies beside it
  const ORVImage back = FromTile(*tile);
  ForEachSample(back, [&](int code, int x, int y, int channel) {
    EXPECT_EQ(code, At<short>(picture, x, y, channel)) << x << " " << y << " " << channel;
  });
}

// Every byte, and every code of a picture.
TEST(TileHostSamples, SurviveInTiles) {
  using namespace vey::mirel;
  for (const vbChannelDetails details : {VB_CHANNELS_RGB, VB_CHANNELS_BGR, VB_CHANNELS_BGRA}) {
    const int red = details == VB_CHANNELS_RGB ? 0 : 2;
    // 256 columns, so each channel meets every byte value once.
    const auto bytes = NewTile<std::uint8_t>({-30, 500, 256, 1}, details, VB_BITMAPFORMAT_INTERLEAVED);
    const auto byte = [](int x, int, int k) { return std::uint8_t(x + 50 * k); };
    Fill<std::uint8_t>(*bytes, byte);
    const ORVImage picture = FromTile(*bytes);
    // Overwritten, so that a later match must come from ToTile.
    Fill<std::uint8_t>(*bytes, [](int, int, int) { return 9; });
    ToTile(picture, bytes.get());
    for (int x = -30; x < 226; ++x) {
      // Adding 127 rounds to the nearest code: byte 1 gives (32767 + 127) / 255 = 128, and 255
      // gives 32767.
      EXPECT_EQ(At<short>(picture, x, 500), (byte(x, 500, red) * 32767 + 127) / 255);
      for (int k = 0; k < vbGetChannelCount(details); ++k)
        EXPECT_EQ(Get<std::uint8_t>(*bytes, x, 500, k), k == 3 ? 9 : byte(x, 500, k));  // alpha stays
    }

    const auto codes = NewTile<std::uint16_t>({3, 4, 256, 128}, details);
    // Each code from 0 to 32767 appears once; the last one, at (258, 131), must fill all 16 bits.
    const auto code = [](int x, int y, int) { return x - 3 + 256 * (y - 4); };
    ORVImage all = MakeColour({3, 4, 256, 128});
    Fill(all, code);
    ToTile(all, codes.get());
    EXPECT_EQ(Get<std::uint16_t>(*codes, 258, 131), 65535);
    all = FromTile(*codes);
    ForEachSample(all, [&](int sample, int x, int y, int k) { ASSERT_EQ(sample, code(x, y, k)); });
    codes->sampleType = vbSampleTypeFromType_v<std::int16_t>;  // white would wrap around
    EXPECT_THROW(ToTile(all, codes.get()), std::runtime_error);
  }
}

}  // namespace
