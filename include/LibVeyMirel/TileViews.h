/*
 * Makes tiles and grids that address the samples of existing ones, so only the records are new. A
 * tile view starts as Memory<Tile>::Borrow at some byte offset, which lets the same templates
 * serve plain and lockable tiles; after that its rectangle, its channel fields or the sign of a
 * stride is adjusted. The vbGet functions fill a record that the caller supplies, while the
 * vbCreate functions make one. Grid views hand CreateGrid a header and a callback that fills the
 * tile for a row and column.
 */
#pragma once

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/Tiles.h"

// Views: tiles and grids that show pixels of others, whose memory must outlive them.

namespace vey::mirel {
inline namespace vbCommon {

template <class Tile>
vbError vbGetChannelTile(const Tile* tile, std::int32_t channel, Tile* view) {
  if (channel < 0 || channel >= vbGetChannelCount(tile->channelDetails)) return VB_ERROR_NOT_FOUND;
  // Borrow overwrites a plain tile's whole record, so the view's own format and channel are saved
  // first. The view may be the tile itself, as in vbCreateChannelGridView, and then keeps the
  // tile's values.
  const Tile before = *view;
  // The offset is in bytes: with a channelStride of 1000, channel 2 starts 2000 bytes in.
  vbDetail::Memory<Tile>::Borrow(*tile, std::int64_t{channel} * tile->channelStride, view);
  view->channelDetails = VB_CHANNELS_ONE;
  view->channelStride = 0;
  if constexpr (!vbDetail::IsLockable<Tile>)  // the tile's are those of all its channels
    view->bitmapFormat = before.bitmapFormat, view->channel = before.channel;
  return VB_ERROR_NONE;
}
// The rectangle lies inside the tile.
template <class Tile>
vbError vbGetSubTile(const Tile* tile, const vbRect* rect, Tile* view) {
  // The offset must come from the source's rectangle, before SetRect gives the view its smaller
  // one.
  vbDetail::Memory<Tile>::Borrow(*tile, vbDetail::OffsetOfNearest(*tile, rect->x, rect->y), view);
  vbDetail::SetRect(*rect, view);
  return VB_ERROR_NONE;
}
// Left and right exchanged, or top and bottom.
template <class Tile>
vbError vbGetMirroredTile(const Tile* tile, Tile* view) {
  // The view starts at the last column and walks back. With x = 10 and width 4, its column 10
  // shows the source's column 13 and its column 11 shows 12. The sum is 64-bit because x + width
  // may not fit 32 bits.
  const std::int64_t last = std::int64_t{tile->x} + tile->width - 1;
  vbDetail::Memory<Tile>::Borrow(*tile, vbDetail::OffsetOfNearest(*tile, last, tile->y), view);
  view->pixelStride = -view->pixelStride;
  return VB_ERROR_NONE;
}
template <class Tile>
vbError vbGetFlippedTile(const Tile* tile, Tile* view) {
  const std::int64_t last = std::int64_t{tile->y} + tile->height - 1;
  vbDetail::Memory<Tile>::Borrow(*tile, vbDetail::OffsetOfNearest(*tile, tile->x, last), view);
  view->rowStride = -view->rowStride;
  return VB_ERROR_NONE;
}
template <class Tile>
vbError vbCreateTileView(const Tile* tile, Tile** result) {
  return vbDetail::CreateRecord(result, [=](Tile* view) {
    vbDetail::Memory<Tile>::Borrow(*tile, 0, view);
    return VB_ERROR_NONE;
  });
}

}  // namespace vbCommon

namespace vbDetail {

// The members of a view's grid, but for the tiles.
template <class Grid>
Grid ViewHeader(Grid grid) {
  // Plain and lockable grids don't share all members, so each adjustment applies only where the
  // member exists. Of the flags only the usage bits carry over, and kBorrowed marks the memory as
  // somebody else's.
  if constexpr (requires { grid.flags; }) grid.flags = (grid.flags & kUsage) | kBorrowed;
  if constexpr (requires { grid.layout; })
    if (grid.layout == lockable::VB_GRIDLAYOUT_REGULAR) grid.layout = lockable::VB_GRIDLAYOUT_DERIVED;
  return grid;
}

}  // namespace vbDetail

inline namespace vbCommon {

// Views of grids, for the caller to free.
template <class Grid>
vbError vbCreateGridView(const Grid* grid, Grid** result) {
  return vbDetail::CreateGrid(*grid, result, [=]<class Tile>(int row, int column, Tile* view) {
    vbDetail::Memory<Tile>::Borrow(grid->tiles[row * grid->columns + column], 0, view);
    return VB_ERROR_NONE;
  });
}
template <class Grid>
vbError vbCreateMirroredGridView(const Grid* grid, Grid** result) {
  return vbDetail::CreateGrid(vbDetail::ViewHeader(*grid), result, [=](int row, int column, auto* view) {
    // Tiles are taken from the right end of the same row: with 2 columns, row 0 and column 0 use
    // tile 1.
    vbGetMirroredTile(&grid->tiles[(row + 1) * grid->columns - 1 - column], view);
    // Mirroring a tile leaves its position alone, so it is moved here. In a grid at x = 0 of width
    // 100, a tile at 64 of width 36 goes to 100 - 64 - 36 = 0.
    view->x = 2 * grid->x + grid->width - view->x - view->width;
    return VB_ERROR_NONE;
  });
}
template <class Grid>
vbError vbCreateFlippedGridView(const Grid* grid, Grid** result) {
  return vbDetail::CreateGrid(vbDetail::ViewHeader(*grid), result, [=](int row, int column, auto* view) {
    vbGetFlippedTile(&grid->tiles[(grid->rows - 1 - row) * grid->columns + column], view);
    view->y = 2 * grid->y + grid->height - view->y - view->height;
    return VB_ERROR_NONE;
  });
}
// What lies in the rectangle, which must not reach beyond the grid if an iterator is to go through the view.
template <class Grid>
vbError vbCreateGridRectView(const Grid* grid, const vbRect* rect, Grid** result) {
  Grid header = vbDetail::ViewHeader(*grid);
  vbDetail::SetRect(*rect, &header);
  // Counted anew below, since the rectangle may miss whole rows and columns of tiles.
  header.columns = header.rows = 0;
  const auto tiles = vbDetail::TilesOf(*grid);
  int first = -1;
  for (int i = 0; i < int(tiles.size()); ++i) {
    if (const vbRect part = vbDetail::PartInside(tiles[i], *rect); part.width == 0 || part.height == 0) continue;
    if (first < 0) first = i;
    // Columns are the hits in the first hit's row, rows the hits in its column. With 3 columns and
    // hits 1, 2, 4 and 5, tiles 1 and 2 give 2 columns, tiles 1 and 4 give 2 rows.
    header.columns += i / grid->columns == first / grid->columns;
    header.rows += i % grid->columns == first % grid->columns;
  }
  if (first < 0) return VB_ERROR_OUTSIDE_GRID;
  // The callback ignores row and column and takes the next hit on each call. That relies on
  // CreateGrid asking row by row, once for each tile, and on the same test as in the count above.
  auto next = tiles.begin();
  return vbDetail::CreateGrid(header, result, [&](int, int, auto* view) {
    for (; next != tiles.end(); ++next)
      if (const vbRect part = vbDetail::PartInside(*next, *rect); part.width > 0 && part.height > 0)
        return vbGetSubTile(&*next++, &part, view);
    // Reached when the hits run out before the counted rows and columns are filled.
    return VB_ERROR_NO_GRID;
  });
}
template <class Grid>
vbError vbCreateChannelGridView(const Grid* grid, std::int32_t channel, Grid** result) {
  // A view of the whole rectangle gives tile records that can be narrowed to one channel in place.
  // Tiles without pixels drop out on the way.
  const vbRect all = vbDetail::RectOf(*grid);
  // Kept apart from the result until each tile is converted: if a tile lacks the channel, the view
  // is freed and the caller's pointer stays as it was.
  Grid* view = nullptr;
  if (const vbError error = vbCreateGridRectView(grid, &all, &view)) return error;
  view->channelDetails = VB_CHANNELS_ONE;
  for (auto& tile : vbDetail::TilesOf(*view))
    if (const vbError error = vbGetChannelTile(&tile, channel, &tile)) return vbFreeTileGrid(view), error;
  *result = view;
  return VB_ERROR_NONE;
}

}  // namespace vbCommon

namespace lockable {

inline vbError vbCreateGridViewOfTile(const vbTile* tile, vbTileGrid** result) {
  // A grid of one tile, whose rectangle is also the grid's.
  const vbTileGrid header = vbDetail::MakeHeader(vbDetail::RectOf(*tile), tile->sampleType, tile->channelDetails, 1, 1,
                                                 VB_GRIDLAYOUT_REGULAR);
  return vbDetail::CreateGrid(header, result, [=](int, int, vbTile* view) {
    vbDetail::Memory<vbTile>::Borrow(*tile, 0, view);
    return VB_ERROR_NONE;
  });
}

}  // namespace lockable
}  // namespace vey::mirel
