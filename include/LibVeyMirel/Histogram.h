#pragma once

#include "LibVeyMirel/TileFill.h"

// Histograms of the first channel of lockable tiles. They add to what a histogram holds.

namespace vey::mirel {

namespace lockable {

struct vbHistogram {
  std::uint64_t total;
  std::uint32_t bins[256];
};

inline vbError vbFillHistogram(vbHistogram* histogram, std::uint32_t count) {
  std::fill(std::begin(histogram->bins), std::end(histogram->bins), count);
  histogram->total = std::uint64_t{count} * std::size(histogram->bins);
  return VB_ERROR_NONE;
}

}  // namespace lockable

namespace vbDetail {

template <class Sample>
vbError CountSamples(const lockable::vbTile& tile, lockable::vbHistogram* histogram, const auto& binOf) {
  const auto count = [&](const std::byte* sample) { ++histogram->bins[binOf(Load<Sample>(sample))]; };
  return ForEachSample<Sample>(tile, 1, VB_ACCESS_READ, count);
}

inline vbError CountFloats(std::span<const lockable::vbTile> tiles, lockable::vbHistogram* histogram, float low,
                           float high) {
  const float scale = 255.99998f / (high - low);  // the largest number below 256
  const auto binOf = [=](float sample) { return Saturate<std::uint8_t>((sample - low) * scale); };
  std::uint64_t total = 0;
  for (const lockable::vbTile& tile : tiles) {
    if (tile.sampleType != vbSampleTypeFromType_v<float>) return VB_ERROR_OTHER_SAMPLE_TYPE;
    if (const vbError error = CountSamples<float>(tile, histogram, binOf)) return error;
    histogram->total = total += std::uint64_t(tile.width) * tile.height;
  }
  return VB_ERROR_NONE;
}

inline vbError CountCodes(std::span<const lockable::vbTile> tiles, lockable::vbHistogram* histogram) {
  for (const lockable::vbTile& tile : tiles) {
    const auto count = [&]<class T>() {
      return CountSamples<T>(tile, histogram, [](T sample) { return sample >> (8 * sizeof(T) - 8); });
    };
    const vbError error = SwitchOnSampleTypeOf<std::uint8_t, std::uint16_t, std::uint32_t>(tile.sampleType, count);
    if (error) return error;
    histogram->total += std::uint64_t(tile.width) * tile.height;
  }
  return VB_ERROR_NONE;
}

}  // namespace vbDetail

namespace lockable {

// Floats between two bounds, where those beyond count as the bounds. The total is that of the last call.
inline vbError vbComputeHistogram(const vbTile* tile, vbHistogram* histogram, float low, float high) {
  return vbDetail::CountFloats({tile, 1}, histogram, low, high);
}
inline vbError vbComputeTileGridHistogram(const vbTileGrid* grid, vbHistogram* histogram, float low, float high) {
  return vbDetail::CountFloats(vbDetail::TilesOf(*grid), histogram, low, high);
}

// Unsigned codes of up to 32 bits, by their upper eight. The total is that of all calls.
inline vbError vbComputeIntegerHistogram(const vbTile* tile, vbHistogram* histogram) {
  return vbDetail::CountCodes({tile, 1}, histogram);
}
inline vbError vbComputeIntegerTileGridHistogram(const vbTileGrid* grid, vbHistogram* histogram) {
  return vbDetail::CountCodes(vbDetail::TilesOf(*grid), histogram);
}

}  // namespace lockable
}  // namespace vey::mirel
