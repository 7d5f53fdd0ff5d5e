#pragma once

#include "LibVeyMirel/TileCopy.h"

// Converts plain tiles between RGB, in codes of 8 or 16 bits, and YCbCr, in floats from 0 to 1 or in signed integers of
// 32 bits, which keep the range of the codes. Cb and Cr of greys lie in its middle. A tile becomes a set with
//
//   vbTileSet rgb{.kind = VB_TILESET_TILE, .tile = *tile};

namespace vey::mirel {

namespace vbDetail {

using Colour = std::array<float, 3>;

inline Colour ToYCbCr(const Colour& rgb, float middle) {
  const auto weigh = [&](float r, float g, float b) {
    return Product(rgb[0], r) + Product(rgb[1], g) + Product(rgb[2], b);
  };
  return {weigh(0.299f, 0.587f, 0.114f), weigh(-0.16873589f, -0.3312641f, 0.5f) + middle,
          weigh(0.5f, -0.41868758f, -0.08131241f) + middle};
}
inline Colour ToRGB(const Colour& ycbcr, float middle) {
  const float y = ycbcr[0], cb = ycbcr[1] - middle, cr = ycbcr[2] - middle;
  return {Product(cr, 1.402f) + y, y - Product(cb, 0.3441363f) - Product(cr, 0.7141363f), Product(cb, 1.772f) + y};
}

// The tiles of a grid may reach beyond it.
inline vbRect BoundsOf(const vbTileSet& set) {
  return set.kind == VB_TILESET_GRID ? RectOf(set.grid) : RectOf(set.tile);
}

// Calls convert(colour) for every pixel inside the bounds that both tiles hold.
template <class From, class To, class Function>
vbError ConvertColours(const vbTile& source, const vbTile& destination, const vbRect& bounds, const Function& convert) {
  const Offsets read = FindChannels(source)->colourOffset, written = FindChannels(destination)->colourOffset;
  const vbRect part = PartInside(destination, PartInside(bounds, RectOf(source)));
  return PairPixels(source, part, 0, 0, destination, [&](const PixelPairs& pixels) {
    pixels.ForEach([=](const std::byte* pixel, std::byte* copy) {
      Colour colour;
      ForEachChannel<3>([&](int k) { colour[k] = float(Load<From>(pixel + read[k])); });
      colour = convert(colour);
      ForEachChannel<3>([&](int k) { Save(ToSample<To>(colour[k]), copy + written[k]); });
    });
  });
}

// Calls convert<Code, Value>(tile, white) for each RGB tile, with the types of the samples on both sides. All tiles are
// checked before the first is converted.
vbError ForEachRGBTile(std::span<const vbTile> rgb, const vbTile& ycbcr, std::int32_t maxValue, const auto& convert) {
  const auto visit = [&](const vbTile& tile, bool isChecked) {
    return SwitchOnSampleTypeOf<std::uint8_t, std::uint16_t>(tile.sampleType, [&]<class Code>() {
      return SwitchOnSampleTypeOf<std::int32_t, float>(ycbcr.sampleType, [&]<class Value>() {
        const vbChannelDetails details = tile.channelDetails;
        if (ycbcr.channelDetails != VB_CHANNELS_YCBCR || (details != VB_CHANNELS_RGB && details != VB_CHANNELS_BGR))
          return VB_ERROR_OTHER_CHANNELS;
        if (!isChecked) return VB_ERROR_NONE;
        return convert.template operator()<Code, Value>(tile, sizeof(Code) == 1 ? 255 : float(maxValue));
      });
    });
  };
  for (const bool areChecked : {false, true})
    for (const vbTile& tile : rgb)
      if (const vbError error = visit(tile, areChecked)) return error;
  return VB_ERROR_NONE;
}

}  // namespace vbDetail

// Codes of 16 bits end with `maxValue`.
inline vbError vbConvertRGBToYCbCr(const vbTileSet* rgb, std::int32_t maxValue, vbTile* ycbcr) {
  using namespace vbDetail;
  if (IsEmptySet(*rgb)) return VB_ERROR_OTHER_SAMPLE_TYPE;
  const auto convert = [=]<class Code, class Value>(const vbTile& tile, float white) {
    return ConvertColours<Code, Value>(tile, *ycbcr, BoundsOf(*rgb), [=](const Colour& colour) {
      Colour result = ToYCbCr(colour, white * 0.5f);
      if (std::is_same_v<Value, float>) ForEachChannel<3>([&](int k) { result[k] /= white; });
      return result;
    });
  };
  return ForEachRGBTile(TilesOf(*rgb), *ycbcr, maxValue, convert);
}
inline vbError vbConvertRGBToYCbCr(const vbTileSet* rgb, vbTile* ycbcr) {
  return vbConvertRGBToYCbCr(rgb, 65535, ycbcr);
}

inline vbError vbConvertYCbCrToRGB(const vbTile* ycbcr, std::int32_t maxValue, vbTileSet* rgb) {
  using namespace vbDetail;
  if (IsEmptySet(*rgb)) return VB_ERROR_OTHER_SAMPLE_TYPE;
  const auto convert = [=]<class Code, class Value>(const vbTile& tile, float white) {
    return ConvertColours<Value, Code>(*ycbcr, tile, BoundsOf(*rgb), [=](Colour colour) {
      if (std::is_same_v<Value, float>) ForEachChannel<3>([&](int k) { colour[k] = Product(colour[k], white); });
      colour = ToRGB(colour, white * 0.5f);
      ForEachChannel<3>([&](int k) { colour[k] = std::min(colour[k] + 0.5f, white); });
      return colour;
    });
  };
  return ForEachRGBTile(TilesOf(*rgb), *ycbcr, maxValue, convert);
}
inline vbError vbConvertYCbCrToRGB(const vbTile* ycbcr, vbTileSet* rgb) {
  return vbConvertYCbCrToRGB(ycbcr, 65535, rgb);
}

// One colour from 0 to 1.
inline vbError vbConvertRGBPixelToYCbCr(float r, float g, float b, float* y, float* cb, float* cr) {
  const vbDetail::Colour result = vbDetail::ToYCbCr({r, g, b}, 0.5f);
  *y = std::clamp(result[0], 0.f, 1.f);
  *cb = std::clamp(result[1], 0.f, 1.f);
  *cr = std::clamp(result[2], 0.f, 1.f);
  return VB_ERROR_NONE;
}

}  // namespace vey::mirel
