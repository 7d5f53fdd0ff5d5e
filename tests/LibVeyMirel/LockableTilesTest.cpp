/*
 * Takes tiles, grids, views, copies, iterators and histograms through their life, including the
 * failures in between. The TileMemory tests install hooks of their own: the first lock of a tile
 * maps its block and the last unlock unmaps it, so the counters show what is held, and each test
 * must end with nothing mapped. Views share the memory of the grid they come from, so the grid is
 * freed after them. The tests of grid views, grid sizes and histograms use the default hooks and
 * compare samples, filled by formulas, with worked values.
 */
#include "LibVeyMirel/LockableTiles.h"

#include <functional>
#include <stdexcept>

#include "LibVeyMirel/Histogram.h"
#include "LibVeyMirel/PixelIterator.h"
#include "LibVeyMirel/TestTile.h"
#include "LibVeyMirel/TileCopy.h"

namespace vey::mirel::lockable {
namespace {

// Heap memory whose hooks count their calls, and fail when they are told to.
struct TileMemory : testing::Test {
  // Static, because the hooks are plain functions and can't reach a fixture object. mapped is the
  // number of blocks mapped now, maps that of all successful calls so far.
  static inline int mapped, maps, released, allocations;
  // May also throw instead of answering, which makes the map hook throw.
  static inline std::function<bool(std::intptr_t block)> failsToMap;
  static inline bool failsToUnmap, throwsOnUnmap, throwsOnUnmapOnce, throwsOnRelease;
  static constexpr vbAllocatorHooks kHooks{
      .allocate = [](std::int64_t size, void* room, std::intptr_t* block, std::uint64_t alignment) -> std::int32_t {
        // The context of the hooks, if there is one, tells how many allocations succeed. Without
        // it they aren't counted.
        if (room && ++allocations > *static_cast<int*>(room)) return vbError(1001);
        return vbDefaultAllocatorHooks.allocate(size, nullptr, block, alignment);
      },
      .release = [](std::intptr_t block) -> std::int32_t {
        ++released;
        vbDefaultAllocatorHooks.release(block);
        if (throwsOnRelease) throw std::runtime_error("release");
        return VB_ERROR_NONE;
      },
      .map = [](std::intptr_t block, std::int32_t, std::int64_t* address) -> std::int32_t {
        if (failsToMap && failsToMap(block)) return vbError(1002);
        *address = block;
        ++maps, ++mapped;
        return VB_ERROR_NONE;
      },
      .unmap = [](std::intptr_t) -> std::int32_t {
        // The flag for a single failure clears itself, so later calls succeed. After a failure of
        // either kind the block still counts as mapped.
        if (throwsOnUnmap || std::exchange(throwsOnUnmapOnce, false)) throw std::runtime_error("unmap");
        return failsToUnmap ? vbError(1003) : (--mapped, VB_ERROR_NONE);
      }};

