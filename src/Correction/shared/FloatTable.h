#pragma once

#include <optional>

#include "pix/TableLookup.h"
#include "shared/TableEntries.h"

namespace Orv {

// A table of floats, read between its entries by whole batches:
//
//   const FloatTable toneCurve(table);
//   Kernel<F16>(picture, [toneCurve](const auto& at) { return toneCurve(at()); });
//
// It reads nothing outside the table, whatever the position. It borrows the entries.
class FloatTable {
 public:
  // Entry i is the value at position i, up to `last`; most tables are read at 16-bit codes. Throws std::runtime_error
  // for a table of another type and for one that ends before, so make it before anything is written.
  explicit FloatTable(const Lut& table, int last = 32767)
      : entries_(GetEntries<float>(table, unsigned(last) + 1)), last_(float(last)) {}
  FloatTable(const float* table, int last) : entries_(table), last_(float(last)) {
    PRECONDITION(table != nullptr && "Missing table.");
  }

  // Linear between two entries; not-a-number counts as 0.
  template <class Batch>
  Batch operator()(const Batch& position) const {
    return Batch::Map([&](int k) { return Read(position.v[k]).v[0]; });
  }
  // At whole positions, such as a picture's codes, there is nothing to interpolate.
  template <int R>
  Pix::Batch<float, R, 8> operator()(const Pix::Batch<std::int32_t, R, 8>& position) const {
    return Pix::Gather(entries_, Clamp(position, 0, std::int32_t(last_)));
  }

 private:
  // Eight positions at a time leave the registers that this needs.
  Pix::F8 Read(const Pix::F8::Vec& position) const {
    Pix::F8 x;
    x.v[0] = position;
    x = Clamp(x, 0.f, last_);
    const auto isLast = x >= last_;  // -1 where it holds: read the pair that ends there, and take its end alone
    const auto [low, high] = Pix::GatherPairs(entries_, Pix::Convert<std::int32_t>(x) + isLast);
    return Lerp(x - Floor(x), Select(isLast, high, low), high);
  }

  const float* entries_;
  float last_;
};

inline std::optional<FloatTable> ReadIfThere(const Lut& table) {
  return table.IsInitialized() ? std::optional(FloatTable(table)) : std::nullopt;
}

}  // namespace Orv
