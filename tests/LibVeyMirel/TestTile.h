#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/Tiles.h"

// Tiles of both builds, for tests that hold for either.

namespace vey::mirel {

template <class T, class Tile = vbTile>
TilePointer<Tile> NewTile(const vbRect& rect, std::uint32_t details, vbBitmapFormat format = VB_BITMAPFORMAT_PLANAR) {
  Tile* tile = nullptr;
  EXPECT_EQ(vbCreateTile(&rect, vbSampleTypeFromType_v<T>, vbChannelDetails(details), format, &tile), VB_ERROR_NONE);
  return {tile, &vbFreeTile<Tile>};
}

template <class T, class Tile>
T Get(const Tile& tile, int x, int y, int channel = 0) {
  T sample{};
  WithSamples(tile, VB_ACCESS_READ, [&](const std::byte* data) {
    sample = Load<T>(data + OffsetOf(tile, x, y) + channel * std::int64_t{tile.channelStride});
    return VB_ERROR_NONE;
  });
  return sample;
}
// Sets every sample to value(x, y, channel).
template <class T, class Tile, class Value>
void Fill(const Tile& tile, const Value& value) {
  WithSamples(tile, VB_ACCESS_WRITE, [&](std::byte* data) {
    for (int y = tile.y; y < tile.y + tile.height; ++y)
      for (int x = tile.x; x < tile.x + tile.width; ++x)
        for (int k = 0; k < vbGetChannelCount(tile.channelDetails); ++k)
          Save(T(value(x, y, k)), data + OffsetOf(tile, x, y) + k * std::int64_t{tile.channelStride});
    return VB_ERROR_NONE;
  });
}

}  // namespace vey::mirel
