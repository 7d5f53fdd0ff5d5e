#pragma once

#include "pix/Region.h"

// Fetching samples into the processor's caches before they are read. It reads ahead by itself in long rows, but too
// little among many planes, and not at all in a tile, whose rows are short.

namespace Pix {

// In an image the same row is fetched further on, in a tile the row after the next.
inline constexpr int kImageBytesAhead = 2048, kTileRowsAhead = 2;

template <class T>
inline constexpr int kSamplesOfCacheLine = 64 / sizeof(T);

template <int count = 1, class T>
void Prefetch(const T* samples) {
  for (int i = 0; i < count; i += kSamplesOfCacheLine<T>) __builtin_prefetch(samples + i);
}
// Samples that are used once stay out of the larger caches, where others can use the place.
template <int count, class T>
void PrefetchOnce(const T* samples) {
  for (int i = 0; i < count; i += kSamplesOfCacheLine<T>) __builtin_prefetch(samples + i, 0, 0);
}

template <class T>
bool IsTile(const Region& region) {
  return !region.IsEmpty() && region.GetWidth() * std::int64_t(sizeof(T)) < kImageBytesAhead;
}
// A whole row of a tile, while row y is read or written. `samples` is column 0 of row 0 of the frame.
template <bool isWritten, class T>
void PrefetchTile(const T* samples, std::int64_t stride, const Region& region, std::int64_t y) {
  if (y + kTileRowsAhead >= region.y1) return;
  const T* const row = samples + (y + kTileRowsAhead) * stride;
  for (std::int64_t x = region.x0; x < region.x1; x += kSamplesOfCacheLine<T>) __builtin_prefetch(row + x, isWritten);
}

}  // namespace Pix
