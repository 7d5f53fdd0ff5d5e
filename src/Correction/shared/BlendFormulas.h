#pragma once

#include <stdexcept>

#include "Emendo/BlendingMode.h"
#include "pix/BatchMath.h"

// The blending modes: what becomes of a backdrop b under a source s. Black is 0 and white 1; both may lie beyond.

namespace Orv::Blending {

using Pix::F16;
using Color = Pix::RGB<F16>;

// The modes that treat each channel by itself.
template <BlendingMode mode>
F16 BlendChannel(const F16& b, const F16& s) {
  using enum BlendingMode;
  if constexpr (mode == kNormal) return s;
  if constexpr (mode == kMultiply) return b * s;
  if constexpr (mode == kScreen)  // a light beyond white would be darkened by others
    return Select(Max(b, s) > 1.f, Max(b, s), 1.f - (1.f - b) * (1.f - s));
  if constexpr (mode == kScreen2) return BlendChannel<kScreen>(b, BlendChannel<kScreen>(s, s));
  if constexpr (mode == kDarken) return Min(b, s);
  if constexpr (mode == kLighten) return Max(b, s);
  if constexpr (mode == kDifference) return Abs(b - s);
  if constexpr (mode == kExclusion) return s + b - b * 2.f * s;
  if constexpr (mode == kOverlay) return BlendChannel<kHardLight>(s, b);
  if constexpr (mode == kHardLight)
    return Select(s <= 0.5f, BlendChannel<kMultiply>(b, s * 2.f), BlendChannel<kScreen>(b, s * 2.f - 1.f));
  if constexpr (mode == kColorBurn)
    return Select(b >= 1.f, F16(1.f), Select(s == 0.f, F16(0.f), 1.f - Min(1.f, (1.f - b) / s)));
  if constexpr (mode == kColorDodge)
    return Select(b == 0.f, F16(0.f), Select(s >= 1.f, F16(1.f), Min(1.f, b / (1.f - s))));
  if constexpr (mode == kSoftLight) {
    const F16 change = s * 2.f - 1.f, darkened = change * b * (1.f - b);
    const auto isDarker = change < 0.f;
    if (All(isDarker)) return darkened + b;
    // A square root, but not as steep near black, and never darker.
    const F16 root = Select(b <= 0.25f, ((b * 16.f - 12.f) * b + 4.f) * b, Max(Sqrt(b), b));
    return Select(isDarker, darkened, change * (root - b)) + b;
  }
  if constexpr (mode == kRelighten) {
    const F16 darkened = BlendChannel<kMultiply>(b, s * 2.f);
    const auto isDarker = s <= 0.5f;
    if (All(isDarker)) return darkened;
    const F16 exponent = PowOfNormal(F16(0.25f), Min((s - 0.5f) * 2.f, 60.f));  // beyond, b's power stays 1
    const F16 brightened = Select(b > 0.f, PowOfNormal(b, exponent), 0.f);
    return Select(isDarker, darkened, brightened);
  }
}

// Whether the mode treats pixels as colours, and not each channel by itself.
constexpr bool MixesChannels(BlendingMode mode) { return BlendingMode::kHue <= mode && mode <= BlendingMode::kColor; }

inline F16 Saturation(const Color& c) { return Highest(c) - Lowest(c); }

// Where a channel lies beyond black or white, all are drawn towards the luminosity until none does.
inline Color ClipColor(const Color& c) {
  const F16 luminosity = Luma(c), lowest = Lowest(c), highest = Highest(c);
  Color clipped = c;
  // A grey has no distance to divide by, and rounding can put its luminosity beyond all channels. Drawn towards a
  // luminosity beyond white, colours would turn into their opposites.
  const auto draw = [&](const F16::Mask& where, const F16& from, const F16::Mask& isColorless, float to) {
    if (!Any(where)) return;
    for (F16& v : clipped) {
      const F16 drawn = (v - luminosity) * (to - luminosity) / (from - luminosity) + luminosity;
      v = Select(where, Select(isColorless, F16(to), drawn), v);
    }
  };
  draw(lowest < 0.f, lowest, lowest >= luminosity, 0.f);
  draw(highest > 1.f, highest, luminosity >= 1.f, 1.f);
  return clipped;
}

inline Color SetLuminosity(const Color& c, const F16& luminosity) { return ClipColor(c + (luminosity - Luma(c))); }

inline Color SetSaturation(const Color& c, const F16& saturation) {
  const auto [low, middle, high, steps] = SortRGB(c);
  const F16 scaled = (middle - low) * saturation / (high - low);
  return UnsortRGB({0.f, Select(low < high, scaled, 0.f), Select(low < high, saturation, 0.f)}, steps);
}

// The picture `s` on the picture `b`. Inlined, so that the batches stay in registers.
template <BlendingMode mode>
[[gnu::always_inline]] inline Color Blend(const Color& b, const Color& s) {
  using enum BlendingMode;
  if constexpr (!MixesChannels(mode))
    return {BlendChannel<mode>(b[0], s[0]), BlendChannel<mode>(b[1], s[1]), BlendChannel<mode>(b[2], s[2])};
  else if constexpr (mode == kHue)
    return SetLuminosity(SetSaturation(s, Saturation(b)), Luma(b));
  else if constexpr (mode == kSaturation)
    return SetLuminosity(SetSaturation(b, Saturation(s)), Luma(b));
  else if constexpr (mode == kLuminosity)
    return SetLuminosity(b, Luma(s));
  else if constexpr (mode == kColor)
    return SetLuminosity(s, Luma(b));
}

// Picks one of the instances for all modes:
//
//   const auto blend = SelectForMode(mode, [](auto constant) { return &Blend<constant>; });
template <class Instance>
auto SelectForMode(BlendingMode mode, const Instance& instance) {
  constexpr std::size_t kCount = kBlendingModeNames.size();
  if (std::size_t(mode) >= kCount)
    throw std::runtime_error(
        "SwitchHelper::Expander: Unsupported Value : . If you see this, you probably missed to enumerate all set "
        "values when declaring Expander.");
  return [&]<std::size_t... i>(std::index_sequence<i...>) {
    return std::array{instance(std::integral_constant<BlendingMode, BlendingMode(i)>())...}[std::size_t(mode)];
  }(std::make_index_sequence<kCount>());
}

}  // namespace Orv::Blending
