#pragma once

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/Tiles.h"

// Copies rectangles from tile to tile, whatever the order of their channels. Codes of 8 and 16 bits, floats and doubles
// become each other; other samples want tiles of their own type and arrangement.
//
// The pixel (x, y) of the source goes to (x + dx, y + dy). Where a copy asks for a rectangle, null stands for all of
// the source. What is read and what is written must not overlap. Both tiles are of one kind, plain or lockable.
//
// Codes of 8 bits become the upper half of those of 16: white is 65280 then. As floats, codes go from 0 to 1. Copies
// into a single channel differ: plain tiles get the code itself as a float, doubles are never scaled, and floats beyond
// 0 to 1 wrap around as codes. YCbCr stays YCbCr: ColourConversion.h makes colours of it.

namespace vey::mirel {

inline namespace vbCommon {

// How many samples of each pixel a copy converts, in the order in which they are stored. 1 stands for the mean of red,
// green and blue, and kColours for these three, wherever the tiles have them.
inline constexpr int kColours = 0;

}  // namespace vbCommon

namespace vbDetail {

inline constexpr int kMean = 1;

// Two rectangles in memory, whose pixels belong together.
struct PixelPairs {
  const std::byte* from;
  std::byte* to;
  std::int64_t width, height;
  std::int64_t pixelStep, rowStep, copyPixelStep, copyRowStep;

