#pragma once

#include <immintrin.h>

#include <array>
#include <cstdint>
#include <cstring>
#include <functional>
#include <limits>
#include <type_traits>
#include <utility>

// Batches: the values that kernels compute on. A batch is written like one number and holds the same
// channel of many neighbouring pixels:
//
//   const F16 contrast = Min(Max((value - blurred) * amount + value, 0.f), 32767.f);
//
// Every operation is rounded by itself; only `Fma` is fused.

namespace Pix {

// The compiler's own vector of N values of T.
template <class T, int N>
using Vector [[gnu::vector_size(sizeof(T) * N)]] = T;

// R vectors of L lanes of T: R * L consecutive pixels of one channel.
template <class T, int R, int L>
struct Batch {
  using Value = T;
  using Vec = Vector<T, L>;
  using Mask = Batch<
      std::conditional_t<sizeof(T) == 4, std::int32_t, std::conditional_t<sizeof(T) == 2, std::int16_t, std::int8_t>>,
      R, L>;
  static constexpr int kVectors = R;
  static constexpr int kLanes = L;
  static constexpr int kPixels = R * L;

  Vec v[R] = {};

  Batch() = default;
  Batch(T value) {  // the same value in every lane, so that constants need no cast
    for (Vec& x : v) x = value - Vec{};
  }

  template <class F>
  static Batch Map(F f) {  // from a function of the vectors' numbers
    Batch r;
    for (int k = 0; k < R; ++k) r.v[k] = f(k);
    return r;
  }

  T operator[](int pixel) const { return reinterpret_cast<const T*>(v)[pixel]; }
  void Set(int pixel, T value) { reinterpret_cast<T*>(v)[pixel] = value; }

  friend Batch operator+(const Batch& a, const Batch& b) { return Apply<Batch>(std::plus<>(), a, b); }
  friend Batch operator-(const Batch& a, const Batch& b) { return Apply<Batch>(std::minus<>(), a, b); }
  friend Batch operator*(const Batch& a, const Batch& b) { return Apply<Batch>(std::multiplies<>(), a, b); }
  friend Batch operator/(const Batch& a, const Batch& b) { return Apply<Batch>(std::divides<>(), a, b); }
  friend Batch operator-(const Batch& a) { return Apply<Batch>(std::negate<>(), a); }
  friend Batch& operator+=(Batch& a, const Batch& b) { return a = a + b; }

  // The second operand where the two can't be compared: Max(value, low) turns not-a-number into low.
  friend Batch Max(const Batch& a, const Batch& b) {
    return Map([&](int k) { return a.v[k] > b.v[k] ? a.v[k] : b.v[k]; });
  }
  friend Batch Min(const Batch& a, const Batch& b) {
    return Map([&](int k) { return a.v[k] < b.v[k] ? a.v[k] : b.v[k]; });
  }
  friend Batch Clamp(const Batch& a, const Batch& low, const Batch& high) { return Min(Max(a, low), high); }

  friend Batch Select(const Mask& mask, const Batch& yes, const Batch& no) {
    return Map([&](int k) { return mask.v[k] ? yes.v[k] : no.v[k]; });
  }

  // Ordered comparisons: all bits of a lane are set where they hold.
  friend Mask operator<(const Batch& a, const Batch& b) { return Apply<Mask>(std::less<>(), a, b); }
  friend Mask operator>(const Batch& a, const Batch& b) { return Apply<Mask>(std::greater<>(), a, b); }
  friend Mask operator<=(const Batch& a, const Batch& b) { return Apply<Mask>(std::less_equal<>(), a, b); }
  friend Mask operator>=(const Batch& a, const Batch& b) { return Apply<Mask>(std::greater_equal<>(), a, b); }
  friend Mask operator==(const Batch& a, const Batch& b) { return Apply<Mask>(std::equal_to<>(), a, b); }

  // Of integers and masks.
  friend Batch operator&(const Batch& a, const Batch& b) { return Apply<Batch>(std::bit_and<>(), a, b); }
  friend Batch operator|(const Batch& a, const Batch& b) { return Apply<Batch>(std::bit_or<>(), a, b); }
  friend Batch operator^(const Batch& a, const Batch& b) { return Apply<Batch>(std::bit_xor<>(), a, b); }
  friend Batch operator~(const Batch& a) { return Apply<Batch>(std::bit_not<>(), a); }
  friend Batch operator<<(const Batch& a, int bits) {
    return Map([&](int k) { return a.v[k] << bits; });
  }
  friend Batch operator>>(const Batch& a, int bits) {
    return Map([&](int k) { return a.v[k] >> bits; });
  }

