/*
 * Makes tiles and reads or writes their samples one at a time through pixel iterators, so that one
 * templated test can hold for vbTile and lockable::vbTile. Begin is chosen by the tile's type, and
 * Get and Fill each start an iterator of their own with it, so no iterator state passes from one
 * call to the next.
 */
#pragma once

#include <gtest/gtest.h>

#include "LibVeyMirel/PixelIterator.h"
#include "LibVeyMirel/TileViews.h"

// Tiles of both kinds, for tests that hold for either.

namespace vey::mirel {

using namespace vbDetail;  // tests look inside

template <class T, class Tile = vbTile>
vbTilePointer<Tile> NewTile(const vbRect& rect, std::uint32_t details, vbBitmapFormat format = VB_BITMAPFORMAT_PLANAR) {
  Tile* tile = nullptr;
  // An EXPECT, since gtest's ASSERT macros return without a value and can't stand in a function
  // that returns one.
  EXPECT_EQ(vbCreateTile(&rect, vbSampleTypeFromType_v<T>, vbChannelDetails(details), format, &tile), VB_ERROR_NONE);
  return vbTilePointer<Tile>(tile);
}

inline void Begin(const vbTile& tile, vbPixelIterator* it) { vbGetPixelIterator(it, &tile); }
inline void Begin(const lockable::vbTile& tile, lockable::vbPixelIterator* it) { vbIteratorBeginWrite(&tile, it); }
template <class Tile>
using IteratorOf = std::conditional_t<IsLockable<Tile>, lockable::vbPixelIterator, vbPixelIterator>;

template <class T, class Tile>
T Get(const Tile& tile, int x, int y, int channel = 0) {
  IteratorOf<Tile> it;
  Begin(tile, &it);
  vbIteratorSetPosition(&it, x, y);
  return vbIteratorGetSample<T>(&it, it.plainOffset[channel]);
}
// Sets every sample to value(x, y, channel).
template <class T, class Tile, class Value>
void Fill(const Tile& tile, const Value& value) {
  IteratorOf<Tile> it;
  Begin(tile, &it);
  // Positions are absolute: a tile at {2, 1, 9, 9} is filled from x = 2 to x = 10.
  for (int y = tile.y; y < tile.y + tile.height; ++y)
    for (int x = tile.x; x < tile.x + tile.width; ++x) {
      vbIteratorSetPosition(&it, x, y);
      for (int k = 0; k < vbGetChannelCount(tile.channelDetails); ++k)
        vbIteratorSetSample<T>(&it, it.plainOffset[k], T(value(x, y, k)));
    }
}

}  // namespace vey::mirel
