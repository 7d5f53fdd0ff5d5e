#pragma once

#include <algorithm>

#include "pix/Batch.h"

// Samples in memory and batches: loads and the one store rule.

namespace Pix {

// Nc samples of Nr rows that form one pixel, a batch for each; `auto [r, g, b] = group`.
template <class B, int Nc, int Nr = 1>
struct Group {
  B v[Nr][Nc];
};
template <std::size_t I, class B, int Nc, int Nr>
const B& get(const Group<B, Nc, Nr>& group) {
  return group.v[I / Nc][I % Nc];
}

namespace Detail {

template <class S, int N>
Vector<S, N> LoadSamples(const S* samples) {
  Vector<S, N> v;
  std::memcpy(&v, samples, N * sizeof(S));  // a vector of 24 floats is longer than they are
  return v;
}

template <class T, int R, int L>
Vector<T, R * L> Joined(const Batch<T, R, L>& b) {
  return LoadSamples<T, R * L>(reinterpret_cast<const T*>(b.v));
}

}  // namespace Detail

template <class D, class S>
D ToSample(S value);

// Samples as a batch, by value: a 16-bit code 32767 becomes 32767.0. Or one sample as a plain number.
template <class B, class S>
B LoadBatch(const S* samples) {
  if constexpr (std::is_arithmetic_v<B>)
    return ToSample<B>(*samples);
  else
    return B::Map([&](int k) {
      return __builtin_convertvector((Detail::LoadSamples<S, B::kLanes>(samples + k * B::kLanes)), typename B::Vec);
    });
}

// The one store rule. Beyond either end of the sample type: that end. Not-a-number: the lowest value.
// In between: the nearest integer, ties to even.
template <class D, class T, int R, int L>
Vector<D, R * L> ToSamples(const Batch<T, R, L>& b) {
  if constexpr (std::is_same_v<D, T>) {
    return Detail::Joined(b);
  } else if constexpr (std::is_same_v<D, float>) {
    return Detail::Joined(Convert<float>(b));
  } else if constexpr (std::is_same_v<T, float>) {
    constexpr float kTop = sizeof(D) == 4 ? 2147483648.f : float(std::numeric_limits<D>::max());
    // The order of the operands lets a NaN through, which then converts to the lowest integer.
    const auto codes = ConvertToInt(Min(Batch<T, R, L>(kTop), b));
    if constexpr (sizeof(D) == 4)
      return Detail::Joined(codes ^ (b >= kTop));  // lowest integer -> highest
    else
      return ToSamples<D>(codes);
  } else if constexpr (std::is_signed_v<T> && sizeof(T) == 2 * sizeof(D) && sizeof(T) * L == 32 && R % 2 == 0) {
    Vector<D, R * L> v;
    for (int k = 0; k < R; k += 2) {  // the packs saturate by themselves, but work on halves
      const auto low = reinterpret_cast<__m256i>(b.v[k]), high = reinterpret_cast<__m256i>(b.v[k + 1]);
      const __m256i halves = sizeof(D) == 1        ? _mm256_packus_epi16(low, high)
                             : std::is_signed_v<D> ? _mm256_packs_epi32(low, high)
                                                   : _mm256_packus_epi32(low, high);
      const __m256i packed = _mm256_permute4x64_epi64(halves, 0b11011000);
      std::memcpy(reinterpret_cast<D*>(&v) + k * L, &packed, sizeof packed);
    }
    return v;
  } else if constexpr (std::is_same_v<T, std::int32_t> && std::is_same_v<D, std::uint8_t> && L == 8 && R % 2 == 0) {
    const auto pack = [&](int k) {
      return _mm256_packs_epi32(reinterpret_cast<__m256i>(b.v[k]), reinterpret_cast<__m256i>(b.v[k + 1]));
    };
    Vector<D, R * L> v;
    for (int k = 0; k < R; k += 4) {
      const __m256i first = pack(k), packed = _mm256_packus_epi16(first, k + 2 < R ? pack(k + 2) : first);
      const __m256i inOrder = _mm256_permutevar8x32_epi32(packed, _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
      std::memcpy(reinterpret_cast<D*>(&v) + k * L, &inOrder, k + 2 < R ? 32 : 16);
    }
    return v;
  } else {
    using Limits = std::numeric_limits<D>;
    const T low = ToSample<T>(Limits::min()), high = ToSample<T>(Limits::max());
    return __builtin_convertvector(Detail::Joined(Clamp(b, low, high)), Vector<D, R * L>);
  }
}

// The same rule for a single value.
template <class D, class S>
D ToSample(S value) {
  using Limits = std::numeric_limits<D>;
  if constexpr (std::is_same_v<D, S> || std::is_floating_point_v<D>)
    return D(value);
  else if constexpr (std::is_integral_v<S>)
    return D(std::clamp<std::int64_t>(value, Limits::min(), Limits::max()));
  else if (!(value > S(Limits::min())))
    return Limits::min();
  else if (value >= S(Limits::max()))
    return Limits::max();
  else
    return D(_mm_cvtss_si32(_mm_set_ss(value)));
}

template <class D, class B>
void StoreBatch(D* samples, const B& b) {
  const auto v = ToSamples<D>(b);
  std::memcpy(samples, &v, B::kPixels * sizeof(D));
}

}  // namespace Pix

template <class B, int Nc, int Nr>
struct std::tuple_size<Pix::Group<B, Nc, Nr>> : std::integral_constant<std::size_t, Nc * Nr> {};
template <std::size_t I, class B, int Nc, int Nr>
struct std::tuple_element<I, Pix::Group<B, Nc, Nr>> {
  using type = B;
};