  // Counters and switches are static and outlive a test, so each one starts by resetting them.
  void SetUp() override {
    mapped = maps = released = allocations = 0;
    failsToMap = nullptr;
    failsToUnmap = throwsOnUnmap = throwsOnUnmapOnce = throwsOnRelease = false;
    vbSetAllocatorHooks(&kHooks, nullptr);
  }
  void TearDown() override {
    EXPECT_EQ(mapped, 0);  // whatever happened, every lock has ended
    vbSetAllocatorHooks(&vbDefaultAllocatorHooks, nullptr);
  }
};

// Three by two tiles of 4 x 4 pixels, for the caller to free. The last ones are 2 wide and 1 high.
vbTileGrid* NewGrid(vbSampleType type = vbSampleTypeFromType_v<std::uint8_t>) {
  const vbRect rect{100, 50, 10, 5};
  vbTileGrid* grid = nullptr;
  EXPECT_EQ(vbCreateTileGrid(&rect, type, VB_CHANNELS_RGB, VB_BITMAPFORMAT_INTERLEAVED, 4, 4, &grid, 16),
            VB_ERROR_NONE);
  return grid;
}

TEST_F(TileMemory, IsMappedWhileATileIsLocked) {
  const auto tile = NewTile<float, vbTile>({0, 0, 4, 4}, 0x30001);
  // Unlocking a tile that isn't locked succeeds and changes nothing; a count of -1 would spoil the
  // next lock.
  EXPECT_EQ(vbUnlockTile(tile.get()), VB_ERROR_NONE);
  EXPECT_EQ(tile->lockCount, 0);
  vbLockTile(tile.get(), VB_ACCESS_READ);
  vbLockTile(tile.get(), VB_ACCESS_READ);
  EXPECT_EQ(maps, 1);
  vbLockTile(tile.get(), VB_ACCESS_WRITE);  // is mapped once more, for writing
  // The first mapping has been given back, as mapped is still 1, while all three locks count.
  EXPECT_TRUE(maps == 2 && mapped == 1 && tile->lockCount == 3 && tile->accessMode == VB_ACCESS_WRITE);
  // The map hook hands out the block itself as the address.
  EXPECT_EQ(reinterpret_cast<std::intptr_t>(tile->data), tile->memory);
  for (int i = 0; i < 2; ++i) vbUnlockTile(tile.get());
  failsToUnmap = true;
  // When the last unlock fails, the tile keeps its lock and its data, so the call can be repeated.
  EXPECT_EQ(vbUnlockTile(tile.get()), 1003);
  EXPECT_TRUE(tile->data && tile->lockCount == 1);
  failsToUnmap = false;
  EXPECT_EQ(vbUnlockTile(tile.get()), VB_ERROR_NONE);
  EXPECT_FALSE(tile->data);
  failsToMap = [](std::intptr_t) { return true; };
  EXPECT_EQ(vbLockTile(tile.get(), VB_ACCESS_READ), 1002);
  EXPECT_EQ(tile->lockCount, 0);
}

TEST_F(TileMemory, IsReleasedOnce) {
  vbTileGrid* grid = NewGrid();
  EXPECT_TRUE(grid->columns == 3 && grid->rows == 2 && grid->tiles[5].width == 2 && grid->tiles[5].height == 1);
  // Rows of 4 pixels with 3 bytes take 12 bytes, which the grid's alignment rounds up to 16.
  EXPECT_EQ(grid->tiles[4].rowStride, 16);
  vbTileGrid* view = nullptr;
  ASSERT_EQ(vbCreateGridView(grid, &view), VB_ERROR_NONE);
  EXPECT_EQ(view->tiles[5].dataOffset, grid->tiles[5].dataOffset);
  // The view doesn't own the memory it shows, so freeing it releases nothing.
  vbFreeTileGrid(view);
  EXPECT_EQ(released, 0);
  throwsOnRelease = true;
  // An exception from the hook becomes an error code, and doesn't keep the other blocks from being
  // released.
  EXPECT_EQ(vbFreeTileGrid(grid), VB_ERROR_RELEASE_FAILED);
  EXPECT_EQ(released, 6);

  throwsOnRelease = false;
  vbTile* tile = NewTile<float, vbTile>({0, 0, 3, 3}, 0x30001).release();
  vbGetFlippedTile(tile, tile);  // a view of itself keeps its memory
  vbFreeTile(tile);
  EXPECT_EQ(released, 7);
  // Nine tiles are wanted, but only two allocations succeed. The third ends the call with its
  // error, the two blocks are released again (7 + 2 = 9), and grid stays null.
  int room = 2;
  vbSetAllocatorHooks(&kHooks, &room);
  const vbRect rect{0, 0, 30, 30};
  grid = nullptr;
  EXPECT_EQ(
      vbCreateTileGrid(&rect, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, 10, 10, &grid, 0),
      1001);
  EXPECT_EQ(grid, nullptr);
  EXPECT_EQ(released, 9);
  EXPECT_EQ(
      vbCreateTileGrid(&rect, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, 0, 10, &grid, 1),
      VB_ERROR_NOT_FOUND);
}

TEST_F(TileMemory, IsUnlockedWhenACopyFails) {
  const vbRect rect{0, 0, 4, 4};
  // One destination has the sample type of the source, the other needs a conversion. Both must be
  // unlocked after a failure.
  const auto source = NewTile<std::uint8_t, vbTile>(rect, 0x30001), same = NewTile<std::uint8_t, vbTile>(rect, 0x30001),
             other = NewTile<float, vbTile>(rect, 0x30001);
  for (vbTile* destination : {same.get(), other.get()}) {
    failsToMap = [=](std::intptr_t block) { return block == destination->memory; };
    EXPECT_EQ(vbCopyTileRect(source.get(), nullptr, 0, 0, destination), 1002);
    EXPECT_TRUE(source->lockCount == 0 && destination->lockCount == 0);
    // Now the hook throws instead of returning an error. The exception must pass through the copy,
    // and the source must still be unlocked.
    failsToMap = [=](std::intptr_t block) -> bool {
      return block == destination->memory ? throw std::runtime_error("map") : false;
    };
    EXPECT_THROW(vbCopyTileRect(source.get(), nullptr, 0, 0, destination), std::runtime_error);
    EXPECT_EQ(source->lockCount, 0);
  }
  // The block of the new tile isn't known beforehand, so mapping fails for each block but the
  // source's.
  failsToMap = [&](std::intptr_t block) -> bool {
    return block == source->memory ? false : throw std::runtime_error("map");
  };
  vbTile* copy = nullptr;
  EXPECT_THROW(vbCopyTileRectToNewTile(source.get(), nullptr, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB,
                                       VB_BITMAPFORMAT_PLANAR, &copy),
               std::runtime_error);
  // The unfinished tile was freed on the way out.
  EXPECT_EQ(released, 1);
  failsToMap = nullptr;
  const vbRect left{0, 0, 2, 4};
  maps = 0;
  EXPECT_EQ(vbCopyTileRect(source.get(), &left, 2, 0, source.get()), VB_ERROR_NONE);  // onto another part of itself
  // Once for reading and once for writing, as both locks are on the same tile.
  EXPECT_EQ(maps, 2);

  vbTileSet set, empty;
  set.kind = VB_TILESET_TILE;
  set.tile = *source;
  EXPECT_EQ(vbCopyTileSetRectToTile(&set, nullptr, 0, 0, same.get()), VB_ERROR_NONE);
  EXPECT_EQ(vbCopyTileSetRect(&set, nullptr, 0, 0, &empty), VB_ERROR_NOTHING_TO_COPY);

  vbTileGrid* grid = NewGrid();
  failsToMap = [=](std::intptr_t block) { return block == grid->tiles[2].memory; };
  // Tiles locked before the third one failed must be unlocked again.
  EXPECT_EQ(vbLockTileGrid(grid, VB_ACCESS_READ), 1002);
  EXPECT_EQ(mapped, 0);
  failsToMap = [=](std::intptr_t block) -> bool {
    return block == grid->tiles[2].memory ? throw std::runtime_error("map") : false;
  };
  EXPECT_THROW(vbLockTileGrid(grid, VB_ACCESS_READ), std::runtime_error);
  EXPECT_EQ(mapped, 0);
  failsToMap = [=](std::intptr_t block) { return block == grid->tiles[2].memory; };
  Fill<std::uint8_t>(*source, [](int, int, int) { return 5; });
  const int shift = 100;
  // Shifted, the source covers columns 100 to 103, which is the first tile alone. Tiles that a
  // copy doesn't touch aren't locked, so the failing one does no harm.
  EXPECT_EQ(vbCopyTileRectToTileGrid(source.get(), nullptr, shift, 50, grid), VB_ERROR_NONE);  // misses the third
  EXPECT_EQ(Get<std::uint8_t>(grid->tiles[0], 103, 53, 2), 5);
  failsToMap = nullptr;
  // Brings the 5 of the first tile into the second, to columns 104 to 107.
  EXPECT_EQ(vbCopyTileGridRectToTileGrid(grid, nullptr, 4, 0, grid), VB_ERROR_NONE);
  Fill<std::uint8_t>(*source, [](int, int, int) { return 7; });
  // Pixel (107, 53) lands on (3, 3). The source was filled with 7 before, so a 5 there can only
  // come from the grid.
  EXPECT_EQ(vbCopyTileGridRectToTile(grid, nullptr, -104, -50, source.get()), VB_ERROR_NONE);
  EXPECT_EQ(Get<std::uint8_t>(*source, 3, 3), 5);
  vbFreeTileGrid(grid);
}

TEST_F(TileMemory, MayRefuseToBeUnmappedAfterACopy) {
  const auto source = NewTile<float, vbTile>({0, 0, 4, 4}, 0x30001),
             copy = NewTile<float, vbTile>({0, 0, 4, 4}, 0x30001);
  // Ends the locks that failed unlocks have left, and does nothing to a tile without one.
  const auto unlock = [&] { return vbUnlockTile(source.get()), vbUnlockTile(copy.get()); };
  failsToUnmap = true;
  EXPECT_EQ(vbCopyTileRect(source.get(), nullptr, 0, 0, copy.get()), 1003);
  failsToUnmap = false;
  unlock();

  // The first of two exceptions reaches the caller.
  throwsOnUnmap = true;
  // The source is locked when the destination throws. Unlocking it throws as well, but another
  // type, so the test can tell which of the two arrives.
  failsToMap = [&](std::intptr_t block) -> bool {
    return block == copy->memory ? throw std::logic_error("map") : false;
  };
  EXPECT_THROW(vbCopyTileRect(source.get(), nullptr, 0, 0, copy.get()), std::logic_error);
  throwsOnUnmap = false;
  unlock();

  // The other tiles are unmapped all the same.
  vbTileGrid* const grid = NewGrid();
  {
    vbPixelIterator it;
    it.lockPolicy = VB_LOCKPOLICY_GRID;
    vbIteratorBeginGrid(&it, grid, VB_ACCESS_READ);
    // Leaves the grid's lock as the last one on each tile, so the end of the block tries to unmap
    // all six. The first attempt throws, the other five succeed, and one block stays mapped.
    it.tileLock.Unlock();
    throwsOnUnmapOnce = true;
  }
  EXPECT_EQ(mapped, 1);
  vbUnlockTile(grid->tiles);
  vbFreeTileGrid(grid);
}

TEST_F(TileMemory, StaysMappedAsThePolicyOfAnIteratorSays) {
  vbTileGrid* const grid = NewGrid();
  // The numbers are the mappings made by the end of the first and of the second row of tiles.
  // Without a policy, tiles are mapped one by one as the iterator enters them; by rows, three at
  // once; for the grid, all six at the beginning.
  for (const auto& [policy, inRow, inAll] :
       {std::tuple(VB_LOCKPOLICY_NONE, 3, 6), {VB_LOCKPOLICY_TILEROW, 3, 6}, {VB_LOCKPOLICY_GRID, 6, 6}}) {
    vbPixelIterator it, copy;
    vbInitPixelIterator(&it, policy);
    vbInitPixelIterator(&copy, policy);
    maps = 0;
    ASSERT_EQ(vbIteratorBeginGrid(&it, grid, VB_ACCESS_WRITE), VB_ERROR_NONE);
    const int first = maps;
    for (const int y : {50, 54}) {
      for (it.x = 98; it.x < 112; ++it.x) {  // positions beside the grid count as those on its edge
        it.y = y;
        EXPECT_EQ(vbIteratorUpdateTile(&it), VB_ERROR_NONE);
        vbIteratorSetSample<std::uint8_t>(&it, it.colourOffset[2], std::uint8_t(it.x));
      }
      EXPECT_EQ(maps, y == 50 ? inRow : inAll) << policy;
    }
    EXPECT_EQ(first, policy == VB_LOCKPOLICY_NONE ? 1 : inRow);
    // The copy takes a lock of its own, and only on its current tile, even if the original holds
    // the whole grid.
    EXPECT_EQ(vbCopyPixelIterator(&copy, &it), VB_ERROR_NONE);
    vbReleasePixelIterator(&it);
    EXPECT_EQ(mapped, 1);  // for the copy
    // Taking over the state of a released iterator makes the copy give up its lock.
    EXPECT_EQ(vbAssignPixelIterator(&copy, &it), VB_ERROR_NONE);
    EXPECT_EQ(mapped, 0);
  }
  EXPECT_EQ(Get<std::uint8_t>(grid->tiles[4], 105, 54, 2), 105);
  vbFreeTileGrid(grid);
}

TEST_F(TileMemory, IsReplacedByAPixelWhenAnIteratorFails) {
  vbTileGrid* const grid = NewGrid();
  vbPixelIterator it;
  // Initialising maps nothing yet; beginning locks the first tile.
  ASSERT_EQ(vbInitGridIterator(&it, grid, VB_ACCESS_WRITE, VB_LOCKPOLICY_NONE), VB_ERROR_NONE);
  EXPECT_EQ(mapped, 0);
  ASSERT_EQ(vbIteratorBeginGrid(&it, grid, VB_ACCESS_WRITE), VB_ERROR_NONE);
  // Beginning again gives back the earlier lock, so the count is 1 and not 2.
  ASSERT_EQ(vbIteratorBeginGrid(&it, grid, VB_ACCESS_WRITE), VB_ERROR_NONE);
  EXPECT_EQ(grid->tiles[0].lockCount, 1);
  failsToMap = [=](std::intptr_t block) { return block == grid->tiles[1].memory; };
  it.x = 105;
  EXPECT_EQ(vbIteratorUpdateTile(&it), 1002);
  EXPECT_EQ(mapped, 0);
  EXPECT_EQ(it.error, 1002);
  // After a failure the iterator has a pixel of its own in place of the tile, so loops that don't
  // check for errors can go on. Both offsets used here lead to the same sample, and the 3 comes
  // back.
  vbIteratorSetSample<double>(&it, it.plainOffset[3], 3);
  EXPECT_EQ(vbIteratorGetSample<double>(&it, it.colourOffset[1]), 3);
  vbReleasePixelIterator(&it);

  vbTile odd = grid->tiles[0];
  odd.channelDetails = vbChannelDetails(0x20001);
  EXPECT_EQ(vbIteratorBeginRead(&odd, &it), VB_ERROR_UNKNOWN_CHANNELS);
  vbReleasePixelIterator(&it);
  vbFreeTileGrid(grid);
}

TEST_F(TileMemory, MayBeTheCallers) {
  std::uint16_t samples[] = {1, 2, 3, 4};
  vbTile tile;
  SetRect({0, 0, 2, 2}, &tile);
  tile.sampleType = vbSampleTypeFromType_v<std::uint16_t>;
  tile.channelDetails = VB_CHANNELS_ONE;
  vbSetDefaultStrides(&tile, VB_BITMAPFORMAT_PLANAR, 1);
  // The memory stays the caller's: releasing the tile must not free this array, which is on the
  // stack.
  vbSetExternalMemoryHooks(&tile);
  tile.memory = reinterpret_cast<std::intptr_t>(samples);
  EXPECT_EQ(Get<std::uint16_t>(tile, 1, 1), 4);
  // A record may become another tile while an iterator is in it.
  vbTile view;
  vbPixelIterator it;
  for (const int y : {0, 1}) {
    const vbRect row{0, y, 2, 1};
    vbGetSubTile(&tile, &row, &view);
    EXPECT_EQ(vbIteratorBeginRead(&view, &it), VB_ERROR_NONE);
    ASSERT_TRUE(it.current);
    // In the second round the iterator still refers to the same record, and must read 1 + 2 = 3,
    // not the 1 of the row before.
    EXPECT_EQ(vbIteratorGetSample<std::uint16_t>(&it, 0), 1 + 2 * y);
  }
  EXPECT_EQ(vbReleaseTileMemory(&tile), VB_ERROR_NONE);
  EXPECT_EQ(samples[3], 4);
  EXPECT_EQ(vbClearTile(&tile), VB_ERROR_NONE);
  EXPECT_TRUE(!tile.memory && !tile.hooks.map && RectOf(tile) == vbRect{});
  const std::uint16_t one = 1;
  // The first byte of a 16-bit 1 is 1 where the low byte comes first, and 0 otherwise.
  EXPECT_EQ(vbGetByteOrder(), *reinterpret_cast<const char*>(&one));
}

TEST_F(TileMemory, IsLockedWhenAnIteratorIsTold) {
  vbTileGrid* const grid = NewGrid();
  vbPixelIterator it;
  EXPECT_EQ(vbInitGridReadIterator(&it, grid, VB_LOCKPOLICY_NONE), VB_ERROR_NONE);
  // Replaces the read access of the initialisation, as the mode of the second tile shows once it
  // is locked.
  EXPECT_EQ(vbIteratorSetGrid(&it, grid, VB_ACCESS_WRITE), VB_ERROR_NONE);
  EXPECT_EQ(mapped, 0);
  EXPECT_EQ(vbGetPixelIterator(&it, &grid->tiles[0]), VB_ERROR_NONE);
  EXPECT_EQ(vbIteratorLockTile(&it), VB_ERROR_NONE);
  // The lock moves along: the first tile is unmapped and the second mapped.
  EXPECT_EQ(vbIteratorSwitchTile(&it, &grid->tiles[1]), VB_ERROR_NONE);
  EXPECT_TRUE(mapped == 1 && grid->tiles[1].accessMode == VB_ACCESS_WRITE);
  // Gives up the lock on the second tile, and takes none on the third until the iterator moves.
  EXPECT_EQ(vbInitTileIterator(&it, &grid->tiles[2], VB_ACCESS_READ, VB_LOCKPOLICY_NONE), VB_ERROR_NONE);
  EXPECT_EQ(mapped, 0);
  vbIteratorMoveTo(&it, 0, 0);  // in a tile of no grid
  EXPECT_EQ(mapped, 1);
  // The same record may have become another tile.
  vbTile view;
  for (int i = 0; i < 2; ++i) {
    vbReleasePixelIterator(&it);
    vbGetChannelTile(&grid->tiles[i], 1, &view);
    EXPECT_EQ(vbIteratorBeginRead(&view, &it), VB_ERROR_NONE);
    EXPECT_EQ(it.tileRect, RectOf(view));
  }
  vbReleasePixelIterator(&it);
  EXPECT_EQ(vbLockTileGrid(grid, VB_ACCESS_READ), VB_ERROR_NONE);
  EXPECT_EQ(mapped, 6);
  EXPECT_EQ(vbUnlockTileGrid(grid), VB_ERROR_NONE);
  vbFreeTileGrid(grid);
}

TEST(GridViews, ShowPartsOfAGrid) {
  vbTileGrid* const grid = NewGrid();
  // Rows add tens and channels hundreds. The largest value is 9 + 40 + 200 = 249 and fits into a
  // byte.
  for (const vbTile& tile : TilesOf(*grid))
    Fill<std::uint8_t>(tile, [](int x, int y, int k) { return x - 100 + 10 * (y - 50) + 100 * k; });
  const vbRect rect{102, 52, 4, 3}, outside{0, 0, 9, 9};
  vbTileGrid *part = nullptr, *turned = nullptr, *green = nullptr;
  ASSERT_EQ(vbCreateGridRectView(grid, &rect, &part), VB_ERROR_NONE);
  // Columns 102 to 105 and rows 52 to 54 touch two columns and two rows of tiles.
  EXPECT_TRUE(part->columns == 2 && part->rows == 2 && part->layout == VB_GRIDLAYOUT_DERIVED);
  EXPECT_EQ(vbCheckTileGrid(part), VB_ERROR_NONE);
  EXPECT_EQ(Get<std::uint8_t>(part->tiles[0], 102, 52, 1), 122);
  ASSERT_EQ(vbCreateMirroredGridView(part, &turned), VB_ERROR_NONE);
  // Mirrored between 102 and 105, column 102 shows 105: 5 + 20 + 100 = 125. In the last tile
  // column 105 shows 102: 2 + 40 = 42.
  EXPECT_EQ(Get<std::uint8_t>(turned->tiles[0], 102, 52, 1), 125);
  EXPECT_EQ(Get<std::uint8_t>(turned->tiles[3], 105, 54, 0), 42);
  ASSERT_EQ(vbCreateChannelGridView(turned, 1, &green), VB_ERROR_NONE);
  vbTranslateTileGrid(-100, 0, green);
  // The same 125 as before, now in the only channel left and 100 columns further left.
  EXPECT_EQ(Get<std::uint8_t>(green->tiles[0], 2, 52), 125);
  for (vbTileGrid* view : {part, turned, green}) vbFreeTileGrid(view);
  EXPECT_EQ(vbCreateGridRectView(grid, &outside, &part), VB_ERROR_OUTSIDE_GRID);
  EXPECT_EQ(vbCreateChannelGridView(grid, 3, &part), VB_ERROR_NOT_FOUND);

  EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_NONE);
  grid->tiles[1].sampleType = vbSampleTypeFromType_v<float>;
  EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_UNKNOWN_SAMPLE_TYPE);
  grid->tiles[1].sampleType = grid->sampleType;
  for (const std::int32_t vbTile::* member : {&vbTile::x, &vbTile::y, &vbTile::width, &vbTile::height}) {
    // A tile that is shifted or enlarged by one pixel no longer fits its neighbours.
    ++(grid->tiles[4].*const_cast<std::int32_t vbTile::*>(member));
    EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_NO_GRID);
    --(grid->tiles[4].*const_cast<std::int32_t vbTile::*>(member));
  }
  grid->layout = VB_GRIDLAYOUT_NONE;
  EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_NO_GRID);
  vbFreeTileGrid(grid);

  vbTileGrid empty, *none = nullptr;
  empty.layout = VB_GRIDLAYOUT_REGULAR;
  EXPECT_EQ(vbCheckTileGrid(&empty), VB_ERROR_NO_GRID);
  // With tiles of one pixel there would be more than 4 * 10^18 of them, and the call must report
  // that instead of letting a size overflow.
  const vbRect endless{0, 0, INT_MAX, INT_MAX};
  EXPECT_EQ(vbCreateTileGrid(&endless, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, 1, 1,
                             &none, 1),
            VB_ERROR_NO_MEMORY);
  std::intptr_t block = 0;
  EXPECT_EQ(vbDefaultAllocate(INT64_MAX / 2, nullptr, &block, 64), VB_ERROR_NO_MEMORY);
}

