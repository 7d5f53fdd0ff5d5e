#pragma once

#include "LibVeyMirel/PixelIterator.h"

// Sets the samples of a tile, in all its channels. A value is stored as it is, so it must be as wide as the samples.

namespace vey::mirel {

// Calls f with the address of each sample. `Sample` is of their size.
template <class Sample, class Tile>
vbError ForEachSample(const Tile& tile, vbAccessMode mode, const auto& f) {
  const int channels = vbGetChannelCount(tile.channelDetails);
  if (channels < 1 || channels > 4) return VB_ERROR_OTHER_CHANNELS;
  PixelIterator<Tile> it;
  if (const vbError error = vbGetPixelIterator(&it, &tile, mode)) return error;
  if (SampleBytes(tile.sampleType) != sizeof(Sample)) return VB_ERROR_UNKNOWN_SAMPLE_TYPE;
  for (std::int32_t y = 0; y < tile.height; ++y) {
    vbIteratorSetPosition(&it, tile.x, tile.y + y);
    for (std::int32_t x = 0; x < tile.width; ++x, vbIteratorStepRight(&it))
      for (int k = 0; k < channels; ++k) f(it.current + it.plainOffset[k]);
  }
  return vbReleasePixelIterator(&it);
}

template <class T>
vbError vbFillTile(T value, auto* tile) {
  return ForEachSample<T>(*tile, VB_ACCESS_WRITE, [=](std::byte* sample) { Save(value, sample); });
}
// Tiles of floats or doubles.
vbError vbFillFloatTile(float value, auto* tile) {
  const auto fill = [=]<class T>() { return vbFillTile(T(value), tile); };
  return SwitchOnSampleTypeOf<float, double>(tile->sampleType, fill, VB_ERROR_UNKNOWN_SAMPLE_TYPE);
}

// Multiplies each sample, then adds. Tiles of floats only.
vbError vbScaleAndOffsetTile(float scale, float offset, auto* tile) {
  if (tile->sampleType != vbSampleTypeFromType_v<float>) return VB_ERROR_OTHER_SAMPLE_TYPE;
  return ForEachSample<float>(*tile, VB_ACCESS_WRITE,
                              [=](std::byte* sample) { Save(Load<float>(sample) * scale + offset, sample); });
}

}  // namespace vey::mirel
