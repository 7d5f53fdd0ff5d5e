#pragma once

#include "LibVeyMirel/LockableTiles.h"
#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/Tiles.h"

// Sets the samples of a tile, in all its channels.

namespace vey::mirel {

namespace vbDetail {

// Calls f with the address of each sample of the first channels. `Sample` is of their size.
template <class Sample, class Tile, class Function>
vbError ForEachSample(const Tile& tile, int channels, std::int32_t accessMode, const Function f) {
  if (channels < 1 || channels > 4) return VB_ERROR_OTHER_CHANNELS;
  if (!FindChannels(tile)) return VB_ERROR_UNKNOWN_CHANNELS;
  if (SampleBytes(tile.sampleType) != sizeof(Sample)) return VB_ERROR_UNKNOWN_SAMPLE_TYPE;
  TileLock<Tile> lock;
  if (const vbError error = lock.Lock({&tile, 1}, accessMode)) return error;

  // Interleaved channels without gaps count as one.
  const int run = channels > 1 ? std::max(ChannelsInRun(tile), 1) : 1;
  const std::int64_t step = run > 1 ? sizeof(Sample) : tile.pixelStride, count = std::int64_t{tile.width} * run;
  for (int k = 0; k < channels; k += run)
    for (std::int64_t y = 0; y < tile.height; ++y) {
      std::byte* const first =
          static_cast<std::byte*>(tile.data) + y * tile.rowStride + k * std::int64_t{tile.channelStride};
      if (step == sizeof(Sample))  // known to the compiler, so that it handles many samples at once
        for (std::int64_t i = 0; i < count; ++i) f(first + i * sizeof(Sample));
      else
        for (std::int64_t i = 0; i < count; ++i) f(first + i * step);
    }
  return lock.Unlock();
}

template <class T>
vbError FillTile(T value, const auto& tile) {
  const int channels = vbGetChannelCount(tile.channelDetails);
  return ForEachSample<T>(tile, channels, VB_ACCESS_WRITE, [=](std::byte* sample) { Save(value, sample); });
}

}  // namespace vbDetail

inline namespace vbCommon {

// Store a value as it is, so the tile's samples must be as wide.
vbError vbFillTileUInt8(std::uint8_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileInt8(std::int8_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileUInt16(std::uint16_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileInt16(std::int16_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileUInt32(std::uint32_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileInt32(std::int32_t value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTile(float value, auto* tile) { return vbDetail::FillTile(value, *tile); }
vbError vbFillTileDouble(double value, auto* tile) { return vbDetail::FillTile(value, *tile); }

// Tiles of floats or doubles.
vbError vbFillFloatTile(float value, auto* tile) {
  const auto fill = [=]<class T>() { return vbDetail::FillTile<T>(value, *tile); };
  return vbDetail::SwitchOnSampleTypeOf<float, double>(tile->sampleType, fill, VB_ERROR_UNKNOWN_SAMPLE_TYPE);
}

// Multiplies each sample, then adds. Tiles of floats only.
vbError vbScaleAndOffsetTile(float scale, float offset, auto* tile) {
  if (tile->sampleType != vbSampleTypeFromType_v<float>) return VB_ERROR_OTHER_SAMPLE_TYPE;
  const int channels = vbGetChannelCount(tile->channelDetails);
  return vbDetail::ForEachSample<float>(*tile, channels, VB_ACCESS_WRITE, [=](std::byte* sample) {
    vbDetail::Save(vbDetail::Product(vbDetail::Load<float>(sample), scale) + offset, sample);
  });
}

}  // namespace vbCommon
}  // namespace vey::mirel
