#include "pix/RowCache.h"

#include <algorithm>
#include <new>

#include "pix/Region.h"

namespace Pix::Detail {

namespace {
constexpr std::int64_t kCacheLine = 64;
}

void RowCache::Free::operator()(std::byte* p) const { ::operator delete[](p, std::align_val_t(kCacheLine)); }

void RowCache::Register(const void* consumer, std::int64_t first, std::int64_t end, std::int64_t x0, std::int64_t x1) {
  const auto [entry, isNew] = consumers_.try_emplace(consumer, Window{first, end});
  Window& window = entry->second;
  if (!isNew) window = {std::max(window.first, first), std::max(window.end, end)};
  firstColumn_ = x0;
  endColumn_ = x1;
  ready_ = false;
}

// Left until the first row is wanted: by then all consumers have registered.
void RowCache::Allocate() {
  if (consumers_.empty()) throw Exception("VeredUzezoderar internal error in cache init.");
  std::int64_t first = INT64_MAX, end = INT64_MIN;
  for (const auto& [consumer, window] : consumers_) {
    first = std::min(first, window.first);
    end = std::max(end, window.end);
  }
  const std::int64_t width = (endColumn_ - firstColumn_) * layout_.columns * std::int64_t(layout_.sampleSize);
  // An odd number of cache lines: rows that are read together must not all fall into the same few places.
  pitch_ = (CeilDivide(width, kCacheLine) | 1) * kCacheLine;
  const std::size_t size = std::size_t(pitch_ * layout_.planes * layout_.rows * (end - first));
  samples_.reset(new (std::align_val_t(kCacheLine)) std::byte[size]);
  tags_.assign(std::size_t(end - first), kNoRow);
  ready_ = true;
}

}  // namespace Pix::Detail
