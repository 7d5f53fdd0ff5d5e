#pragma once

#include "LibVeyMirel/TileFill.h"

// Histograms of the first channel of tiles. They add to what a histogram holds.

namespace vey::mirel::lockable {

struct vbHistogram {
  std::uint64_t total;
  std::uint32_t bins[256];
};

inline void vbFillHistogram(vbHistogram* histogram, std::uint32_t count) {
  std::ranges::fill(histogram->bins, count);
  histogram->total = std::uint64_t{count} * std::size(histogram->bins);
}

template <class Sample>
vbError CountSamples(const vbTile& tile, vbHistogram* histogram, const auto& binOf) {
  if (!FindChannels(tile)) return VB_ERROR_UNKNOWN_CHANNELS;
  vbTile channel;
  if (const vbError error = vbGetChannelTile(&tile, 0, &channel)) return error;
  const auto count = [&](const std::byte* sample) { ++histogram->bins[binOf(Load<Sample>(sample))]; };
  return ForEachSample<Sample>(channel, VB_ACCESS_READ, count);
}

// Of a tile, or of all tiles of a grid: floats between two bounds, where those beyond count as the bounds. The total is
// that of the last call.
vbError vbComputeHistogram(const auto* record, vbHistogram* histogram, float low, float high) {
  const float scale = 255.99998f / (high - low);  // the largest number below 256
  const auto binOf = [=](float sample) { return Saturate<std::uint8_t>((sample - low) * scale); };
  std::uint64_t total = 0;
  for (const vbTile& tile : TilesOf(*record)) {
    if (tile.sampleType != vbSampleTypeFromType_v<float>) return VB_ERROR_OTHER_SAMPLE_TYPE;
    if (const vbError error = CountSamples<float>(tile, histogram, binOf)) return error;
    histogram->total = total += std::uint64_t(tile.width) * tile.height;
  }
  return VB_ERROR_NONE;
}

// The same for unsigned codes of up to 32 bits, by their upper eight. The total is that of all calls.
vbError vbComputeIntegerHistogram(const auto* record, vbHistogram* histogram) {
  for (const vbTile& tile : TilesOf(*record)) {
    const auto count = [&]<class T>() {
      return CountSamples<T>(tile, histogram, [](T sample) { return sample >> (8 * sizeof(T) - 8); });
    };
    const vbError error = SwitchOnSampleTypeOf<std::uint8_t, std::uint16_t, std::uint32_t>(tile.sampleType, count);
    if (error) return error;
    histogram->total += std::uint64_t(tile.width) * tile.height;
  }
  return VB_ERROR_NONE;
}

}  // namespace vey::mirel::lockable
