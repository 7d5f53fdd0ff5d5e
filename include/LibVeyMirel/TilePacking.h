#pragma once

#include "LibVeyMirel/TileLayout.h"

// For those who go through the memory of a tile themselves: which samples are neighbours there.

namespace vey::mirel {

namespace vbDetail {

// From the smallest distance to the largest. Of equal ones, that of the axis with fewer steps comes first.
std::array<Axis, 3> SortAxes(const auto& tile) {
  auto axes = AxesOf(tile);
  std::ranges::sort(axes, {}, [](const Axis& axis) { return std::pair(axis.Distance(), axis.count); });
  return axes;
}
bool IsAxisPacked(const auto& tile, int i) {
  const auto axes = SortAxes(tile);
  return axes[i].Distance() == axes[i - 1].Distance() * axes[i - 1].count;
}

// The axes as loops nest them, from the innermost on, which is never that of the rows.
std::array<Axis, 3> NestAxes(const auto& tile) {
  auto axes = AxesOf(tile);
  for (const int i : {0, 1})
    if (axes[i].Distance() > axes[i + 1].Distance()) std::swap(axes[i], axes[i + 1]);
  return axes;
}

inline void Tell(const Axis& axis, std::int32_t* stride, std::int32_t* count) {
  if (stride) *stride = std::int32_t(axis.stride);
  if (count) *count = std::int32_t(axis.count);
}

}  // namespace vbDetail

inline namespace vbCommon {

// Whether the samples along the inner axis are neighbours, and whether the middle and the outer axis go on without
// gaps.
bool vbIsInnerStridePacked(const auto* tile) {
  return vbDetail::SortAxes(*tile)[0].Distance() == vbDetail::SampleBytes(tile->sampleType);
}
bool vbIsMiddleStridePacked(const auto* tile) { return vbDetail::IsAxisPacked(*tile, 1); }
bool vbIsOuterStridePacked(const auto* tile) { return vbDetail::IsAxisPacked(*tile, 2); }

// Whether the samples fill one block of memory without gaps ...
bool vbIsTileContiguous(const auto* tile) {
  const std::int64_t sample = vbDetail::SampleBytes(tile->sampleType);
  std::int64_t span = sample, samples = sample;
  for (const vbDetail::Axis& axis : vbDetail::AxesOf(*tile)) {
    span += axis.Distance() * (axis.count - 1);
    samples *= axis.count;
  }
  return span == samples;
}
// ... or at least blocks: one for each plane or, in tiles that are stored by columns, for each of those.
bool vbIsTileBlockPacked(const auto* tile) {
  const auto [channels, columns, rows] = vbDetail::AxesOf(*tile);
  const std::int64_t channel = channels.Distance(), pixel = columns.Distance(), row = rows.Distance();
  if (pixel < row && channel < row) return vbIsTileContiguous(tile);
  if (pixel == row || channel == std::max(pixel, row)) return false;
  const bool isRowInner = row < pixel && row <= channel;
  return vbIsInnerStridePacked(tile) && (isRowInner || vbIsMiddleStridePacked(tile));
}

// The axes as loops nest them: the number of steps along each, and the bytes between them.
std::int32_t vbGetInnerCount(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[0].count); }
std::int32_t vbGetMiddleCount(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[1].count); }
std::int32_t vbGetOuterCount(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[2].count); }
std::int32_t vbGetInnerStride(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[0].stride); }
std::int32_t vbGetMiddleStride(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[1].stride); }
std::int32_t vbGetOuterStride(const auto* tile) { return std::int32_t(vbDetail::NestAxes(*tile)[2].stride); }

// Both at once. Either pointer may be null.
void vbGetInnerDimension(const auto* tile, std::int32_t* stride, std::int32_t* count) {
  vbDetail::Tell(vbDetail::NestAxes(*tile)[0], stride, count);
}
void vbGetMiddleDimension(const auto* tile, std::int32_t* stride, std::int32_t* count) {
  vbDetail::Tell(vbDetail::NestAxes(*tile)[1], stride, count);
}
void vbGetOuterDimension(const auto* tile, std::int32_t* stride, std::int32_t* count) {
  vbDetail::Tell(vbDetail::NestAxes(*tile)[2], stride, count);
}

}  // namespace vbCommon
}  // namespace vey::mirel
