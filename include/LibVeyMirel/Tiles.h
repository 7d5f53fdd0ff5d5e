#pragma once

#include "LibVeyMirel/TileSets.h"

// Plain tiles: their samples have an address for as long as they live. Emendo/VeyMirel.h has their record.

namespace vey::mirel {

struct vbTileGrid {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::uint32_t flags = 0;
  std::int32_t columns = 0, rows = 0;
  vbTile* tiles = nullptr;  // row by row
};

struct vbTileSet {
  std::int32_t kind = VB_TILESET_EMPTY;  // which of them it holds
  vbTile tile{};
  vbTileGrid grid{};
};

struct vbAllocatorHooks {
  void* (*allocate)(std::int64_t size, void* user);
  void (*release)(void* memory);
};
inline void* vbDefaultAllocate(std::int64_t size, void*) { return std::malloc(std::size_t(size)); }
inline void vbDefaultRelease(void* memory) { std::free(memory); }
inline constexpr vbAllocatorHooks vbDefaultAllocatorHooks{vbDefaultAllocate, vbDefaultRelease};

template <>
struct vbDetail::Memory<vbTile> {
  static vbError Lock(const vbTile&, std::int32_t) { return VB_ERROR_NONE; }
  static vbError Unlock(const vbTile&) { return VB_ERROR_NONE; }
  static vbError Release(vbTile* tile) {
    if (tile->data && IsOwner(tile->flags)) tile->release(tile->data);
    tile->data = nullptr;
    return VB_ERROR_NONE;
  }
  static void Borrow(const vbTile& tile, std::int64_t offset, vbTile* view) {
    *view = tile;
    view->flags = (tile.flags & kUsage) | kBorrowed;
    view->data = static_cast<std::byte*>(tile.data) + offset;
  }
};

// Free a record, and the memory that it owns. Null is fine.
inline vbError vbFreeTile(vbTile* tile) { return vbDetail::FreeTile(tile); }
inline vbError vbFreeTileGrid(vbTileGrid* grid) { return vbDetail::FreeTileGrid(grid); }
inline vbError vbFreeTileSet(vbTileSet* set) { return vbDetail::FreeTileSet(set); }

// A tile for samples that the caller has already: point `data` at the first.
inline vbError vbCreateTileDescriptor(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                      vbBitmapFormat format, vbTile** result) {
  return vbDetail::CreateRecord(result, [=](vbTile* tile) {
    tile->bitmapFormat = format;
    return vbDetail::DescribeTile(*rect, type, details, format, 1, tile);
  });
}

// A tile with memory of its own, which may hold anything, for the caller to free.
inline vbError vbCreateTileWithHooks(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                     vbBitmapFormat format, vbTile** result, const vbAllocatorHooks* hooks,
                                     void* user) {
  vbTile* created = nullptr;
  if (const vbError error = vbCreateTileDescriptor(rect, type, details, format, &created)) return error;
  vbTilePointer<vbTile> tile(created);
  const std::int64_t size = vbGetTileByteSize(created);
  if (vbDetail::CanAllocate(size)) tile->data = hooks->allocate(size, user);
  if (!tile->data) return VB_ERROR_NO_MEMORY;
  tile->flags = vbDetail::kCreated;
  tile->release = hooks->release;
  *result = tile.release();
  return VB_ERROR_NONE;
}
inline vbError vbCreateTile(const vbRect* rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                            vbTile** result) {
  return vbCreateTileWithHooks(rect, type, details, format, result, &vbDefaultAllocatorHooks, nullptr);
}

}  // namespace vey::mirel
