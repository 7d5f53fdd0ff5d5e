#pragma once

#include <array>

#include "pix/Batch.h"

// Sums over windows of 2 * radius + 1 pixels along an axis, for kernels of floats and of whole numbers, of one plane or
// of several at once. What two windows have in common is read once.

namespace Pix::Toolbox {

template <class T, int R, int L>
void Add(const Batch<T, R, L>& value, Batch<T, R, L>& sum) {
  sum += value;
}
template <class B, std::size_t n>
void Add(const std::array<B, n>& planes, std::array<B, n>& sums) {
  for (std::size_t i = 0; i < n; ++i) sums[i] += planes[i];
}

// The sums of `values(k)` over n windows: one around k = 0, each other one `step` places after the one before. Every
// sum starts with its first value.
template <int n, int step, class Radius, class F>
auto BoxSums(Radius radius, F values) {
  std::array<decltype(values(0)), n> sums;
  const int size = 2 * radius + 1;
  const auto addWhereInside = [&](int k) {
    const auto value = values(k - radius);
    for (int i = 0; i < n; ++i) {
      const int place = k - i * step;
      if (place == 0)
        sums[i] = value;
      else if (place > 0 && place < size)
        Add(value, sums[i]);
    }
  };
  int k = 0;
  for (; k <= (n - 1) * step; ++k) addWhereInside(k);
  for (; k < size; ++k) {
    const auto value = values(k - radius);
    for (auto& sum : sums) Add(value, sum);
  }
  for (; k < (n - 1) * step + size; ++k) addWhereInside(k);
  return sums;
}

// The sums along a row, for a kernel of 16 pixels: two windows of 8 whose values overlap.
template <class At, class Radius>
auto RowSums(const At& at, Radius radius) {
  using B = typename At::Batch;
  using Half = Batch<typename B::Value, 1, 8>;
  const auto half = at.template As<Half>();
  const auto [left, right] = BoxSums<2, 8>(radius, [&](int k) { return half(k); });
  const auto join = [](const Half& a, const Half& b) {
    return B::Map([&](int k) { return k == 0 ? a.v[0] : b.v[0]; });
  };
  if constexpr (At::kPlanes == 1) {
    return join(left, right);
  } else {
    std::array<B, At::kPlanes> sums;
    for (std::size_t i = 0; i < sums.size(); ++i) sums[i] = join(left[i], right[i]);
    return sums;
  }
}

}  // namespace Pix::Toolbox
