#pragma once

#include <memory>
#include <new>
#include <span>
#include <variant>

#include "LibVeyMirel/TileLayout.h"

// How the records of tiles, grids and sets are made and freed. `AllocateSamples` and `vbReleaseTileMemory` of each kind
// of tiles do what their memory needs.

namespace vey::mirel {

// The lower three bits of `flags` tell what may be done with the samples, the others who frees them.
enum : std::uint32_t { kUsage = 7, kWritable = 2, kCreated = 11, kOwned = 8, kBorrowed = 16 };
constexpr bool IsOwner(std::uint32_t flags) { return (flags & (kOwned | kBorrowed)) == kOwned; }

enum vbGridLayout : std::int32_t {
  VB_GRIDLAYOUT_NONE = 0,
  VB_GRIDLAYOUT_LISTED = 1,
  VB_GRIDLAYOUT_DERIVED = 2,  // a part of a regular one, or turned round
  VB_GRIDLAYOUT_REGULAR = 3,  // tiles of one size, but for those of the last column and row
};
template <class Tile>
struct TileGrid {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::uint32_t flags = 0;  // for plain tiles
  std::int32_t columns = 0, rows = 0;
  vbGridLayout layout{};  // for lockable ones
  Tile* tiles = nullptr;  // row by row
};

// One tile, one grid, or nothing.
template <class Tile>
using TileSet = std::variant<std::monostate, Tile, TileGrid<Tile>>;
bool IsEmptySet(const auto& record) {
  if constexpr (requires { record.index(); }) return record.index() == 0;
  return false;
}

// The tiles of a grid, row by row, of a set, or a tile alone.
auto TilesOf(auto& record) {
  if constexpr (requires { record.index(); }) {
    auto* const tile = std::get_if<1>(&record);
    auto* const grid = std::get_if<2>(&record);
    return grid ? std::span<std::remove_pointer_t<decltype(tile)>>(TilesOf(*grid)) : std::span(tile, tile ? 1 : 0);
  } else if constexpr (requires { record.tiles; }) {
    const bool hasTiles = record.tiles && record.columns > 0 && record.rows > 0;
    return std::span(record.tiles, hasTiles ? std::size_t(record.columns) * record.rows : 0);
  } else {
    return std::span(&record, 1);
  }
}

template <class Tile>
vbError UnlockTiles(std::span<const Tile> tiles) {
  vbError last{};
  for (const Tile& tile : tiles) last = vbUnlockTile(&tile);
  return last;
}
// All tiles or, when one fails, none.
template <class Tile>
vbError LockTiles(std::span<const Tile> tiles, std::int32_t accessMode) {
  std::size_t locked = 0;
  vbError error{};
  try {
    while (locked < tiles.size() && !(error = vbLockTile(&tiles[locked], accessMode))) ++locked;
  } catch (...) {
    UnlockTiles(tiles.first(locked));
    throw;
  }
  if (error) UnlockTiles(tiles.first(locked));
  return error;
}

// Releases the memory of all tiles, and returns the first error.
template <class Tile>
vbError ReleaseTiles(std::span<Tile> tiles) {
  vbError first{};
  for (Tile& tile : tiles) {
    const vbError error = vbReleaseTileMemory(&tile);
    if (!first) first = error;
  }
  return first;
}
vbError vbFreeTile(auto* tile) {
  const vbError error = vbReleaseTileMemory(tile);
  delete tile;
  return error;
}
template <class Tile>
using TilePointer = std::unique_ptr<Tile, decltype(&vbFreeTile<Tile>)>;

template <class Tile>
vbError vbFreeTileGrid(TileGrid<Tile>* grid) {
  if (!grid) return VB_ERROR_NONE;
  const vbError error = ReleaseTiles(TilesOf(*grid));
  delete[] grid->tiles;
  delete grid;
  return error;
}
template <class Tile>
vbError vbFreeTileSet(TileSet<Tile>* set) {
  if (!set) return VB_ERROR_NONE;
  if (IsEmptySet(*set)) return VB_ERROR_NOTHING_TO_FREE;
  const vbError error = ReleaseTiles(TilesOf(*set));
  const auto* const grid = std::get_if<TileGrid<Tile>>(set);
  if (grid && (IsLockable<Tile> || IsOwner(grid->flags))) delete[] grid->tiles;
  delete set;
  return error;
}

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
template <class Tile, class Fill>
vbError CreateGrid(const TileGrid<Tile>& header, TileGrid<Tile>** result, const Fill& fill) {
  std::unique_ptr<TileGrid<Tile>, decltype(&vbFreeTileGrid<Tile>)> grid(new (std::nothrow) TileGrid<Tile>(header),
                                                                        vbFreeTileGrid);
  if (!grid) return VB_ERROR_NO_MEMORY;
  const std::size_t columns = std::max(header.columns, 0), rows = std::max(header.rows, 0);
  grid->tiles = new (std::nothrow) Tile[rows * columns]();
  if (!grid->tiles) return VB_ERROR_NO_MEMORY;
  for (std::size_t i = 0; i < rows * columns; ++i)
    if (const vbError error = fill(int(i / columns), int(i % columns), &grid->tiles[i])) return error;
  *result = grid.release();
  return VB_ERROR_NONE;
}

// Gives a new tile its members, and memory of its own that may hold anything. Rows start at multiples of the alignment.
vbError MakeTile(const vbRect& rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                 const auto& hooks, void* userData, std::uint64_t alignment, auto* tile) {
  const vbError error = DescribeTile(rect, type, details, format, alignment, tile);
  return error ? error : AllocateSamples(hooks, userData, alignment, tile);
}
template <class Tile, class Hooks>
vbError vbCreateTileWithHooks(const vbRect* rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                              Tile** result, const Hooks* hooks, void* userData, std::uint64_t alignment = 1) {
  return CreateRecord(
      result, [=](Tile* tile) { return MakeTile(*rect, type, details, format, *hooks, userData, alignment, tile); });
}

// Where in `tiles` the one lies that holds a pixel. Those of a column begin and end together, as do those of a row.
template <class Tile>
vbError vbLocateTileInGrid(const TileGrid<Tile>* grid, std::int32_t x, std::int32_t y, std::int32_t* index) {
  const vbRect pixel{x, y, 1, 1};
  if (TilesOf(*grid).empty() || vbRectIntersection(*grid, pixel) != pixel) return VB_ERROR_OUTSIDE_GRID;
  if (IsLockable<Tile> && (grid->layout < 1 || grid->layout > 3)) return VB_ERROR_NOT_FOUND;
  int column = 0, row = 0;
  const Tile* tile = grid->tiles;
  for (; column < grid->columns && x >= tile->x + tile->width; ++tile) ++column;
  tile = grid->tiles;
  for (; row < grid->rows && y >= tile->y + tile->height; tile += grid->columns) ++row;
  if (column == grid->columns || row == grid->rows) return VB_ERROR_NOT_FOUND;
  *index = row * grid->columns + column;
  return VB_ERROR_NONE;
}

}  // namespace vey::mirel
