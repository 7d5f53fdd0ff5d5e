#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "pix/Node.h"

namespace Pix::Detail {

// The bytes between rows of so many: an odd number of cache lines. Rows that are read together must not all fall into
// the same few places of the processor's cache.
std::int64_t SpreadRows(std::int64_t bytes);

// Memory for rows with a distance of `SpreadRows`, which makes whole cache lines.
struct alignas(64) CacheLine {
  std::byte bytes[64];
};
using RowMemory = std::unique_ptr<CacheLine[]>;
inline RowMemory MakeRowMemory(std::int64_t bytes) {
  return std::make_unique_for_overwrite<CacheLine[]>(std::size_t(bytes) / sizeof(CacheLine));
}

// The rows of a node, from top to bottom. Each takes the place of an older one that nobody will read any more, so there
// are only a few at a time. They are addressed like those of an image, by absolute columns.
class RowCache {
 public:
  // A pixel may be several planes, and on each several columns by several rows of samples.
  struct Layout {
    std::size_t sampleSize;
    int planes = 1, columns = 1, rows = 1;
  };
  explicit RowCache(const Layout& layout) : layout_(layout) {}

  // A consumer reads `height` rows at a time; all together read `region`.
  void Register(const FirstRow& firstRow, std::int64_t height, const Region& region);
  void Clear() { *this = RowCache(layout_); }

  const std::int64_t& GetNext() const { return next_; }  // always the row to be made next

  // Makes sure that the rows up to `last` are there. They are made in order: `make(y)` makes `count` of them from y on.
  template <class Make>
  void Need(std::int64_t last, int count, const Make& make) {
    for (; next_ <= last; next_ += count) {
      FindPlaces(count);
      make(next_);
    }
  }

  // Fills a row that was made up to column x: its last pixel is repeated.
  void FillRow(std::int64_t y, std::int64_t x);

  // Where sample column 0 of the frame would be, in one of the sample rows of row y.
  template <class T>
  T* Row(std::int64_t y, int plane = 0, int part = 0) const {
    std::byte* const samples = places_[std::size_t(y - oldest_)] + (plane * layout_.rows + part) * pitch_;
    return reinterpret_cast<T*>(samples) - region_.x0 * layout_.columns;
  }

 private:
  void FindPlaces(int count);  // for the rows to be made next
  void AddPlaces(int count);   // side by side: at first for the tallest window, then for a sixteenth more each time

  Layout layout_;
  std::vector<FirstRow> consumers_;
  Region region_;
  std::int64_t height_ = 0;             // of the tallest window
  std::int64_t oldest_ = 0, next_ = 0;  // the first row that is there, and the one to be made next
  std::int64_t pitch_ = 0;              // bytes between sample rows
  std::vector<std::byte*> places_;      // of the rows from the oldest on, and of some to come
  std::vector<RowMemory> blocks_;
};

}  // namespace Pix::Detail
