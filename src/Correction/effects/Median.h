#pragma once

#include "pix/Kernel.h"

// The median of the 3 x 3 or 5 x 5 codes around each pixel.

namespace Orv {

namespace Median {

using Codes = Pix::Batch<std::int16_t, 1, 16>;

inline void Sort(Codes& a, Codes& b) {
  const Codes low = Min(a, b);
  b = Max(a, b);
  a = low;
}
inline void Sort(Codes& a, Codes& b, Codes& c) { Sort(a, b), Sort(b, c), Sort(a, b); }
inline void Sort(Codes& a, Codes& b, Codes& c, Codes& d) { Sort(a, b), Sort(c, d), Sort(a, c), Sort(b, d), Sort(b, c); }
inline void Sort(Codes& a, Codes& b, Codes& c, Codes& d, Codes& e) {
  Sort(a, b), Sort(d, e), Sort(c, e), Sort(c, d), Sort(a, d), Sort(a, c), Sort(b, e), Sort(b, d), Sort(b, c);
}

// Four rows are computed at once. Each row that they read is sorted once, and two neighbouring windows sort what they
// have in common once more: of each rank, the codes of the rows between.
inline constexpr int kRowsAtOnce = 4;

template <class At>
std::array<Codes, kRowsAtOnce> Of3x3(const At& at) {
  std::array<std::array<Codes, 3>, kRowsAtOnce + 2> rows;
  const auto sortRow = [&](int k) {
    rows[k] = {at(-1, k - 1), at(0, k - 1), at(1, k - 1)};
    Sort(rows[k][0], rows[k][1], rows[k][2]);
  };
  sortRow(0), sortRow(1);
  std::array<Codes, kRowsAtOnce> medians;
  for (int k = 0; k < kRowsAtOnce; k += 2) {
    sortRow(k + 2), sortRow(k + 3);  // not sooner: more would not fit into the registers
    const auto &above = rows[k + 1], &below = rows[k + 2];
    const Codes lowest = Max(above[0], below[0]), highest = Min(above[2], below[2]);
    Codes middle0 = above[1], middle1 = below[1];
    Sort(middle0, middle1);
    for (int i = 0; i < 2; ++i) {
      const auto& third = rows[k + 3 * i];
      Codes a = Max(lowest, third[0]), b = Clamp(third[1], middle0, middle1), c = Min(highest, third[2]);
      Sort(a, b, c);
      medians[k + i] = b;
    }
  }
  return medians;
}

// Of 25 codes that are sorted along rows and then by rank, 13 may be the median: a[3], a[4], b[2], ...
inline Codes SelectOf25(Codes a3, Codes a4, Codes b2, Codes b3, Codes b4, Codes c1, Codes c2, Codes c3, Codes d0,
                        Codes d1, Codes d2, Codes e0, Codes e1) {
  Sort(c1, d0), Sort(b3, d0), Sort(d1, b4), Sort(c3, d1), Sort(c3, a3);
  Sort(d0, d2), Sort(d0, e1), Sort(b2, e0), Sort(c2, a3), Sort(d0, e0);
  Sort(d0, c2), Sort(e0, a3), Sort(c2, a4), Sort(a4, e0), Sort(a4, c2);
  return c2;
}

template <class At>
std::array<Codes, kRowsAtOnce> Of5x5(const At& at) {
  std::array<std::array<Codes, 5>, kRowsAtOnce + 4> rows;
#pragma clang loop unroll(full)
  for (int k = 0; k < int(rows.size()); ++k) {
    auto& [a, b, c, d, e] = rows[k] = {at(-2, k - 2), at(-1, k - 2), at(0, k - 2), at(1, k - 2), at(2, k - 2)};
    Sort(a, b, c, d, e);
  }
  std::array<Codes, kRowsAtOnce> medians;
#pragma clang loop unroll(full)
  for (int k = 0; k < kRowsAtOnce; k += 2) {
    std::array<std::array<Codes, 4>, 5> common;
#pragma clang loop unroll(full)
    for (int rank = 0; rank < 5; ++rank) {
      auto& [a, b, c, d] = common[rank] = {rows[k + 1][rank], rows[k + 2][rank], rows[k + 3][rank], rows[k + 4][rank]};
      Sort(a, b, c, d);
    }
#pragma clang loop unroll(full)
    for (int i = 0; i < 2; ++i) {
      const auto& fifth = rows[k + 5 * i];
      const auto get = [&](int rank, int n) {
        const auto& four = common[rank];
        return n == 0   ? Min(fifth[rank], four[0])
               : n == 4 ? Max(fifth[rank], four[3])
                        : Clamp(fifth[rank], four[n - 1], four[n]);
      };
      medians[k + i] = SelectOf25(get(0, 3), get(0, 4), get(1, 2), get(1, 3), get(1, 4), get(2, 1), get(2, 2),
                                  get(2, 3), get(3, 0), get(3, 1), get(3, 2), get(4, 0), get(4, 1));
    }
  }
  return medians;
}

}  // namespace Median

// Of one plane.
template <int radius, class Source>
auto MedianFilter(std::shared_ptr<Source> source) {
  constexpr Pix::KernelOptions kOptions{
      .margin = {radius, radius, radius, radius}, .rowsAtOnce = Median::kRowsAtOnce, .width = 8};
  return Pix::Kernel<Median::Codes, kOptions>(std::move(source), [](const auto& at) {
    if constexpr (radius == 1)
      return Median::Of3x3(at);
    else
      return Median::Of5x5(at);
  });
}

}  // namespace Orv
