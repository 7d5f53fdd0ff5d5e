#pragma once

#include <immintrin.h>

#include <cstdint>

namespace vey::mirel::lockable {

// Where tiles get their memory from. What stands for a block need not be its address: a block is mapped while a tile
// is locked. Every function returns 0, or an error code with nothing stored.
struct vbAllocatorHooks {
  using Block = std::intptr_t;

  std::int32_t (*allocate)(std::int64_t size, void* userData, Block* block, std::uint64_t alignment);
  std::int32_t (*release)(Block block);
  std::int32_t (*map)(Block block, std::int32_t accessMode, std::int64_t* address);
  std::int32_t (*unmap)(Block block);
};

// Aligned blocks of the heap, always mapped.
inline constexpr vbAllocatorHooks vbDefaultAllocatorHooks = {
    .allocate = [](std::int64_t size, void*, vbAllocatorHooks::Block* block, std::uint64_t alignment) -> std::int32_t {
      constexpr std::int32_t kAllocationFailed = 5;
      void* const memory = _mm_malloc(std::size_t(size), std::size_t(alignment));
      if (!memory) return kAllocationFailed;
      *block = reinterpret_cast<vbAllocatorHooks::Block>(memory);
      return 0;
    },
    .release = [](vbAllocatorHooks::Block block) -> std::int32_t {
      _mm_free(reinterpret_cast<void*>(block));
      return 0;
    },
    .map = [](vbAllocatorHooks::Block block, std::int32_t, std::int64_t* address) -> std::int32_t {
      *address = block;
      return 0;
    },
    .unmap = [](vbAllocatorHooks::Block) -> std::int32_t { return 0; },
};

// What new tiles use. It holds the defaults as soon as the library is loaded.
inline constinit vbAllocatorHooks allocatorHooks = vbDefaultAllocatorHooks;

}  // namespace vey::mirel::lockable
