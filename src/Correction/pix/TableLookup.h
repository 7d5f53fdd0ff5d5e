#pragma once

#include "pix/Samples.h"

// Reading tables at the positions of a batch of pixels. Nothing here knows a table's size, so the positions must lie in
// the ranges given; `FloatTable` (FloatTable.h) takes any.

namespace Pix {

// Positions are floats, which tell this many nodes of an axis apart.
inline constexpr std::uint64_t kMostNodes = 1 << 24;

// table[i], of floats or of integers. The processor's own way, and the fastest for single entries of 32 bits; what
// follows is faster for shorter entries and for several that lie side by side.
template <class T, int R>
Batch<T, R, 8> Gather(const T* table, const Batch<std::int32_t, R, 8>& i) {
  static_assert(sizeof(T) == sizeof(int));
  return Batch<T, R, 8>::Map([&](int k) {
    return reinterpret_cast<Vector<T, 8>>(
        _mm256_i32gather_epi32(reinterpret_cast<const int*>(table), reinterpret_cast<__m256i>(i.v[k]), sizeof(T)));
  });
}

// table[i] of 16 bits, which the processor can't gather: one by one, with four indices in a register.
template <int R>
Batch<std::int16_t, R, 16> Gather(const std::int16_t* table, const Batch<std::int16_t, R, 16>& i) {
  return Batch<std::int16_t, R, 16>::Map([&](int k) {
    std::uint64_t fours[4];
    std::memcpy(fours, &i.v[k], sizeof fours);
    return [&]<int... n>(std::integer_sequence<int, n...>) {
      return Vector<std::int16_t, 16>{table[fours[n / 4] >> n % 4 * 16 & 0xffff]...};
    }(std::make_integer_sequence<int, 16>());
  });
}

// table[i] and table[i + 1], each pair read at once. With indices taken out by pairs, plain loads are faster than the
// processor's gathers.
template <int R>
std::pair<Batch<float, R, 8>, Batch<float, R, 8>> GatherPairs(const float* table, const Batch<std::int32_t, R, 8>& i) {
  const auto load = [table](std::int64_t pair) {
    const auto at = [table](std::int64_t n) { return reinterpret_cast<const double*>(table + n); };
    return _mm_loadh_pd(_mm_load_sd(at(std::int32_t(pair))), at(pair >> 32));
  };
  std::pair<Batch<float, R, 8>, Batch<float, R, 8>> pairs;
  for (int k = 0; k < R; ++k) {
    const auto indices = reinterpret_cast<Vector<std::int64_t, 4>>(i.v[k]);
    const auto even = reinterpret_cast<Vector<float, 8>>(_mm256_set_m128d(load(indices[2]), load(indices[0])));
    const auto odd = reinterpret_cast<Vector<float, 8>>(_mm256_set_m128d(load(indices[3]), load(indices[1])));
    pairs.first.v[k] = __builtin_shufflevector(even, odd, 0, 2, 8, 10, 4, 6, 12, 14);
    pairs.second.v[k] = __builtin_shufflevector(even, odd, 1, 3, 9, 11, 5, 7, 13, 15);
  }
  return pairs;
}

// The same for indices of which each eight rise by 7 at most: loads in place of gathers, but of 8 entries from each
// first one and from the next.
template <int R>
std::pair<Batch<float, R, 8>, Batch<float, R, 8>> LoadNearPairs(const float* table,
                                                                const Batch<std::int32_t, R, 8>& i) {
  std::pair<Batch<float, R, 8>, Batch<float, R, 8>> pairs;
  for (int k = 0; k < R; ++k) {
    const std::int32_t first = i.v[k][0];
    const auto places = reinterpret_cast<__m256i>(i.v[k] - first);
    pairs.first.v[k] = _mm256_permutevar8x32_ps(_mm256_loadu_ps(table + first), places);
    pairs.second.v[k] = _mm256_permutevar8x32_ps(_mm256_loadu_ps(table + first + 1), places);
  }
  return pairs;
}

// Eight vectors of eight as the rows of a matrix: its columns.
inline std::array<Vector<float, 8>, 8> Transpose(const Vector<float, 8>* rows) {
  std::array<Vector<float, 8>, 8> a, b, columns;
  for (int i = 0; i < 8; i += 2) {
    a[i] = __builtin_shufflevector(rows[i], rows[i + 1], 0, 8, 1, 9, 4, 12, 5, 13);
    a[i + 1] = __builtin_shufflevector(rows[i], rows[i + 1], 2, 10, 3, 11, 6, 14, 7, 15);
  }
  for (int i = 0; i < 8; i += 4)
    for (int j = 0; j < 2; ++j) {
      b[i + 2 * j] = __builtin_shufflevector(a[i + j], a[i + j + 2], 0, 1, 8, 9, 4, 5, 12, 13);
      b[i + 2 * j + 1] = __builtin_shufflevector(a[i + j], a[i + j + 2], 2, 3, 10, 11, 6, 7, 14, 15);
    }
  for (int i = 0; i < 4; ++i) {
    columns[i] = __builtin_shufflevector(b[i], b[i + 4], 0, 1, 2, 3, 8, 9, 10, 11);
    columns[i + 4] = __builtin_shufflevector(b[i], b[i + 4], 4, 5, 6, 7, 12, 13, 14, 15);
  }
  return columns;
}

// The columns of the rows i.
template <int R>
std::array<Batch<float, R, 8>, 8> GatherRows(const Vector<float, 8>* rows, const Batch<std::int32_t, R, 8>& i) {
  std::array<Batch<float, R, 8>, 8> columns;
  for (int k = 0; k < R; ++k) {
    Vector<float, 8> eight[8];
    for (int n = 0; n < 8; ++n) eight[n] = rows[i.v[k][n]];
    const auto transposed = Transpose(eight);
    for (int column = 0; column < 8; ++column) columns[column].v[k] = transposed[column];
  }
  return columns;
}

// The first N components of a table of colours at positions between its cells. A cell holds four floats; cell (x, y, z)
// is number x + width * (y + height * z). Positions lie from 0 to below the last cell of their axis.
template <int N, class B>
std::array<B, N> TrilinearLookup(const std::array<B, 3>& position, const float* cells, int width, int height) {
  using Int = typename B::Mask;
  const auto& [x, y, z] = position;
  const auto index = [](const B& v) { return Convert<std::int32_t>(v); };
  const Int offset = ((index(z) * height + index(y)) * width + index(x)) * 4;
  const B fx = x - Floor(x), fy = y - Floor(y), fz = z - Floor(z);
  const auto blend = [](const auto& f, const auto& a, const auto& b) { return (1.f - f) * a + f * b; };
  const auto beside = [=](const float* cell, int dy, int dz) { return cell + 4 * width * (dy + height * dz); };

  std::array<B, N> components;
  for (int k = 0; k < B::kVectors; ++k) {
    const float* const first = cells + offset[8 * k];
    // Eight neighbours in one cell, as in smooth areas: all at once.
    if (_mm256_movemask_epi8(reinterpret_cast<__m256i>(offset.v[k] == offset[8 * k])) == -1) {
      const auto at = [&](int m, int dx) {
        const auto along = [&](int dy) {
          const auto value = [&](int dz) { return F8(beside(first, dy, dz)[4 * dx + m]).v[0]; };
          return blend(fz.v[k], value(0), value(1));
        };
        return blend(fy.v[k], along(0), along(1));
      };
      for (int m = 0; m < N; ++m) components[m].v[k] = blend(fx.v[k], at(m, 0), at(m, 1));
      continue;
    }
    // Pixel by pixel, since two neighbours along x are eight floats in a row: one load for each y and z.
    Vector<float, 8> pairs[8];
    for (int i = 0; i < 8; ++i) {
      const int pixel = 8 * k + i;
      const auto along = [&](int dy) {
        const auto pair = [&](int dz) { return Detail::LoadSamples<float, 8>(beside(cells + offset[pixel], dy, dz)); };
        return blend(F8(fz[pixel]).v[0], pair(0), pair(1));
      };
      pairs[i] = blend(F8(fy[pixel]).v[0], along(0), along(1));
    }
    const auto columns = Transpose(pairs);
    for (int m = 0; m < N; ++m) components[m].v[k] = blend(fx.v[k], columns[m], columns[m + 4]);
  }
  return components;
}

}  // namespace Pix
