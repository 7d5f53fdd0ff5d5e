#pragma once

#include <array>
#include <cmath>
#include <functional>

#include "Emendo/ColorRendering.h"
#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Host.h"

// Corrections that take several calls, for you to copy: they expose pictures, balance the white of raw ones, and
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
  std::function<float(float)> curve = Keep;  // rising, from and to the values of a display
};

// Exposes a whole picture of display codes.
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
    ApplyExposureAndGlobalSelectiveTone_throws<2>(linear, all, tile, exposure.masks, toneChain, exposure.stops, curve,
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

// The hue of each cell's lights, without clipped pixels, and without dark ones, which have hues of their own. Clipped
// lights get the hue around them or white, like clouds in the sky: whichever fits their other channels better.
inline Orv::WhiteBalanceRAW::HueMapParameters FindHues(const ORVImage& raw, int white,
                                                       const std::array<float, 3>& scales) {
  CheckPicture(raw);
  constexpr int kCell = 16;
  const Orv::Rect valid = raw.GetValidRect();  // at least a cell, also if it ends before the origin
  const Orv::Rect all(0, 0, std::max(valid.GetRight(), 0) + 1, std::max(valid.GetBottom(), 0) + 1);
  const int columns = (all.GetWidth() + kCell - 1) / kCell, rows = (all.GetHeight() + kCell - 1) / kCell;
  const int clipped = white * 98 / 100;  // to make colours of a mosaic leaves some of them a little darker
  using Colour = std::array<double, 3>;
  // A trace of white, for cells that no other light reaches. Of all these colours, only the ratios matter.
  const Colour neutral{1e-300 / scales[0], 1e-300 / scales[1], 1e-300 / scales[2]};
  std::vector<Colour> hues(std::size_t(columns * rows)), clippedLights = hues;
  const auto measure = [&](const Orv::Rect& cell) {
    const Orv::Rect part = cell.GetIntersection(valid);
    Colour hue = neutral, clippedLight{};
    for (int y = part.GetTop(); y <= part.GetBottom(); ++y) {
      const std::array row{Row<short>(raw, y, 0), Row<short>(raw, y, 1), Row<short>(raw, y, 2)};
      for (int x = part.GetLeft(); x <= part.GetRight(); ++x) {
        const int brightest = std::max({row[0][x], row[1][x], row[2][x]});
        if (brightest < white / 4) continue;
        Colour& sum = brightest < clipped ? hue : clippedLight;
        for (std::size_t i = 0; i < 3; ++i) sum[i] += std::max<int>(row[i][x], 1);  // noise goes below black
      }
    }
    const auto index = std::size_t(cell.GetTop() / kCell * columns + cell.GetLeft() / kCell);
    hues[index] = hue;
    clippedLights[index] = clippedLight;
  };
  ForEachTile(all, measure, kCell);

  // A tenth of each cell's light reaches the next one, so the nearest count most.
  const auto runOn = [&](int from, int to) {
    for (std::size_t i = 0; i < 3; ++i) hues[std::size_t(to)][i] += 0.1 * hues[std::size_t(from)][i];
  };
  for (int k = 0; k < columns * rows; ++k) {  // to the right and down
    if (k % columns > 0) runOn(k - 1, k);
    if (k >= columns) runOn(k - columns, k);
  }
  for (int k = columns * rows - 1; k >= 0; --k) {  // and back
    if (k % columns > 0) runOn(k, k - 1);
    if (k >= columns) runOn(k, k - columns);
  }

  for (std::size_t k = 0; k < hues.size(); ++k) {
    Colour light = clippedLights[k], likely{};
    const double highest = std::ranges::max(light);
    if (highest == 0) continue;  // nothing is clipped
    for (double& channel : light) channel /= highest;
    for (const Colour& hue : {hues[k], neutral}) {
      // A hue that doesn't fit is too bright in some channels when it is bright enough in all. Clipped ones, which are
      // near 1, may well have been so.
      const double brightness = std::max({light[0] / hue[0], light[1] / hue[1], light[2] / hue[2]});
      double excess = 0.003;
      for (std::size_t i = 0; i < 3; ++i) excess += (brightness * hue[i] - light[i]) * (1 - light[i]);
      for (std::size_t i = 0; i < 3; ++i) likely[i] += brightness * hue[i] / (excess * excess);
    }
    hues[k] = likely;
  }
  const auto table = [&](std::size_t channel) {
    return MakeTable<float>(columns * rows, [&](int k) {
      const Colour& hue = hues[std::size_t(k)];
      return 32767 * hue[channel] / std::ranges::max(hue);
    });
  };
  return {kCell, {columns, rows}, table(0), table(1), table(2)};
}

// Multiplies red, green and blue by their scales, and recovers lights that the sensor has clipped at `white`, which
// becomes 32767. To leave room for them, the result is darker: by so many stops as the function returns.
inline float BalanceWhite(const ORVImage& raw, int white, std::array<float, 3> scales, ORVImage& output) {
  using namespace Orv::WhiteBalanceRAW;
  const float highest = std::ranges::max(scales), inputScale = 32767 / float(white);
  for (float& scale : scales) scale /= highest;
  const HueMapParameters hues = FindHues(raw, white, scales);
  HlrLUTParameters falling{{}, 100};  // to 0 at a distance of 1.5 cells, or the cells show
  for (int i = 0; i < 150; ++i) falling.table.push_back(1 - float(i) / 150);
  ForEachTile(raw.GetValidRect(), [&](const Orv::Rect& tile) {
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(raw, 0, tile, scales[0], scales[1], scales[2], 32767, true,
                                                          hues, falling, falling, falling, nullptr, true,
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
// the display, and white to white if each of its rows adds up to 1. The strongest colours become a little paler, to fit
// the gamut.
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
