#include "../examples/TileHost.h"

#include <gtest/gtest.h>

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
  ORVImage picture = MakeColour({-3, 4, 35, 7});
  Fill(picture, [](int x, int y, int channel) { return 300 * x + 1000 * y + 5000 * channel; });
  ToTile(picture, tile);
  const ORVImage back = FromTile(*tile);
  ForEachSample(back, [&](int code, int x, int y, int channel) {
    EXPECT_EQ(code, At<short>(picture, x, y, channel)) << x << " " << y << " " << channel;
  });
}

}  // namespace
