#pragma once

#include "LibVeyMirel/PixelIterator.h"

// Copies rectangles from tile to tile, whatever the types of their samples and the order of their channels.

namespace vey::mirel {

// What a tile has of a rectangle, or all of it without one.
vbRect PartOf(const auto& tile, const vbRect* rect) { return rect ? vbRectIntersection(tile, *rect) : RectOf(tile); }

// Calls f with the addresses of each pixel (x, y) of a part of the source, and of (x + dx, y + dy) in the destination.
template <class Tile>
vbError ForEachPixel(const Tile& source, const vbRect& part, std::int32_t dx, std::int32_t dy, const Tile& destination,
                     const auto& f) {
  PixelIterator<Tile> from, to;
  from.tile = &source, to.tile = &destination;  // whatever their channels: whole rows need no offsets
  to.accessMode = VB_ACCESS_WRITE;
  if (const vbError error = vbIteratorLockTile(&from)) return error;
  if (const vbError error = vbIteratorLockTile(&to)) return error;
  for (std::int32_t y = 0; y < part.height; ++y) {
    vbIteratorSetPosition(&from, part.x, part.y + y);
    vbIteratorSetPosition(&to, part.x + dx, part.y + y + dy);
    for (std::int32_t x = 0; x < part.width; ++x) {
      f(from.current, to.current);
      vbIteratorStepRight(&from);
      vbIteratorStepRight(&to);
    }
  }
  const vbError error = vbReleasePixelIterator(&to);
  return error ? error : vbReleasePixelIterator(&from);
}

// Copies a rectangle of the source, or all of it without one. Its pixel (x, y) goes to (x + dx, y + dy); what either
// tile doesn't hold is left out. RGB and BGR destinations take the source's colours, grey ones their mean. Others need
// as many channels as the source has, and get them in the order in which they are stored.
template <class Tile>
vbError vbCopyTileRect(const Tile* source, const vbRect* rect, std::int32_t dx, std::int32_t dy, Tile* destination) {
  const vbRect part = vbRectIntersection(*destination, PartOf(*source, rect), dx, dy);
  if (part.width < 1 || part.height < 1) return VB_ERROR_NONE;

  const vbChannelDetails details = destination->channelDetails;
  const int channels = vbGetChannelCount(details), run = ChannelsInRun(*source);
  if (source->sampleType == destination->sampleType && source->channelDetails == details && run > 0 &&
      run == ChannelsInRun(*destination)) {
    const auto copyRow = [&](const std::byte* row, std::byte* copy) {
      for (std::int64_t k = 0; k < channels; k += run)
        std::memcpy(copy + k * destination->channelStride, row + k * source->channelStride,
                    std::size_t(part.width) * run * SampleBytes(source->sampleType));
    };
    return ForEachPixel(*source, {part.x, part.y, 1, part.height}, dx, dy, *destination, copyRow);
  }

  const bool isColour = details == VB_CHANNELS_RGB || details == VB_CHANNELS_BGR;
  if (!isColour && details != VB_CHANNELS_GREY) {
    if (channels != vbGetChannelCount(source->channelDetails)) return VB_ERROR_UNKNOWN_CHANNELS;
    if (channels < 1 || channels > 4) return VB_ERROR_NO_CONVERSION;
  }
  const auto from = FindChannels(*source), to = FindChannels(*destination);
  if (!from || !to) return VB_ERROR_UNKNOWN_CHANNELS;
  const auto order = isColour || channels == 1 ? &ChannelOffsets::colourOffset : &ChannelOffsets::plainOffset;
  const std::array read = (*from).*order, written = (*to).*order;
  return SwitchOnConversion(source->sampleType, destination->sampleType, [&]<class From, class To>() {
    const auto copyPixel = [=](const std::byte* pixel, std::byte* copy) {
      std::array<From, 4> samples;
      for (int k = 0; k < 4; ++k) samples[k] = Load<From>(pixel + read[k]);
      if (channels == 1) return Save(ConvertMean<To, IsLockable<Tile>>(samples[0], samples[1], samples[2]), copy);
      for (int k = 0; k < channels; ++k) Save(Convert<To, IsLockable<Tile>>(samples[k]), copy + written[k]);
    };
    return ForEachPixel(*source, part, dx, dy, *destination, copyPixel);
  });
}

// The same for tiles, grids and sets: every tile into every other, until one fails.
vbError vbCopyTileSetRect(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy, auto* destination) {
  if (IsEmptySet(*source) || IsEmptySet(*destination)) return VB_ERROR_NOTHING_TO_COPY;
  for (auto& to : TilesOf(*destination))
    for (const auto& from : TilesOf(*source))
      if (const vbError error = vbCopyTileRect(&from, rect, dx, dy, &to)) return error;
  return VB_ERROR_NONE;
}

// Into a tile of its own, which the caller frees.
template <class Tile>
vbError vbCopyTileRectToNewTile(const Tile* source, const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                vbBitmapFormat format, Tile** result) {
  const vbRect area = PartOf(*source, rect);
  Tile* tile = nullptr;
  if (const vbError error = vbCreateTile(&area, type, details, format, &tile)) return error;
  TilePointer<Tile> owner(tile, vbFreeTile);
  if (const vbError error = vbCopyTileRect(source, &area, 0, 0, tile)) return error;
  *result = owner.release();
  return VB_ERROR_NONE;
}

}  // namespace vey::mirel
