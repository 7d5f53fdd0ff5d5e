/*
 * Supplies what the templates for records, grids and views call for each kind of tile, here for
 * samples at a fixed address. Creation describes the layout first; then `AllocateSamples` takes
 * memory of that size and stores the matching release function in the tile. `vbReleaseTileMemory`
 * calls it later if the flags name the tile as the owner.
 */
#pragma once

#include "LibVeyMirel/TileViews.h"

// Plain tiles: their samples have an address for as long as they live.

namespace vey::mirel {

using vbTileGrid = TileGrid<vbTile>;
using vbTileSet = TileSet<vbTile>;

// `user` reaches `allocate` alone, so `release` must manage with the pointer.
struct vbAllocatorHooks {
  void* (*allocate)(std::int64_t size, void* user);
  void (*release)(void* memory);
};
inline void* vbDefaultAllocate(std::int64_t size, void*) { return std::malloc(std::size_t(size)); }
inline void vbDefaultRelease(void* memory) { std::free(memory); }
inline constexpr vbAllocatorHooks vbDefaultAllocatorHooks{vbDefaultAllocate, vbDefaultRelease};

// What the shared code needs of plain tiles.
inline vbError vbLockTile(const vbTile*, std::int32_t) { return VB_ERROR_NONE; }
inline vbError vbUnlockTile(const vbTile*) { return VB_ERROR_NONE; }
inline void SetMemory(void* memory, vbTile* tile) { tile->data = memory; }
inline void MakeView(const vbTile& tile, std::int64_t offset, vbTile* view) {
  *view = tile;
  view->flags = (tile.flags & kUsage) | kBorrowed;
  view->data = static_cast<std::byte*>(tile.data) + offset;
}
inline vbError vbReleaseTileMemory(vbTile* tile) {
  if (tile && tile->data && IsOwner(tile->flags)) tile->release(tile->data);
  // Cleared for borrowed tiles too; a second release then finds nothing to free.
  if (tile) tile->data = nullptr;
  return VB_ERROR_NONE;
}

inline vbError AllocateSamples(const vbAllocatorHooks& hooks, void* userData, std::uint64_t, vbTile* tile) {
  // The size comes from the tile's layout, so `DescribeTile` must have run before.
  tile->data = hooks.allocate(vbGetTileByteSize(tile), userData);
  // Set even when the allocation failed: the null `data` then keeps `release` from being called.
  tile->flags = kCreated;
  tile->release = hooks.release;
  return tile->data ? VB_ERROR_NONE : VB_ERROR_NO_MEMORY;
}

inline vbError vbCreateTile(const vbRect* rect, vbSampleType type, vbChannelDetails details, vbBitmapFormat format,
                            vbTile** result) {
  return vbCreateTileWithHooks(rect, type, details, format, result, &vbDefaultAllocatorHooks, nullptr);
}

// A tile for the caller's own samples, to which it points `data`.
inline vbError vbCreateTileDescriptor(const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                      vbBitmapFormat format, vbTile** out) {
  return CreateRecord(out, [=](vbTile* tile) { return DescribeTile(*rect, type, details, format, 1, tile); });
}

}  // namespace vey::mirel
