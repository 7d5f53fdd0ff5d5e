#pragma once

#include <emmintrin.h>

#include <concepts>
#include <cstddef>
#include <cstring>
#include <limits>
#include <utility>

#include "Emendo/VeyMirel.h"

// Samples of one type as those of another. Unsigned ones are codes, of which the highest stands for 1. The library's
// other headers use this; hosts have no need to.

namespace vey::mirel::vbDetail {

template <class T>
T Load(const std::byte* at) {
  T sample;
  std::memcpy(&sample, at, sizeof sample);
  return sample;
}
template <class T>
void Save(T sample, std::byte* at) {
  std::memcpy(at, &sample, sizeof sample);
}

// A product that is rounded before anything is added to it, also where the compiler may fuse both.
template <std::floating_point T>
T Product(T a, T b) {
  T product = a * b;
#if defined(__GNUC__) && !defined(__clang__)
  asm("" : "+x"(product));  // others fuse only what stands in one expression, unless they are told otherwise
#endif
  return product;
}

// Calls f(0) to f(count - 1). A loop over the channels of a pixel would stay one where g++ doesn't unroll it.
template <int count>
void ForEachChannel(const auto& f) {
  [&]<int... k>(std::integer_sequence<int, k...>) { (f(k), ...); }(std::make_integer_sequence<int, count>());
}

// Calls f<T>() with the type of a tile's samples: one of those listed, or it is an error.
template <class... Types>
vbError SwitchOnSampleTypeOf(vbSampleType type, const auto& f, vbError error = VB_ERROR_OTHER_SAMPLE_TYPE) {
  (void)((type == vbSampleTypeFromType_v<Types> && (error = f.template operator()<Types>(), true)) || ...);
  return error;
}
vbError SwitchOnSampleType(vbSampleType type, const auto& f) {
  return SwitchOnSampleTypeOf<std::uint8_t, std::int8_t, std::uint16_t, std::int16_t, std::uint32_t, std::int32_t,
                              std::uint64_t, std::int64_t, float, double>(type, f, VB_ERROR_UNKNOWN_SAMPLE_TYPE);
}

// The integer toward zero. Beyond the type: its end. Not-a-number: the lowest.
template <std::integral T, std::floating_point Real>
T Saturate(Real value) {
  constexpr T kLowest = std::numeric_limits<T>::min(), kHighest = std::numeric_limits<T>::max();
  return !(value > Real(kLowest)) ? kLowest : value < Real(kHighest) ? T(value) : kHighest;
}
// The integer toward zero. Beyond the type: its lower bits, as far as the processor converts the value.
template <std::integral T>
T Truncate(double value) {
  constexpr double kTopBit = 0x1p63;
  if constexpr (std::is_signed_v<T> && sizeof(T) <= 4)
    return T(_mm_cvttsd_si32(_mm_set_sd(value)));
  else if (std::is_same_v<T, std::uint64_t> && value >= kTopBit)
    return T(std::uint64_t(_mm_cvttsd_si64(_mm_set_sd(value - kTopBit))) + (std::uint64_t{1} << 63));
  else
    return T(_mm_cvttsd_si64(_mm_set_sd(value)));
}

// A number as a sample, unscaled.
template <class T, std::floating_point Real>
T ToSample(Real value) {
  if constexpr (std::is_floating_point_v<T>)
    return T(value);
  else if constexpr (sizeof(T) <= 2)
    return Saturate<T>(value);
  else
    return Truncate<T>(value);
}

// The codes that pictures have. Those of 8 and of 16 bits become each other by shifts.
template <class T>
concept IsImageCode = std::is_same_v<T, std::uint8_t> || std::is_same_v<T, std::uint16_t>;
template <class T>
inline constexpr T kWhite = std::numeric_limits<T>::max();
template <class From, class To>
inline constexpr int kShiftUp = IsImageCode<From> && IsImageCode<To> && sizeof(From) < sizeof(To) ? 8 : 0;

// Calls f<From, To>() if samples of the first type can become samples of the second.
vbError SwitchOnConversion(vbSampleType first, vbSampleType second, const auto& f) {
  return SwitchOnSampleType(first, [&]<class From>() {
    if constexpr (IsImageCode<From> || std::is_floating_point_v<From>)
      return SwitchOnSampleType(second, [&]<class To>() { return f.template operator()<From, To>(); });
    else if (std::is_same_v<From, std::uint32_t> && first == second)
      return f.template operator()<std::uint32_t, std::uint32_t>();
    else
      return VB_ERROR_NO_CONVERSION;
  });
}

// Floats become codes by rounding for lockable tiles, and by cutting off the fraction for plain ones.
template <class To, bool isLockable, class From>
To Convert(From sample) {
  if constexpr (std::is_same_v<From, To>)
    return sample;
  else if constexpr (std::is_integral_v<From> && std::is_integral_v<To>)
    return To((sample << kShiftUp<From, To>) >> kShiftUp<To, From>);
  else if constexpr (std::is_integral_v<From>)
    return To(sample) / To(kWhite<From>);
  else if constexpr (IsImageCode<To>)
    return Saturate<To>(Product(sample, From(kWhite<To>)) + From(isLockable ? 0.5 : 0));
  else if constexpr (std::is_integral_v<To>)
    return Truncate<To>(sample);
  else
    return To(sample);
}

// The mean of red, green and blue has rules of its own. As a float it is a code in plain tiles, and 1 for white in
// lockable ones; a code that is made of floats wraps around, and one that is made of doubles is not scaled.
template <class To, bool isLockable, class From>
To ConvertMean(From red, From green, From blue) {
  if constexpr (std::is_integral_v<From>) {
    const std::uint64_t sum = std::uint64_t{red} + green + blue;
    if constexpr (isLockable && std::is_same_v<To, float>)
      return float(sum) * (1 / (3 * float(kWhite<From>)));
    else
      return To((sum << kShiftUp<From, To>) / 3 >> kShiftUp<To, From>);
  } else {
    const From sum = green + red + blue;
    if constexpr (std::is_floating_point_v<To>)
      return To(sum / 3);
    else if constexpr (std::is_same_v<From, float> && IsImageCode<To>)
      return Truncate<To>((isLockable ? Product(sum, float(kWhite<To> / 3)) : Product(sum / 3, float(kWhite<To>))) +
                          0.5f);
    else
      return Truncate<To>(sum / 3);
  }
}

}  // namespace vey::mirel::vbDetail
