/*
 * Shows one channel, a rectangle, or a mirrored or flipped picture of existing tiles by changing
 * the start address, strides and rectangle in new records, while the samples stay where they are.
 * The functions for single tiles let `MakeView` fill the record first and alter it afterwards, so
 * that order matters. Those for grids hand such a step to `CreateGrid`, which runs it for each new
 * tile and drops the whole grid when one fails.
 */
#pragma once

#include "LibVeyMirel/TileSets.h"

// Views: tiles and grids that show pixels of others, whose memory must outlive them. The `MakeView` of each kind makes
// a tile that borrows the memory of another, and begins some bytes further on.

namespace vey::mirel {

template <class Tile>
vbError vbGetChannelTile(const Tile* tile, std::int32_t channel, Tile* view) {
  if (channel < 0 || channel >= vbGetChannelCount(tile->channelDetails)) return VB_ERROR_NOT_FOUND;
  // The offset uses the stride of the source, before the view's own is cleared: channel 2 at a
  // stride of 2 bytes begins 4 bytes further on.
  MakeView(*tile, std::int64_t{channel} * tile->channelStride, view);
  view->channelDetails = VB_CHANNELS_ONE;
  view->channelStride = 0;
  return VB_ERROR_NONE;
}
// The rectangle lies inside the tile.
template <class Tile>
void vbGetSubTile(const Tile* tile, const vbRect* rect, Tile* view) {
  MakeView(*tile, OffsetOfNearest(*tile, rect->x, rect->y), view);
  SetRect(*rect, view);
}
// Left and right exchanged, or top and bottom.
template <class Tile>
void vbGetMirroredTile(const Tile* tile, Tile* view) {
  // Begins at the last pixel of the first row and walks back: four pixels 2 bytes apart start at
  // byte 6 and step by -2. The sum is taken in 64 bits, so it can't overflow.
  MakeView(*tile, OffsetOfNearest(*tile, std::int64_t{tile->x} + tile->width - 1, tile->y), view);
  view->pixelStride = -view->pixelStride;
}
template <class Tile>
void vbGetFlippedTile(const Tile* tile, Tile* view) {
  MakeView(*tile, OffsetOfNearest(*tile, tile->x, std::int64_t{tile->y} + tile->height - 1), view);
  view->rowStride = -view->rowStride;
}
template <class Tile>
vbError vbCreateTileView(const Tile* tile, Tile** result) {
  return CreateRecord(result, [=](Tile* view) { return MakeView(*tile, 0, view), VB_ERROR_NONE; });
}

// The members of a view's grid, but for the tiles.
template <class Tile>
TileGrid<Tile> ViewHeader(TileGrid<Tile> grid) {
  // Flags of 11 become 3 | 16 = 19, for which `IsOwner` is false.
  grid.flags = (grid.flags & kUsage) | kBorrowed;
  // Mirroring or cutting can put a smaller tile first, which a regular grid doesn't have.
  if (grid.layout == VB_GRIDLAYOUT_REGULAR) grid.layout = VB_GRIDLAYOUT_DERIVED;
  return grid;
}
template <class Grid>
vbError vbCreateGridView(const Grid* grid, Grid** result) {
  return CreateGrid(*grid, result, [=](int row, int column, auto* view) {
    return MakeView(grid->tiles[row * grid->columns + column], 0, view), VB_ERROR_NONE;
  });
}
template <class Grid>
vbError vbCreateChannelGridView(const Grid* grid, std::int32_t channel, Grid** result) {
  if (TilesOf(*grid).empty()) return VB_ERROR_OUTSIDE_GRID;
  Grid header = ViewHeader(*grid);
  header.channelDetails = VB_CHANNELS_ONE;
  return CreateGrid(header, result, [=](int row, int column, auto* view) {
    return vbGetChannelTile(&grid->tiles[row * grid->columns + column], channel, view);
  });
}
template <class Grid>
vbError vbCreateMirroredGridView(const Grid* grid, Grid** result) {
  return CreateGrid(ViewHeader(*grid), result, [=](int row, int column, auto* view) {
    vbGetMirroredTile(&grid->tiles[(row + 1) * grid->columns - 1 - column], view);
    // Reflects the tile within the grid: at x = 10 and a width of 100, a tile at 90 that is 20
    // wide moves to 20 + 100 - 90 - 20 = 10.
    view->x = 2 * grid->x + grid->width - view->x - view->width;
    return VB_ERROR_NONE;
  });
}
template <class Grid>
vbError vbCreateFlippedGridView(const Grid* grid, Grid** result) {
  return CreateGrid(ViewHeader(*grid), result, [=](int row, int column, auto* view) {
    vbGetFlippedTile(&grid->tiles[(grid->rows - 1 - row) * grid->columns + column], view);
    view->y = 2 * grid->y + grid->height - view->y - view->height;
    return VB_ERROR_NONE;
  });
}
// What lies in the rectangle.
template <class Grid>
vbError vbCreateGridRectView(const Grid* grid, const vbRect* rect, Grid** result) {
  Grid header = ViewHeader(*grid);
  SetRect(*rect, &header);
  header.columns = header.rows = 0;
  int first = -1;
  const auto tiles = TilesOf(*grid);
  for (int i = 0; i < std::ssize(tiles); ++i) {
    if (const vbRect part = vbRectIntersection(tiles[i], *rect); part.width == 0 || part.height == 0) continue;
    if (first < 0) first = i;
    // Counts the hits in the row and in the column of the first one. With 4 columns and hits 5, 6,
    // 9 and 10, tiles 5 and 6 give two columns, 5 and 9 two rows.
    header.columns += i / grid->columns == first / grid->columns;
    header.rows += i % grid->columns == first % grid->columns;
  }
  if (first < 0) return VB_ERROR_OUTSIDE_GRID;
  return CreateGrid(header, result, [=](int row, int column, auto* view) {
    const auto& tile = tiles[first + row * grid->columns + column];
    const vbRect part = vbRectIntersection(tile, *rect);
    return vbGetSubTile(&tile, &part, view), VB_ERROR_NONE;
  });
}

}  // namespace vey::mirel
