#pragma once

#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/toolbox/Axis.h"
#include "pix/toolbox/BoxSums.h"

// The guided filter in two parts: the coefficients a and b of the local model input = a * guide + b can be found at
// one resolution and applied at another.

namespace Pix::Toolbox {

// Two planes: the means of a and of b over windows of 2 * radius + 1 pixels. `epsilon` is the variance of the guide
// below which detail is smoothed away. Without a radius it is the largest one, which is then known to the compiler.
template <int maxRadius, class Guide, class Input, class Radius = std::integral_constant<int, maxRadius>>
auto GuidedFilterPart1(std::shared_ptr<Guide> guide, std::shared_ptr<Input> input, float epsilon, Radius radius = {}) {
  if (radius > maxRadius) throw Detail::Exception("Radius must not be > maxRadius");
  const Margin vertical = Reach<Axis::kVertical>(radius), horizontal = Reach<Axis::kHorizontal>(radius);
  constexpr int kRowsAtOnce = 3;
  const int size = 2 * radius + 1;
  const float weight = 1.f / float(size * size);

  auto sums = Kernel<F8, {.margin = MarginV<maxRadius>, .rowsAtOnce = kRowsAtOnce, .width = 16}>(
      Zip(std::move(guide), std::move(input)),
      [radius](const auto& at) {
        return BoxSums<kRowsAtOnce, 1>(radius, [&](int k) {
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
  auto coefficientSums = Kernel<F8, {.margin = MarginV<maxRadius>, .rowsAtOnce = kRowsAtOnce, .width = 16}>(
      std::move(coefficients),
      [radius](const auto& at) { return BoxSums<kRowsAtOnce, 1>(radius, [&](int k) { return at(0, k); }); }, vertical);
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
