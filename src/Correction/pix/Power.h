#pragma once

#include <bit>

#include "pix/Batch.h"

// Powers and logarithms of whole batches, right to some millionths. The order of the operations and the choice of the
// fused ones decide the last bits, and with them the codes of a picture: keep both.

namespace Pix {
namespace Detail {

inline constexpr float kInfinity = std::numeric_limits<float>::infinity();
inline constexpr float kNotANumber = std::bit_cast<float>(0xFFFFFFFF);
inline constexpr float kLog2OfE = 1.44269502f;
// ln 2 in two parts. The first has few bits, so that its products with whole numbers are exact.
inline constexpr float kLn2High = 0.693359375f, kLn2Low = -2.12194442e-4f;

// x = 2^exponent * (1 + f) with 1 + f from sqrt(1/2) to sqrt(2), and ln(1 + f) = f - halfSquare + s * rest.
template <class B>
struct Logarithm {
  B exponent, f, halfSquare, s, rest;
};

// Of a normal number that stands for one 2^scaling times smaller.
template <class B>
Logarithm<B> TakeLogarithmOfNormal(const B& x, const typename B::Mask& scaling) {
  using Int = typename B::Mask;
  constexpr std::int32_t kSqrtHalf = 0x3F3504F3, kOne = 0x3F800000, kMantissa = 0x007FFFFF;  // as bits of floats
  const Int bits = std::bit_cast<Int>(x) + (kOne - kSqrtHalf);
  const Int exponent = (bits >> 23) - 127 - scaling;

  const B f = std::bit_cast<B>((bits & kMantissa) + kSqrtHalf) - 1.f;
  const B s = f / (2.f + f), z = s * s, w = z * z;
  const B odd = z * Fma(w, 0.284987867f, 0.666666627f);
  const B even = w * Fma(w, 0.242790788f, 0.400009722f);
  const B halfSquare = 0.5f * f * f;
  return {Convert<float>(exponent), f, halfSquare, s, odd + even + halfSquare};
}

template <class B>
Logarithm<B> TakeLogarithm(const B& x) {
  const typename B::Mask isSubnormal = x < std::numeric_limits<float>::min();
  return TakeLogarithmOfNormal(Select(isSubnormal, x * 0x1p23f, x), isSubnormal & 23);
}

template <class B>
B ToBase2(const Logarithm<B>& l) {
  return Fma(Fma(l.s, l.rest, -l.halfSquare) + l.f, kLog2OfE, l.exponent);
}

// The natural logarithm; the sign of x is ignored.
template <class B>
B LogOfAbs(const B& x) {
  const B a = Abs(x);
  const auto [exponent, f, halfSquare, s, rest] = TakeLogarithm(a);
  const B log = Fma(exponent, kLn2High, Fma(s, rest, exponent * kLn2Low) - halfSquare + f);
  return Select(a == 0.f, B(-kInfinity), Select(a < kInfinity, log, Select(a == kInfinity, a, kNotANumber)));
}

// e to the power t; 0 and infinity where |t| is 88.376 or more.
template <class B>
B Exp(const B& t) {
  constexpr float kLimit = 88.3762589f;
  const auto n = ConvertToInt(t * kLog2OfE);
  const B whole = Convert<float>(n);
  const B r = Fma(whole, -kLn2Low, Fma(whole, -kLn2High, t));  // t = n ln 2 + r
  B p = Fma(r, 0.00139977958f, 0.00839556288f);
  p = Fma(r, p, 0.0416654013f);
  p = Fma(r, p, 0.166662768f);
  p = Fma(r, p, 0.5f);
  const B power = (Fma(p, r * r, r) + 1.f) * std::bit_cast<B>((n + 127) << 23);
  return Select(t <= -kLimit, B(0.f), Select(t >= kLimit, B(kInfinity), power));
}

template <class B>
typename B::Mask IsInteger(const B& y) {
  return y - Floor(y) == 0.f;  // not for infinity, where the difference is not a number
}

}  // namespace Detail

// x to the power y. A negative x needs a whole or infinite y. Unlike std::pow, 0 and infinity to the power 0 and 1
// to the power of infinity are not numbers.
template <int R>
Batch<float, R, 8> Pow(const Batch<float, R, 8>& x, const std::type_identity_t<Batch<float, R, 8>>& y) {
  using namespace Detail;
  const auto power = Exp(LogOfAbs(x) * y);
  const auto isOdd = IsInteger((y - 1.f) * 0.5f), isDefined = IsInteger(y) | (Abs(y) == kInfinity);
  const auto ofNegative = Select(isDefined, Select(isOdd, -power, power), kNotANumber);
  return Select(x < 0.f, ofNegative, power);
}

template <int R>
Batch<float, R, 8> Log2(const Batch<float, R, 8>& x) {
  using namespace Detail;
  using B = Batch<float, R, 8>;
  const B log = ToBase2(TakeLogarithm(x));
  return Select(x == 0.f, B(-kInfinity), Select(x > 0.f, Select(x == kInfinity, x, log), kNotANumber));
}

// The same in less time, for positive normal numbers alone.
template <int R>
Batch<float, R, 8> Log2OfNormal(const Batch<float, R, 8>& x) {
  return Detail::ToBase2(Detail::TakeLogarithmOfNormal(x, 0));
}

// 2 to the power y, for |y| below 126.
template <int R>
Batch<float, R, 8> Exp2OfSmall(const Batch<float, R, 8>& y) {
  using B = Batch<float, R, 8>;
  const auto n = ConvertToInt(y);
  const B f = y - Convert<float>(n);
  B p = Fma(f, 0.00015524315f, 0.0013433127f);
  p = Fma(f, p, 0.009617837f);
  p = Fma(f, p, 0.055502813f);
  p = Fma(f, p, 0.24022652f);
  return (Fma(p, f * f, f * 0.6931472f) + 1.f) * std::bit_cast<B>((n + 127) << 23);
}

}  // namespace Pix
