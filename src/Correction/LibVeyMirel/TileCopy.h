#pragma once

#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/TileSets.h"

// Copies rectangles from tile to tile, whatever the types of their samples and the order of their channels.

namespace vey::mirel {

// The pixels that a copy reads, and those that it writes.
template <class Tile>
struct PixelPairs {
  const Tile &source, &destination;
  std::int64_t sourceOffset, destinationOffset;  // of the first pixel
  std::int64_t width, height;

  // Calls f with the addresses of each row in both tiles.
  vbError ForEachRow(const auto& f) const {
    return WithSamples(source, VB_ACCESS_READ, [&](const std::byte* from) {
      return WithSamples(destination, VB_ACCESS_WRITE, [&](std::byte* to) {
        for (std::int64_t y = 0; y < height; ++y)
          f(from + sourceOffset + y * source.rowStride, to + destinationOffset + y * destination.rowStride);
        return VB_ERROR_NONE;
      });
    });
  }
  // ... of each pixel. The function is copied, so that no stored sample can change what it knows.
  vbError ForEachPixel(const auto& f) const {
    return ForEachRow([=, count = width, fromStep = source.pixelStride, toStep = destination.pixelStride](
                          const std::byte* from, std::byte* to) {
      for (std::int64_t x = 0; x < count; ++x, from += fromStep, to += toStep) f(from, to);
    });
  }
};

// What a tile has of a rectangle, or all of it without one.
vbRect PartOf(const auto& tile, const vbRect* rect) {
  vbRect part = RectOf(tile);
  return rect ? *lockable::vbRectIntersection(&part, &tile, rect) : part;
}
// None where either tile ends before the rectangle begins.
template <class Tile>
std::optional<PixelPairs<Tile>> FindPixelPairs(const Tile& source, const vbRect* rect, std::int64_t dx, std::int64_t dy,
                                               const Tile& destination) {
  vbRect part = PartOf(source, rect);
  vbClipRect(destination.x - dx, destination.y - dy, destination.width, destination.height, &part);
  if (part.width < 1 || part.height < 1) return {};
  return PixelPairs<Tile>{.source = source,
                          .destination = destination,
                          .sourceOffset = OffsetOf(source, part.x, part.y),
                          .destinationOffset = OffsetOf(destination, part.x + dx, part.y + dy),
                          .width = part.width,
                          .height = part.height};
}

// Where the samples of a pixel are read, and where they are written.
struct CopiedChannels {
  int count;
  std::array<std::int64_t, 4> read, written;
};

// Copies all pixels, with samples of type To made of samples of type From. A single channel gets the mean of three.
template <class From, class To, class Tile>
vbError vbCopyConvertKernel(const PixelPairs<Tile>& pixels, CopiedChannels channels) {
  auto [count, read, written] = channels;
  if (count == 1)
    return pixels.ForEachPixel([read](const std::byte* from, std::byte* to) {
      const From red = Load<From>(from + read[0]), green = Load<From>(from + read[1]),
                 blue = Load<From>(from + read[2]);
      Save(ConvertMean<To, IsLockable<Tile>>(red, green, blue), to);
    });
  // Four samples in any case: the last channel stands in for those that are missing.
  for (int k = count; k < 4; ++k) read[k] = read[k - 1], written[k] = written[k - 1];
  return pixels.ForEachPixel([read, written](const std::byte* from, std::byte* to) {
    std::array<To, 4> samples;
    for (int k = 0; k < 4; ++k) samples[k] = Convert<To, IsLockable<Tile>>(Load<From>(from + read[k]));
    for (int k = 0; k < 4; ++k) Save(samples[k], to + written[k]);
  });
}
// ... with the types that the tiles have.
template <class Tile>
vbError vbSelectCopyConvertKernel(const PixelPairs<Tile>& pixels, const CopiedChannels& channels) {
  const vbSampleType to = pixels.destination.sampleType;
  return SwitchOnSampleType(pixels.source.sampleType, [&]<class From>() {
    if constexpr (IsImageCode<From> || std::is_floating_point_v<From>)
      return SwitchOnSampleType(to, [&]<class To>() { return vbCopyConvertKernel<From, To>(pixels, channels); });
    else if (std::is_same_v<From, std::uint32_t> && to == vbSampleTypeFromType_v<From>)
      return vbCopyConvertKernel<std::uint32_t, std::uint32_t>(pixels, channels);
    else
      return VB_ERROR_NO_CONVERSION;
  });
}

// Copies a rectangle of the source, or all of it without one. Its pixel (x, y) goes to (x + dx, y + dy); what either
// tile doesn't hold is left out. RGB and BGR destinations take the source's colours, grey ones their mean. Others need
// as many channels as the source has, and get them in the order in which they are stored.
template <class Tile>
vbError vbCopyTileRect(const Tile* source, const vbRect* rect, std::int32_t dx, std::int32_t dy, Tile* destination) {
  const auto pixels = FindPixelPairs(*source, rect, dx, dy, *destination);
  if (!pixels) return VB_ERROR_NONE;

  const vbChannelDetails details = destination->channelDetails;
  const int channels = vbGetChannelCount(details), run = ChannelsInRun(*source);
  if (source->sampleType == destination->sampleType && source->channelDetails == details && run > 0 &&
      run == ChannelsInRun(*destination))
    return pixels->ForEachRow([&](const std::byte* from, std::byte* to) {
      for (std::int64_t k = 0; k < channels; k += run)
        std::memcpy(to + k * destination->channelStride, from + k * source->channelStride,
                    std::size_t(pixels->width * run * SampleBytes(source->sampleType)));
    });

  const bool isColour = details == VB_CHANNELS_RGB || details == VB_CHANNELS_BGR;
  if (!isColour && details != VB_CHANNELS_GREY) {
    if (channels != vbGetChannelCount(source->channelDetails)) return VB_ERROR_UNKNOWN_CHANNELS;
    if (channels < 1 || channels > 4) return VB_ERROR_NO_CONVERSION;
  }
  const auto from = FindChannels(*source), to = FindChannels(*destination);
  if (!from || !to) return VB_ERROR_UNKNOWN_CHANNELS;
  return vbSelectCopyConvertKernel(*pixels, isColour || channels == 1
                                                ? CopiedChannels{channels, from->colourOffset, to->colourOffset}
                                                : CopiedChannels{channels, from->plainOffset, to->plainOffset});
}

// Between tiles, grids and sets: every tile into every other, until one fails.
struct CopyTiles {
  vbError operator()(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                     auto* destination) const {
    if (IsEmptySet(*source) || IsEmptySet(*destination)) return VB_ERROR_NOTHING_TO_COPY;
    for (auto& to : TilesOf(*destination))
      for (const auto& from : TilesOf(*source))
        if (const vbError error = vbCopyTileRect(&from, rect, dx, dy, &to)) return error;
    return VB_ERROR_NONE;
  }
};
inline constexpr CopyTiles vbCopyTileRectToTileGrid, vbCopyTileGridRectToTile, vbCopyTileGridRectToTileGrid,
    vbCopyTileSetRect, vbCopyTileSetRectToTile;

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
