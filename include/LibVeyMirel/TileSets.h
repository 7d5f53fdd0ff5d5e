#pragma once

#include <memory>
#include <new>
#include <span>

#include "LibVeyMirel/TileLayout.h"

// Grids and sets of tiles, and how records are freed.

namespace vey::mirel {
inline namespace vbCommon {

// What a set holds: one tile, one grid, or nothing.
enum : std::int32_t { VB_TILESET_EMPTY = 0, VB_TILESET_TILE = 1, VB_TILESET_GRID = 2 };

// How a tile is locked.
enum : std::int32_t { VB_ACCESS_READ = 1, VB_ACCESS_WRITE = 2 };

}  // namespace vbCommon

namespace vbDetail {

// What a kind of tiles does with its memory: Tiles.h and LockableTiles.h say it.
//
//   Lock(tile, accessMode), Unlock(tile)   while it is locked, `data` is the address of the first pixel
//   Release(tile)                          frees what the tile owns
//   Borrow(tile, offset, view)             makes a view, which begins so many bytes further on
template <class Tile>
struct Memory;

// The tiles of a grid, row by row, or of a set.
auto TilesOf(auto& record) {
  if constexpr (requires { record.kind; }) {
    using Tiles = std::span<std::remove_reference_t<decltype((record.tile))>>;
    return record.kind == VB_TILESET_GRID ? Tiles(TilesOf(record.grid))
                                          : Tiles(&record.tile, record.kind == VB_TILESET_TILE ? 1 : 0);
  } else {
    const bool hasTiles = record.tiles && record.columns > 0 && record.rows > 0;
    return std::span(record.tiles, hasTiles ? std::size_t(record.columns) * record.rows : 0);
  }
}
bool IsEmptySet(const auto& set) { return set.kind != VB_TILESET_TILE && set.kind != VB_TILESET_GRID; }

// Keeps tiles locked until it ends, or until Unlock, which tells whether that failed.
template <class Tile>
class TileLock {
 public:
  TileLock() = default;
  TileLock(const TileLock&) = delete;
  TileLock& operator=(const TileLock&) = delete;
  ~TileLock() {
    while (!tiles_.empty()) {
      try {
        Unlock();
      } catch (...) {  // there may be an exception on its way, and other tiles
      }
    }
  }

  // All of them or, when one fails, none.
  vbError Lock(std::span<const Tile> tiles, std::int32_t accessMode) {
    Unlock();
    for (const Tile& tile : tiles) {
      if (const vbError error = Memory<Tile>::Lock(tile, accessMode)) return Unlock(), error;
      tiles_ = tiles.first(tiles_.size() + 1);
    }
    return VB_ERROR_NONE;
  }
  vbError Unlock() {
    vbError last{};
    while (!tiles_.empty()) {
      const Tile& tile = tiles_.front();
      tiles_ = tiles_.subspan(1);
      last = Memory<Tile>::Unlock(tile);
    }
    return last;
  }
  // Leaves them locked.
  void Release() { tiles_ = {}; }
  bool Holds(const Tile* tile) const { return tile >= tiles_.data() && tile < tiles_.data() + tiles_.size(); }