  // Calls f with the addresses of both pixels. All is copied: no stored sample can change what the loop knows.
  template <class Function>
  void ForEach(const Function f) const {
    const PixelPairs p = *this;
    for (std::int64_t y = 0; y < p.height; ++y) {
      const std::byte* const row = p.from + y * p.rowStep;
      std::byte* const copy = p.to + y * p.copyRowStep;
      for (std::int64_t x = 0; x < p.width; ++x) f(row + x * p.pixelStep, copy + x * p.copyPixelStep);
    }
  }
};

// Calls f with the pixels of a part of the source and those that they go to, which the destination has.
template <class Tile, class Function>
vbError PairPixels(const Tile& source, const vbRect& part, std::int64_t dx, std::int64_t dy, const Tile& destination,
                   const Function& f) {
  TileLock<Tile> sourceLock, destinationLock;
  if (const vbError error = sourceLock.Lock({&source, 1}, VB_ACCESS_READ)) return error;
  if (const vbError error = destinationLock.Lock({&destination, 1}, VB_ACCESS_WRITE)) return error;
  f(PixelPairs{static_cast<const std::byte*>(source.data) + OffsetOf(source, part.x, part.y),
               static_cast<std::byte*>(destination.data) + OffsetOf(destination, part.x + dx, part.y + dy), part.width,
               part.height, source.pixelStride, source.rowStride, destination.pixelStride, destination.rowStride});
  const vbError error = destinationLock.Unlock();
  return error ? error : sourceLock.Unlock();
}

using Offsets = std::array<std::int64_t, 4>;
using Kernel = void (*)(const PixelPairs& pixels, const Offsets& read, const Offsets& written);

// Converts so many samples of each pixel, or their mean.
template <class From, class To, int count, bool isLockable>
void ConvertSamples(const PixelPairs& pixels, const Offsets& read, const Offsets& written) {
  pixels.ForEach([=](const std::byte* pixel, std::byte* copy) {
    From samples[count];
    ForEachChannel<count>([&](int k) { samples[k] = Load<From>(pixel + read[k]); });
    ForEachChannel<count>([&](int k) { Save(Convert<To, isLockable>(samples[k]), copy + written[k]); });
  });
}
template <class From, class To, bool isLockable>
void ConvertMeans(const PixelPairs& pixels, const Offsets& read, const Offsets&) {
  pixels.ForEach([=](const std::byte* pixel, std::byte* copy) {
    const auto load = [&](int k) { return Load<From>(pixel + read[k]); };
    Save(ConvertMean<To, isLockable>(load(0), load(1), load(2)), copy);
  });
}

template <class From, class To, int Channels, bool isLockable>
constexpr Kernel FindKernel() {
  if constexpr (Channels == kMean) return ConvertMeans<From, To, isLockable>;
  if constexpr (Channels == kColours) return ConvertSamples<From, To, 3, isLockable>;
  if constexpr (Channels > kMean) return ConvertSamples<From, To, Channels, isLockable>;
}

template <int Channels, class Tile>
vbError RunKernel(Kernel kernel, const Tile& source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                  const Tile& destination) {
  const auto from = FindChannels(source), to = FindChannels(destination);
  if (!from || !to) return VB_ERROR_UNKNOWN_CHANNELS;
  constexpr auto kOrder = Channels > kMean ? &ChannelOffsets::plainOffset : &ChannelOffsets::colourOffset;
  return PairPixels(source, rect ? *rect : RectOf(source), dx, dy, destination,
                    [&](const PixelPairs& pixels) { kernel(pixels, (*from).*kOrder, (*to).*kOrder); });
}

// What a tile has of a rectangle.
vbRect PartOf(const auto& tile, const vbRect* rect) { return rect ? PartInside(tile, *rect) : RectOf(tile); }

}  // namespace vbDetail

inline namespace vbCommon {

// Copies samples of type From as samples of type To. Both tiles hold the rectangle, and have samples of these types.
template <class From, class To, int Channels, class Tile>
vbError vbCopyConvertKernel(const Tile* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                            Tile* destination) {
  constexpr vbDetail::Kernel kKernel = vbDetail::FindKernel<From, To, Channels, vbDetail::IsLockable<Tile>>();
  return vbDetail::RunKernel<Channels>(kKernel, *source, rect, dx, dy, *destination);
}
// ... with the types that the tiles have.
template <int Channels, class Tile>
vbError vbSelectCopyConvertKernel(const Tile* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                                  Tile* destination) {
  if (!vbDetail::FindChannels(*source) || !vbDetail::FindChannels(*destination)) return VB_ERROR_UNKNOWN_CHANNELS;
  vbDetail::Kernel kernel = nullptr;
  const auto find = [&]<class From, class To>() {
    kernel = vbDetail::FindKernel<From, To, Channels, vbDetail::IsLockable<Tile>>();
    return VB_ERROR_NONE;
  };
  const vbError error = vbDetail::SwitchOnConversion(source->sampleType, destination->sampleType, find);
  return error ? error : vbDetail::RunKernel<Channels>(kernel, *source, rect, dx, dy, *destination);
}

// Copies what both tiles hold of the rectangle. RGB and BGR destinations take the source's colours, grey ones their
// mean. Others need as many channels as the source has, and get them in the order in which they are stored.
template <class Tile>
vbError vbCopyTileRect(const Tile* source, const vbRect* rect, std::int32_t dx, std::int32_t dy, Tile* destination) {
  const vbRect part = vbDetail::PartInside(*destination, vbDetail::PartOf(*source, rect), dx, dy);
  if (part.width < 1 || part.height < 1) return VB_ERROR_NONE;

  const vbChannelDetails details = destination->channelDetails;
  const int channels = vbGetChannelCount(details), run = vbDetail::ChannelsInRun(*source);
  if (source->sampleType == destination->sampleType && source->channelDetails == details && run > 0 &&
      run == vbDetail::ChannelsInRun(*destination)) {
    const std::int64_t from = source->channelStride, to = destination->channelStride;
    const std::size_t size = std::size_t(part.width) * run * vbDetail::SampleBytes(source->sampleType);
    return vbDetail::PairPixels(*source, part, dx, dy, *destination, [=](vbDetail::PixelPairs rows) {
      rows.width = 1;
      rows.ForEach([=](const std::byte* row, std::byte* copy) {
        for (int k = 0; k < channels; k += run) std::memcpy(copy + k * to, row + k * from, size);
      });
    });
  }

  if (details == VB_CHANNELS_RGB || details == VB_CHANNELS_BGR)
    return vbSelectCopyConvertKernel<kColours>(source, &part, dx, dy, destination);
  if (details != VB_CHANNELS_GREY && channels != vbGetChannelCount(source->channelDetails))
    return VB_ERROR_UNKNOWN_CHANNELS;
  return channels == 1   ? vbSelectCopyConvertKernel<1>(source, &part, dx, dy, destination)
         : channels == 2 ? vbSelectCopyConvertKernel<2>(source, &part, dx, dy, destination)
         : channels == 3 ? vbSelectCopyConvertKernel<3>(source, &part, dx, dy, destination)
         : channels == 4 ? vbSelectCopyConvertKernel<4>(source, &part, dx, dy, destination)
                         : VB_ERROR_NO_CONVERSION;
}

}  // namespace vbCommon

namespace vbDetail {

// Every tile into every other, until one fails.
vbError CopyTiles(const auto& from, const vbRect* rect, std::int32_t dx, std::int32_t dy, const auto& to) {
  for (auto& destination : to)
    for (const auto& source : from)
      if (const vbError error = vbCopyTileRect(&source, rect, dx, dy, &destination)) return error;
  return VB_ERROR_NONE;
}

}  // namespace vbDetail

inline namespace vbCommon {

// Between tiles, grids and sets.
vbError vbCopyTileRectToTileGrid(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                                 auto* destination) {
  return vbDetail::CopyTiles(std::span(source, 1), rect, dx, dy, vbDetail::TilesOf(*destination));
}
vbError vbCopyTileGridRectToTile(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                                 auto* destination) {
  return vbDetail::CopyTiles(vbDetail::TilesOf(*source), rect, dx, dy, std::span(destination, 1));
}
vbError vbCopyTileGridRectToTileGrid(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                                     auto* destination) {
  return vbDetail::CopyTiles(vbDetail::TilesOf(*source), rect, dx, dy, vbDetail::TilesOf(*destination));
}
vbError vbCopyTileSetRect(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy, auto* destination) {
  if (vbDetail::IsEmptySet(*source) || vbDetail::IsEmptySet(*destination)) return VB_ERROR_NOTHING_TO_COPY;
  return vbDetail::CopyTiles(vbDetail::TilesOf(*source), rect, dx, dy, vbDetail::TilesOf(*destination));
}
vbError vbCopyTileSetRectToTile(const auto* source, const vbRect* rect, std::int32_t dx, std::int32_t dy,
                                auto* destination) {
  if (vbDetail::IsEmptySet(*source)) return VB_ERROR_NOTHING_TO_COPY;
  return vbDetail::CopyTiles(vbDetail::TilesOf(*source), rect, dx, dy, std::span(destination, 1));
}

// Into a tile of its own, which the caller frees. It covers what the source has of the rectangle.
template <class Tile>
vbError vbCopyTileRectToNewTile(const Tile* source, const vbRect* rect, vbSampleType type, vbChannelDetails details,
                                std::int32_t format, Tile** result) {
  const vbRect area = vbDetail::PartOf(*source, rect);
  Tile* tile = nullptr;
  if (const vbError error = vbCreateTile(&area, type, details, vbBitmapFormat(format), &tile)) return error;
  vbTilePointer<Tile> owner(tile);
  if (const vbError error = vbCopyTileRect(source, &area, 0, 0, tile)) return error;
  *result = owner.release();
  return VB_ERROR_NONE;
}

}  // namespace vbCommon
}  // namespace vey::mirel
