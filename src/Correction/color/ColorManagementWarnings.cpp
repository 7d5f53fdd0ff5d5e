/*
 * Finds pixels that are clipped or that colour tables move noticeably, and paints them over a
 * display picture. The work is split by a byte map: one function writes a byte of flags per pixel,
 * the other reads that map and recolours the display in place. Six bits tell which channels are
 * near black or white, the top two which table moved the colour. Both functions must agree on
 * these bits.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Emendo/ColorManagement.h"
#include "OrvFramework/Color.h"
#include "color/ManagedColors.h"
#include "color/RenderingTable.h"
#include "pix/Run.h"
#include "shared/CodeTable.h"

namespace Orv::ColorManagement {

namespace {

// The flags of red; those of green and blue follow.
constexpr int kShadow = 0x01, kHighlight = 0x08;
// These two are set for the pixel as a whole, not per channel, and lie above the highlight flags
// 0x08, 0x10 and 0x20.
constexpr int kMovedBySecond = 0x40, kMovedByFirst = 0x80;

// Takes the colours to where a table moves them. The result has the warning where one can see it.
F32::Mask MoveAndWarn(const float* table, int warning, Color& color) {
  // A missing table leaves the colour as it is, so the next table starts from the same one.
  if (table == nullptr) return 0;
  // The result of the table replaces the colour, so the second call measures its move from where
  // the first table ended.
  const Color before = std::exchange(color, ToNumbers(ToCodes(RenderingTable(table).Read(color))));

  // Differences in the dark count less.
  const auto weigh = [](const F32& code) { return Min(code, Floor(Min(code * code * (4 * kPerCode), kWhite<>))); };
  // The weight bends only below a quarter of white: at an eighth of white, a code counts as about
  // a sixteenth.
  const Color moves =
      PerChannel(PerChannel(color, weigh) - PerChannel(before, weigh), [](const F32& v) { return Abs(v); });
  return (Highest(moves) > 1024.f) & warning;
}

using RGBBytes = std::array<unsigned char, 3>;

RGBBytes MixInHSL(const RGBBytes& a, const RGBBytes& b) {
  const auto toHSL = [](const RGBBytes& rgb) {
    return Orv::Color::RGBToHSL({rgb[0] / 255.f, rgb[1] / 255.f, rgb[2] / 255.f});
  };
  const auto [hueA, saturationA, lightnessA] = toHSL(a);
  const auto [hueB, saturationB, lightnessB] = toHSL(b);
  const auto [low, high] = std::minmax(hueA, hueB);
  // Hues 0.1 and 0.9 lie 0.8 apart, so 1 is added and the sum of 2 halves to 1, which is wrapped
  // to 0 below.
  const float hue = (high - low > 0.5f ? low + 1 + high : low + high) * 0.5f;  // in the middle of the shorter way
  const auto rgb = Orv::Color::HSLToRGB(
      {hue - std::floor(hue), (saturationA + saturationB) * 0.5f, (lightnessA + lightnessB) * 0.5f});
  const auto toByte = [](float value) { return static_cast<unsigned char>(value * 255); };
  return {toByte(rgb[0]), toByte(rgb[1]), toByte(rgb[2])};
}

}  // namespace

template <int Variant>
void ComputeClippingAndOutOfGamutMap_throws(const ORVImage& input, const Rect& rect, const float* firstLut,
                                            const float* secondLut, ORVImage& map) {
  OpenPicture<std::int16_t>(input, rect, [&](const auto& picture) {
    const auto warnings = Pix::Kernel<F32>(picture, [=](const auto& at) {
      const Color original = ToRGB(at());
      Color color = original;
      F32::Mask flags = MoveAndWarn(firstLut, kMovedByFirst, color);
      flags = flags | MoveAndWarn(secondLut, kMovedBySecond, color);
      // Clipping is judged on the colour before either table, within 256 codes of 0 and of 32767.
      for (int i = 0; i < 3; ++i)
        flags = flags | ((original[i] <= 256.f) & (kShadow << i)) | ((original[i] >= 32511.f) & (kHighlight << i));
      return flags;
    });
    Pix::ProcessRegion(warnings, Pix::Grey<std::uint8_t>(map, rect));
  });
}

template <int Variant>
void ApplyClippingAndOutOfGamutOnImage_throws(const ORVImage& map, const Rect& rect, ORVImage& display,
                                              ClippingShadowActive shadowActive,
                                              ClippingHighlightActive highlightActive,
                                              std::optional<std::array<unsigned char, 3>> firstColor,
                                              std::optional<std::array<unsigned char, 3>> secondColor) {
  using Bytes = Pix::Batch<std::uint8_t, 1, 32>;
  const auto warnings = Pix::Grey<const std::uint8_t>(map, rect);
  const auto picture = Pix::Interleaved<const std::uint8_t, 4>(display, rect);
  const RGBBytes mix = firstColor && secondColor ? MixInHSL(*firstColor, *secondColor) : RGBBytes();

  const auto painted = Pix::Kernel<Bytes>(Pix::Zip(warnings, picture), [=](const auto& at) {
    auto [flags, pixel] = at();
    // Channels 0, 1 and 2 are red, green and blue.
    const auto paint = [&, &bytes = pixel, &all = flags](int channel, int warning, std::uint8_t value) {
      // All wanted bits must be set, so the mixed colour appears only where both tables moved the
      // pixel.
      const Bytes wanted = std::uint8_t(warning);
      // The display stores blue first, hence 2 minus the channel. Byte 3 stays as it was.
      bytes[2 - channel] = Select((all & wanted) == wanted, Bytes(value), bytes[2 - channel]);
    };
    // Later paints cover earlier ones, so their order ranks the warnings: clipping lowest, then
    // the first table, the second, and both together.
    for (int i = 0; i < 3; ++i) {
      if (shadowActive != ClippingShadowActive::kOff) paint(i, kShadow << i, 255);
      if (highlightActive != ClippingHighlightActive::kOff) paint(i, kHighlight << i, 0);
      if (firstColor) paint(i, kMovedByFirst, (*firstColor)[i]);
      if (secondColor) paint(i, kMovedBySecond, (*secondColor)[i]);
      if (firstColor && secondColor) paint(i, kMovedByFirst | kMovedBySecond, mix[i]);
    }
    return pixel;
  });
  Pix::ProcessRegion(painted, Pix::Interleaved<std::uint8_t, 4>(display, rect));
}

template EMENDO_API decltype(ComputeClippingAndOutOfGamutMap_throws<2>) ComputeClippingAndOutOfGamutMap_throws<2>;
template EMENDO_API decltype(ApplyClippingAndOutOfGamutOnImage_throws<2>) ApplyClippingAndOutOfGamutOnImage_throws<2>;

}  // namespace Orv::ColorManagement
