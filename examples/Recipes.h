#pragma once

#include <array>
#include <cmath>

#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Host.h"

// Corrections that take several calls, for you to take over. They work in tiles, on all cores.

// From light to the values of an sRGB display, and back. All are from 0 to 1.
inline float Encode(float light) {
  return light < 0.0031308f ? 12.92f * light : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}
inline float Decode(float value) {
  return value < 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
}
inline float Keep(float value) { return value; }

// A function of values from 0 to 1 as a table of codes. Integers are rounded: without their fractions shadows turn
// black.
template <class T>
Orv::Lut MakeCurve(float (*function)(float)) {
  return MakeTable<T>(32769, [=](int code) {
    const float value = 32767 * function(std::min(float(code) / 32767, 1.f));
    return std::is_integral_v<T> ? std::round(value) : value;
  });
}

// ---- Exposure -------------------------------------------------------------------------------------------------------

// What the user sets: stops for the whole picture, others that masks add, and a curve of shadows and lights with its
// inverse.
struct Exposure {
  float stops = 0;
  std::vector<Orv::MaskWithParams<float>> masks{};
  float (*curve)(float) = Keep;
  float (*inverse)(float) = Keep;
};

// Exposes a picture of display codes.
inline void Expose(const ORVImage& input, const Exposure& exposure, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  const auto convert = [&](const ORVImage& from, const Orv::Lut& curve, ORVImage& to) {
    const std::array curves{curve, curve, curve};
    ForEachTile(all, [&](const Orv::Rect& tile) {
      Orv::ToneCurve::InvertImageAndApplyToneCurve<2>(from, tile, Orv::ToneCurve::InvertImage::kNo, &curves, to);
    });
  };
  ORVImage linear = MakeColour(all);
  convert(input, MakeCurve<std::int16_t>(Decode), linear);

  const Orv::LightingV3::ApplyData_Pix toneChain{.photographicExposure = true,
                                                 .luminanceWeights = {0.3f, 0.59f, 0.11f},
                                                 .composedLuminanceLUT = MakeCurve<int>(Encode),
                                                 .bodyTCLUT = MakeCurve<float>(Encode),
                                                 .inverseBodyTCLUT = MakeCurve<float>(Decode)};
  const Orv::Lut curve = MakeCurve<float>(exposure.curve), inverse = MakeCurve<float>(exposure.inverse);
  const Orv::Lut noLighting = MakeCurve<float>(Keep);
  const int radius = all.GetSize().Max() / 50;
  Orv::LightingV3Mask luminances(std::make_shared<ORVTileImage>(MakeGrey(all)),
                                 std::make_shared<ORVTileImage>(MakeGrey(all)));
  const auto expose = [&](const Orv::Rect& tile) {
    using namespace Orv::LightingV3;
    const Orv::Rect read = GetInputROIForFastGuidedFilter_throws<2>(tile, radius).GetIntersection(all);
    ApplyExposureAndGlobalSelectiveTone_throws<2>(linear, read, tile, exposure.masks, toneChain, exposure.stops, curve,
                                                  inverse, radius, noLighting, luminances, output);
  };
  ForEachTile(all, expose, 1024);
  convert(output, MakeCurve<std::int16_t>(Encode), output);
}
