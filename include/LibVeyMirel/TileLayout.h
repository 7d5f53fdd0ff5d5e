#pragma once

#include <array>
#include <cstdlib>
#include <limits>
#include <optional>
#include <utility>

#include "LibVeyMirel/Rects.h"

// How the samples of a tile lie in memory.
//
// There are two kinds of tiles, with records of their own: plain ones have an address (Tiles.h), lockable ones only
// while they are locked (LockableTiles.h). What both do alike is written once, for either record.

namespace vey::mirel {
inline namespace vbCommon {

constexpr int vbGetChannelCount(vbChannelDetails details) { return std::int16_t(details >> 16); }
constexpr bool vbIsFourChannelColourModel(std::uint32_t details) {
  return details == VB_CHANNELS_RGBA || details == VB_CHANNELS_BGRA;
}
constexpr bool vbIsColourModel(std::uint32_t details) {
  return details == VB_CHANNELS_RGB || details == VB_CHANNELS_BGR || vbIsFourChannelColourModel(details);
}

}  // namespace vbCommon

namespace vbDetail {

template <class Tile>
concept IsLockable = requires(const Tile& tile) { tile.lockCount; };

inline constexpr std::int64_t kMaxDistance = std::numeric_limits<std::int32_t>::max();

constexpr int SampleBytes(vbSampleType type) { return type >> 3 & 0x1fff; }

// Where the samples of a pixel lie, in bytes: as they are stored, and as red, green, blue and alpha. What a pixel
// doesn't have stands at 0, so that each colour of a grey pixel is its grey.
struct ChannelOffsets {
  std::array<std::int64_t, 4> plainOffset{}, colourOffset{};
};
std::optional<ChannelOffsets> FindChannels(const auto& tile) {
  constexpr std::uint32_t kKnown[] = {0,       0x10000, 0x10001, 0x20000, 0x30000, 0x30001, 0x30002,
                                      0x30003, 0x30004, 0x40000, 0x40001, 0x40002, 0x40010, 0x40011};
  if (std::find(std::begin(kKnown), std::end(kKnown), tile.channelDetails) == std::end(kKnown)) return {};
  ChannelOffsets offsets;
  const int count = vbGetChannelCount(tile.channelDetails);
  for (int k = 1; k < count; ++k) offsets.plainOffset[k] = k * std::int64_t{tile.channelStride};
  if (count > 2) offsets.colourOffset = offsets.plainOffset;
  if (tile.channelDetails == VB_CHANNELS_BGR || tile.channelDetails == VB_CHANNELS_BGRA)
    std::swap(offsets.colourOffset[0], offsets.colourOffset[2]);
  return offsets;
}

// How many samples of a pixel are followed by those of the next one without a gap: all, one, or none.
int ChannelsInRun(const auto& tile) {
  const int sample = SampleBytes(tile.sampleType), channels = vbGetChannelCount(tile.channelDetails);
  if (tile.pixelStride == channels * sample && (channels == 1 || tile.channelStride == sample)) return channels;
  return tile.pixelStride == sample;
}

// The nearest of the `count` positions from `first` on.
constexpr std::int32_t Nearest(std::int64_t position, std::int64_t first, std::int64_t count) {
  return std::int32_t(std::max(std::min(position, first + count - 1), first));
}

// Bytes from the first pixel of a tile to another one, or to the nearest inside.
std::int64_t OffsetOf(const auto& tile, std::int64_t x, std::int64_t y) {
  return (x - tile.x) * tile.pixelStride + (y - tile.y) * tile.rowStride;
}
std::int64_t OffsetOfNearest(const auto& tile, std::int64_t x, std::int64_t y) {
  return OffsetOf(tile, Nearest(x, tile.x, tile.width), Nearest(y, tile.y, tile.height));
}

// Channels, columns or rows: how many there are, and the bytes between them.
struct Axis {
  std::int64_t stride, count;
  std::int64_t Distance() const { return std::abs(stride); }
};
std::array<Axis, 3> AxesOf(const auto& tile) {
  return {{{tile.channelStride, vbGetChannelCount(tile.channelDetails)},
           {tile.pixelStride, tile.width},
           {tile.rowStride, tile.height}}};
}

}  // namespace vbDetail

inline namespace vbCommon {

// The order of the distances between channels, pixels and rows. 5, 6 and 7 are the named formats with columns in place
// of rows. The kinds differ where there is a single row or column, and one distance fewer matters.
template <class Tile>
vbBitmapFormat vbGetBitmapFormat(const Tile* tile) {
  if (!tile) return VB_BITMAPFORMAT_NONE;
  const auto [channels, columns, rows] = vbDetail::AxesOf(*tile);
  const std::int64_t pixel = columns.Distance(), row = rows.Distance(),
                     channel = channels.count == 1 ? std::numeric_limits<std::int64_t>::max() : channels.Distance();
  const bool isThin = columns.count == 1 || rows.count == 1;
  if (vbDetail::IsLockable<Tile> && isThin) {
    const std::int64_t other = columns.count != 1 ? pixel : rows.count != 1 ? row : -1;
    if (channel == other) return VB_BITMAPFORMAT_NONE;
    return channel < other ? VB_BITMAPFORMAT_INTERLEAVED : VB_BITMAPFORMAT_PLANAR;
  }
  const auto [inner, outer] = std::minmax(pixel, row);
  if (inner == outer) return isThin ? VB_BITMAPFORMAT_PLANAR : VB_BITMAPFORMAT_NONE;
  if (channel == outer) return VB_BITMAPFORMAT_NONE;
  return vbBitmapFormat((channel < inner   ? VB_BITMAPFORMAT_INTERLEAVED
                         : channel < outer ? VB_BITMAPFORMAT_ROWS
                                           : VB_BITMAPFORMAT_PLANAR) +
                        (pixel > row ? 4 : 0));
}

// What the format makes of the memory that a tile spans.
std::int64_t vbGetTileByteSize(const auto* tile) {
  if (!tile) return 0;
  const auto [channels, columns, rows] = vbDetail::AxesOf(*tile);
  const int format = vbGetBitmapFormat(tile);
  if (format == 0) return (tile->sampleType & 0xffff) * channels.count / 8 * columns.count * rows.count;
  const vbDetail::Axis& outer = format > 4 ? columns : rows;
  return outer.Distance() * outer.count * (format % 4 == VB_BITMAPFORMAT_PLANAR ? channels.count : 1);
}

// Gives each distance that is 0 its value for one of the named formats. Rows of lockable tiles start at multiples of
// the alignment.
template <class Tile>
vbError vbSetDefaultStrides(Tile* tile, std::int32_t format, std::uint64_t alignment = 1) {
  const std::int64_t sample = vbDetail::SampleBytes(tile->sampleType),
                     channels = vbGetChannelCount(tile->channelDetails);
  const std::int64_t pixel = format == VB_BITMAPFORMAT_INTERLEAVED ? sample * channels : sample;
  const std::int64_t unit = std::max<std::int64_t>(std::int64_t(alignment), 1);
  const std::int32_t given = format == VB_BITMAPFORMAT_ROWS ? tile->channelStride : tile->rowStride;
  const std::int64_t line =
      vbDetail::IsLockable<Tile> && given ? given : (pixel * tile->width + unit - 1) / unit * unit;
  std::int64_t channel = sample, row = line;
  if (format == VB_BITMAPFORMAT_PLANAR)
    channel = line * tile->height;
  else if (format == VB_BITMAPFORMAT_ROWS)
    channel = line, row = line * channels;
  else if (format != VB_BITMAPFORMAT_INTERLEAVED)
    return VB_ERROR_UNKNOWN_FORMAT;

  if (channels == 1) channel = std::min(channel, vbDetail::kMaxDistance);  // leads nowhere
  if (std::max({channel, pixel, row}) > vbDetail::kMaxDistance) return VB_ERROR_NO_MEMORY;
  if (!tile->channelStride) tile->channelStride = std::int32_t(channel);
  if (!tile->pixelStride) tile->pixelStride = std::int32_t(pixel);
  if (!tile->rowStride) tile->rowStride = std::int32_t(row);
  return VB_ERROR_NONE;
}

}  // namespace vbCommon

namespace vbDetail {

// Gives a new tile its members.
vbError DescribeTile(const vbRect& rect, vbSampleType type, vbChannelDetails details, std::int32_t format,
                     std::uint64_t alignment, auto* tile) {
  if (vbGetChannelCount(details) < 1) return VB_ERROR_UNKNOWN_CHANNELS;
  SetRect(rect, tile);
  tile->sampleType = type;
  tile->channelDetails = details;
  return vbSetDefaultStrides(tile, format, alignment);
}
// Hosts know sizes of 32 bits.
inline bool CanAllocate(std::int64_t size) { return size >= 0 && size <= kMaxDistance; }

}  // namespace vbDetail
}  // namespace vey::mirel
