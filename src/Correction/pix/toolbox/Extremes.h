#pragma once

#include <type_traits>

#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/toolbox/Axis.h"

// Largest and smallest values of square neighbourhoods.

namespace Pix::Toolbox {

// The extreme of the 2n + 1 samples along an axis; 16-bit samples are compared as such.
template <Axis axis, int n, class Source, class Choose>
auto Extreme1D(std::shared_ptr<Source> source, Choose choose) {
  using Sample = typename decltype(source->template Rows<0, 0>({}))::Sample;
  using B = std::conditional_t<std::is_same_v<Sample, std::int16_t>, Batch<std::int16_t, 1, 16>, F8>;
  return Kernel<B, {.margin = Reach<axis>(n)}>(std::move(source), [choose](const auto& at) {
    B extreme = Along<axis>(at, -n);
    for (int k = -n + 1; k <= n; ++k) extreme = choose(extreme, Along<axis>(at, k));
    return extreme;
  });
}

template <int n, class Source, class Choose>
auto Extreme2D(std::shared_ptr<Source> source, Choose choose) {
  return Extreme1D<Axis::kHorizontal, n>(Extreme1D<Axis::kVertical, n>(std::move(source), choose), choose);
}
template <int n, class Source>
auto Max2D(std::shared_ptr<Source> source) {
  return Extreme2D<n>(std::move(source), [](const auto& a, const auto& b) { return Max(a, b); });
}
template <int n, class Source>
auto Min2D(std::shared_ptr<Source> source) {
  return Extreme2D<n>(std::move(source), [](const auto& a, const auto& b) { return Min(a, b); });
}

// Half the size: the largest sample of each 2 x 2 block.
template <class Source>
auto MaxPool2x2(std::shared_ptr<Source> source) {
  const auto larger = [](const auto& at) {
    const auto [first, second] = at();
    return Max(first, second);
  };
  auto rows = Kernel<F8>(MakeGroup<1, 2>(std::move(source)), larger);
  return Kernel<F8>(MakeGroup<2, 1>(std::move(rows)), larger);
}

}  // namespace Pix::Toolbox
