#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "LibVeyMirel/PixelIterator.h"

// Tiles of both kinds, for tests that hold for either.

namespace vey::mirel {

template <class T, class Tile = vbTile>
TilePointer<Tile> NewTile(const vbRect& rect, std::uint32_t details, vbBitmapFormat format = VB_BITMAPFORMAT_PLANAR) {
  Tile* tile = nullptr;
  EXPECT_EQ(vbCreateTile(&rect, vbSampleTypeFromType_v<T>, vbChannelDetails(details), format, &tile), VB_ERROR_NONE);
  return {tile, &vbFreeTile<Tile>};
}

template <class T, class Tile>
T Get(const Tile& tile, int x, int y, int channel = 0) {
  PixelIterator<Tile> it;
  vbGetPixelIterator(&it, &tile);
  vbIteratorSetPosition(&it, x, y);
  return vbIteratorGetSample<T>(&it, it.plainOffset[channel]);
}
// Sets every sample to value(x, y, channel).
template <class T, class Tile, class Value>
void Fill(const Tile& tile, const Value& value) {
  PixelIterator<Tile> it;
  vbGetPixelIterator(&it, &tile, VB_ACCESS_WRITE);
  for (int y = tile.y; y < tile.y + tile.height; ++y)
    for (int x = tile.x; x < tile.x + tile.width; ++x) {
      vbIteratorSetPosition(&it, x, y);
      for (int k = 0; k < vbGetChannelCount(tile.channelDetails); ++k)
        vbIteratorSetSample(&it, it.plainOffset[k], T(value(x, y, k)));
    }
}

}  // namespace vey::mirel