 private:
  std::span<const Tile> tiles_;
};

// The lower three bits of `flags` tell what may be done with the samples, the others who frees them.
enum : std::uint32_t { kUsage = 7, kWritable = 2, kCreated = 11, kOwned = 8, kBorrowed = 16 };
constexpr bool IsOwner(std::uint32_t flags) { return (flags & (kOwned | kBorrowed)) == kOwned; }

// Releases the memory of all tiles, and returns the first error.
template <class Tile>
vbError ReleaseTiles(std::span<Tile> tiles) {
  vbError first{};
  for (Tile& tile : tiles) {
    const vbError error = Memory<Tile>::Release(&tile);
    if (!first) first = error;
  }
  return first;
}

template <class Tile>
vbError FreeTile(Tile* tile) {
  if (!tile) return VB_ERROR_NONE;
  const vbError error = Memory<Tile>::Release(tile);
  delete tile;
  return error;
}
vbError FreeTileGrid(auto* grid) {
  if (!grid) return VB_ERROR_NONE;
  const vbError error = ReleaseTiles(TilesOf(*grid));
  delete[] grid->tiles;
  delete grid;
  return error;
}
vbError FreeTileSet(auto* set) {
  if (!set) return VB_ERROR_NONE;
  if (IsEmptySet(*set)) return VB_ERROR_NOTHING_TO_FREE;
  const vbError error = ReleaseTiles(TilesOf(*set));
  bool ownsArray = set->kind == VB_TILESET_GRID;
  if constexpr (requires { set->grid.flags; }) ownsArray = ownsArray && IsOwner(set->grid.flags);
  if (ownsArray) delete[] set->grid.tiles;
  delete set;
  return error;
}

}  // namespace vbDetail

inline namespace vbCommon {

// Frees a tile by itself: vbTilePointer<vbTile> owner(tile).
struct vbTileFreer {
  void operator()(auto* tile) const { vbDetail::FreeTile(tile); }
};
template <class Tile>
using vbTilePointer = std::unique_ptr<Tile, vbTileFreer>;

// Forget what a record holds, and free nothing.
template <class Tile>
vbError vbClearTile(Tile* tile) {
  Tile empty{};
  if constexpr (!vbDetail::IsLockable<Tile>) empty.release = tile->release;
  *tile = empty;
  return VB_ERROR_NONE;
}
vbError vbClearTileGrid(auto* grid) {
  *grid = {};
  return VB_ERROR_NONE;
}
vbError vbClearTileSet(auto* set) {
  if (set->kind == VB_TILESET_TILE) vbClearTile(&set->tile);
  if (set->kind == VB_TILESET_GRID) vbClearTileGrid(&set->grid);
  set->kind = VB_TILESET_EMPTY;
  return VB_ERROR_NONE;
}

// Where in `tiles` the one lies that holds a pixel. Those of a column begin and end together, as do those of a row.
vbError vbLocateTileInGrid(const auto* grid, std::int32_t x, std::int32_t y, std::int32_t* index) {
  if (vbDetail::TilesOf(*grid).empty() || !vbDetail::IsInside(*grid, x, y)) return VB_ERROR_OUTSIDE_GRID;
  if constexpr (requires { grid->layout; })
    if (grid->layout < 1 || grid->layout > 3) return VB_ERROR_NOT_FOUND;
  int column = 0, row = 0;
  const auto* tile = grid->tiles;
  for (; column < grid->columns && x >= std::int64_t{tile->x} + tile->width; ++tile) ++column;
  tile = grid->tiles;
  for (; row < grid->rows && y >= std::int64_t{tile->y} + tile->height; tile += grid->columns) ++row;
  if (column == grid->columns || row == grid->rows) return VB_ERROR_NOT_FOUND;
  *index = row * grid->columns + column;
  return VB_ERROR_NONE;
}

}  // namespace vbCommon

namespace vbDetail {

// Hands out a new record, once `fill` has given it its members.
template <class Record, class Fill>
vbError CreateRecord(Record** result, const Fill& fill) {
  std::unique_ptr<Record> record(new (std::nothrow) Record());
  if (!record) return VB_ERROR_NO_MEMORY;
  if (const vbError error = fill(record.get())) return error;
  *result = record.release();
  return VB_ERROR_NONE;
}
// A grid with the members of `header`. `fill` gets each tile, with its row and column. When it fails, nothing is left
// of the tiles before.
template <class Grid, class Fill>
vbError CreateGrid(const Grid& header, Grid** result, const Fill& fill) {
  const std::size_t columns = std::max(header.columns, 0), count = std::max(header.rows, 0) * columns;
  std::unique_ptr<Grid, decltype(&FreeTileGrid<Grid>)> grid(new (std::nothrow) Grid(header), FreeTileGrid);
  if (!grid) return VB_ERROR_NO_MEMORY;
  grid->tiles = new (std::nothrow) std::remove_pointer_t<decltype(header.tiles)>[count]();
  if (!grid->tiles) return VB_ERROR_NO_MEMORY;
  for (std::size_t i = 0; i < count; ++i)
    if (const vbError error = fill(int(i / columns), int(i % columns), &grid->tiles[i])) return error;
  *result = grid.release();
  return VB_ERROR_NONE;
}

}  // namespace vbDetail
}  // namespace vey::mirel