TEST(TileGrids, HaveColumnsAndRowsOfAnySize) {
  const vbRect rect{10, 20, 9, 5};
  const std::int32_t widths[] = {3, 6}, heights[] = {2, 3}, uneven[] = {3, 2, 4};
  vbTileGrid *grid = nullptr, *view = nullptr;
  ASSERT_EQ(vbCreateTileGridFromSizes(&rect, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_ONE,
                                      VB_BITMAPFORMAT_PLANAR, uneven, 3, heights, 2, &grid, 1),
            VB_ERROR_NONE);
  grid->layout = VB_GRIDLAYOUT_REGULAR;  // passes if only widths differ
  EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_NONE);
  vbFreeTileGrid(grid);
  ASSERT_EQ(vbCreateTileGridFromSizes(&rect, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_ONE,
                                      VB_BITMAPFORMAT_PLANAR, widths, 2, heights, 2, &grid, 1),
            VB_ERROR_NONE);
  EXPECT_EQ(vbCheckTileGrid(grid), VB_ERROR_NONE);
  // Second column and second row: 10 + 3 and 20 + 2.
  EXPECT_EQ(RectOf(grid->tiles[3]), (vbRect{13, 22, 6, 3}));
  for (const vbTile& tile : TilesOf(*grid))
    Fill<std::uint8_t>(tile, [](int x, int y, int) { return x + 10 * (y - 20); });

  const vbTileSet set{.kind = VB_TILESET_GRID, .grid = *grid};
  vbPixelIterator it;
  const auto sample = [&] { return int(vbIteratorGetSample<std::uint8_t>(&it, 0)); };
  ASSERT_EQ(vbInitTileSetIterator(&it, &set, VB_ACCESS_READ, VB_LOCKPOLICY_NONE), VB_ERROR_NONE);
  vbIteratorMoveTo(&it, 13, 21);
  // One step down from (13, 21) leads into the lower tile: 13 + 10 * 2 = 33. One to the left leads
  // into the first column: 32.
  vbIteratorMoveDown(&it);
  EXPECT_EQ(sample(), 33);
  vbIteratorMoveLeft(&it);
  EXPECT_EQ(sample(), 32);
  // From (10, 24) one up and two to the right is (12, 23): 12 + 30 = 42.
  vbIteratorSetPosition(&it, 10, 24);
  vbIteratorStepUp(&it);
  vbIteratorStepRight(&it);
  vbIteratorStepRightBy(&it, 1);
  EXPECT_EQ(sample(), 42);
  vbReleasePixelIterator(&it);

  const vbRect below{10, 22, 9, 3};
  grid->tiles[2].width = 0;  // as a column may be
  ASSERT_EQ(vbCreateGridRectView(grid, &below, &view), VB_ERROR_NONE);
  // The column without width is left out, so the view begins with the second one.
  EXPECT_TRUE(view->columns == 1 && view->rows == 1 && view->tiles[0].x == 13);
  vbFreeTileGrid(view);
  ASSERT_EQ(vbCreateGridViewOfTile(&grid->tiles[3], &view), VB_ERROR_NONE);
  EXPECT_EQ(vbCheckTileGrid(view), VB_ERROR_NONE);
  EXPECT_EQ(Get<std::uint8_t>(view->tiles[0], 18, 24), 58);
  vbTileSet* copy = nullptr;
  ASSERT_EQ(vbCreateTileSetFromTile(&grid->tiles[3], &copy), VB_ERROR_NONE);
  EXPECT_EQ(copy->tile.memory, grid->tiles[3].memory);
  EXPECT_EQ(vbClearTileSet(copy), VB_ERROR_NONE);
  EXPECT_EQ(vbFreeTileSet(copy), VB_ERROR_NOTHING_TO_FREE);  // the grid still has the memory
  delete copy;
  vbFreeTileGrid(view);
  vbFreeTileGrid(grid);
}

