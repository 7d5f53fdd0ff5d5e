#pragma once

#include <array>
#include <cmath>
#include <functional>

#include "Emendo/ColorRendering.h"
#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Host.h"

// Corrections that take several calls, for you to take over: they expose pictures, balance the white of raw ones, and
// develop these. All work in tiles, on all cores, and in place.

// From light to the values of an sRGB display, and back. All are from 0 to 1.
inline float Encode(float light) {
  return light < 0.0031308f ? 12.92f * light : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}
inline float Decode(float value) {
  return value < 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
}
inline float Keep(float value) { return value; }

// A rising function of values from 0 to 1 as a table of codes, and the way back.
template <class T>
Orv::Lut MakeCurve(const std::function<float(float)>& function) {
  return MakeTable<T>(32769, [&](int code) { return 32767 * function(std::min(float(code) / 32767, 1.f)); });
}
inline Orv::Lut Invert(const Orv::Lut& curve) {
  return MakeTable<float>(32769, [codes = curve.BufferAs<float>()](int code) {
    return std::lower_bound(codes, codes + 32767, float(code)) - codes;
  });
}

// ---- Exposure -------------------------------------------------------------------------------------------------------

// What the user sets: stops for the whole picture, others that masks add, and a curve of shadows and lights.
struct Exposure {
  float stops = 0;
  std::vector<Orv::MaskWithParams<float>> masks{};
  std::function<float(float)> curve = Keep;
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
  const Orv::Lut curve = MakeCurve<float>(exposure.curve), inverse = Invert(curve);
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
//
// They are linear, and black is 0:
//
//   ORVImage balanced = MakeColour(raw.GetValidRect()), picture = MakeColour(raw.GetValidRect());
//   const float stops = BalanceWhite(raw, 4095 - black, {2, 1, 1.6f}, balanced);
//   Develop(balanced, fromSensor, {.stops = stops}, picture);

// The mean colours of cells, without clipped pixels, and without dark ones, which have hues of their own. Where none is
// left, the light was white.
inline Orv::WhiteBalanceRAW::HueMapParameters FindHues(const ORVImage& raw, int white,
                                                       const std::array<float, 3>& scales) {
  CheckPicture(raw);
  constexpr int kCell = 16;
  const Orv::Rect valid = raw.GetValidRect(), all(0, 0, valid.GetRight() + 1, valid.GetBottom() + 1);
  const int columns = (all.GetWidth() + kCell - 1) / kCell, rows = (all.GetHeight() + kCell - 1) / kCell;
  const int clipped = white * 98 / 100;  // to make colours of a mosaic leaves some of them a little darker
  std::array<Orv::Lut, 3> hues;
  hues.fill(Orv::Lut(Orv::kSampleType32f, unsigned(columns * rows), Orv::Lut::kLutInitNone));
  const auto measure = [&](const Orv::Rect& cell) {
    // Before a crop there are no pixels, so the nearest cell counts.
    const int left = std::max(cell.GetLeft(), valid.GetLeft() / kCell * kCell),
              top = std::max(cell.GetTop(), valid.GetTop() / kCell * kCell);
    const Orv::Rect part = Orv::Rect(left, top, kCell, kCell).GetIntersection(valid);
    std::array<int, 3> sum{};
    int count = 0;
    for (int y = part.GetTop(); y <= part.GetBottom(); ++y) {
      const std::array row{Row<short>(raw, y, 0), Row<short>(raw, y, 1), Row<short>(raw, y, 2)};
      for (int x = part.GetLeft(); x <= part.GetRight(); ++x) {
        const std::array<int, 3> color{row[0][x], row[1][x], row[2][x]};
        const int brightest = std::ranges::max(color);
        if (brightest >= clipped || brightest < white / 4) continue;
        for (std::size_t i = 0; i < 3; ++i) sum[i] += color[i];
        ++count;
      }
    }
    for (std::size_t i = 0; i < 3; ++i)
      hues[i].BufferAs<float>()[cell.GetTop() / kCell * columns + cell.GetLeft() / kCell] =
          count > 0 ? 32767.f / float(white) * float(sum[i]) / float(count)
                    : 32767 * std::ranges::min(scales) / scales[i];
  };
  ForEachTile(all, measure, kCell);
  return {kCell, {columns, rows}, hues[0], hues[1], hues[2]};
}

// Multiplies red, green and blue by their scales, and recovers lights that the sensor has clipped at `white`. To leave
// room for them, the result is darker: by so many stops as the function returns.
inline float BalanceWhite(const ORVImage& raw, int white, std::array<float, 3> scales, ORVImage& output) {
  using namespace Orv::WhiteBalanceRAW;
  const float highest = std::ranges::max(scales), inputScale = 32767 / float(white);
  for (float& scale : scales) scale /= highest;
  const auto falling = [](float rate) {
    HlrLUTParameters weights{{}, 100};
    for (int i = 0; i < 300; ++i) weights.table.push_back(std::exp(-rate * float(i) / 100));
    return weights;
  };
  const HueMapParameters hues = FindHues(raw, white, scales);
  const HlrLUTParameters distance = falling(1), confidence = falling(2), agreement = falling(5);
  ForEachTile(raw.GetValidRect(), [&](const Orv::Rect& tile) {
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(raw, 0, tile, scales[0], scales[1], scales[2], 32767, true,
                                                          hues, distance, confidence, agreement, nullptr, true,
                                                          {inputScale, inputScale, inputScale}, output);
  });
  return std::log2(highest);
}

inline constexpr Matrix33<float> kSameColours{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

// How a raw picture is to look: brighter by some stops, through a rising curve from light to the values of a display,
// and with colours that a matrix mixes after it. Greys stay grey if each row of the matrix adds up to 1.
struct Look {
  float stops = 0;
  std::function<float(float)> curve = Encode;
  Matrix33<float> colours = kSameColours;
};

// Develops a linear raw picture whose white is balanced. The matrix leads from the colours of the sensor to those of
// the display. The strongest become a little paler, to fit the gamut.
inline void Develop(const ORVImage& raw, const Matrix33<float>& fromSensor, const Look& look, ORVImage& output) {
  using namespace Orv::ColorRendering;
  using namespace Orv::ToneCurve;
  constexpr float kSameBrightness = 0.84f;  // in stops
  const Orv::Lut curve = MakeCurve<std::int16_t>(look.curve);
  const std::array curves{curve, curve, curve};
  ForEachTile(raw.GetValidRect(), [&](const Orv::Rect& tile) {
    ConvertFromSensorColorToWorkingColor_throws<2>(raw, tile, kSameBrightness + look.stops, fromSensor, 0.1f, output);
    InvertImageAndApplyToneCurve<2>(output, tile, InvertImage::kNo, &curves, output);
    ApplyMatrix_throws<2>(output, tile, look.colours, output);
  });
}
