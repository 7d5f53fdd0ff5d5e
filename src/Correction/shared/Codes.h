#pragma once

#include <cstdint>
#include <limits>
#include <type_traits>

namespace Orv {

// What a sample holds for white. Most pictures hold 16-bit codes: `kWhite<>` is 32767.
template <class Sample = std::int16_t>
inline constexpr float kWhite = std::is_same_v<Sample, float> ? 1.f : float(std::numeric_limits<Sample>::max());

// From such codes to values from 0 to 1.
inline constexpr float kPerCode = 1 / kWhite<>;

}  // namespace Orv
