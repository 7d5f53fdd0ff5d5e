#pragma once

#include <immintrin.h>

#include <numeric>

#include "LibVeyMirel/TileViews.h"

// Lockable tiles: their memory is reached through hooks, and their samples have an address only while the tile is
// locked. The first lock maps the memory, the last unlock gives it back.

namespace vey::mirel::lockable {

using namespace mirel;  // all that has no other form here

// What stands for a block of memory; it need not be an address.
using Block = std::intptr_t;

// Hooks that return an error have stored nothing.
struct vbAllocatorHooks {
  vbError (*allocate)(std::int64_t size, void* userData, Block* block, std::uint64_t alignment) = nullptr;
  vbError (*release)(Block block) = nullptr;
  vbError (*map)(Block block, std::int32_t accessMode, std::int64_t* address) = nullptr;
  vbError (*unmap)(Block block) = nullptr;
};

// Memory of the caller's, at the address `block`.
inline vbError vbExternalAllocate(std::int64_t, void*, Block*, std::uint64_t) { return VB_ERROR_NO_MEMORY; }
inline vbError vbExternalMap(Block block, std::int32_t, std::int64_t* address) {
  *address = block;
  return VB_ERROR_NONE;
}
inline vbError vbExternalUnmap(Block) { return VB_ERROR_NONE; }
inline constexpr vbAllocatorHooks vbExternalMemoryHooks{vbExternalAllocate, nullptr, vbExternalMap, vbExternalUnmap};
// Aligned blocks of the heap.
inline vbError vbDefaultAllocate(std::int64_t size, void*, Block* block, std::uint64_t alignment) {
  *block = reinterpret_cast<Block>(_mm_malloc(std::size_t(size), std::size_t(alignment)));
  return *block ? VB_ERROR_NONE : VB_ERROR_NO_MEMORY;
}
inline vbError vbDefaultRelease(Block block) {
  _mm_free(reinterpret_cast<void*>(block));
  return VB_ERROR_NONE;
}
inline constexpr vbAllocatorHooks vbDefaultAllocatorHooks{vbDefaultAllocate, vbDefaultRelease, vbExternalMap,
                                                          vbExternalUnmap};

// Where new tiles get their memory from, unless they are told. The defaults hold as soon as the library is loaded.
inline constinit vbAllocatorHooks allocatorHooks = vbDefaultAllocatorHooks;
inline constinit void* allocatorUserData = nullptr;
inline void vbSetAllocatorHooks(const vbAllocatorHooks* hooks, void* userData) {
  allocatorHooks = *hooks;
  allocatorUserData = userData;
}

struct vbTile {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::int32_t channelStride = 0, rowStride = 0, pixelStride = 0;
  mutable std::int32_t lockCount = 0;
  std::int64_t dataOffset = 0;  // from the start of the memory to the first pixel
  mutable std::int32_t accessMode = 0;
  mutable std::byte* data = nullptr;  // the first pixel, while the tile is locked
  Block memory = 0;
  vbAllocatorHooks hooks;
};

using vbTileGrid = TileGrid<vbTile>;
using vbTileSet = TileSet<vbTile>;

inline vbError vbLockTile(const vbTile* tile, std::int32_t accessMode) {
  std::int64_t address = 0;
  const bool isFirst = tile->lockCount == 0;
  if (isFirst || (accessMode == VB_ACCESS_WRITE && tile->accessMode == VB_ACCESS_READ)) {
    if (const vbError error = tile->hooks.map(tile->memory, accessMode, &address)) return error;
    if (isFirst)
      tile->data = reinterpret_cast<std::byte*>(address + tile->dataOffset);
    else if (const vbError error = tile->hooks.unmap(tile->memory))  // what was mapped for reading
      return error;
    tile->accessMode = accessMode;
  }
  ++tile->lockCount;
  return VB_ERROR_NONE;
}
inline vbError vbUnlockTile(const vbTile* tile) {
  if (tile->lockCount == 0) return VB_ERROR_NONE;
  if (tile->lockCount == 1) {
    if (const vbError error = tile->hooks.unmap(tile->memory)) return error;
    tile->data = nullptr;
  }
  --tile->lockCount;
  return VB_ERROR_NONE;
}

inline vbError vbLockTileGrid(const vbTileGrid* grid, std::int32_t mode) {
  return LockTiles<vbTile>(TilesOf(*grid), mode);
}
inline vbError vbUnlockTileGrid(const vbTileGrid* grid) { return UnlockTiles<vbTile>(TilesOf(*grid)); }

// What the shared code needs of lockable tiles.
inline void MakeView(const vbTile& tile, std::int64_t offset, vbTile* view) {
  if (view != &tile) {  // a tile that becomes a view of itself keeps its memory
    *view = tile;
    view->hooks.release = nullptr;
    view->lockCount = view->accessMode = 0;
  }
  view->dataOffset += offset;
  view->data = nullptr;
}
inline vbError vbReleaseTileMemory(vbTile* tile) {
  try {
    if (tile && tile->hooks.release) tile->hooks.release(tile->memory);
    return VB_ERROR_NONE;
  } catch (...) {
    return VB_ERROR_RELEASE_FAILED;
  }
}
inline void SetMemory(void* memory, vbTile* tile) {
  tile->memory = reinterpret_cast<Block>(memory);
  tile->hooks = vbExternalMemoryHooks;
}

inline vbError AllocateSamples(const vbAllocatorHooks& hooks, void* userData, std::uint64_t alignment, vbTile* tile) {
  const std::int64_t size = vbGetTileByteSize(tile);
  const vbError error = hooks.allocate(size, userData, &tile->memory, std::max<std::uint64_t>(alignment, 1));
  if (error || !tile->memory) return error ? error : VB_ERROR_NO_MEMORY;
  tile->hooks = hooks;
  return VB_ERROR_NONE;
}

inline vbError vbCreateTile(const vbRect* rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                            vbTile** result, std::uint64_t alignment = 32) {
  return vbCreateTileWithHooks(rect, type, details, format, result, &allocatorHooks, allocatorUserData, alignment);
}

inline vbTileGrid MakeHeader(const vbRect& rect, vbSampleType type, vbChannelDetails details, std::int32_t columns,
                             std::int32_t rows, vbGridLayout layout) {
  vbTileGrid grid{.sampleType = type, .channelDetails = details, .columns = columns, .rows = rows, .layout = layout};
  SetRect(rect, &grid);
  return grid;
}
// With the sizes of all columns and rows, which need not fill the rectangle.
inline vbError vbCreateTileGridFromSizes(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                         vbBitmapFormat format, std::span<const std::int32_t> widths,
                                         std::span<const std::int32_t> heights, vbTileGrid** result,
                                         std::uint64_t alignment) {
  const std::int32_t columns = std::int32_t(widths.size()), rows = std::int32_t(heights.size());
  const vbTileGrid header = MakeHeader(*rect, type, details, columns, rows, VB_GRIDLAYOUT_LISTED);
  return CreateGrid(header, result, [&](int row, int column, vbTile* tile) {
    const vbRect part{std::accumulate(widths.begin(), widths.begin() + column, rect->x),
                      std::accumulate(heights.begin(), heights.begin() + row, rect->y), widths[column], heights[row]};
    return MakeTile(part, type, details, format, allocatorHooks, allocatorUserData, alignment, tile);
  });
}
// With tiles of one size. Those of the last column and row are as large as what is left.
inline vbError vbCreateTileGrid(const vbRect* rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                                std::int32_t width, std::int32_t height, vbTileGrid** result, std::uint64_t alignment) {
  if (std::min({width, height, rect->width, rect->height}) < 1) return VB_ERROR_NOT_FOUND;
  const std::int32_t columns = (rect->width - 1) / width + 1, rows = (rect->height - 1) / height + 1;
  const vbTileGrid header = MakeHeader(*rect, type, details, columns, rows, VB_GRIDLAYOUT_REGULAR);
  return CreateGrid(header, result, [&](int row, int column, vbTile* tile) {
    const vbRect whole{rect->x + column * width, rect->y + row * height, width, height},
        part = vbRectIntersection(*rect, whole);
    return MakeTile(part, type, details, format, allocatorHooks, allocatorUserData, alignment, tile);
  });
}
inline vbError vbCreateGridViewOfTile(const vbTile* tile, vbTileGrid** result) {
  const vbTileGrid header =
      MakeHeader(RectOf(*tile), tile->sampleType, tile->channelDetails, 1, 1, VB_GRIDLAYOUT_REGULAR);
  return CreateGrid(header, result, [=](int, int, vbTile* view) { return MakeView(*tile, 0, view), VB_ERROR_NONE; });
}

inline void vbTranslateTileGrid(std::int32_t dx, std::int32_t dy, vbTileGrid* grid) {
  const auto move = [=](auto& record) { record.x += dx, record.y += dy; };
  move(*grid);
  std::ranges::for_each(TilesOf(*grid), move);
}

// Whether the tiles line up in columns and rows, and are of the grid's kind and layout.
inline vbError vbCheckTileGrid(const vbTileGrid* grid) {
  const std::span<const vbTile> tiles = TilesOf(*grid);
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
  // The first and last of derived grids may be cut, and the last of regular ones. The others have one size.
  const int inner = grid->layout == VB_GRIDLAYOUT_DERIVED;
  for (int row = inner; row < grid->rows - 1; ++row)
    for (int column = inner; column < grid->columns - 1; ++column)
      if (at(row, column).width != at(inner, inner).width && at(row, column).height != at(inner, inner).height)
        return VB_ERROR_NO_GRID;
  return VB_ERROR_NONE;
}

}  // namespace vey::mirel::lockable
