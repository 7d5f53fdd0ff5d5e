/*
 * Takes a block from the default hooks through allocate, map, unmap and release, in that order,
 * then asks for more than there is.
 */
#include "LibVeyMirel/AllocatorHooks.h"

#include <gtest/gtest.h>

#include <cstring>

namespace vey::mirel::lockable {
namespace {

TEST(AllocatorHooks, HandOutAlignedMemoryByDefault) {
  vbAllocatorHooks::Block block = 0;
  ASSERT_EQ(allocatorHooks.allocate(1000, nullptr, &block, 256), 0);
  std::int64_t address = 0;
  EXPECT_EQ(allocatorHooks.map(block, 2, &address), 0);
  EXPECT_EQ(address % 256, 0);
  std::memset(reinterpret_cast<void*>(address), 1, 1000);
  EXPECT_EQ(allocatorHooks.unmap(block), 0);
  EXPECT_EQ(allocatorHooks.release(block), 0);

  // A failed allocation reports 5 and leaves the caller's block, here 7, unchanged.
  block = 7;
  EXPECT_EQ(allocatorHooks.allocate(std::int64_t{1} << 60, nullptr, &block, 16), 5);
  EXPECT_EQ(block, 7);
}

}  // namespace
}  // namespace vey::mirel::lockable
