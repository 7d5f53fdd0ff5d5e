#pragma once

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <optional>
#include <utility>

#include "Emendo/VeyMirel.h"
#include "LibVeyMirel/Rects.h"

// How the samples of a tile lie in memory. The tile library exists in two builds, whose records differ: the tiles of
// one have an address (Tiles.h), those of the other only while they are locked (LockableTiles.h). What both do alike
// is written once, as templates over the tile; namespace `lockable` offers it too.

namespace vey::mirel {

template <class Tile>
concept IsLockable = requires(const Tile& tile) { tile.lockCount; };

enum vbAccessMode : std::int32_t { VB_ACCESS_READ = 1, VB_ACCESS_WRITE = 2 };

constexpr int vbGetChannelCount(vbChannelDetails details) { return std::int16_t(details >> 16); }
constexpr int SampleBytes(vbSampleType type) { return type >> 3 & 0x1fff; }

// Bytes from the first pixel of a tile to another one.
template <class Tile>
std::int64_t OffsetOf(const Tile& tile, std::int64_t x, std::int64_t y) {
  return (x - tile.x) * tile.pixelStride + (y - tile.y) * tile.rowStride;
}
// The same for the nearest pixel inside the tile.
template <class Tile>
std::int64_t OffsetOfNearest(const Tile& tile, std::int64_t x, std::int64_t y) {
  const auto inside = [](std::int64_t at, std::int64_t first, std::int64_t count) {
    return std::max(std::min(at, first + count - 1), first);
  };
  return OffsetOf(tile, inside(x, tile.x, tile.width), inside(y, tile.y, tile.height));
}

// The channels of a pixel, as bytes from its first: as they are stored, and as red, green, blue and alpha. Channels
// that are missing stand at 0, so that each colour of a grey pixel is its grey.
struct ChannelOffsets {
  std::array<std::int32_t, 4> plainOffset{}, colourOffset{};
};

template <class Tile>
std::optional<ChannelOffsets> FindChannels(const Tile& tile) {
  constexpr std::uint32_t kKnown[] = {0,       0x10000, 0x10001, 0x20000, 0x30000, 0x30001, 0x30002,
                                      0x30003, 0x30004, 0x40000, 0x40001, 0x40002, 0x40010, 0x40011};
  if (std::ranges::find(kKnown, tile.channelDetails) == std::end(kKnown)) return {};
  ChannelOffsets offsets;
  const int count = vbGetChannelCount(tile.channelDetails);
  for (int k = 1; k < count; ++k) offsets.plainOffset[k] = k * tile.channelStride;
  if (count > 2) offsets.colourOffset = offsets.plainOffset;
  if (tile.channelDetails == VB_CHANNELS_BGR || tile.channelDetails == VB_CHANNELS_BGRA)
    std::swap(offsets.colourOffset[0], offsets.colourOffset[2]);
  return offsets;
}

// How many samples of a pixel are followed by those of the next one without a gap: all, one, or none.
template <class Tile>
int ChannelsInRun(const Tile& tile) {
  const int sample = SampleBytes(tile.sampleType), channels = vbGetChannelCount(tile.channelDetails);
  if (tile.pixelStride == channels * sample && (channels == 1 || tile.channelStride == sample)) return channels;
  return tile.pixelStride == sample;
}

// Channels, columns or rows: how many there are, and the bytes between them.
struct Axis {
  std::int64_t stride, count;
};
template <class Tile>
std::array<Axis, 3> AxesOf(const Tile& tile) {
  return {{{tile.channelStride, vbGetChannelCount(tile.channelDetails)},
           {tile.pixelStride, tile.width},
           {tile.rowStride, tile.height}}};
}

// The axes from the smallest distance to the largest. `format` is theirs, or none where two distances are the same.
struct AxisOrder {
  Axis inner, middle, outer;
  vbBitmapFormat format;
};
template <class Tile>
AxisOrder SortAxes(const Tile& tile) {
  auto [channel, near, far] = AxesOf(tile);
  for (Axis* axis : {&channel, &near, &far}) axis->stride = std::abs(axis->stride);
  const bool isByColumns = near.stride > far.stride;  // 5, 6 and 7 are 1, 2 and 3 with columns and rows exchanged
  const auto format = [&](vbBitmapFormat byRows) {
    return near.stride == far.stride ? VB_BITMAPFORMAT_NONE : vbBitmapFormat(byRows + 4 * isByColumns);
  };
  if (near.stride >= far.stride) std::swap(near, far);
  if (channel.stride < near.stride) return {channel, near, far, format(VB_BITMAPFORMAT_INTERLEAVED)};
  if (channel.stride < far.stride) return {near, channel, far, format(VB_BITMAPFORMAT_ROWS)};
  return {near, far, channel, channel.stride == far.stride ? VB_BITMAPFORMAT_NONE : format(VB_BITMAPFORMAT_PLANAR)};
}

// The builds differ in tiles of a single row or column, where only two of the distances matter.
template <class Tile>
vbBitmapFormat vbGetBitmapFormat(const Tile* tile) {
  if (!tile) return VB_BITMAPFORMAT_NONE;
  const std::int64_t channel = std::abs(std::int64_t{tile->channelStride}),
                     pixel = std::abs(std::int64_t{tile->pixelStride}), row = std::abs(std::int64_t{tile->rowStride});
  const bool isThin = tile->width == 1 || tile->height == 1, isGrey = vbGetChannelCount(tile->channelDetails) == 1;
  if (IsLockable<Tile> && isThin) {
    const std::int64_t other = tile->width != 1 ? pixel : tile->height != 1 ? row : -1;
    if (isGrey || channel > other) return VB_BITMAPFORMAT_PLANAR;
    return channel < other ? VB_BITMAPFORMAT_INTERLEAVED : VB_BITMAPFORMAT_NONE;
  }
  if (isThin && pixel == row) return VB_BITMAPFORMAT_PLANAR;
  if (isGrey && pixel != row) return vbBitmapFormat(VB_BITMAPFORMAT_PLANAR + 4 * (pixel > row));
  return SortAxes(*tile).format;
}

inline constexpr std::int64_t kMaxDistance = std::numeric_limits<std::int32_t>::max();

// What the format makes of the memory that a tile spans.
template <class Tile>
std::int64_t vbGetTileByteSize(const Tile* tile) {
  if (!tile) return 0;
  const auto [channel, column, row] = AxesOf(*tile);
  switch (int(vbGetBitmapFormat(tile))) {
    case 1:
    case 3:
      return std::abs(row.stride) * row.count;
    case 2:
      return std::abs(row.stride) * row.count * channel.count;
    case 5:
    case 7:
      return std::abs(column.stride) * column.count;
    case 6:
      return std::abs(column.stride) * column.count * channel.count;
    default:
      return (tile->sampleType & 0xffff) * channel.count / 8 * column.count * row.count;
  }
}

// Gives each distance that is 0 its value for one of the three named formats. Rows start at multiples of `alignment`.
template <class Tile>
vbError vbSetDefaultStrides(Tile* tile, vbBitmapFormat format, std::uint64_t alignment = 1) {
  const std::int64_t sample = SampleBytes(tile->sampleType), channels = vbGetChannelCount(tile->channelDetails);
  auto [channel, pixel, row] = std::array<std::int64_t, 3>{tile->channelStride, tile->pixelStride, tile->rowStride};
  const auto set = [](std::int64_t& stride, std::int64_t bytes) { stride = stride == 0 ? bytes : stride; };
  const auto align = [a = std::int64_t(std::max<std::uint64_t>(alignment, 1))](std::int64_t bytes) {
    return (bytes + a - 1) / a * a;
  };
  const std::int64_t line = align(sample * tile->width);
  switch (format) {
    case VB_BITMAPFORMAT_INTERLEAVED:
      set(channel, sample);
      set(pixel, channels * sample);
      set(row, align(channels * sample * tile->width));
      break;
    case VB_BITMAPFORMAT_PLANAR:
      set(pixel, sample);
      set(row, line);
      set(channel, (IsLockable<Tile> ? row : line) * tile->height);
      break;
    case VB_BITMAPFORMAT_ROWS:
      set(pixel, sample);
      set(channel, line);
      set(row, (IsLockable<Tile> ? channel : line) * channels);
      break;
    default:
      return VB_ERROR_UNKNOWN_FORMAT;
  }
  if (std::max({channel, pixel, row}) > kMaxDistance) return VB_ERROR_NO_MEMORY;
  tile->channelStride = std::int32_t(channel);
  tile->pixelStride = std::int32_t(pixel);
  tile->rowStride = std::int32_t(row);
  return VB_ERROR_NONE;
}

// Gives a new tile its members. Refuses what 32-bit distances don't reach.
template <class Tile>
vbError DescribeTile(const vbRect& rect, vbSampleType sampleType, vbChannelDetails channelDetails,
                     vbBitmapFormat format, std::uint64_t alignment, Tile* tile) {
  if (vbGetChannelCount(channelDetails) < 1) return VB_ERROR_UNKNOWN_CHANNELS;
  tile->x = rect.x;
  tile->y = rect.y;
  tile->width = rect.width;
  tile->height = rect.height;
  tile->sampleType = sampleType;
  tile->channelDetails = channelDetails;
  if (const vbError error = vbSetDefaultStrides(tile, format, alignment)) return error;
  return vbGetTileByteSize(tile) > kMaxDistance ? VB_ERROR_NO_MEMORY : VB_ERROR_NONE;
}

// Whether the samples of the inner axis are neighbours, and the middle and the outer axis follow without gaps.
template <class Tile>
bool vbIsInnerStridePacked(const Tile* tile) {
  return SortAxes(*tile).inner.stride == SampleBytes(tile->sampleType);
}
template <class Tile>
bool vbIsMiddleStridePacked(const Tile* tile) {
  const AxisOrder order = SortAxes(*tile);
  return order.format && order.middle.stride == order.inner.stride * order.inner.count;
}
template <class Tile>
bool vbIsOuterStridePacked(const Tile* tile) {
  const AxisOrder order = SortAxes(*tile);
  return order.format && order.outer.stride == order.middle.stride * order.middle.count;
}

// Whether the samples fill one block of memory.
template <class Tile>
bool vbIsTileContiguous(const Tile* tile) {
  const std::int64_t sample = SampleBytes(tile->sampleType);
  std::int64_t span = sample, samples = sample;
  for (const Axis& axis : AxesOf(*tile)) {
    span += std::abs(axis.stride) * (axis.count - 1);
    samples *= axis.count;
  }
  return span == samples;
}

// Whether they fill blocks without gaps: one block, or one for each plane.
template <class Tile>
bool vbIsTileBlockPacked(const Tile* tile) {
  switch (int(SortAxes(*tile).format)) {
    case 1:
    case 3:
      return vbIsTileContiguous(tile);
    case 2:
    case 5:
      return vbIsInnerStridePacked(tile) && vbIsMiddleStridePacked(tile);
    case 6:
    case 7:
      return vbIsInnerStridePacked(tile);
    default:
      return false;
  }
}

}  // namespace vey::mirel
