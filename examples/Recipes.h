#pragma once

#include <array>
#include <cmath>

#include "Emendo/ColorRendering.h"
#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Host.h"

// Corrections that take several calls, for you to take over: exposing a picture, and developing a raw one. Both work in
// tiles, on all cores.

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

// ---- Raw pictures ---------------------------------------------------------------------------------------------------

inline constexpr Matrix33<float> kSameColours{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

// How a raw picture is to look: brighter by some stops, through a rising curve from light to the values of a display,
// and with colours that a matrix mixes after it. Greys stay grey if each row of the matrix adds up to 1.
struct Look {
  float stops = 0;
  float (*curve)(float) = Encode;
  Matrix33<float> colours = kSameColours;
};

// Develops a linear raw picture whose white is balanced. The matrix leads from the colours of the sensor to those of
// the display.
inline void Develop(const ORVImage& raw, const Matrix33<float>& fromSensor, const Look& look, ORVImage& output) {
  using namespace Orv::ColorRendering;
  constexpr float kSameBrightness = 0.84f;  // in stops

  // Brightness follows a curve, which is exact down to black.
  const Orv::Lut curve = MakeCurve<float>(look.curve);
  Orv::Lut tones = curve;
  ComputeTC_Raw_throws<2>(kSameBrightness, curve, tones);
  const Orv::Lut inverse = MakeTable<float>(32769, [codes = tones.BufferAs<float>()](int code) {
    return std::lower_bound(codes, codes + 32767, float(code)) - codes;
  });

  // What else becomes of colours stands in a table of saturations, hues and values. At first it holds these.
  constexpr int kSaturations = 34, kHues = 37, kValues = 18, kLayer = 4 * kSaturations * kHues;
  Orv::Lut3D::Storage table({kSaturations, kHues, kValues}, 4);
  std::vector<float>& cells = table.GetData();
  for (int i = 0; i < kLayer * kValues; i += 4) {
    cells[i] = 360.f * float(i / 4 / kSaturations % kHues) / (kHues - 1);
    cells[i + 1] = float(i / 4 % kSaturations) / (kSaturations - 2);
    cells[i + 2] = float(i / kLayer) / (kValues - 2);
  }
  const RenderingData rendering{IsRenderingBW::kNo, kSameColours, kSameBrightness, {curve}, look.colours};
  ComputeHSVLUT_Raw_throws<2>(table, 0, kLayer * kValues, kSameColours, kSameBrightness, rendering, {inverse}, table);
  for (int i = kLayer; i < kLayer * kValues; i += 4)  // colours that were clipped change like darker ones
    if (cells[i + 2] < 0) std::copy_n(&cells[i - kLayer], 4, &cells[i]);

  const std::optional<OneOrThree<Orv::Lut>> toneCurves{{tones}};
  ForEachTile(raw.GetValidRect(), [&](const Orv::Rect& tile) {
    ConvertFromSensorColorToWorkingColor_throws<2>(raw, tile, kSameBrightness + look.stops, fromSensor, 0.1f, output);
    ApplyRenderingLUTAndToneCurves_throws<2>(output, tile, ColorModel::HSV, IsRenderingBW::kNo, IsLinear::kYes,
                                             JPEGTC::kNakaRushton, ApplyRenderingLUTData{table, toneCurves, 1}, {}, {},
                                             {}, output);
  });
}
