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

// x = 2^exponent * (1 + f) with 1 + f from sqrt(1/2) to sqrt(2).
template <class B>
struct Parts {
  typename B::Mask exponent;
  B f;
};

template <class B>
Parts<B> SplitNormal(const B& x) {
  using Int = typename B::Mask;
  constexpr std::int32_t kSqrtHalf = 0x3F3504F3, kExponent = ~0x007FFFFF;  // as bits of floats
  const Int bits = std::bit_cast<Int>(x), steps = bits - kSqrtHalf;
  return {steps >> 23, std::bit_cast<B>(bits - (steps & kExponent)) - 1.f};
}

// ln(1 + f) = f - halfSquare + s * rest, where s = f / (2 + f).
template <class B>
struct Logarithm {
  B exponent, f, halfSquare, s, rest;
};

template <class B>
Logarithm<B> TakeLogarithm(const Parts<B>& x) {
  const auto& [exponent, f] = x;
  const B s = f / (2.f + f), z = s * s, w = z * z;
  const B odd = z * Fma(w, 0.284987867f, 0.666666627f);
  const B even = w * Fma(w, 0.242790788f, 0.400009722f);
  const B halfSquare = 0.5f * f * f;
  return {Convert<float>(exponent), f, halfSquare, s, odd + even + halfSquare};
}

template <class B>
Logarithm<B> TakeLogarithm(const B& x) {
  const typename B::Mask isSubnormal = x < std::numeric_limits<float>::min();
  Parts<B> parts = SplitNormal(Select(isSubnormal, x * 0x1p23f, x));
  parts.exponent = parts.exponent - (isSubnormal & 23);
  return TakeLogarithm(parts);
}

template <class B>
B ToBase2(const Logarithm<B>& l) {
  return Fma(Fma(l.s, l.rest, -l.halfSquare) + l.f, kLog2OfE, l.exponent);
}

template <class B>
B ToBaseE(const Logarithm<B>& l) {
  return Fma(l.exponent, kLn2High, Fma(l.s, l.rest, l.exponent * kLn2Low) - l.halfSquare + l.f);
}

// The natural logarithm; the sign of x is ignored.
template <class B>
B LogOfAbs(const B& x) {
  const B a = Abs(x), log = ToBaseE(TakeLogarithm(a));
  return Select(a == 0.f, B(-kInfinity), Select(a < kInfinity, log, Select(a == kInfinity, a, kNotANumber)));
}

// e to the power t, for |t| below 88.376.
template <class B>
B ExpOfSmall(const B& t) {
  const auto n = ConvertToInt(t * kLog2OfE);
  const B whole = Convert<float>(n);
  const B r = Fma(whole, -kLn2Low, Fma(whole, -kLn2High, t));  // t = n ln 2 + r
  B p = Fma(r, 0.00139977958f, 0.00839556288f);
  p = Fma(r, p, 0.0416654013f);
  p = Fma(r, p, 0.166662768f);
  p = Fma(r, p, 0.5f);
  return (Fma(p, r * r, r) + 1.f) * std::bit_cast<B>((n + 127) << 23);
}

// 0 and infinity beyond that.
template <class B>
B Exp(const B& t) {
  constexpr float kLimit = 88.3762589f;
  const B power = ExpOfSmall(t);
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

// The same in less time, for positive normal numbers whose power is one too.
template <int R>
Batch<float, R, 8> PowOfNormal(const Batch<float, R, 8>& x, const std::type_identity_t<Batch<float, R, 8>>& y) {
  using namespace Detail;
  return ExpOfSmall(ToBaseE(TakeLogarithm(SplitNormal(x))) * y);
}

// The binary logarithm of positive normal numbers.
template <int R>
Batch<float, R, 8> Log2OfNormal(const Batch<float, R, 8>& x) {
  using namespace Detail;
  return ToBase2(TakeLogarithm(SplitNormal(x)));
}

// 2 to the power y, for |y| below 126.
template <int R>
Batch<float, R, 8> Exp2(const Batch<float, R, 8>& y) {
  using B = Batch<float, R, 8>;
  constexpr float kRound = 0x1.8p23f;  // added, it leaves the nearest integer in the low bits
  const B n = y + kRound, f = y - (n - kRound);
  B p = Fma(f, 0.00015524315f, 0.0013433127f);
  p = Fma(f, p, 0.009617837f);
  p = Fma(f, p, 0.055502813f);
  p = Fma(f, p, 0.24022652f);
  const B power = Fma(p, f * f, f * 0.6931472f) + 1.f;
  using Int = typename B::Mask;
  return std::bit_cast<B>(std::bit_cast<Int>(power) + (std::bit_cast<Int>(n) << 23));
}

}  // namespace Pix
