#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

namespace Pix::Detail {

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

  // A consumer reads rows y + first ... y + end - 1, and columns x0 ... x1 - 1, while the graph produces row y.
  // One that registers again reads at its highest end only: it computes each of its rows once, as early as
  // anybody needs it. All rows are forgotten, since their places change.
  void Register(const void* consumer, std::int64_t first, std::int64_t end, std::int64_t x0, std::int64_t x1);

  // Makes sure that row y is there: `fill` is called when another one has its place, and fills `count` rows.
  template <class Fill>
  void Need(std::int64_t y, const Fill& fill, int count = 1) {
    if (!ready_) Allocate();
    if (tags_[Slot(y)] == y) return;
    for (int i = 0; i < count; ++i) tags_[Slot(y + i)] = kNoRow;  // and it stays so if `fill` throws
    fill();
    for (int i = 0; i < count; ++i) tags_[Slot(y + i)] = y + i;
  }

  // Where sample column 0 of the frame would be, in one of the sample rows of row y.
  template <class T>
  T* Row(std::int64_t y, int plane = 0, int part = 0) const {
    const std::int64_t row = (Slot(y) * layout_.planes + plane) * layout_.rows + part;
    return reinterpret_cast<T*>(samples_.get() + row * pitch_) - firstColumn_ * layout_.columns;
  }

  std::int64_t GetRowCount() const { return std::int64_t(tags_.size()); }

 private:
  struct Window {
    std::int64_t first, end;
  };
  struct Free {
    void operator()(std::byte* p) const;
  };
  static constexpr std::int64_t kNoRow = INT64_MIN;

  void Allocate();
  std::size_t Slot(std::int64_t y) const {
    const std::int64_t count = GetRowCount(), slot = y % count;
    return std::size_t(slot < 0 ? slot + count : slot);
  }

  Layout layout_;
  std::unordered_map<const void*, Window> consumers_;
  std::int64_t firstColumn_ = 0, endColumn_ = 0;
  bool ready_ = false;
  std::vector<std::int64_t> tags_;  // the row that each place holds
  std::int64_t pitch_ = 0;          // bytes between sample rows
  std::unique_ptr<std::byte[], Free> samples_;
};

}  // namespace Pix::Detail
