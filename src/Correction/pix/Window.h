#pragma once

#include <array>
#include <cassert>
#include <tuple>
#include <vector>

#include "pix/Interleave.h"
#include "pix/Node.h"
#include "pix/Prefetch.h"

// Windows: what a node hands out for a row. They are pointers, fetched once for each row, that are indexed by
// absolute columns; kernels read their batches through them.

namespace Pix::Detail {

// The values of several planes: an array where all are alike, so that a colour is one however it is stored.
template <class First, class... Rest>
auto SideBySide(const First& first, const Rest&... rest) {
  if constexpr ((std::is_same_v<First, Rest> && ...))
    return std::array{first, rest...};
  else
    return std::tuple(first, rest...);
}

// The rows y - Before ... y + After of P planes. Where Nc samples of Nr rows form a pixel, each of the rows
// stands for Nr.
template <class T, int P, int Nc, int Nr, int Before, int After>
struct RowWindow {
  using Sample = T;
  static constexpr int kPlanes = P, kColumns = Nc, kRows = Nr;
  static constexpr int kRowCount = (Before + 1 + After) * Nr;

  std::array<std::array<const T*, kRowCount>, P> rows{};
  std::int64_t ahead = 0;  // how far from a sample lies one that should be prefetched; images know it

  const T*& Row(int plane, std::int64_t dy, int part = 0) { return rows[plane][(dy + Before) * Nr + part]; }
  const T* Row(int plane, std::int64_t dy, int part = 0) const { return rows[plane][(dy + Before) * Nr + part]; }

  template <class B, int plane>
  auto LoadPlane(std::int64_t x, int dy) const {
    // The processor itself reads ahead in a few rows only. Codes in a single row mostly come from an image.
    if constexpr (kRowCount == 1 && sizeof(T) < 4 && !std::is_arithmetic_v<B>)
      Prefetch<Nc * B::kPixels>(Row(plane, dy) + Nc * x + ahead);
    if constexpr (Nc * Nr == 1) {
      if constexpr (kRowCount > 6 && !std::is_arithmetic_v<B>)
        Prefetch(Row(plane, dy) + x + 2 * kSamplesOfCacheLine<T>);
      return LoadBatch<B>(Row(plane, dy) + x);
    } else if constexpr (Nr == 1) {
      std::array<B, Nc> components;
      LoadInterleaved<B, Nc>(Row(plane, dy) + Nc * x, components.data());
      return components;
    } else {
      Group<B, Nc, Nr> group;
      for (int part = 0; part < Nr; ++part) LoadInterleaved<B, Nc>(Row(plane, dy, part) + Nc * x, group.v[part]);
      return group;
    }
  }
  template <class B>
  auto Load(std::int64_t x, int dy) const {
    if constexpr (P == 1) {
      return LoadPlane<B, 0>(x, dy);
    } else {
      return [&]<int... p>(std::integer_sequence<int, p...>) {
        return SideBySide(LoadPlane<B, p>(x, dy)...);
      }(std::make_integer_sequence<int, P>());
    }
  }

  template <int plane>
  RowWindow<T, 1, Nc, Nr, Before, After> Plane() const {
    return {{rows[plane]}, ahead};
  }
};

// Windows side by side. Their samples may be of different types: a kernel gets them all as its own.
template <class... Windows>
struct ZipWindow {
  static constexpr int kPlanes = sizeof...(Windows);
  std::tuple<Windows...> parts;

  template <class B, int part>
  auto LoadPlane(std::int64_t x, int dy) const {
    return std::get<part>(parts).template Load<B>(x, dy);
  }
  template <class B>
  auto Load(std::int64_t x, int dy) const {
    return std::apply([&](const auto&... part) { return SideBySide(part.template Load<B>(x, dy)...); }, parts);
  }
};

// Puts windows side by side. Single planes of one kind make a window of several planes, as a kernel would compute them.
template <class... Windows>
auto ZipWindows(const Windows&... windows) {
  return ZipWindow<Windows...>{{windows...}};
}
template <class T, int... shape, class... Rest>
  requires(sizeof...(Rest) > 0 && (std::is_same_v<Rest, RowWindow<T, 1, shape...>> && ...))
auto ZipWindows(const RowWindow<T, 1, shape...>& first, const Rest&... rest) {
  return RowWindow<T, 1 + int(sizeof...(Rest)), shape...>{{first.rows[0], rest.rows[0]...}, first.ahead};
}

// The windows of a list. A kernel asks for the values that it needs: `values(i)`.
template <class Window>
struct ListWindow {
  static constexpr int kPlanes = 1;
  std::vector<Window> parts;

