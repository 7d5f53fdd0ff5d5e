#pragma once

#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/toolbox/Axis.h"

// The guided filter in two parts: the coefficients a and b of the local model input = a * guide + b can be found at
// one resolution and applied at another.

namespace Pix::Toolbox {

template <class B, std::size_t n>
void Add(const std::array<B, n>& planes, std::array<B, n>& sums) {
  for (std::size_t i = 0; i < n; ++i) sums[i] += planes[i];
}

// The sums of `values(k)` over n windows of 2 * radius + 1 places: one around k = 0, each other one `step` places after
// the one before. What windows have in common is read once. Every sum starts with its first value.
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

// The sums along a row, of each plane.
template <class At, class Radius>
auto RowSums(const At& at, Radius radius) {
  const auto half = at.template As<F8>();
  const auto [left, right] = BoxSums<2, 8>(radius, [&](int k) { return half(k); });
  std::array<F16, std::tuple_size_v<decltype(half())>> sums;
  for (std::size_t i = 0; i < sums.size(); ++i) {
    sums[i].v[0] = left[i].v[0];
    sums[i].v[1] = right[i].v[0];
  }
  return sums;
}

// Two planes: the means of a and of b over windows of 2 * radius + 1 pixels. `epsilon` is the variance of the guide
// below which detail is smoothed away. Without a radius it is the largest one, which is then known to the compiler.
template <int maxRadius, class Guide, class Input, class Radius = std::integral_constant<int, maxRadius>>
auto GuidedFilterPart1(std::shared_ptr<Guide> guide, std::shared_ptr<Input> input, float epsilon, Radius radius = {}) {
  if (radius > maxRadius) throw Detail::Exception("Radius must not be > maxRadius");
  const Margin vertical = Reach<Axis::kVertical>(radius), horizontal = Reach<Axis::kHorizontal>(radius);
  // Tall windows have more in common, and gain more from rows that are computed at once.
  constexpr bool isTall = maxRadius > 6;
  constexpr int kSumsAtOnce = isTall ? 3 : 2, kCoefficientsAtOnce = isTall ? 4 : 2;
  const int size = 2 * radius + 1;
  const float weight = 1.f / float(size * size);

  auto sums = Kernel<F8, {.margin = MarginV<maxRadius>, .rowsAtOnce = kSumsAtOnce, .width = 16}>(
      Zip(std::move(guide), std::move(input)),
      [radius](const auto& at) {
        return BoxSums<kSumsAtOnce, 1>(radius, [&](int k) {
          const auto [g, p] = at(0, k);
          return std::array{g, g * g, p, g * p};
        });
      },
      vertical);
  auto coefficients = Kernel<F16, {.margin = MarginH<maxRadius>}>(
      std::move(sums),
      [radius, weight, epsilon](const auto& at) {
        const auto [g, gg, p, gp] = RowSums(at, radius);
        const F16 meanG = g * weight, meanGG = gg * weight, meanP = p * weight, meanGP = gp * weight;
        const F16 variance = meanGG - meanG * meanG, covariance = meanGP - meanP * meanG;
        const F16 a = covariance / (variance + epsilon);
        return std::array{a, meanP - meanG * a};
      },
      horizontal);
  auto coefficientSums = Kernel<F8, {.margin = MarginV<maxRadius>, .rowsAtOnce = kCoefficientsAtOnce, .width = 16}>(
      std::move(coefficients),
      [radius](const auto& at) { return BoxSums<kCoefficientsAtOnce, 1>(radius, [&](int k) { return at(0, k); }); },
      vertical);
  return Kernel<F16, {.margin = MarginH<maxRadius>}>(
      std::move(coefficientSums),
      [radius, weight](const auto& at) {
        const auto [a, b] = RowSums(at, radius);
        return std::array{a * weight, b * weight};
      },
      horizontal);
}

template <class Guide, class A, class B>
auto GuidedFilterPart2(std::shared_ptr<Guide> guide, std::shared_ptr<A> a, std::shared_ptr<B> b, float low,
                       float high) {
  return Kernel<F16>(Zip(std::move(guide), std::move(a), std::move(b)), [low, high](const auto& at) {
    const auto [g, slope, offset] = at();
    return Clamp(slope * g + offset, low, high);
  });
}

}  // namespace Pix::Toolbox
