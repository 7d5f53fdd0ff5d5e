#pragma once

#include "pix/Combinators.h"
#include "pix/Kernel.h"
#include "pix/Link.h"
#include "pix/toolbox/Axis.h"

// Steps between the levels of a pyramid. Coarse pixel i stands for the fine pixels 2i and 2i + 1, or 4i to
// 4i + 3, and lies in their middle. Sources may have several planes.

namespace Pix::Toolbox {

enum class AntiAliasing { kOn, kOff };

// A kernel for batches of 16 pixels that widens its region to 8 only when a graph is asked for its input.
template <Margin margin = Margin{}, class Source, class F>
auto PyramidKernel(std::shared_ptr<Source> source, F f,
                   const std::source_location& place = std::source_location::current()) {
  return Kernel<F16, {.margin = margin, .width = 8}>(std::move(source), PerPlane(std::move(f)), margin, place);
}

template <Axis axis, AntiAliasing antiAliasing, class Source>
auto Halve1D(std::shared_ptr<Source> source) {
  constexpr bool isVertical = axis == Axis::kVertical;
  auto pairs = MakeGroup<isVertical ? 1 : 2, isVertical ? 2 : 1>(std::move(source));
  if constexpr (antiAliasing == AntiAliasing::kOn) {
    return PyramidKernel<Reach<axis>(1)>(std::move(pairs), [](const auto& at) {
      const auto [p0, p1] = Along<axis>(at, -1);
      const auto [t0, t1] = at();
      const auto [n0, n1] = Along<axis>(at, 1);
      return (p1 + n0) * 0.125f + (t0 + t1) * 0.375f;
    });
  } else {
    return PyramidKernel(std::move(pairs), [](const auto& at) {
      const auto [t0, t1] = at();
      return isVertical ? t0 + t1 : (t0 + t1) * 0.25f;
    });
  }
}

template <Axis axis, AntiAliasing antiAliasing, class Source>
auto Quarter1D(std::shared_ptr<Source> source) {
  constexpr bool isVertical = axis == Axis::kVertical;
  auto fours = MakeGroup<isVertical ? 1 : 4, isVertical ? 4 : 1>(std::move(source));
  if constexpr (antiAliasing == AntiAliasing::kOn) {
    return PyramidKernel<Reach<axis>(1)>(std::move(fours), [](const auto& at) {
      const auto [p0, p1, p2, p3] = Along<axis>(at, -1);
      const auto [t0, t1, t2, t3] = at();
      const auto [n0, n1, n2, n3] = Along<axis>(at, 1);
      return (((p2 + n1) * 0.03125f + (p3 + n0) * 0.09375f) + (t0 + t3) * 0.15625f) + (t1 + t2) * 0.21875f;
    });
  } else {
    return PyramidKernel(std::move(fours), [](const auto& at) {
      const auto [t0, t1, t2, t3] = at();
      return isVertical ? ((t0 + t1) + t2) + t3 : (((t0 + t1) + t2) + t3) * 0.0625f;
    });
  }
}

// Half the size; without anti-aliasing the mean of each 2 x 2 block.
template <AntiAliasing antiAliasing, class Source>
auto Down1(std::shared_ptr<Source> source) {
  return Halve1D<Axis::kHorizontal, antiAliasing>(Halve1D<Axis::kVertical, antiAliasing>(std::move(source)));
}

// A quarter of the size in one step, which is not the same as two halvings.
template <AntiAliasing antiAliasing, class Source>
auto Down2(std::shared_ptr<Source> source) {
  return Quarter1D<Axis::kHorizontal, antiAliasing>(Quarter1D<Axis::kVertical, antiAliasing>(std::move(source)));
}

// Twice the size, interpolated linearly. The vertical pass works at 4 times the scale.
template <class Source>
auto Up1(std::shared_ptr<Source> source) {
  auto rows = PyramidKernel<MarginV<1>>(std::move(source), [](const auto& at) {
    const F16 middle = at() * 3.f;
    return Group<F16, 1, 2>{{{middle + at(0, -1)}, {middle + at(0, 1)}}};
  });
  auto pixels = PyramidKernel<MarginH<1>>(Ungroup(std::move(rows)), [](const auto& at) {
    const F16 middle = at() * 0.1875f;
    return Group<F16, 2, 1>{{{at(-1) * 0.0625f + middle, at(1) * 0.0625f + middle}}};
  });
  return Ungroup(std::move(pixels));
}

// Four times the size. The vertical pass works at 8 times the scale.
template <class Source>
auto Up2(std::shared_ptr<Source> source) {
  auto rows = PyramidKernel<MarginV<1>>(std::move(source), [](const auto& at) {
    const F16 above = at(0, -1), middle = at(), below = at(0, 1);
    const F16 middle5 = middle * 5.f, middle7 = middle * 7.f;
    return Group<F16, 1, 4>{{{above * 3.f + middle5}, {middle7 + above}, {middle7 + below}, {below * 3.f + middle5}}};
  });
  auto pixels = PyramidKernel<MarginH<1>>(Ungroup(std::move(rows)), [](const auto& at) {
    const F16 left = at(-1), middle = at(), right = at(1);
    const F16 middle5 = middle * 0.078125f, middle7 = middle * 0.109375f;
    return Group<F16, 4, 1>{{{left * 0.046875f + middle5, left * 0.015625f + middle7, right * 0.015625f + middle7,
                              right * 0.046875f + middle5}}};
  });
  return Ungroup(std::move(pixels));
}

// Any source as float samples behind a link.
template <class Source>
auto AsFloat(std::shared_ptr<Source> source) {
  if constexpr (requires {
                  requires std::is_same_v<typename decltype(source->template Rows<0, 0>({}))::Sample, float>;
                }) {
    return MakeLink(std::move(source));
  } else {
    return MakeLink(PyramidKernel(std::move(source), [](const auto& at) { return at(); }));
  }
}

// Halves a source `levels` times, in steps of a quarter as long as there are two levels left.
template <AntiAliasing antiAliasing, class Source>
auto DownLevels(unsigned levels, std::shared_ptr<Source> source) -> decltype(AsFloat(source)) {
  if (levels == 0) return AsFloat(std::move(source));
  if (levels == 1) return MakeLink(Down1<antiAliasing>(std::move(source)));
  auto quarter = MakeLink(Down2<antiAliasing>(std::move(source)));
  if (levels == 2) return quarter;
  return DownLevels<antiAliasing>(levels - 2, std::move(quarter));
}

// There are two ways up, and their results differ: one level at a time ...
template <int planes>
FloatLink<planes> UpLevels(unsigned levels, FloatLink<planes> source) {
  for (; levels > 0; --levels) source = MakeLink(Up1(std::move(source)));
  return source;
}
template <class Source>
auto UpLevels(unsigned levels, std::shared_ptr<Source> source) {
  return UpLevels(levels, AsFloat(std::move(source)));
}

// ... or two levels at a time, after a single one where their number is odd.
template <class Source>
auto UpLevelPairs(unsigned levels, std::shared_ptr<Source> source) -> decltype(AsFloat(source)) {
  if (levels == 0) return AsFloat(std::move(source));
  if (levels == 1) return MakeLink(Up1(std::move(source)));
  if (levels == 2) return MakeLink(Up2(std::move(source)));
  return MakeLink(Up2(UpLevelPairs(levels - 2, std::move(source))));
}

// Steps between links are compiled once.
extern template FloatLink<> DownLevels<AntiAliasing::kOn>(unsigned levels, FloatLink<> source);
extern template FloatLink<> UpLevels<1>(unsigned levels, FloatLink<> source);

}  // namespace Pix::Toolbox
