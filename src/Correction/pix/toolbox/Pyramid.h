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
  constexpr int kColumns = isVertical ? 1 : 2, kRows = isVertical ? 2 : 1;
  if constexpr (antiAliasing == AntiAliasing::kOn) {
    auto pairs = MakeGroup<kColumns, kRows, Groups::kHalfway>(std::move(source));
    return PyramidKernel<Reach<axis>(0, 1)>(std::move(pairs), [](const auto& at) {
      const auto [s0, s1] = at();
      const auto [s2, s3] = Along<axis>(at, 1);
      return (s0 + s3) * 0.125f + (s1 + s2) * 0.375f;
    });
  } else {
    return PyramidKernel(MakeGroup<kColumns, kRows>(std::move(source)), [](const auto& at) {
      const auto [t0, t1] = at();
      return isVertical ? t0 + t1 : (t0 + t1) * 0.25f;
    });
  }
}

template <Axis axis, AntiAliasing antiAliasing, class Source>
auto Quarter1D(std::shared_ptr<Source> source) {
  constexpr bool isVertical = axis == Axis::kVertical;
  constexpr int kColumns = isVertical ? 1 : 4, kRows = isVertical ? 4 : 1;
  if constexpr (antiAliasing == AntiAliasing::kOn) {
    auto fours = MakeGroup<kColumns, kRows, Groups::kHalfway>(std::move(source));
    return PyramidKernel<Reach<axis>(0, 1)>(std::move(fours), [](const auto& at) {
      const auto [s0, s1, s2, s3] = at();
      const auto [s4, s5, s6, s7] = Along<axis>(at, 1);
      return (((s0 + s7) * 0.03125f + (s1 + s6) * 0.09375f) + (s2 + s5) * 0.15625f) + (s3 + s4) * 0.21875f;
    });
  } else {
    return PyramidKernel(MakeGroup<kColumns, kRows>(std::move(source)), [](const auto& at) {
      const auto [t0, t1, t2, t3] = at();
      return isVertical ? ((t0 + t1) + t2) + t3 : (((t0 + t1) + t2) + t3) * 0.0625f;
    });
  }
}

// The mean of each n x n block of codes.
template <int n, class Source>
auto MeanOfCodes(std::shared_ptr<Source> source) {
  return PyramidKernel(MakeGroup<n, n>(std::move(source)), [](const auto& at) { return at.Sum() * (1.f / (n * n)); });
}
template <class Source>
concept HasCodes = requires(Source& source) {
  requires std::is_same_v<typename decltype(source.template Rows<0, 0>({}))::Sample, std::int16_t>;
};

// Half the size; without anti-aliasing the mean of each 2 x 2 block.
template <AntiAliasing antiAliasing, class Source>
auto Down1(std::shared_ptr<Source> source) {
  if constexpr (antiAliasing == AntiAliasing::kOff && HasCodes<Source>)
    return MeanOfCodes<2>(std::move(source));
  else
    return Halve1D<Axis::kHorizontal, antiAliasing>(Halve1D<Axis::kVertical, antiAliasing>(std::move(source)));
}

// A quarter of the size in one step, which is not the same as two halvings.
template <AntiAliasing antiAliasing, class Source>
auto Down2(std::shared_ptr<Source> source) {
  if constexpr (antiAliasing == AntiAliasing::kOff && HasCodes<Source>)
    return MeanOfCodes<4>(std::move(source));
  else
    return Quarter1D<Axis::kHorizontal, antiAliasing>(Quarter1D<Axis::kVertical, antiAliasing>(std::move(source)));
}

// The finer pixels that lie between the centres of two neighbours along an axis, from these two.
template <Axis axis, class Source, class F>
auto BetweenPixels(std::shared_ptr<Source> source, F interpolate,
                   const std::source_location& place = std::source_location::current()) {
  constexpr Margin kMargin = Reach<axis>(1, 0);
  // Eight pixels are covered by nine groups, which lie between them: hence the width.
  return Ungroup<Groups::kHalfway>(Kernel<F16, {.margin = kMargin, .width = 8 + int(kMargin.left)}>(
      std::move(source), PerPlane([interpolate](const auto& at) { return interpolate(Along<axis>(at, -1), at()); }),
      kMargin, place));
}

// Twice the size, interpolated linearly. The vertical pass works at 4 times the scale.
template <class Source>
auto Up1(std::shared_ptr<Source> source) {
  auto rows = BetweenPixels<Axis::kVertical>(std::move(source), [](const F16& above, const F16& below) {
    return Group<F16, 1, 2>{{{above * 3.f + below}, {below * 3.f + above}}};
  });
  return BetweenPixels<Axis::kHorizontal>(std::move(rows), [](const F16& left, const F16& right) {
    return Group<F16, 2, 1>{{{right * 0.0625f + left * 0.1875f, left * 0.0625f + right * 0.1875f}}};
  });
}

// Four times the size. The vertical pass works at 8 times the scale.
template <class Source>
auto Up2(std::shared_ptr<Source> source) {
  auto rows = BetweenPixels<Axis::kVertical>(std::move(source), [](const F16& above, const F16& below) {
    return Group<F16, 1, 4>{
        {{above * 7.f + below}, {below * 3.f + above * 5.f}, {above * 3.f + below * 5.f}, {below * 7.f + above}}};
  });
  return BetweenPixels<Axis::kHorizontal>(std::move(rows), [](const F16& left, const F16& right) {
    return Group<F16, 4, 1>{{{right * 0.015625f + left * 0.109375f, right * 0.046875f + left * 0.078125f,
                              left * 0.046875f + right * 0.078125f, left * 0.015625f + right * 0.109375f}}};
  });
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
