#pragma once

#include "LibVeyMirel/TileCopy.h"

// Converts tiles between RGB, in codes of 8 or 16 bits, and YCbCr, in floats from 0 to 1 or in codes of 32 bits. Cb and
// Cr of greys lie in the middle of the range. The codes of 16 bits end with `maxValue`.

namespace vey::mirel {

using Pixel = std::array<float, 3>;

inline Pixel ToYCbCr(const Pixel& rgb, float middle) {
  const auto [r, g, b] = rgb;
  return {r * 0.299f + g * 0.587f + b * 0.114f, r * -0.16873589f - g * 0.3312641f + b * 0.5f + middle,
          r * 0.5f - g * 0.41868758f - b * 0.08131241f + middle};
}
inline Pixel ToRGB(const Pixel& yCbCr, float middle) {
  const float y = yCbCr[0], cb = yCbCr[1] - middle, cr = yCbCr[2] - middle;
  return {cr * 1.402f + y, y - cb * 0.3441363f - cr * 0.7141363f, cb * 1.772f + y};
}

// Calls convert(colour) for every pixel that both tiles hold.
template <class From, class To, class Function>
void ConvertPixels(const vbTile& source, const vbTile& destination, const Function& convert) {
  const auto read = FindChannels(source)->colourOffset, written = FindChannels(destination)->colourOffset;
  const auto convertPixel = [=](const std::byte* from, std::byte* to) {
    Pixel pixel;
    for (int k = 0; k < 3; ++k) pixel[k] = float(Load<From>(from + read[k]));
    pixel = convert(pixel);
    for (int k = 0; k < 3; ++k) Save(ToSample<To>(pixel[k]), to + written[k]);
  };
  ForEachPixel(source, vbRectIntersection(destination, RectOf(source)), 0, 0, destination, convertPixel);
}

// Calls convert<Code, Value>(tile, white) for each RGB tile, with the types of the samples on both sides.
vbError ForEachTile(const auto& rgb, const vbTile& yCbCr, std::int32_t maxValue, const auto& convert) {
  if (IsEmptySet(rgb)) return VB_ERROR_OTHER_SAMPLE_TYPE;
  for (const vbTile& tile : TilesOf(rgb)) {
    const vbError error = SwitchOnSampleTypeOf<std::uint8_t, std::uint16_t>(tile.sampleType, [&]<class Code>() {
      return SwitchOnSampleTypeOf<std::int32_t, float>(yCbCr.sampleType, [&]<class Value>() {
        const vbChannelDetails details = tile.channelDetails;
        if (yCbCr.channelDetails != VB_CHANNELS_YCBCR || (details != VB_CHANNELS_RGB && details != VB_CHANNELS_BGR))
          return VB_ERROR_OTHER_CHANNELS;
        convert.template operator()<Code, Value>(tile, sizeof(Code) == 1 ? 255 : float(maxValue));
        return VB_ERROR_NONE;
      });
    });
    if (error) return error;
  }
  return VB_ERROR_NONE;
}

vbError vbConvertRGBToYCbCr(const auto* rgb, vbTile* ycbcr, std::int32_t maxValue = 65535) {
  return ForEachTile(*rgb, *ycbcr, maxValue, [=]<class Code, class Value>(const vbTile& tile, float white) {
    ConvertPixels<Code, Value>(tile, *ycbcr, [=](const Pixel& colour) {
      Pixel result = ToYCbCr(colour, white * 0.5f);
      if (std::is_same_v<Value, float>)
        for (float& value : result) value /= white;
      return result;
    });
  });
}

vbError vbConvertYCbCrToRGB(const vbTile* ycbcr, const auto* rgb, std::int32_t maxValue = 65535) {
  return ForEachTile(*rgb, *ycbcr, maxValue, [=]<class Code, class Value>(const vbTile& tile, float white) {
    ConvertPixels<Value, Code>(*ycbcr, tile, [=](Pixel colour) {
      if (std::is_same_v<Value, float>)
        for (float& value : colour) value *= white;
      colour = ToRGB(colour, white * 0.5f);
      for (float& value : colour) value = std::min(value + 0.5f, white);
      return colour;
    });
  });
}

// One colour from 0 to 1.
inline Pixel vbConvertRGBPixelToYCbCr(const Pixel& rgb) {
  Pixel result = ToYCbCr(rgb, 0.5f);
  for (float& value : result) value = std::clamp(value, 0.f, 1.f);
  return result;
}

}  // namespace vey::mirel
