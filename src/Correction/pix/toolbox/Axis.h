#pragma once

#include "pix/Region.h"

namespace Pix::Toolbox {

// Separable filters are written once and run along both axes, the vertical one first.
enum class Axis { kVertical, kHorizontal };

// The reach of a filter along its axis; of n pixels to either side.
template <Axis axis>
constexpr Margin Reach(int before, int after) {
  return axis == Axis::kVertical ? Margin{0, before, 0, after} : Margin{before, 0, after, 0};
}
template <Axis axis>
constexpr Margin Reach(int n) {
  return Reach<axis>(n, n);
}

// The input k pixels further along the axis.
template <Axis axis, class At>
auto Along(const At& at, int k) {
  return axis == Axis::kVertical ? at(0, k) : at(k, 0);
}

}  // namespace Pix::Toolbox
