#pragma once

#include <mm_malloc.h>

#include <bit>
#include <numeric>

#include "LibVeyMirel/TileSets.h"

// Lockable tiles: their memory is reached through hooks, and their samples have an address only while the tile is
// locked. The first lock maps the memory, the last unlock gives it back.
//
// A tile counts its locks, so that only one thread at a time may use it, even to read. Threads that share samples need
// a view each (TileViews.h).

namespace vey::mirel::lockable {

using namespace vbCommon;
using mirel::vbError, mirel::vbSampleType, mirel::vbSampleTypeFromType_v, mirel::vbChannelDetails,
    mirel::vbBitmapFormat;
using enum vbError;
using enum vbChannelDetails;
using enum vbBitmapFormat;

// A block stands for memory; it need not be an address. It may be mapped several times at once, by several threads, and
// keeps its address until the last unmap. Hooks return a vbError; with one, they have stored nothing.
struct vbAllocatorHooks {
  std::int32_t (*allocate)(std::int64_t size, void* userData, std::intptr_t* block, std::uint64_t alignment) = nullptr;
  std::int32_t (*release)(std::intptr_t block) = nullptr;
  std::int32_t (*map)(std::intptr_t block, std::int32_t accessMode, std::int64_t* address) = nullptr;
  std::int32_t (*unmap)(std::intptr_t block) = nullptr;
};

// Memory of the caller's, at the address `block`.
inline std::int32_t vbExternalAllocate(std::int64_t, void*, std::intptr_t*, std::uint64_t) {
  return VB_ERROR_NO_MEMORY;
}
inline std::int32_t vbExternalRelease(std::intptr_t) { return VB_ERROR_NONE; }
inline std::int32_t vbExternalMap(std::intptr_t block, std::int32_t, std::int64_t* address) {
  *address = block;
  return VB_ERROR_NONE;
}
inline std::int32_t vbExternalUnmap(std::intptr_t) { return VB_ERROR_NONE; }
inline constexpr vbAllocatorHooks vbExternalMemoryHooks{vbExternalAllocate, vbExternalRelease, vbExternalMap,
                                                        vbExternalUnmap};
// Aligned blocks of the heap.
inline std::int32_t vbDefaultAllocate(std::int64_t size, void*, std::intptr_t* block, std::uint64_t alignment) {
  void* const memory = _mm_malloc(std::size_t(size), std::size_t(alignment));
  if (!memory) return VB_ERROR_NO_MEMORY;
  *block = reinterpret_cast<std::intptr_t>(memory);
  return VB_ERROR_NONE;
}
inline std::int32_t vbDefaultRelease(std::intptr_t block) {
  _mm_free(reinterpret_cast<void*>(block));
  return VB_ERROR_NONE;
}
inline constexpr auto vbDefaultMap = vbExternalMap;
inline constexpr auto vbDefaultUnmap = vbExternalUnmap;
inline constexpr vbAllocatorHooks vbDefaultAllocatorHooks{vbDefaultAllocate, vbDefaultRelease, vbDefaultMap,
                                                          vbDefaultUnmap};

struct vbTile {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::int32_t channelStride = 0, rowStride = 0, pixelStride = 0;
  mutable std::int32_t lockCount = 0;
  std::int64_t dataOffset = 0;  // from the start of the memory to the first pixel
  mutable std::int32_t accessMode = 0;
  mutable std::byte* data = nullptr;  // the first pixel, while the tile is locked
  std::intptr_t memory = 0;           // the block
  vbAllocatorHooks hooks{};
};

enum : std::int32_t {
  VB_GRIDLAYOUT_NONE = 0,
  VB_GRIDLAYOUT_LISTED = 1,
  VB_GRIDLAYOUT_DERIVED = 2,  // a part of a regular one, or turned round
  VB_GRIDLAYOUT_REGULAR = 3,  // tiles of one size, but for those of the last column and row
};
struct vbTileGrid {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::int32_t columns = 0, rows = 0;
  std::int32_t layout = VB_GRIDLAYOUT_NONE;
  vbTile* tiles = nullptr;  // row by row
};

struct vbTileSet {
  std::int32_t kind = VB_TILESET_EMPTY;  // which of them it holds
  vbTile tile{};
  vbTileGrid grid{};
};

inline vbError vbLockTile(const vbTile* tile, std::int32_t accessMode) {
  std::int64_t address = 0;
  const bool isFirst = tile->lockCount == 0;
  if (isFirst || (accessMode == VB_ACCESS_WRITE && tile->accessMode == VB_ACCESS_READ)) {
    if (const std::int32_t error = tile->hooks.map(tile->memory, accessMode, &address)) return vbError(error);
    if (isFirst)
      tile->data = reinterpret_cast<std::byte*>(address + tile->dataOffset);
    else if (const std::int32_t error = tile->hooks.unmap(tile->memory))  // what was mapped for reading
      return vbError(error);
    tile->accessMode = accessMode;
  }
  ++tile->lockCount;
  return VB_ERROR_NONE;
}
inline vbError vbUnlockTile(const vbTile* tile) {
  if (tile->lockCount == 0) return VB_ERROR_NONE;
  if (tile->lockCount == 1) {
    if (const std::int32_t error = tile->hooks.unmap(tile->memory)) return vbError(error);
    tile->data = nullptr;
  }
  --tile->lockCount;
  return VB_ERROR_NONE;
}

// For a record without memory of its own, which it would lose: its samples are the caller's, at the address in
// `memory`.
inline vbError vbSetExternalMemoryHooks(vbTile* tile) {
  tile->hooks = vbExternalMemoryHooks;
  return VB_ERROR_NONE;
}

// Frees the samples alone. vbFreeTile frees them with their record: call one of the two, not both.
inline vbError vbReleaseTileMemory(vbTile* tile) {
  try {
    if (tile && tile->hooks.release) tile->hooks.release(tile->memory);
    return VB_ERROR_NONE;
  } catch (...) {
    return VB_ERROR_RELEASE_FAILED;
  }
}

}  // namespace vey::mirel::lockable

