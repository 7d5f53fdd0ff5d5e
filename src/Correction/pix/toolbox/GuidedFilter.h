#pragma once

#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/toolbox/Axis.h"

// The guided filter in two parts: the coefficients a and b of the local model input = a * guide + b can be found at
// one resolution and applied at another.

namespace Pix::Toolbox {

// The sum of every plane of `values(at, k)` for k = -radius ... radius, the first one first.
template <class F>
auto BoxSum(int radius, F values) {
  auto sums = values(-radius);
  for (int k = -radius + 1; k <= radius; ++k) {
    const auto next = values(k);
    [&]<std::size_t... i>(std::index_sequence<i...>) {
      ((std::get<i>(sums) += std::get<i>(next)), ...);
    }(std::make_index_sequence<std::tuple_size_v<decltype(sums)>>());
  }
  return sums;
}

// Two planes: the means of a and of b over windows of 2 * radius + 1 pixels. `epsilon` is the variance of the guide
// below which detail is smoothed away.
template <int maxRadius, class Guide, class Input>
auto GuidedFilterPart1(std::shared_ptr<Guide> guide, std::shared_ptr<Input> input, float epsilon,
                       int radius = maxRadius) {
  if (radius > maxRadius) throw Detail::Exception("Radius must not be > maxRadius");
  const Detail::Margin vertical = Reach<Axis::kVertical>(radius), horizontal = Reach<Axis::kHorizontal>(radius);
  const int size = 2 * radius + 1;
  const float weight = 1.f / float(size * size);

  auto sums = Kernel<F16, MarginV<maxRadius>>(
      "GF-1/1v", Zip(std::move(guide), std::move(input)),
      [radius](const auto& at) {
        return BoxSum(radius, [&](int k) {
          const auto [g, p] = at(0, k);
          return std::array{g, g * g, p, g * p};
        });
      },
      vertical);
  auto coefficients = Kernel<F16, MarginH<maxRadius>>(
      "GF-1/1h2", std::move(sums),
      [radius, weight, epsilon](const auto& at) {
        const auto [g, gg, p, gp] = BoxSum(radius, [&](int k) { return at(k); });
        const F16 meanG = g * weight, meanGG = gg * weight, meanP = p * weight, meanGP = gp * weight;
        const F16 variance = meanGG - meanG * meanG, covariance = meanGP - meanP * meanG;
        const F16 a = covariance / (variance + epsilon);
        return std::array{a, meanP - meanG * a};
      },
      horizontal);
  auto coefficientSums = Kernel<F16, MarginV<maxRadius>>(
      "GF-1/3v", std::move(coefficients),
      [radius](const auto& at) { return BoxSum(radius, [&](int k) { return at(0, k); }); }, vertical);
  return Kernel<F16, MarginH<maxRadius>>(
      "GF-1/3h", std::move(coefficientSums),
      [radius, weight](const auto& at) {
        const auto [a, b] = BoxSum(radius, [&](int k) { return at(k); });
        return std::array{a * weight, b * weight};
      },
      horizontal);
}

template <class Guide, class A, class B>
auto GuidedFilterPart2(std::shared_ptr<Guide> guide, std::shared_ptr<A> a, std::shared_ptr<B> b, float low,
                       float high) {
  return Kernel<F16>("GF-2", Zip(std::move(guide), std::move(a), std::move(b)), [low, high](const auto& at) {
    const auto [g, slope, offset] = at();
    return Clamp(slope * g + offset, low, high);
  });
}

}  // namespace Pix::Toolbox
