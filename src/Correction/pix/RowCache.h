#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "pix/Region.h"

namespace Pix::Detail {

// The bytes between rows of so many: an odd number of cache lines. Rows that are read together must not all fall into
// the same few places of the processor's cache.
std::int64_t SpreadRows(std::int64_t bytes);

// The rows that a node keeps for its consumers: a ring as high as the tallest window that they read together,
// never a picture. Rows are addressed like those of an image, by absolute columns.
class RowCache {
 public:
  // A pixel may be several planes, and on each several columns by several rows of samples.
  struct Layout {
    std::size_t sampleSize;
    int planes = 1, columns = 1, rows = 1;
  };
  explicit RowCache(const Layout& layout) : layout_(layout) {}

  // What a consumer reads at a time: `height` rows, between y + first and y + last while the graph produces row y,
  // counted in rows of this node.
  struct Window {
    std::int64_t height;
    double first, last;
  };
  // All consumers together read `region`. One that registers again reads its new window only: it computes each of its
  // rows once, as early as anybody needs it.
  void Register(const void* consumer, const Window& window, const Region& region);
  void Clear() { *this = RowCache(layout_); }

  // Makes sure that these rows are there. Rows are made in order: `make(y)` makes row y, or several from there on, and
  // returns their number.
  template <class Make>
  void Need(std::int64_t first, std::int64_t last, const Make& make) {
    if (!samples_) Allocate(first);
    if (std::max(first, region_.y0) < next_ - rowCount_)
      throw Exception("A row was needed again that had been given up.");
    while (next_ <= last) next_ += make(next_);
  }

  // Fills a row that was made up to column x: its last pixel is repeated.
  void FillRow(std::int64_t y, std::int64_t x);

  // Where sample column 0 of the frame would be, in one of the sample rows of row y.
  template <class T>
  T* Row(std::int64_t y, int plane = 0, int part = 0) const {
    const std::int64_t place = y - FloorDivide(y, rowCount_) * rowCount_;
    const std::int64_t row = (place * layout_.planes + plane) * layout_.rows + part;
    return reinterpret_cast<T*>(samples_.get() + row * pitch_) - region_.x0 * layout_.columns;
  }

 private:
  struct Free {
    void operator()(std::byte* p) const;
  };

  void Allocate(std::int64_t firstRow);

  Layout layout_;
  std::unordered_map<const void*, Window> consumers_;
  Region region_;
  std::int64_t rowCount_ = 0;
  std::int64_t next_ = 0;   // the row to be made next
  std::int64_t pitch_ = 0;  // bytes between sample rows
  std::unique_ptr<std::byte[], Free> samples_;
};

}  // namespace Pix::Detail
