/*
 * Keeps a node's rows in reusable places, `places_[0]` being that of row `oldest_`. Consumers
 * register before the first row is made, since registering resets both row counters. `Need` then
 * has `FindPlaces` reuse places that all consumers have passed, or add memory.
 */
#include "pix/RowCache.h"

#include <algorithm>

namespace Pix::Detail {

std::int64_t SpreadRows(std::int64_t bytes) {
  constexpr std::int64_t kCacheLine = sizeof(CacheLine);
  // 100 bytes take 2 lines, made odd: 3 lines, 192 bytes.
  return (CeilDivide(bytes, kCacheLine) | 1) * kCacheLine;
}

void RowCache::Register(const FirstRow& firstRow, std::int64_t height, const Region& region) {
  consumers_.push_back(firstRow);
  height_ = std::max(height_, height);
  region_ = region;
  oldest_ = next_ = region.y0;
}

void RowCache::FillRow(std::int64_t y, std::int64_t x) {
  const std::int64_t pixel = layout_.columns * std::int64_t(layout_.sampleSize);
  for (int plane = 0; plane < layout_.planes; ++plane)
    for (int part = 0; part < layout_.rows; ++part) {
      std::byte* const row = Row<std::byte>(y, plane, part) + region_.x0 * layout_.columns;  // its first sample
      // Going forward, each copy feeds the next; x must exceed `region_.x0`, or this reads before
      // the row.
      for (std::int64_t i = (x - region_.x0) * pixel; i < region_.GetWidth() * pixel; ++i) row[i] = row[i - pixel];
    }
}

void RowCache::FindPlaces(int count) {
  const auto mayReadOldest = [this](const FirstRow& firstRow) { return firstRow() <= oldest_; };
  while (oldest_ + std::int64_t(places_.size()) < next_ + count) {
    if (oldest_ == next_ || std::any_of(consumers_.begin(), consumers_.end(), mayReadOldest)) {
      AddPlaces(count);
    } else {
      // The oldest row's place goes behind the others, to be overwritten by a later row.
      std::rotate(places_.begin(), places_.begin() + 1, places_.end());
      ++oldest_;
    }
  }
}

void RowCache::AddPlaces(int count) {
  if (consumers_.empty()) throw Exception("VeredUzezoderar internal error in cache init.");
  // With height 5 and count 1, the first call adds 5 places; with 32 rows kept, 32 / 16 + 1 = 3.
  const std::int64_t kept = next_ - oldest_, added = std::max(height_ - kept, kept / 16 + count);
  pitch_ = SpreadRows(region_.GetWidth() * layout_.columns * std::int64_t(layout_.sampleSize));
  const std::int64_t size = pitch_ * layout_.planes * layout_.rows;
  blocks_.push_back(MakeRowMemory(size * added));
  auto* const memory = reinterpret_cast<std::byte*>(blocks_.back().get());
  for (std::int64_t i = 0; i < added; ++i) places_.push_back(memory + i * size);
}

}  // namespace Pix::Detail
