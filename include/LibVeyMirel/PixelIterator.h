#pragma once

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/Tiles.h"

// Goes from pixel to pixel, through a tile or through all tiles of a grid:
//
//   vbPixelIterator it;
//   vbGetPixelIterator(&it, &tile);
//   vbIteratorMoveTo(&it, x, y);
//   vbIteratorSetSample<float>(&it, it.colourOffset[0], red);

namespace vey::mirel {

namespace vbDetail {

// Where an iterator is: in a tile whose first pixel lies at `base`, on the pixel at `current`. The offsets lead from
// there to its samples, as they are stored (`plainOffset`) and as red, green, blue and alpha (`colourOffset`).
struct Cursor : ChannelOffsets {
  std::int32_t x = 0, y = 0;
  vbRect tileRect;
  std::int32_t channelStride = 0, pixelStride = 0, rowStride = 0;
  std::byte *base = nullptr, *current = nullptr;
};

// Takes over where the samples of a tile lie, but for its address.
vbError Describe(const auto& tile, Cursor* cursor) {
  const std::optional<ChannelOffsets> offsets = FindChannels(tile);
  if (!offsets) return VB_ERROR_UNKNOWN_CHANNELS;
  static_cast<ChannelOffsets&>(*cursor) = *offsets;
  cursor->tileRect = RectOf(tile);
  cursor->channelStride = tile.channelStride;
  cursor->pixelStride = tile.pixelStride;
  cursor->rowStride = tile.rowStride;
  return VB_ERROR_NONE;
}

inline std::byte* AddressOf(const Cursor& cursor, std::int64_t x, std::int64_t y) {
  return cursor.base + (x - cursor.tileRect.x) * cursor.pixelStride + (y - cursor.tileRect.y) * cursor.rowStride;
}

}  // namespace vbDetail

inline namespace vbCommon {

// The sample at one of the offsets: vbIteratorGetSample<float>(&it, it.colourOffset[0]) is red.
template <class T>
T vbIteratorGetSample(const auto* it, std::int64_t offset) {
  return vbDetail::Load<T>(it->current + offset);
}
template <class T>
void vbIteratorSetSample(const auto* it, std::int64_t offset, T sample) {
  vbDetail::Save(sample, it->current + offset);
}

// To the position, or the nearest pixel of the tile.
inline void vbIteratorUpdateAddress(vbDetail::Cursor* it) {
  const auto& [x, y, width, height] = it->tileRect;
  it->current = vbDetail::AddressOf(*it, vbDetail::Nearest(it->x, x, width), vbDetail::Nearest(it->y, y, height));
}

// These stay in the tile, and don't look where it ends. Steps change the address alone.
inline void vbIteratorSetPosition(vbDetail::Cursor* it, std::int32_t x, std::int32_t y) {
  it->x = x;
  it->y = y;
  it->current = vbDetail::AddressOf(*it, x, y);
}
inline void vbIteratorStepRightBy(vbDetail::Cursor* it, std::int32_t n) {
  it->current += std::int64_t{n} * it->pixelStride;
}
inline void vbIteratorStepRight(vbDetail::Cursor* it) { it->current += it->pixelStride; }
inline void vbIteratorStepLeft(vbDetail::Cursor* it) { it->current -= it->pixelStride; }
inline void vbIteratorStepDown(vbDetail::Cursor* it) { it->current += it->rowStride; }
inline void vbIteratorStepUp(vbDetail::Cursor* it) { it->current -= it->rowStride; }

}  // namespace vbCommon

namespace vbDetail {

// Each kind of iterators has its vbIteratorMoveTo, which finds the tile.
void MoveBy(auto* it, std::int32_t dx, std::int32_t dy) {
  const bool wasInside = it->current && IsInside(it->tileRect, it->x, it->y);
  it->x += dx;
  it->y += dy;
  if (wasInside && IsInside(it->tileRect, it->x, it->y))
    it->current += std::int64_t{dx} * it->pixelStride + std::int64_t{dy} * it->rowStride;
  else
    vbIteratorMoveTo(it, it->x, it->y);
}

}  // namespace vbDetail

inline namespace vbCommon {

// Moves go on in the next tile of a grid. They keep the position, also where no tile holds it: there plain iterators
// stand on the nearest pixel of the tile that they are in, and lockable ones on that of the grid.
void vbIteratorMoveRightBy(auto* it, std::int32_t n) { vbDetail::MoveBy(it, n, 0); }
void vbIteratorMoveRight(auto* it) { vbDetail::MoveBy(it, 1, 0); }
void vbIteratorMoveLeft(auto* it) { vbDetail::MoveBy(it, -1, 0); }
void vbIteratorMoveDown(auto* it) { vbDetail::MoveBy(it, 0, 1); }
void vbIteratorMoveUp(auto* it) { vbDetail::MoveBy(it, 0, -1); }

}  // namespace vbCommon

// Of plain tiles. It needs their samples, and the grid, for as long as it moves.
struct vbPixelIterator : vbDetail::Cursor {
  const vbTileGrid* grid = nullptr;  // none for a single tile
  std::uint64_t constant = 0;
};

// To the first pixel of a tile, a grid or a set.
inline vbError vbGetPixelIterator(vbPixelIterator* it, const vbTile* tile) {
  if (const vbError error = vbDetail::Describe(*tile, it)) return error;
  it->grid = nullptr;
  it->x = tile->x;
  it->y = tile->y;
  it->base = it->current = static_cast<std::byte*>(tile->data);
  return VB_ERROR_NONE;
}
inline vbError vbGetTileGridPixelIterator(vbPixelIterator* it, const vbTileGrid* grid) {
  if (vbDetail::TilesOf(*grid).empty()) return VB_ERROR_NOT_FOUND;
  const vbError error = vbGetPixelIterator(it, grid->tiles);
  if (!error) it->grid = grid;
  return error;
}
inline vbError vbGetTileSetPixelIterator(vbPixelIterator* it, const vbTileSet* set) {
  if (set->kind == VB_TILESET_GRID) return vbGetTileGridPixelIterator(it, &set->grid);
  return set->kind == VB_TILESET_TILE ? vbGetPixelIterator(it, &set->tile) : VB_ERROR_NOT_FOUND;
}
// Without a tile, every sample everywhere is the value. It lies in the iterator, which its copies then need.
inline vbError vbGetConstantPixelIterator(vbPixelIterator* it, const vbTile* tile, vbSampleType type, double value) {
  if (tile) return vbGetPixelIterator(it, tile);
  *it = {};
  it->base = it->current = reinterpret_cast<std::byte*>(&it->constant);
  return vbDetail::SwitchOnSampleType(type, [=]<class T>() {
    vbDetail::Save(vbDetail::ToSample<T>(value), it->current);
    return VB_ERROR_NONE;
  });
}

// To the first pixel of the tile that holds the position. When the grid has none there, the iterator stays.
inline void vbIteratorUpdateTile(vbPixelIterator* it) {
  std::int32_t index = 0;
  const vbTileGrid* const grid = it->grid;
  if (!grid || vbLocateTileInGrid(grid, it->x, it->y, &index)) return;
  const std::int32_t x = it->x, y = it->y;
  vbGetPixelIterator(it, &grid->tiles[index]);
  it->grid = grid;
  it->x = x;
  it->y = y;
}

inline void vbIteratorMoveTo(vbPixelIterator* it, std::int32_t x, std::int32_t y) {
  it->x = x;
  it->y = y;
  vbIteratorUpdateTile(it);
  vbIteratorUpdateAddress(it);
}

// Lockable tiles stay locked while an iterator is in them. It ends before they do, or leaves them by
// vbReleasePixelIterator:
//
//   vbPixelIterator it;
//   vbIteratorBeginGrid(&it, &grid, VB_ACCESS_WRITE);
//   vbIteratorMoveTo(&it, x, y);
//
// When it can't go on, it keeps the error and stays on a pixel of its own: who follows it need not ask at every pixel.
namespace lockable {

// What else stays locked, so that it need not be mapped again and again.
enum : std::int32_t {
  VB_LOCKPOLICY_NONE = 0,
  VB_LOCKPOLICY_GRID = 1,     // all tiles of the grid
  VB_LOCKPOLICY_TILEROW = 2,  // those of the tile's row
};

struct vbPixelIterator : vbDetail::Cursor {
  const vbTileGrid* grid = nullptr;  // none for a single tile
  const vbTile* tile = nullptr;
  std::int32_t accessMode = VB_ACCESS_READ;
  vbError error{};
  vbTile dummyTile;
  std::uint64_t dummyPixel = 0;
  std::int32_t lockPolicy = VB_LOCKPOLICY_NONE;
  vbDetail::TileLock<vbTile> tileLock, gridLock;
};

}  // namespace lockable

namespace vbDetail {

inline vbError UnlockTile(lockable::vbPixelIterator* it) {
  it->base = it->current = nullptr;
  return it->tileLock.Unlock();
}

// Locks what the policy asks for beside a tile of the grid. If that fails, the lock of the tile itself will do.
inline void LockGrid(lockable::vbPixelIterator* it, std::int32_t index) {
  if (it->lockPolicy == lockable::VB_LOCKPOLICY_NONE || it->gridLock.Holds(&it->grid->tiles[index])) return;
  const std::span tiles = TilesOf(*it->grid);
  const std::int32_t columns = it->grid->columns;
  const bool isRow = it->lockPolicy == lockable::VB_LOCKPOLICY_TILEROW;
  it->gridLock.Lock(isRow ? tiles.subspan(index / columns * columns, columns) : tiles, it->accessMode);
}

}  // namespace vbDetail

namespace lockable {

inline vbError vbIteratorResetDummyTile(vbPixelIterator* it) {
  it->dummyTile = {.channelDetails = VB_CHANNELS_ONE, .memory = reinterpret_cast<std::intptr_t>(&it->dummyPixel)};
  return vbSetExternalMemoryHooks(&it->dummyTile);
}
inline vbError vbIteratorFail(vbPixelIterator* it, vbError error) {
  vbDetail::UnlockTile(it);
  vbIteratorResetDummyTile(it);
  it->grid = nullptr;
  it->tile = &it->dummyTile;
  vbDetail::Describe(it->dummyTile, it);
  it->base = it->current = reinterpret_cast<std::byte*>(&it->dummyPixel);
  return it->error = error;
}

// Ends all locks before the iterator itself does, and tells whether that failed.
inline vbError vbReleasePixelIterator(vbPixelIterator* it) {
  const vbError error = it->gridLock.Unlock(), last = vbDetail::UnlockTile(it);
  return error ? error : last;
}

// Turn to a tile or to the first one of a grid, and lock nothing: vbIteratorMoveTo does, with the access mode that was
// given last, at first to read.
inline vbError vbGetPixelIterator(vbPixelIterator* it, const vbTile* tile) {
  vbDetail::UnlockTile(it);
  it->tile = tile;
  it->error = VB_ERROR_NONE;
  return vbDetail::Describe(*tile, it) ? vbIteratorFail(it, VB_ERROR_UNKNOWN_CHANNELS) : VB_ERROR_NONE;
}
inline vbError vbIteratorSetTile(vbPixelIterator* it, const vbTile* tile, std::int32_t accessMode) {
  if (!it->gridLock.Holds(tile)) it->gridLock.Unlock();  // it belongs to another grid
  if (tile != it->tile || accessMode != it->accessMode) vbDetail::UnlockTile(it);
  it->grid = nullptr;
  it->tile = tile;
  it->accessMode = accessMode;
  it->error = VB_ERROR_NONE;
  return vbDetail::Describe(*tile, it) ? vbIteratorFail(it, VB_ERROR_UNKNOWN_CHANNELS) : VB_ERROR_NONE;
}
inline vbError vbIteratorSetGrid(vbPixelIterator* it, const vbTileGrid* grid, std::int32_t accessMode) {
  if (vbDetail::TilesOf(*grid).empty()) return vbIteratorFail(it, VB_ERROR_NOT_FOUND);
  const vbError error = vbIteratorSetTile(it, grid->tiles, accessMode);
  if (!error) it->grid = grid;
  return error;
}
inline vbError vbIteratorSetTileRead(vbPixelIterator* it, const vbTile* tile) {
  return vbIteratorSetTile(it, tile, VB_ACCESS_READ);
}
inline vbError vbIteratorSetGridRead(vbPixelIterator* it, const vbTileGrid* grid) {
  return vbIteratorSetGrid(it, grid, VB_ACCESS_READ);
}

// Gives an iterator its policy, and its own pixel to stand on.
inline void vbInitPixelIterator(vbPixelIterator* it, std::int32_t lockPolicy) {
  vbReleasePixelIterator(it);
  it->lockPolicy = lockPolicy;
  vbIteratorFail(it, VB_ERROR_NONE);
}
// The same, and turn to a tile or to the first one of a grid.
inline vbError vbInitTileIterator(vbPixelIterator* it, const vbTile* tile, std::int32_t accessMode,
                                  std::int32_t lockPolicy) {
  vbInitPixelIterator(it, lockPolicy);
  return vbIteratorSetTile(it, tile, accessMode);
}
inline vbError vbInitTileReadIterator(vbPixelIterator* it, const vbTile* tile, std::int32_t lockPolicy) {
  return vbInitTileIterator(it, tile, VB_ACCESS_READ, lockPolicy);
}
inline vbError vbInitGridIterator(vbPixelIterator* it, const vbTileGrid* grid, std::int32_t accessMode,
                                  std::int32_t lockPolicy) {
  vbInitPixelIterator(it, lockPolicy);
  return vbIteratorSetGrid(it, grid, accessMode);
}
inline vbError vbInitGridReadIterator(vbPixelIterator* it, const vbTileGrid* grid, std::int32_t lockPolicy) {
  return vbInitGridIterator(it, grid, VB_ACCESS_READ, lockPolicy);
}
inline vbError vbInitTileSetIterator(vbPixelIterator* it, const vbTileSet* set, std::int32_t accessMode,
                                     std::int32_t lockPolicy) {
  if (set->kind == VB_TILESET_GRID) return vbInitGridIterator(it, &set->grid, accessMode, lockPolicy);
  if (set->kind == VB_TILESET_TILE) return vbInitTileIterator(it, &set->tile, accessMode, lockPolicy);
  vbInitPixelIterator(it, lockPolicy);
  return vbIteratorFail(it, VB_ERROR_NOT_FOUND);
}

// Lock the tile, and go to the position or to the nearest pixel.
inline vbError vbIteratorLockTile(vbPixelIterator* it) {
  if (it->tile != &it->dummyTile) {
    if (!it->tileLock.Holds(it->tile) || !it->tile->data)  // the record may have become another tile
      if (const vbError error = it->tileLock.Lock({it->tile, 1}, it->accessMode)) return vbIteratorFail(it, error);
    it->base = it->tile->data;
  }
  vbIteratorUpdateAddress(it);
  return VB_ERROR_NONE;
}
inline vbError vbIteratorSwitchTile(vbPixelIterator* it, const vbTile* tile) {
  if (it->tile != tile)
    if (const vbError error = vbGetPixelIterator(it, tile)) return error;
  return vbIteratorLockTile(it);
}
// Into the tile of the grid that holds the position, or the nearest pixel of the grid.
inline vbError vbIteratorUpdateTile(vbPixelIterator* it) {
  if (!it->grid) return vbIteratorLockTile(it);
  const vbTileGrid& grid = *it->grid;
  std::int32_t index = 0;
  const vbError error = vbLocateTileInGrid(&grid, vbDetail::Nearest(it->x, grid.x, grid.width),
                                           vbDetail::Nearest(it->y, grid.y, grid.height), &index);
  if (error) return vbIteratorFail(it, error);
  vbDetail::LockGrid(it, index);
  return vbIteratorSwitchTile(it, &grid.tiles[index]);
}

inline void vbIteratorMoveTo(vbPixelIterator* it, std::int32_t x, std::int32_t y) {
  it->x = x;
  it->y = y;
  vbIteratorUpdateTile(it);
}

// Turn to a tile or a grid, and lock the first pixel.
inline vbError vbIteratorBeginTile(vbPixelIterator* it, const vbTile* tile, std::int32_t accessMode) {
  if (const vbError error = vbIteratorSetTile(it, tile, accessMode)) return error;
  it->x = tile->x;
  it->y = tile->y;
  return vbIteratorLockTile(it);
}
inline vbError vbIteratorBeginGrid(vbPixelIterator* it, const vbTileGrid* grid, std::int32_t accessMode) {
  if (const vbError error = vbIteratorSetGrid(it, grid, accessMode)) return error;
  it->x = grid->tiles->x;
  it->y = grid->tiles->y;
  return vbIteratorUpdateTile(it);
}
inline vbError vbIteratorBeginRead(const vbTile* tile, vbPixelIterator* it) {
  return vbIteratorBeginTile(it, tile, VB_ACCESS_READ);
}
inline vbError vbIteratorBeginWrite(const vbTile* tile, vbPixelIterator* it) {
  return vbIteratorBeginTile(it, tile, VB_ACCESS_WRITE);
}

// Put an iterator where another is. It takes a lock of its own on the tile, and holds no others.
inline vbError vbAssignPixelIterator(vbPixelIterator* it, const vbPixelIterator* other) {
  if (it == other) return VB_ERROR_NONE;
  vbInitPixelIterator(it, other->lockPolicy);
  it->dummyPixel = other->dummyPixel;
  it->error = other->error;
  if (!other->tile || other->tile == &other->dummyTile) return other->error;
  it->accessMode = other->accessMode;
  if (const vbError error = vbGetPixelIterator(it, other->tile)) return error;
  it->grid = other->grid;
  it->x = other->x;
  it->y = other->y;
  return other->current ? vbIteratorLockTile(it) : VB_ERROR_NONE;
}
inline vbError vbCopyPixelIterator(vbPixelIterator* it, const vbPixelIterator* other) {
  return vbAssignPixelIterator(it, other);
}

}  // namespace lockable
}  // namespace vey::mirel
