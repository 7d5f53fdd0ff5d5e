#pragma once

#include <algorithm>
#include <array>

#include "pix/Samples.h"

// Pixels of interleaved components: a batch for each component, and back. Shuffles are cheap within the lanes of 128
// bits that a vector consists of, and dear across them. So each lane gets whole pixels, whose samples never leave it.

namespace Pix::Detail {

// P pixels of N components, in N vectors: either the samples of each lane's pixels as they lie in memory, or one
// component in each vector.
template <class S, int N, int P>
class Interleaved {
 public:
  using V = Vector<S, P>;
  V& operator[](int m) { return v_[m]; }

  void Load(const S* samples) {
    ForEachLane([&](S* lane, int offset) { std::memcpy(lane, samples + offset, sizeof(S) * W); });
  }
  void Store(S* samples) {
    ForEachLane([&](const S* lane, int offset) { std::memcpy(samples + offset, lane, sizeof(S) * W); });
  }

  void Split() {
    if constexpr (N == 2) {
      Separate<1>(v_[0], v_[1]);
    } else if constexpr (N == 3) {
      v_ = {Collect<0>(), Collect<1>(), Collect<2>()};
    } else {
      Separate<2>(v_[0], v_[1]);
      Separate<2>(v_[2], v_[3]);
      Separate<1>(v_[0], v_[2]);
      Separate<1>(v_[1], v_[3]);
      std::swap(v_[1], v_[2]);
    }
  }

  void Join() {
    if constexpr (N == 2) {
      Alternate<1>(v_[0], v_[1]);
    } else if constexpr (N == 3) {
      v_ = {Spread<0>(), Spread<1>(), Spread<2>()};
      v_ = {Merge<0>(), Merge<1>(), Merge<2>()};
    } else {
      std::swap(v_[1], v_[2]);
      Alternate<1>(v_[0], v_[2]);
      Alternate<1>(v_[1], v_[3]);
      Alternate<2>(v_[0], v_[1]);
      Alternate<2>(v_[2], v_[3]);
    }
  }

 private:
  static constexpr int W = std::min(P, int(16 / sizeof(S)));  // samples of a lane
  static_assert(N >= 2 && N <= 4);

  template <class F>
  void ForEachLane(F f) {
    for (int m = 0; m < N; ++m)
      for (int lane = 0; lane < P; lane += W) f(reinterpret_cast<S*>(&v_[m]) + lane, N * lane + W * m);
  }

  // Sample i of each lane is sample from(i) of that lane: of a below W, of b from there on.
  template <class From>
  static V Shuffle(const V& a, const V& b, From from) {
    return [&]<int... i>(std::integer_sequence<int, i...>) -> V {
      return __builtin_shufflevector(a, b, (i / W * W + from(i % W) % W + from(i % W) / W * P)...);
    }(std::make_integer_sequence<int, P>());
  }

  // Of runs of n samples, the even ones go to a and the odd ones to b.
  template <int n>
  static void Separate(V& a, V& b) {
    constexpr auto kHalves = [](int i) { return i % (W / 2) / n * 2 * n + i % n + i / (W / 2) * n; };
    const V first = Shuffle(a, a, kHalves), second = Shuffle(b, b, kHalves);
    a = Shuffle(first, second, [](int i) { return i < W / 2 ? i : i + W / 2; });
    b = Shuffle(first, second, [](int i) { return i < W / 2 ? i + W / 2 : i + W; });
  }
  // And back.
  template <int n>
  static void Alternate(V& a, V& b) {
    const V first = Shuffle(a, b, [](int i) { return i / n % 2 * W + i / n / 2 * n + i % n; });
    b = Shuffle(a, b, [](int i) { return i / n % 2 * W + i / n / 2 * n + i % n + W / 2; });
    a = first;
  }

  // Of three components, no two samples of one have the same place in their vectors.
  template <int m>
  V Collect() const {
    const V two = Shuffle(v_[0], v_[1], [](int i) { return (W + i) % 3 == m ? W + i : i; });
    const V all = Shuffle(two, v_[2], [](int i) { return (2 * W + i) % 3 == m ? W + i : i; });
    return Shuffle(all, all, [](int i) { return (3 * i + m) % W; });
  }
  template <int m>
  V Spread() const {
    return Shuffle(v_[m], v_[m], [](int i) { return (i + W - m) * 11 % W; });  // 3 * 11 % W is 1
  }
  template <int m>
  V Merge() const {
    const V two = Shuffle(v_[0], v_[1], [](int i) { return (W * m + i) % 3 == 1 ? W + i : i; });
    return Shuffle(two, v_[2], [](int i) { return (W * m + i) % 3 == 2 ? W + i : i; });
  }

  std::array<V, N> v_;
};

template <class B, int N, class S>
void LoadInterleaved(const S* samples, B* components) {
  if constexpr (N == 1 || std::is_arithmetic_v<B>) {
    for (int m = 0; m < N; ++m) components[m] = LoadBatch<B>(samples + m);
  } else {
    Interleaved<S, N, B::kPixels> pixels;
    pixels.Load(samples);
    pixels.Split();
    for (int m = 0; m < N; ++m) components[m] = LoadBatch<B>(reinterpret_cast<const S*>(&pixels[m]));
  }
}

// The sums of the codes of 16 blocks of N x N that lie side by side. They are exact in any order, so neighbours are
// added first, for which the processor has an instruction: no component is ever taken out.
template <std::size_t N>
F16 SumBlocks(const std::array<const std::int16_t*, N>& rows, std::int64_t x) {
  static_assert(N == 2 || N == 4);
  __m256i pairs[N]{};
  for (const std::int16_t* row : rows)
    for (std::size_t k = 0; k < N; ++k) {
      const auto codes = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(row + x + 16 * k));
      pairs[k] = _mm256_add_epi32(pairs[k], _mm256_madd_epi16(codes, _mm256_set1_epi16(1)));
    }
  return F16::Map([&](int k) {
    __m256i sums = pairs[k];
    if constexpr (N == 4)  // of both vectors' halves in turn, before they are put in order
      sums = _mm256_permute4x64_epi64(_mm256_hadd_epi32(pairs[2 * k], pairs[2 * k + 1]), 0b11011000);
    return F16::Vec(_mm256_cvtepi32_ps(sums));
  });
}

template <int N, class D, class B>
void StoreInterleaved(D* samples, const B* components) {
  if constexpr (N == 1) {
    StoreBatch(samples, components[0]);
  } else {
    Interleaved<D, N, B::kPixels> pixels;
    for (int m = 0; m < N; ++m) pixels[m] = ToSamples<D>(components[m]);
    pixels.Join();
    pixels.Store(samples);
  }
}

}  // namespace Pix::Detail