namespace vey::mirel::vbDetail {

template <>
struct Memory<lockable::vbTile> {
  using Tile = lockable::vbTile;
  static vbError Lock(const Tile& tile, std::int32_t accessMode) { return vbLockTile(&tile, accessMode); }
  static vbError Unlock(const Tile& tile) { return vbUnlockTile(&tile); }
  static vbError Release(Tile* tile) { return vbReleaseTileMemory(tile); }
  static void Borrow(const Tile& tile, std::int64_t offset, Tile* view) {
    if (view != &tile) {  // a tile that becomes a view of itself keeps its memory
      *view = tile;
      view->hooks.allocate = lockable::vbExternalAllocate;
      view->hooks.release = lockable::vbExternalRelease;
      view->lockCount = view->accessMode = 0;
    }
    view->dataOffset += offset;
    view->data = nullptr;
  }
};

// Where new tiles get their memory from, unless they are told. The defaults hold as soon as the library is loaded.
inline constinit lockable::vbAllocatorHooks libraryHooks = lockable::vbDefaultAllocatorHooks;
inline constinit void* libraryUserData = nullptr;

inline vbError MakeTile(const vbRect& rect, vbSampleType type, vbChannelDetails details, std::int32_t format,
                        const lockable::vbAllocatorHooks& hooks, void* userData, std::uint64_t alignment,
                        lockable::vbTile* tile) {
  if (const vbError error = DescribeTile(rect, type, details, format, alignment, tile)) return error;
  const std::int64_t size = vbGetTileByteSize(tile);
  if (!CanAllocate(size)) return VB_ERROR_NO_MEMORY;
  const std::int32_t error = hooks.allocate(size, userData, &tile->memory, std::max<std::uint64_t>(alignment, 1));
  if (error || !tile->memory) return error ? vbError(error) : VB_ERROR_NO_MEMORY;
  tile->hooks = hooks;
  return VB_ERROR_NONE;
}

inline lockable::vbTileGrid MakeHeader(const vbRect& rect, vbSampleType type, vbChannelDetails details,
                                       std::int32_t columns, std::int32_t rows, std::int32_t layout) {
  return {rect.x, rect.y, rect.width, rect.height, type, details, columns, rows, layout};
}

}  // namespace vey::mirel::vbDetail