// Only the first channel counts, however it is stored.
TEST(Histogram, CountsTheFirstChannel) {
  vbHistogram histogram;
  for (const vbBitmapFormat format : {VB_BITMAPFORMAT_INTERLEAVED, VB_BITMAPFORMAT_PLANAR}) {
    const auto bytes = NewTile<std::uint8_t, vbTile>({0, 0, 7, 3}, 0x30001, format);
    // If other channels were counted too, bin 200 would show it.
    Fill<std::uint8_t>(*bytes, [](int x, int, int k) { return k == 0 ? x : 200; });
    vbTile mirrored;
    vbGetMirroredTile(bytes.get(), &mirrored);
    vbFillHistogram(&histogram, 0);
    for (const vbTile* tile : {bytes.get(), &mirrored})
      EXPECT_EQ(vbComputeIntegerHistogram(tile, &histogram), VB_ERROR_NONE);
    // Three rows in two tiles make 6 for each of the 7 columns, and 42 in all: calls add to the
    // histogram until it is filled with 0 again.
    for (int i = 0; i < 256; ++i) EXPECT_EQ(histogram.bins[i], i < 7 ? 6u : 0u) << format << " " << i;
    EXPECT_EQ(histogram.total, 42u);
  }
  const auto codes = NewTile<std::uint16_t, vbTile>({0, 0, 1, 1}, 0x10000);
  Fill<std::uint16_t>(*codes, [](int, int, int) { return 0xabcd; });
  EXPECT_EQ(vbComputeIntegerHistogram(codes.get(), &histogram), VB_ERROR_NONE);
  // 16-bit codes are counted by their high byte, 0xab = 171.
  EXPECT_EQ(histogram.bins[171], 1u);

  const float values[] = {0, 0.5f, 1, 7, -1, std::numeric_limits<float>::quiet_NaN()};
  const auto floats = NewTile<float, vbTile>({0, 0, 6, 1}, 0x10000);
  Fill<float>(*floats, [&](int x, int, int) { return values[x]; });
  vbFillHistogram(&histogram, 0);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(vbComputeHistogram(floats.get(), &histogram, 0, 1), VB_ERROR_NONE);
  // In each pass bin 0 gets 0, -1 and NaN, bin 255 gets 1 and 7, and 0.5 * 255 = 127.5 is cut to
  // 127. The bins add up over both passes, while total is 6, the pixels of one.
  EXPECT_TRUE(histogram.bins[0] == 6 && histogram.bins[127] == 2 && histogram.bins[255] == 4 && histogram.total == 6);

  vbTileGrid* const grid = NewGrid(vbSampleTypeFromType_v<float>);
  grid->tiles[1].sampleType = vbSampleTypeFromType_v<std::uint8_t>;
  EXPECT_EQ(vbComputeTileGridHistogram(grid, &histogram, 0, 1), VB_ERROR_OTHER_SAMPLE_TYPE);
  // The 4 x 4 pixels of the first tile were counted before the second one, of bytes, ended the
  // call.
  EXPECT_EQ(histogram.total, 16u);
  EXPECT_EQ(vbComputeIntegerTileGridHistogram(grid, &histogram), VB_ERROR_OTHER_SAMPLE_TYPE);
  vbFreeTileGrid(grid);
}

}  // namespace
}  // namespace vey::mirel::lockable
