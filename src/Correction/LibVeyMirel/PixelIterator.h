#pragma once

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/Tiles.h"

// Goes from pixel to pixel, through a tile or through all tiles of a grid, and keeps the tile locked in which it is.
// When it can't go on, it keeps the error and stays on a pixel of its own: who follows it need not ask at every pixel.

namespace vey::mirel {

// What else stays locked, so that it need not be mapped again and again.
enum vbLockPolicy : std::int32_t {
  VB_LOCKPOLICY_NONE = 0,
  VB_LOCKPOLICY_GRID = 1,     // all tiles of the grid
  VB_LOCKPOLICY_TILEROW = 2,  // those of the tile's row
};

// The offsets lead from `current` to the samples of the pixel.
template <class Tile>
struct PixelIterator : ChannelOffsets {
  vbLockPolicy lockPolicy{};
  const TileGrid<Tile>* grid = nullptr;  // none for a single tile
  const Tile* tile = nullptr;
  std::int32_t x = 0, y = 0;
  std::byte* current = nullptr;
  std::int32_t accessMode = VB_ACCESS_READ;
  vbError error{};
  bool isLocked = false;  // the tile, by this iterator
  std::span<const Tile> heldTiles;
  Tile ownTile;
  std::uint64_t ownSample = 0;

  PixelIterator() = default;
  PixelIterator(const PixelIterator&) = delete;
  ~PixelIterator() {
    try {
      vbReleasePixelIterator(this);
    } catch (...) {  // there may be an exception on its way
    }
  }
};
using vbPixelIterator = PixelIterator<vbTile>;
namespace lockable {
using vbPixelIterator = PixelIterator<vbTile>;
}

// The sample at one of the offsets: vbIteratorGetSample<float>(&it, it.colourOffset[0]) is red.
template <class T>
T vbIteratorGetSample(const auto* it, std::int64_t offset) {
  return Load<T>(it->current + offset);
}
template <class T>
void vbIteratorSetSample(const auto* it, std::int64_t offset, T sample) {
  Save(sample, it->current + offset);
}

// To the position, or the nearest pixel of the tile.
void vbIteratorUpdateAddress(auto* it) {
  it->current = static_cast<std::byte*>(it->tile->data) + OffsetOfNearest(*it->tile, it->x, it->y);
}
vbError vbIteratorLockTile(auto* it) {
  if (!it->isLocked)
    if (const vbError error = vbLockTile(it->tile, it->accessMode)) return vbIteratorFail(it, error);
  it->isLocked = true;
  vbIteratorUpdateAddress(it);
  return VB_ERROR_NONE;
}
vbError UnlockTile(auto* it) {
  it->current = nullptr;
  return std::exchange(it->isLocked, false) ? vbUnlockTile(it->tile) : VB_ERROR_NONE;
}

// Turns to an unlocked tile.
vbError SetTile(auto* it, const auto* tile) {
  const std::optional<ChannelOffsets> offsets = FindChannels(*tile);
  if (!offsets) return vbIteratorFail(it, VB_ERROR_UNKNOWN_CHANNELS);
  static_cast<ChannelOffsets&>(*it) = *offsets;
  it->tile = tile;
  return VB_ERROR_NONE;
}
vbError vbIteratorFail(auto* it, vbError error) {
  UnlockTile(it);
  it->grid = nullptr;
  it->ownTile = {};
  it->ownTile.channelDetails = VB_CHANNELS_ONE;
  SetMemory(&it->ownSample, &it->ownTile);
  SetTile(it, &it->ownTile);
  vbIteratorLockTile(it);
  return it->error = error;
}

// Locks what the policy asks for beside a tile of the grid. If that fails, the lock of the tile itself will do.
void HoldTiles(auto* it, std::int32_t index) {
  const auto held = it->heldTiles;
  const auto* const tile = &it->grid->tiles[index];
  const bool isHeld = tile >= held.data() && tile < held.data() + held.size();
  if (isHeld || it->lockPolicy == VB_LOCKPOLICY_NONE) return;
  UnlockTiles(std::exchange(it->heldTiles, {}));
  decltype(it->heldTiles) tiles = TilesOf(*it->grid);
  const std::int32_t columns = it->grid->columns;
  if (it->lockPolicy == VB_LOCKPOLICY_TILEROW) tiles = tiles.subspan(index / columns * columns, columns);
  if (!LockTiles(tiles, it->accessMode)) it->heldTiles = tiles;
}
// Into the tile of the grid that holds the position. When none does, it stays in its plain tile, or goes to the
// nearest pixel of a lockable grid.
vbError vbIteratorUpdateTile(auto* it) {
  if (!it->grid) return vbIteratorLockTile(it);
  constexpr bool isLockable = IsLockable<decltype(it->ownTile)>;
  const auto& grid = *it->grid;
  std::int32_t x = it->x, y = it->y, index = 0;
  if (isLockable) x = Nearest(x, grid.x, grid.width), y = Nearest(y, grid.y, grid.height);
  if (const vbError error = vbLocateTileInGrid(&grid, x, y, &index))
    return isLockable ? vbIteratorFail(it, error) : vbIteratorLockTile(it);
  HoldTiles(it, index);
  if (const auto* const tile = &grid.tiles[index]; tile != it->tile) {
    UnlockTile(it);
    if (const vbError error = SetTile(it, tile)) return error;
  }
  return vbIteratorLockTile(it);
}

// Ends all locks before the iterator itself does, and tells whether that failed.
vbError vbReleasePixelIterator(auto* it) {
  UnlockTiles(std::exchange(it->heldTiles, {}));
  return UnlockTile(it);
}

// Turns to the first pixel of a tile, a grid or a set.
vbError vbGetPixelIterator(auto* it, const auto* record, std::int32_t accessMode = VB_ACCESS_READ) {
  vbReleasePixelIterator(it);
  const auto tiles = TilesOf(*record);
  if (tiles.empty()) return vbIteratorFail(it, VB_ERROR_NOT_FOUND);
  it->accessMode = accessMode;
  it->error = VB_ERROR_NONE;
  it->x = tiles[0].x;
  it->y = tiles[0].y;
  if constexpr (requires { record->index(); })
    it->grid = std::get_if<2>(record);
  else if constexpr (requires { record->tiles; })
    it->grid = record;
  else
    it->grid = nullptr;
  const vbError error = SetTile(it, &tiles[0]);
  return error ? error : vbIteratorUpdateTile(it);
}
// To one where every sample everywhere is the value.
inline vbError vbGetConstantPixelIterator(vbPixelIterator* it, vbSampleType type, double value) {
  vbIteratorFail(it, VB_ERROR_NONE);
  it->ownSample = 0;
  return SwitchOnSampleType(type, [=]<class T>() {
    Save(ToSample<T>(value), it->current);
    return VB_ERROR_NONE;
  });
}

// Moves keep the position, also where no tile holds it.
void vbIteratorMoveTo(auto* it, std::int32_t x, std::int32_t y) {
  it->x = x;
  it->y = y;
  vbIteratorUpdateTile(it);
}
void vbIteratorMoveRight(auto* it) { vbIteratorMoveTo(it, it->x + 1, it->y); }
void vbIteratorMoveLeft(auto* it) { vbIteratorMoveTo(it, it->x - 1, it->y); }
void vbIteratorMoveDown(auto* it) { vbIteratorMoveTo(it, it->x, it->y + 1); }
void vbIteratorMoveUp(auto* it) { vbIteratorMoveTo(it, it->x, it->y - 1); }

// These don't look where the tile ends. Steps change the address alone.
void vbIteratorStepRight(auto* it) { it->current += it->tile->pixelStride; }
void vbIteratorStepLeft(auto* it) { it->current -= it->tile->pixelStride; }
void vbIteratorStepDown(auto* it) { it->current += it->tile->rowStride; }
void vbIteratorStepUp(auto* it) { it->current -= it->tile->rowStride; }
void vbIteratorSetPosition(auto* it, std::int32_t x, std::int32_t y) {
  it->x = x;
  it->y = y;
  it->current = static_cast<std::byte*>(it->tile->data) + OffsetOf(*it->tile, x, y);
}

}  // namespace vey::mirel
