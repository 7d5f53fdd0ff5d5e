#pragma once

#include <array>

#include "pix/Samples.h"

namespace Orv {

// Values that repeat over a picture from its origin on:
//
//   const RepeatedPattern<std::uint8_t, 256, 256> noise(bytes);
//   Kernel<F16>(picture, [noise](const auto& at) { return at() + noise(at); });
//
// It borrows the values, row by row.
template <class T, int width, int height>
class RepeatedPattern {
 public:
  template <std::size_t count>
    requires(count >= std::size_t(width) * height)
  explicit RepeatedPattern(const std::array<T, count>& values) : values_(values.data()) {}

  template <class At>
  auto operator()(const At& at) const {
    using Batch = typename At::Batch;
    const T* const row = values_ + at.row % height * width;
    const std::int64_t first = at.column % width;
    if (first + Batch::kPixels <= width) return Pix::LoadBatch<Batch>(row + first);
    std::array<T, Batch::kPixels> joined;
    for (int i = 0; i < Batch::kPixels; ++i) joined[i] = row[(first + i) % width];
    return Pix::LoadBatch<Batch>(joined.data());
  }

 private:
  const T* values_;
};

// A number for each site of a camera's mosaic. All mosaics repeat after 6 sites, and after 48 so do whole batches.
using SiteValues = std::array<float, 48 * 6>;
using SitePattern = RepeatedPattern<float, 48, 6>;

template <class Value>
SiteValues ForEachSite(const Value& value) {
  SiteValues values;
  for (int i = 0; i < int(values.size()); ++i) values[i] = float(value(i % 48, i / 48));
  return values;
}

}  // namespace Orv