 private:
  template <class Result, class F, class... Batches>
  static Result Apply(F f, const Batches&... batches) {
    return Result::Map([&](int k) { return f(batches.v[k]...); });
  }
};

using F8 = Batch<float, 1, 8>;
using F16 = Batch<float, 2, 8>;
using F32 = Batch<float, 4, 8>;
using F64 = Batch<float, 8, 8>;  // for long chains of operations, each of which waits for the one before
using I8 = Batch<std::int32_t, 1, 8>;
using I16 = Batch<std::int32_t, 2, 8>;

// `yes` in the lanes where the mask is set, else `no`.
template <int R>
Batch<float, R, 8> Select(const Batch<std::int32_t, R, 8>& mask, float yes, float no) {
  return Select(mask, Batch<float, R, 8>(yes), Batch<float, R, 8>(no));
}

template <int R>
bool Any(const Batch<std::int32_t, R, 8>& mask) {
  auto all = mask.v[0];
  for (int k = 1; k < R; ++k) all |= mask.v[k];
  return _mm256_movemask_ps(reinterpret_cast<__m256>(all)) != 0;
}
template <int R>
bool All(const Batch<std::int32_t, R, 8>& mask) {
  return !Any(~mask);
}

template <int R, int L>
Batch<float, R, L> Floor(const Batch<float, R, L>& a) {
  return Batch<float, R, L>::Map([&](int k) { return __builtin_elementwise_floor(a.v[k]); });
}
template <int R, int L>
Batch<float, R, L> Abs(const Batch<float, R, L>& a) {
  return Batch<float, R, L>::Map([&](int k) { return __builtin_elementwise_abs(a.v[k]); });
}
template <class T, int R, int L>
Batch<T, R, L> Sqrt(const Batch<T, R, L>& a) {
  return Batch<T, R, L>::Map([&](int k) { return __builtin_elementwise_sqrt(a.v[k]); });
}
// a * b + c, rounded once.
template <int R, int L>
Batch<float, R, L> Fma(const Batch<float, R, L>& a, const std::type_identity_t<Batch<float, R, L>>& b,
                       const std::type_identity_t<Batch<float, R, L>>& c) {
  return Batch<float, R, L>::Map([&](int k) { return __builtin_elementwise_fma(a.v[k], b.v[k], c.v[k]); });
}

// From a at 0 to b at 1.
template <int R, int L>
Batch<float, R, L> Lerp(const std::type_identity_t<Batch<float, R, L>>& t, const Batch<float, R, L>& a,
                        const std::type_identity_t<Batch<float, R, L>>& b) {
  return (b - a) * t + a;
}

// Their product. What has no weight counts for nothing, even if it isn't finite.
template <int R, int L>
Batch<float, R, L> Weigh(const Batch<float, R, L>& weight, const std::type_identity_t<Batch<float, R, L>>& value) {
  return Select(weight == 0.f, 0.f, weight * value);
}

// The values of a batch as another type: integers exactly, floats without their fraction.
template <class D, class S, int R, int L>
Batch<D, R, L> Convert(const Batch<S, R, L>& a) {
  return Batch<D, R, L>::Map([&](int k) { return __builtin_convertvector(a.v[k], Vector<D, L>); });
}

// To the nearest integer, ties to even. Not-a-number and everything beyond 32 bits become the lowest integer.
template <int R>
Batch<std::int32_t, R, 8> ConvertToInt(const Batch<float, R, 8>& a) {
  return Batch<std::int32_t, R, 8>::Map(
      [&](int k) { return reinterpret_cast<Vector<std::int32_t, 8>>(_mm256_cvtps_epi32(a.v[k])); });
}

// `values` n columns further; `next` lies half a vector after them. Loads that cross cache lines take twice as long, so
// columns in between are better put together.
template <int n, class T, int R, int L>
Batch<T, R, L> Further(const Batch<T, R, L>& values, const Batch<T, R, L>& next) {
  using B = Batch<T, R, L>;
  return B::Map([&](int k) {
    return typename B::Vec(_mm256_alignr_epi8(__m256i(next.v[k]), __m256i(values.v[k]), n * sizeof(T)));
  });
}

// The columns x, x + 1, ... of a batch that starts at column x.
template <class B>
B Columns(std::int64_t x) {
  using T = typename B::Value;
  static constexpr auto kSteps = [] {
    std::array<T, B::kPixels> steps{};
    for (int i = 0; i < B::kPixels; ++i) steps[i] = T(i);
    return steps;
  }();
  B steps;
  std::memcpy(&steps, &kSteps, sizeof steps);
  return B(T(x)) + steps;
}

}  // namespace Pix
