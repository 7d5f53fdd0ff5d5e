#pragma once

#include <array>
#include <cmath>

#include "Emendo/CheckedValue.h"
#include "pix/Check.h"
#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/Link.h"
#include "pix/toolbox/Axis.h"

// The separable binomial blur. Its variance along each axis is radius / 2, for any radius from 0 to 9.

namespace Pix::Toolbox {

inline constexpr float kMaxRadius = 9.f;

// Row r holds the right half of the binomial distribution of 2r trials, its centre first.
inline constexpr auto kBinomials = [] {
  std::array<std::array<float, 10>, 10> rows{};
  for (int r = 0; r < 10; ++r) {
    double weight = 1;  // C(2r, r) / 4^r
    for (int i = 1; i <= r; ++i) weight *= double(2 * i - 1) / (2 * i);
    for (int k = 0; k <= r; ++k, weight *= double(r - k + 1) / (r + k)) rows[r][k] = float(weight);
  }
  return rows;
}();

// The weights of the centre and of the taps at distance 1, 2, ..., between those of the two nearest whole radii.
template <int size>
std::array<float, size> ComputeBlur1DWeights(float radius) {
  PRECONDITION(radius >= 0);
  PRECONDITION(radius <= kMaxRadius);
  PRECONDITION(size - 2 < radius && radius <= size - 1);
  const int below = int(std::floor(radius)), above = int(std::ceil(radius));
  const float fraction = radius - float(below);
  std::array<float, size> weights;
  for (int k = 0; k < size; ++k)
    weights[k] = (kBinomials[above][k] - kBinomials[below][k]) * fraction + kBinomials[below][k];
  return weights;
}

// Four rows at once: most of the rows that they read are the same.
template <int size, class Source>
auto BlurV(std::shared_ptr<Source> source, const std::array<float, size>& weights) {
  constexpr int n = 4;
  // Codes are added as integers: the sum is the same, and is converted once.
  constexpr bool hasCodes =
      requires { requires sizeof(typename decltype(source->template Rows<0, 0>({}))::Sample) < 4; };
  const auto blur = [weights](const auto& at) {
    const auto input = at.template As<std::conditional_t<hasCodes, I8, F8>>();
    std::array<decltype(input()), n> above, below;  // of the rows to be added, the last n: row i lies at place(i)
    const auto place = [](int i) { return (i + n * size) % n; };
    std::array<F8, n> sums;
#pragma clang loop unroll(full)
    for (int i = 0; i < n; ++i) {
      above[i] = below[i] = input(0, i);
      sums[i] = Convert<float>(above[i]) * weights[0];
    }
#pragma clang loop unroll(full)  // without it, the rows are kept in memory
    for (int k = 1; k < size; ++k) {
      above[place(-k)] = input(0, -k);
      below[place(n - 1 + k)] = input(0, n - 1 + k);
#pragma clang loop unroll(full)
      for (int i = 0; i < n; ++i) sums[i] += Convert<float>(above[place(i - k)] + below[place(i + k)]) * weights[k];
    }
    return sums;
  };
  return Kernel<F8, {.margin = Reach<Axis::kVertical>(size - 1), .rowsAtOnce = n}>(std::move(source), blur);
}

// The input dx columns further, for a filter that reads `reach` columns to either side: every fourth is loaded.
template <int reach, int dx, class At>
F16 AtColumn(const At& at) {
  constexpr int n = (reach + dx) % 4, left = dx - n, right = left + 4;
  if constexpr (n == 0 || right > reach)
    return at(dx);
  else
    return Further<n>(at(left), at(right));
}

template <int size, class Source>
auto BlurH(std::shared_ptr<Source> source, const std::array<float, size>& weights) {
  const auto blur = [weights](const auto& at) {
    constexpr int n = size - 1;
    F16 sum = at() * weights[0];
    [&]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
      ((sum += (AtColumn<n, -k - 1>(at) + AtColumn<n, k + 1>(at)) * weights[k + 1]), ...);
    }(std::make_integer_sequence<int, n>());
    return sum;
  };
  return Kernel<F16, {.margin = Reach<Axis::kHorizontal>(size - 1)}>(std::move(source), blur);
}

template <int size, class Source>
auto Blur2D(std::shared_ptr<Source> source, float radius) {
  const auto weights = ComputeBlur1DWeights<size>(radius);
  return MakeLink(BlurH<size>(BlurV<size>(std::move(source), weights), weights));
}

// Links are blurred by code that is compiled once.
FloatLink<> BlurWithRadius(FloatLink<> source, float radius);

// Of one type for all planes, so that their blur is compiled once.
template <int plane, class Source>
auto OnePlane(const std::shared_ptr<Source>& source) {
  if constexpr (requires { source->template Part<plane>(); })
    return source->template Part<plane>();
  else
    return MakeLink(Unzip<plane>(source));
}

// Blurs every plane of the source; the result is a link of as many planes.
template <class Source>
auto BlurWithRadius(std::shared_ptr<Source> source, float radius) {
  constexpr int kPlanes = decltype(source->template Rows<0, 0>({}))::kPlanes;
  if constexpr (kPlanes > 1) {  // one after the other: each reads many rows as it is
    return [&]<int... plane>(std::integer_sequence<int, plane...>) {
      return MakeLink(Zip(BlurWithRadius(OnePlane<plane>(source), radius)...));
    }(std::make_integer_sequence<int, kPlanes>());
  } else {
    const int size = Orv::TypeSafe::CheckedInt<1, 2, 3, 4, 5, 6, 7, 8, 9, 10>(
        _mm_cvttss_si32(_mm_set_ss(std::ceil(radius))) + 1);  // not-a-number is refused, as any size out of range
    decltype(Blur2D<1>(source, radius)) blurred;
    [&]<int... n>(std::integer_sequence<int, n...>) {
      (void)((size == n + 1 && (blurred = Blur2D<n + 1>(source, radius))) || ...);
    }(std::make_integer_sequence<int, 10>());
    return blurred;
  }
}

}  // namespace Pix::Toolbox
