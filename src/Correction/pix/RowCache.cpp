#include "pix/RowCache.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Pix::Detail {

namespace {
constexpr std::int64_t kCacheLine = 64;
}

std::int64_t SpreadRows(std::int64_t bytes) { return (CeilDivide(bytes, kCacheLine) | 1) * kCacheLine; }

void RowCache::Free::operator()(std::byte* p) const { ::operator delete[](p, std::align_val_t(kCacheLine)); }

void RowCache::Register(const void* consumer, const Window& window, const Region& region) {
  consumers_[consumer] = window;
  region_ = region;
}

void RowCache::FillRow(std::int64_t y, std::int64_t x) {
  const std::int64_t pixel = layout_.columns * std::int64_t(layout_.sampleSize);
  for (int plane = 0; plane < layout_.planes; ++plane)
    for (int part = 0; part < layout_.rows; ++part) {
      std::byte* const row = Row<std::byte>(y, plane, part) + region_.x0 * layout_.columns;  // its first sample
      for (std::int64_t i = (x - region_.x0) * pixel; i < region_.GetWidth() * pixel; ++i) row[i] = row[i - pixel];
    }
}

// Left until the first row is wanted: by then all consumers have registered.
void RowCache::Allocate(std::int64_t firstRow) {
  if (consumers_.empty()) throw Exception("VeredUzezoderar internal error in cache init.");
  auto [height, first, last] = consumers_.begin()->second;
  for (const auto& [consumer, window] : consumers_) {
    first = std::min(first, window.first);
    last = std::max(last, window.last);
  }
  const double span = last - first + 0.01;  // thirds of a row are not exact
  rowCount_ = consumers_.size() == 1 ? height : std::int64_t(std::floor(span)) + 1;
  next_ = firstRow;
  pitch_ = SpreadRows(region_.GetWidth() * layout_.columns * std::int64_t(layout_.sampleSize));
  const std::size_t size = std::size_t(pitch_ * layout_.planes * layout_.rows * rowCount_);
  samples_.reset(new (std::align_val_t(kCacheLine)) std::byte[size]);
}

}  // namespace Pix::Detail