  template <class B>
  auto Load(std::int64_t x, int dy) const {
    return [this, x, dy](std::size_t i) { return parts[i].template Load<B>(x, dy); };
  }
};

// Where the compiler keeps a call of it, it reports an error; but only if the call can't throw.
[[gnu::error("a kernel in this file reads further than its margin, in a loop")]] void ReadsBeyondMargin() noexcept;

// What a kernel function gets: the batch of input pixels that starts at a column, and those around it.
template <class B, class Window, Margin kReach = Margin{}, int plane = -1>
struct Pixels {
  using Batch = B;
  static constexpr int kPlanes = plane < 0 ? Window::kPlanes : 1;

  const Window& window;
  std::int64_t column, row;

  // The input at the kernel's own pixels: a batch; an array of them for several planes or interleaved components, or a
  // tuple where these differ; a `Group` where several rows form a pixel.
  auto operator()() const { return Load(0, 0); }
  // The same dx columns and dy rows beside them.
  auto operator()(int dx, int dy = 0) const
      __attribute__((diagnose_if(dx < -kReach.left || dx > kReach.right || dy < -kReach.top || dy > kReach.bottom,
                                 "a kernel reads no further than its margin: Kernel<F16, {.margin = MarginH<1>}>",
                                 "error"))) {
    const bool isBeyond = dx < -kReach.left || dx > kReach.right || dy < -kReach.top || dy > kReach.bottom;
    if (__builtin_constant_p(dx) && __builtin_constant_p(dy) && isBeyond)
      ReadsBeyondMargin();  // in a loop that was unrolled
    assert(!isBeyond && "A kernel reads no further than its margin.");
    return Load(dx, dy);
  }

  // The sum of each pixel's codes, where 2 x 2 or 4 x 4 of them form one.
  auto Sum() const { return SumBlocks(window.rows[std::max(plane, 0)], Window::kColumns * column); }

  // The coordinates of a batch's pixels. Those of a single one are its `column` and `row`.
  B x() const { return Columns<B>(column); }
  B y() const { return typename B::Value(row); }

  // The same place, but batches of another size.
  template <class Other>
  auto As() const {
    constexpr Margin kReachOfOther{kReach.left, kReach.top, kReach.right + B::kPixels - Other::kPixels, kReach.bottom};
    return Pixels<Other, Window, kReachOfOther, plane>{window, column, row};
  }

  // The same pixels, one plane alone.
  template <int p>
  Pixels<B, Window, kReach, p> OfPlane() const {
    return {window, column, row};
  }

 private:
  auto Load(int dx, int dy) const {
    if constexpr (plane < 0)
      return window.template Load<B>(column + dx, dy);
    else
      return window.template LoadPlane<B, plane>(column + dx, dy);
  }
};

// One part of the input alone: `Plane<0>(at)`. The others are not loaded.
template <int i, class B, class Window, Margin kReach>
auto Plane(const Pixels<B, Window, kReach>& at) {
  return at.template OfPlane<i>()();
}

}  // namespace Pix::Detail

namespace Pix {

// Makes a kernel function out of one for a single plane: it is applied to every plane of the input.
template <class F>
auto PerPlane(F f) {
  return [f](const auto& at) {
    constexpr int kPlanes = std::remove_cvref_t<decltype(at)>::kPlanes;
    if constexpr (kPlanes == 1) {
      return f(at);
    } else {
      return [&]<int... p>(std::integer_sequence<int, p...>) {
        return std::tuple(f(at.template OfPlane<p>())...);
      }(std::make_integer_sequence<int, kPlanes>());
    }
  };
}

}  // namespace Pix
