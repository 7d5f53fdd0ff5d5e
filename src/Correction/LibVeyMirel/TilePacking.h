#pragma once

#include "LibVeyMirel/TileLayout.h"

// For those who go through the memory of a tile themselves: which samples are neighbours there.

namespace vey::mirel {

// From the smallest distance to the largest, by swaps of neighbours.
std::array<Axis, 3> SortAxes(const auto& tile, std::initializer_list<int> swaps = {0, 1, 0}) {
  auto axes = AxesOf(tile);
  for (const int i : swaps)
    if (axes[i].Distance() > axes[i + 1].Distance()) std::swap(axes[i], axes[i + 1]);
  return axes;
}

// Whether the samples along the inner axis are neighbours, and whether the middle and the outer axis go on without
// gaps.
bool vbIsInnerStridePacked(const auto* tile) { return SortAxes(*tile)[0].Distance() == SampleBytes(tile->sampleType); }
bool IsAxisPacked(const auto& tile, int i) {
  const auto axes = SortAxes(tile);
  return axes[i].Distance() == axes[i - 1].Distance() * axes[i - 1].count;
}
bool vbIsMiddleStridePacked(const auto* tile) { return IsAxisPacked(*tile, 1); }
bool vbIsOuterStridePacked(const auto* tile) { return IsAxisPacked(*tile, 2); }

// Whether the samples fill one block of memory without gaps ...
bool vbIsTileContiguous(const auto* tile) {
  const std::int64_t sample = SampleBytes(tile->sampleType);
  std::int64_t span = sample, samples = sample;
  for (const Axis& axis : AxesOf(*tile)) {
    span += axis.Distance() * (axis.count - 1);
    samples *= axis.count;
  }
  return span == samples;
}
// ... or at least blocks: one for each plane or, in tiles that are stored by columns, for each of those.
bool vbIsTileBlockPacked(const auto* tile) {
  const auto [channels, columns, rows] = AxesOf(*tile);
  const std::int64_t channel = channels.Distance(), pixel = columns.Distance(), row = rows.Distance();
  if (pixel < row && channel < row) return vbIsTileContiguous(tile);
  if (pixel == row || channel == std::max(pixel, row)) return false;
  const bool isRowInner = row < pixel && row <= channel;
  return vbIsInnerStridePacked(tile) && (isRowInner || vbIsMiddleStridePacked(tile));
}

// The axes as loops nest them, from the innermost on: rows are never that.
std::array<Axis, 3> NestAxes(const auto& tile) { return SortAxes(tile, {0, 1}); }

}  // namespace vey::mirel
