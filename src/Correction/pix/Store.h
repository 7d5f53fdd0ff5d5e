#pragma once

#include <array>
#include <tuple>

#include "pix/Interleave.h"

// Where results go. Destinations and row caches alike hand out targets for a row; `Store` puts a batch of results
// there, whatever its shape.

namespace Pix::Detail {

// The sample rows of one plane that hold a row of pixels, Nc by Nr samples each.
template <class T, int Nc = 1, int Nr = 1>
struct RowTarget {
  using Sample = T;
  std::array<T*, Nr> rows;
};

template <class V>
concept IsTuple = requires { std::tuple_size<V>::value; };

template <class V>
struct BatchOf {
  using type = typename BatchOf<std::tuple_element_t<0, V>>::type;
};
template <class T, int R, int L>
struct BatchOf<Batch<T, R, L>> {
  using type = Batch<T, R, L>;
};

// Stores the first `count` pixels of a batch from column x on.
template <class T, int Nc, int Nr, class Value, class Count>
void Store(const RowTarget<T, Nc, Nr>& target, std::int64_t x, const Value& value, Count count) {
  using std::get;
  using B = typename BatchOf<Value>::type;
  for (int part = 0; part < Nr; ++part) {
    std::array<B, Nc> components;
    if constexpr (IsTuple<Value>) {
      static_assert(std::tuple_size_v<Value> == Nc * Nr, "a result has as many components as its destination");
      [&]<std::size_t... i>(std::index_sequence<i...>) {
        ((int(i) / Nc == part ? void(components[i % Nc] = get<i>(value)) : void()), ...);
      }(std::make_index_sequence<Nc * Nr>());
    } else {
      components[0] = value;
    }
    T* const samples = target.rows[part] + Nc * x;
    if (count == B::kPixels) {
      StoreInterleaved<Nc>(samples, components.data());
    } else {
      T all[Nc * B::kPixels];
      StoreInterleaved<Nc>(all, components.data());
      std::copy(all, all + Nc * count, samples);
    }
  }
}

// Several planes: each gets its part of the result, which may itself have parts.
template <IsTuple Targets, class Value, class Count>
void Store(const Targets& targets, std::int64_t x, const Value& value, Count count) {
  using std::get;
  static_assert(std::tuple_size_v<Targets> == std::tuple_size_v<Value>,
                "a result has as many parts as its destination");
  [&]<std::size_t... i>(std::index_sequence<i...>) {
    (Store(get<i>(targets), x, get<i>(value), count), ...);
  }(std::make_index_sequence<std::tuple_size_v<Targets>>());
}

// The one row loop. Results come in whole batches, since some functions look at all their pixels. The last one
// of a row is moved back to end with it, and is evaluated before anything is stored: the output may be the input.
template <int W, class Evaluate, class Target>
void ProcessPixels(std::int64_t x0, std::int64_t x1, const Evaluate& at, const Target& target) {
  const std::int64_t tail = std::max(x0, x1 - W);
  const auto last = at(tail);
  const std::integral_constant<int, W> all;
  for (std::int64_t x = x0; x < tail; x += W) Store(target, x, at(x), all);
  Store(target, tail, last, int(x1 - tail));
}

}  // namespace Pix::Detail
