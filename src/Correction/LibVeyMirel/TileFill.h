#pragma once

#include "LibVeyMirel/SampleConversion.h"
#include "LibVeyMirel/TileSets.h"

// Sets the samples of a tile, in all its channels. A value is stored as it is, so it must be as wide as the samples.

namespace vey::mirel {

// Calls f with the first sample, the distance and the number of samples that lie at even distances, until it has got
// all. `Sample` is of their size.
template <class Sample, class Tile, class F>
vbError ForEachRun(const Tile& tile, vbAccessMode mode, const F& f) {
  const int channels = vbGetChannelCount(tile.channelDetails);
  if (channels < 1 || channels > 4) return VB_ERROR_OTHER_CHANNELS;
  if (!FindChannels(tile)) return VB_ERROR_UNKNOWN_CHANNELS;
  if (SampleBytes(tile.sampleType) != sizeof(Sample)) return VB_ERROR_UNKNOWN_SAMPLE_TYPE;
  return WithSamples(tile, mode, [&](std::byte* data) {
    const bool isDense = ChannelsInRun(tile) == channels;
    const std::int64_t stride = isDense ? sizeof(Sample) : tile.pixelStride;
    const std::int64_t count = std::int64_t{tile.width} * (isDense ? channels : 1);
    for (int k = 0; k < (isDense ? 1 : channels); ++k)
      for (std::int64_t y = 0; y < tile.height; ++y) {
        std::byte* const first = data + y * tile.rowStride + k * std::int64_t{tile.channelStride};
        if (stride == sizeof(Sample))  // known to the compiler, so that it handles many samples at once
          f(first, std::integral_constant<int, sizeof(Sample)>(), count);
        else
          f(first, stride, count);
      }
    return VB_ERROR_NONE;
  });
}

template <class T>
struct FillTile {
  vbError operator()(T value, auto* tile) const {
    return ForEachRun<T>(*tile, VB_ACCESS_WRITE, [value](std::byte* first, auto stride, std::int64_t count) {
      for (std::int64_t i = 0; i < count; ++i) Save(value, first + i * stride);
    });
  }
};
inline constexpr FillTile<std::uint8_t> vbFillTileUInt8;
inline constexpr FillTile<std::int8_t> vbFillTileInt8;
inline constexpr FillTile<std::uint16_t> vbFillTileUInt16;
inline constexpr FillTile<std::int16_t> vbFillTileInt16;
inline constexpr FillTile<std::uint32_t> vbFillTileUInt32;
inline constexpr FillTile<std::int32_t> vbFillTileInt32;
inline constexpr FillTile<float> vbFillTile;
inline constexpr FillTile<double> vbFillTileDouble;

// Tiles of floats or doubles.
vbError vbFillFloatTile(float value, auto* tile) {
  if (tile->sampleType == vbSampleTypeFromType_v<double>) return vbFillTileDouble(value, tile);
  return tile->sampleType == vbSampleTypeFromType_v<float> ? vbFillTile(value, tile) : VB_ERROR_UNKNOWN_SAMPLE_TYPE;
}

// Multiplies each sample, then adds. Tiles of floats only.
vbError vbScaleAndOffsetTile(float scale, float offset, auto* tile) {
  if (tile->sampleType != vbSampleTypeFromType_v<float>) return VB_ERROR_OTHER_SAMPLE_TYPE;
  return ForEachRun<float>(*tile, VB_ACCESS_WRITE, [=](std::byte* first, auto stride, std::int64_t count) {
    for (std::int64_t i = 0; i < count; ++i) Save(Load<float>(first + i * stride) * scale + offset, first + i * stride);
  });
}

}  // namespace vey::mirel
