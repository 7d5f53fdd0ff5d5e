/*
 * Holds calls that matter only for whether they compile: a changed name, parameter or return type
 * stops the build here instead of in a host. CallPlain covers the functions of vey::mirel together
 * with those that create, describe and dump tiles for a host, and CallLockable covers
 * vey::mirel::lockable. The two stay separate functions, each with its own using directive,
 * because names such as vbTile exist in both namespaces and would be ambiguous in one scope.
 */
#ifdef _WIN32
#include <windows.h>  // the headers stand its macros
#endif

#include "LibVeyMirel/Histogram.h"
#include "LibVeyMirel/ImageTiles.h"
#include "LibVeyMirel/PixelIterator.h"
#include "LibVeyMirel/TileCopy.h"
#include "LibVeyMirel/TileFill.h"
#include "LibVeyMirel/TilePacking.h"
#include "LibVeyMirel/TileViews.h"

// Calls each function that hosts know, as they do, and never runs. `./check` compiles it with g++ as well, without the
// options of this project.

namespace {

// The unnamed namespace makes this function local to the file, so the attribute is needed to keep
// compilers from warning that nothing calls it. The host's objects come in as references, which
// spares this code from having to construct them.
[[maybe_unused]] void CallPlain(const Orv::Rect& area, ORVImage& image, Orv::TileDumper& dumper) {
  using namespace vey::mirel;
  const vbRect rect{};
  const vbSampleType type = vbSampleTypeFromType_v<float>;
  const vbChannelDetails details = VB_CHANNELS_RGB;
  const vbBitmapFormat format = VB_BITMAPFORMAT_PLANAR;
  const vbAllocatorHooks hooks{vbDefaultAllocate, vbDefaultRelease};
  vbTile* tile = nullptr;
  vbTileGrid* grid = nullptr;
  vbTileSet* set = nullptr;
  // A second, const pointer to the tile. Passing source or sources proves that a function takes
  // its input as const; if a parameter lost its const, the call would no longer compile.
  const vbTile* source = tile;
  const vbTileGrid* sources = grid;
  vbPixelIterator it;
  vbRect result;
  // The three results are added up as integers, so each return type must convert to a number
  // without a cast.
  std::int32_t index = vbGetChannelCount(details) + vbCountLeadingZeros(1) + vbGetBitmapFormat(source);
  float y, cb, cr;

  // A braced list in a range-based for deduces a single element type, so all these calls must
  // return the same one, and a function changed to return void breaks the loop. The sum below also
  // needs vbError to convert to an integer by itself, which a scoped enumeration would not do.
  // Functions that create something take the address of a pointer, and the others take the
  // pointer.
  for (const vbError error : {vbCreateTile(&rect, type, details, format, &tile),
                              vbCreateTileWithHooks(&rect, type, details, format, &tile, &hooks, nullptr),
                              vbCreateTileDescriptor(&rect, type, details, format, &tile),
                              vbSetDefaultStrides(tile, format),
                              vbLocateTileInGrid(sources, 1, 2, &index),
                              vbGetPixelIterator(&it, source),
                              vbGetTileSetPixelIterator(&it, set),
                              vbGetTileGridPixelIterator(&it, sources),
                              vbGetConstantPixelIterator(&it, nullptr, type, 0.5),
                              vbGetChannelTile(source, 1, tile),
                              vbGetSubTile(source, &rect, tile),
                              vbCopyTileRect(source, &rect, 1, 2, tile),
                              vbCopyConvertKernel<float, std::uint8_t, 4>(source, nullptr, 1, 2, tile),
                              vbSelectCopyConvertKernel<3>(source, &rect, 1, 2, tile),
                              vbCopyTileRectToTileGrid(source, nullptr, 1, 2, grid),
                              vbCopyTileGridRectToTile(sources, &rect, 1, 2, tile),
                              vbCopyTileGridRectToTileGrid(sources, &rect, 1, 2, grid),
                              vbCopyTileRectToNewTile(source, &rect, type, details, format, &tile),
                              vbFillFloatTile(0.5f, tile),
                              vbFillTile(0.5f, tile),
                              vbFillTileDouble(0.5, tile),
                              vbConvertRGBToYCbCr(set, 65535, tile),
                              vbConvertRGBToYCbCr(set, tile),
                              vbConvertYCbCrToRGB(source, 65535, set),
                              vbConvertYCbCrToRGB(source, set),
                              vbConvertRGBPixelToYCbCr(1, 2, 3, &y, &cb, &cr),
                              vbClearTile(tile),
                              vbClearTileGrid(grid),
                              vbClearTileSet(set),
                              vbFreeTile(tile),
                              vbFreeTileGrid(grid),
                              vbFreeTileSet(set)})
    index += error;
  // The predicates are held together in the same way: one common return type, usable as a bool.
  for (const bool isPacked : {vbIsInnerStridePacked(source), vbIsMiddleStridePacked(source),
                              vbIsOuterStridePacked(source), vbIsTileContiguous(source), vbIsTileBlockPacked(source)})
    index += isPacked;

  // Names both offset arrays of the iterator, one for writing and one for reading, so neither can
  // be renamed or change its type unnoticed.
  vbIteratorSetSample<float>(&it, it.colourOffset[0], vbIteratorGetSample<float>(&it, it.plainOffset[0]));
  // The functions are listed by name and not called, so they must share one signature. An overload
  // of any of them would leave the deduced type ambiguous and fail here.
  for (const auto step : {vbIteratorStepRight, vbIteratorStepLeft, vbIteratorStepDown, vbIteratorStepUp}) step(&it);
  // The comma drops each result, so from here on the calls bind only the parameters and leave the
  // return types free.
  vbIteratorMoveRight(&it), vbIteratorMoveLeft(&it), vbIteratorMoveDown(&it), vbIteratorMoveUp(&it);
  vbIteratorSetPosition(&it, 1, 2), vbIteratorMoveTo(&it, 1, 2);
  vbIteratorStepRightBy(&it, 3), vbIteratorMoveRightBy(&it, 3);
  vbIteratorUpdateTile(&it), vbIteratorUpdateAddress(&it);
  vbGetMirroredTile(source, tile), vbGetFlippedTile(source, tile), vbCreateFlippedGridView(sources, &grid);
  // vbRectIntersect has to accept a tile as well as a rectangle in first place.
  vbClipRect(1, 2, 3, 4, &result), vbRectIntersect(&rect, &rect, &result), vbRectIntersect(source, &rect, &result);
  // Since rect is const, the second and third places must remain inputs. What vbRectIntersection
  // returns has to fit the first parameter without a cast.
  vbGetRectUnion(vbRectIntersection(&result, &rect, &rect), &rect, &rect);

  tile = CreateTileRGB(area, vbBitmapFormatFromSampleLayout(index), type);
  // This function hands its tile out through a pointer, while the two calls after it return
  // something that can be assigned to a tile. std::as_const makes the second of them prove that a
  // const picture is accepted too.
  doCreateYCbCrTile(image, area, &tile);
  *tile = Orv::VeyMirel::CreateTileForBuffer(image, area);
  *tile = Orv::VeyMirel::CreateTileForBuffer(std::as_const(image), area);
  tile->channelDetails = Orv::VeyMirel::GetVbChannelDetails(Orv::kSampleLayoutY);
  // The pair is spelled out because auto would accept whatever came back; this way the result must
  // convert to a layout followed by a type.
  const std::pair<Orv::SampleLayout, Orv::SampleType> both = Orv::VeyMirel::MapTileInfoToSampleTypeAndLayout(*tile);
  Orv::VeyMirel::VeyConvertAndDumpYCBCRTileAsRGB(dumper, *tile, "step");
  Orv::VeyMirel::DumpTile(dumper, *tile, "name");
  // %d reads an int, hence the casts of the layout and the byte count.
  Orv::LogCorrectionEngine(4, "%d %d", int(both.first), int(vbGetTileByteSize(source)));
}

[[maybe_unused]] void CallLockable() {
  using namespace vey::mirel::lockable;
  // Four hooks here against two in CallPlain: lockable tiles also need functions to map and unmap
  // their memory. constexpr asks that the structure can be built at compile time.
  constexpr vbAllocatorHooks kHooks{vbDefaultAllocate, vbDefaultRelease, vbExternalMap, vbExternalUnmap};
  const vbRect rect{};
  const vbSampleType type = vbSampleTypeFromType_v<float>;
  const vbChannelDetails details = VB_CHANNELS_RGB;
  // The format is an integer here, not a vbBitmapFormat as in CallPlain. An enumeration turns into
  // an integer by itself but not the other way round, so these functions must go on taking a plain
  // number.
  const std::int32_t format = VB_BITMAPFORMAT_PLANAR, sizes[] = {1, 2};
  vbTile* tile = nullptr;
  vbTileGrid* grid = nullptr;
  vbTileSet* set = nullptr;
  const vbTile* source = tile;
  const vbTileGrid* sources = grid;
  const vbTileSet* sourceSet = set;
  vbPixelIterator it, other;
  vbHistogram histogram;
  vbRect result;
  std::int32_t index = vbGetBitmapFormat(source) + std::int32_t(vbGetTileByteSize(source));

  // As in CallPlain, one list means one return type. The trailing 32 spells out an argument that
  // NewTile in TestTile.h leaves out when it calls vbCreateTile, so both forms have to compile.
  for (const vbError error : {vbSetExternalMemoryHooks(tile),
                              vbSetDefaultStrides(tile, format, 32),
                              vbCreateTileWithHooks(&rect, type, details, format, &tile, &kHooks, nullptr, 32),
                              vbCreateTile(&rect, type, details, format, &tile, 32),
                              vbCreateTileGrid(&rect, type, details, format, 5, 6, &grid, 32),
                              vbCreateTileGridFromSizes(&rect, type, details, format, sizes, 2, sizes, 2, &grid, 32),
                              vbCreateTileSetFromTile(source, &set),
                              vbLockTile(tile, VB_ACCESS_READ),
                              vbUnlockTile(tile),
                              vbLockTileGrid(grid, VB_ACCESS_WRITE),
                              vbUnlockTileGrid(grid),
                              vbLocateTileInGrid(sources, 1, 2, &index),
                              vbCheckTileGrid(sources),
                              vbReleaseTileMemory(tile),
                              vbClearTile(tile),
                              vbClearTileGrid(grid),
                              vbClearTileSet(set),
                              vbFreeTile(tile),
                              vbFreeTileGrid(grid),
                              vbFreeTileSet(set)})
    index += error;
  // Calls whose results aren't used stand outside the loops, so they may return void.
  vbSetAllocatorHooks(&vbDefaultAllocatorHooks, nullptr);
  vbTranslateTileGrid(1, 2, grid);

  // This initialiser gets a lock policy but no tile. The ones below also name a tile, a grid or a
  // set, with an access mode before the policy, and the Read forms leave the access mode out.
  vbInitPixelIterator(&it, VB_LOCKPOLICY_GRID), vbIteratorMoveTo(&it, 1, 2), vbIteratorMoveRight(&it);
  vbInitTileIterator(&it, tile, VB_ACCESS_READ, VB_LOCKPOLICY_NONE);
  vbInitTileReadIterator(&it, tile, VB_LOCKPOLICY_NONE);
  vbInitGridIterator(&it, grid, VB_ACCESS_READ, VB_LOCKPOLICY_TILEROW);
  vbInitGridReadIterator(&it, grid, VB_LOCKPOLICY_NONE);
  vbInitTileSetIterator(&it, set, VB_ACCESS_READ, VB_LOCKPOLICY_NONE);
  // The second iterator exists for these three calls, which take it through being copied into,
  // assigned to and released. Both sources are passed by address, like the targets, with the
  // target first.
  vbCopyPixelIterator(&other, &it), vbAssignPixelIterator(&other, &it), vbReleasePixelIterator(&other);
  vbGetPixelIterator(&it, tile), vbIteratorSetTile(&it, tile, VB_ACCESS_READ), vbIteratorSetTileRead(&it, tile);
  vbIteratorSetGrid(&it, grid, VB_ACCESS_READ), vbIteratorSetGridRead(&it, grid);
  // The order of arguments varies: vbIteratorBeginRead and vbIteratorBeginWrite take the tile
  // first, the others the iterator. Swapping them can't go unnoticed, as the pointer types differ.
  // Each result must also be accepted as an error by vbIteratorFail.
  for (const vbError error :
       {vbIteratorResetDummyTile(&it), vbIteratorBeginTile(&it, tile, VB_ACCESS_READ),
        vbIteratorBeginGrid(&it, grid, VB_ACCESS_READ), vbIteratorBeginRead(tile, &it), vbIteratorBeginWrite(tile, &it),
        vbIteratorLockTile(&it), vbIteratorSwitchTile(&it, tile), vbIteratorUpdateTile(&it)})
    vbIteratorFail(&it, error);

  // Between them, these calls pass nullptr for either output, so both must stay pointers; a
  // reference would refuse it.
  vbGetInnerDimension(source, &index, &index), vbGetMiddleDimension(source, &index, nullptr);
  vbGetOuterDimension(source, nullptr, &index);
  // The byte order functions share this list with counts and strides, so they too must return the
  // same integer type.
  for (const std::int32_t number :
       {vbGetInnerCount(source), vbGetInnerStride(source), vbGetMiddleCount(source), vbGetMiddleStride(source),
        vbGetOuterCount(source), vbGetOuterStride(source), vbGetByteOrder(), vbProbeByteOrder()})
    index += number;
  for (const bool is : {vbIsInnerStridePacked(source), vbIsMiddleStridePacked(source), vbIsOuterStridePacked(source),
                        vbIsTileBlockPacked(source), vbIsTileContiguous(source), vbIsRectInside(&rect, &rect),
                        vbIsFourChannelColourModel(index), vbIsColourModel(index)})
    index += is;

  // Calls with explicit template arguments also instantiate the kernels, so their bodies are
  // compiled for these types and channel counts. CallPlain does the same with others, 3 and 4
  // instead of 1 and 2. The literal 1 must convert to the value type of every fill function.
  for (const vbError error : {vbClipRect(1, 2, 3, 4, &result),
                              vbRectIntersect(&rect, &rect, &result),
                              vbScaleAndOffsetTile(0.5f, 1, tile),
                              vbCopyTileRect(source, &rect, 1, 2, tile),
                              vbSelectCopyConvertKernel<1>(source, &rect, 1, 2, tile),
                              vbCopyConvertKernel<float, double, 2>(source, &rect, 1, 2, tile),
                              vbCopyTileRectToTileGrid(source, &rect, 1, 2, grid),
                              vbCopyTileGridRectToTile(sources, &rect, 1, 2, tile),
                              vbCopyTileGridRectToTileGrid(sources, &rect, 1, 2, grid),
                              vbCopyTileSetRect(sourceSet, &rect, 1, 2, set),
                              vbCopyTileSetRectToTile(sourceSet, &rect, 1, 2, tile),
                              vbCopyTileRectToNewTile(source, &rect, type, details, format, &tile),
                              vbFillTileUInt8(1, tile),
                              vbFillTileInt8(1, tile),
                              vbFillTileUInt16(1, tile),
                              vbFillTileInt16(1, tile),
                              vbFillTileUInt32(1, tile),
                              vbFillTileInt32(1, tile),
                              vbFillTile(1, tile),
                              vbFillTileDouble(1, tile),
                              vbFillHistogram(&histogram, 0),
                              vbComputeHistogram(tile, &histogram, 0, 1),
                              vbComputeTileGridHistogram(grid, &histogram, 0, 1),
                              vbComputeIntegerHistogram(tile, &histogram),
                              vbComputeIntegerTileGridHistogram(grid, &histogram)})
    index += error;
  // The union takes its two inputs first and its output last, unlike the one in CallPlain, and the
  // intersection's result serves directly as the second input.
  vbRectUnion(&rect, vbRectIntersection(&result, &rect, &rect), &result);

  // The Get functions write into a tile the caller already has, and are given the same tile as
  // source and target, as TileCopyTest.cpp does when it mirrors a view in place. The Create
  // functions take the address of a pointer and accept const sources.
  for (const vbError error :
       {vbCreateTileView(source, &tile), vbGetChannelTile(tile, 1, tile), vbGetSubTile(tile, &rect, tile),
        vbGetMirroredTile(tile, tile), vbGetFlippedTile(tile, tile), vbCreateGridViewOfTile(source, &grid),
        vbCreateGridView(sources, &grid), vbCreateGridRectView(sources, &rect, &grid),
        vbCreateChannelGridView(sources, 1, &grid), vbCreateMirroredGridView(sources, &grid),
        vbCreateFlippedGridView(sources, &grid)})
    index += error;
}

}  // namespace