namespace vey::mirel::lockable {

// Free a record, and the memory that it owns. Null is fine.
inline vbError vbFreeTile(vbTile* tile) { return vbDetail::FreeTile(tile); }
inline vbError vbFreeTileGrid(vbTileGrid* grid) { return vbDetail::FreeTileGrid(grid); }
inline vbError vbFreeTileSet(vbTileSet* set) { return vbDetail::FreeTileSet(set); }

// All tiles or, when one fails, none.
inline vbError vbLockTileGrid(const vbTileGrid* grid, std::int32_t accessMode) {
  vbDetail::TileLock<vbTile> lock;
  const vbError error = lock.Lock(vbDetail::TilesOf(*grid), accessMode);
  lock.Release();
  return error;
}
inline vbError vbUnlockTileGrid(const vbTileGrid* grid) {
  vbError last{};
  for (const vbTile& tile : vbDetail::TilesOf(*grid)) last = vbUnlockTile(&tile);
  return last;
}

// For all tiles that are created without hooks of their own from now on. At first these are vbDefaultAllocatorHooks.
// No other thread may create any meanwhile.
inline void vbSetAllocatorHooks(const vbAllocatorHooks* hooks, void* userData) {
  vbDetail::libraryHooks = *hooks;
  vbDetail::libraryUserData = userData;
}

// A tile with memory of its own, which may hold anything, for the caller to free. Its rows start at multiples of the
// alignment, which is a power of two for the default hooks.
inline vbError vbCreateTileWithHooks(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                     std::int32_t format, vbTile** result, const vbAllocatorHooks* hooks,
                                     void* userData, std::uint64_t alignment) {
  return vbDetail::CreateRecord(result, [=](vbTile* tile) {
    return vbDetail::MakeTile(*rect, type, details, format, *hooks, userData, alignment, tile);
  });
}
inline vbError vbCreateTile(const vbRect* rect, vbSampleType type, vbChannelDetails details, std::int32_t format,
                            vbTile** result, std::uint64_t alignment = 32) {
  return vbCreateTileWithHooks(rect, type, details, format, result, &vbDetail::libraryHooks, vbDetail::libraryUserData,
                               alignment);
}

// With the sizes of all columns and rows, which need not fill the rectangle.
inline vbError vbCreateTileGridFromSizes(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                         std::int32_t format, const std::int32_t* widths, std::int32_t columns,
                                         const std::int32_t* heights, std::int32_t rows, vbTileGrid** result,
                                         std::uint64_t alignment) {
  const vbTileGrid header = vbDetail::MakeHeader(*rect, type, details, columns, rows, VB_GRIDLAYOUT_LISTED);
  return vbDetail::CreateGrid(header, result, [&](int row, int column, vbTile* tile) {
    const vbRect part{std::accumulate(widths, widths + column, rect->x),
                      std::accumulate(heights, heights + row, rect->y), widths[column], heights[row]};
    return vbDetail::MakeTile(part, type, details, format, vbDetail::libraryHooks, vbDetail::libraryUserData, alignment,
                              tile);
  });
}
// With tiles of one size. Those of the last column and row are as large as what is left.
inline vbError vbCreateTileGrid(const vbRect* rect, vbSampleType type, vbChannelDetails details, std::int32_t format,
                                std::int32_t width, std::int32_t height, vbTileGrid** result, std::uint64_t alignment) {
  if (std::min({width, height, rect->width, rect->height}) < 1) return VB_ERROR_NOT_FOUND;
  const std::int32_t columns = (rect->width - 1) / width + 1, rows = (rect->height - 1) / height + 1;
  const vbTileGrid header = vbDetail::MakeHeader(*rect, type, details, columns, rows, VB_GRIDLAYOUT_REGULAR);
  return vbDetail::CreateGrid(header, result, [&](int row, int column, vbTile* tile) {
    const vbRect part = vbDetail::PartInside(*rect, {rect->x + column * width, rect->y + row * height, width, height});
    return vbDetail::MakeTile(part, type, details, format, vbDetail::libraryHooks, vbDetail::libraryUserData, alignment,
                              tile);
  });
}

// The set and the tile then share one memory, which only one of them may release.
inline vbError vbCreateTileSetFromTile(const vbTile* tile, vbTileSet** result) {
  return vbDetail::CreateRecord(result, [=](vbTileSet* set) {
    set->kind = VB_TILESET_TILE;
    set->tile = *tile;
    return VB_ERROR_NONE;
  });
}

inline void vbTranslateTileGrid(std::int32_t dx, std::int32_t dy, vbTileGrid* grid) {
  const auto move = [=](auto& record) { record.x += dx, record.y += dy; };
  move(*grid);
  for (vbTile& tile : vbDetail::TilesOf(*grid)) move(tile);
}

// Whether the tiles line up in columns and rows, and are of the grid's kind and layout.
inline vbError vbCheckTileGrid(const vbTileGrid* grid) {
  const std::span<const vbTile> tiles = vbDetail::TilesOf(*grid);
  if (tiles.empty()) return VB_ERROR_NO_GRID;
  for (const vbTile& tile : tiles) {
    if (tile.sampleType != grid->sampleType) return VB_ERROR_UNKNOWN_SAMPLE_TYPE;
    if (tile.channelDetails != grid->channelDetails) return VB_ERROR_UNKNOWN_CHANNELS;
  }
  const auto at = [&](int row, int column) -> const vbTile& { return tiles[row * grid->columns + column]; };
  for (int row = 0; row < grid->rows; ++row)
    for (int column = 0; column < grid->columns; ++column) {
      const vbTile &tile = at(row, column), &left = at(row, std::max(column - 1, 0)),
                   &above = at(std::max(row - 1, 0), column);
      if (tile.x != above.x || tile.width != above.width || tile.y != left.y || tile.height != left.height ||
          (column > 0 && tile.x != left.x + left.width) || (row > 0 && tile.y != above.y + above.height))
        return VB_ERROR_NO_GRID;
    }
  if (grid->layout == VB_GRIDLAYOUT_NONE) return VB_ERROR_NO_GRID;
  if (grid->layout != VB_GRIDLAYOUT_DERIVED && grid->layout != VB_GRIDLAYOUT_REGULAR) return VB_ERROR_NONE;
  // The first and last of derived grids may be cut, and the last of regular ones. The others have one size. As callers
  // know it, those that differ in width or height alone pass.
  const int inner = grid->layout == VB_GRIDLAYOUT_DERIVED;
  for (int row = inner; row < grid->rows - 1; ++row)
    for (int column = inner; column < grid->columns - 1; ++column)
      if (at(row, column).width != at(inner, inner).width && at(row, column).height != at(inner, inner).height)
        return VB_ERROR_NO_GRID;
  return VB_ERROR_NONE;
}

// 1 where the lowest byte of a sample comes first, otherwise 0.
inline std::int32_t vbGetByteOrder() { return std::endian::native == std::endian::little; }
inline std::int32_t vbProbeByteOrder() { return vbGetByteOrder(); }

}  // namespace vey::mirel::lockable
