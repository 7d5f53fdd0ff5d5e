#pragma once

#include <array>
#include <cmath>
#include <functional>

#include "Emendo/ColorRendering.h"
#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Host.h"
#include "OrvFramework/PixelData.h"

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

// A colour of the sensor, of which only the ratios of red, green and blue matter.
using SensorColour = std::array<double, 3>;

// A square cell of a picture.
struct HueCell {
  int column, row;
  SensorColour unclipped{}, clipped{};  // the sums of its lights
  SensorColour hue{};                   // that they had before the sensor clipped some
};

inline void AddLights(const ORVImage& raw, const Orv::Rect& part, int white, HueCell& cell) {
  const int lowestClipped = white * 98 / 100;  // some get a little darker when colours are made of the mosaic
  for (int y = part.GetTop(); y <= part.GetBottom(); ++y) {
    const std::array row{Row<short>(raw, y, 0), Row<short>(raw, y, 1), Row<short>(raw, y, 2)};
    for (int x = part.GetLeft(); x <= part.GetRight(); ++x) {
      const int brightest = std::max({row[0][x], row[1][x], row[2][x]});
      if (brightest < white / 4) continue;  // dark things have hues of their own
      SensorColour& sum = brightest < lowestClipped ? cell.unclipped : cell.clipped;
      for (std::size_t i = 0; i < 3; ++i) sum[i] += std::max<int>(row[i][x], 1);  // noise goes below black
    }
  }
  if (cell.unclipped[0] + cell.clipped[0] == 0) cell.clipped = {1, 1, 1};  // dark cells get the hues around
}

// The hue of a cell's clipped lights. They were white, like clouds, or had the hue of other lights in the picture: this
// is a mean of all these, in which those count most that are near and fit the channels that weren't clipped.
inline SensorColour GuessHue(const HueCell& cell, const std::vector<HueCell>& cells, const SensorColour& neutral) {
  SensorColour light = cell.clipped, mean{};
  for (double& channel : light) channel /= std::ranges::max(cell.clipped);  // near 1 where it was clipped
  const auto add = [&](SensorColour hue, int squaredDistance, bool isWhite) {
    // As bright as the light in every channel, a hue that doesn't fit is too bright in some that weren't clipped.
    const double brightness = std::max({light[0] / hue[0], light[1] / hue[1], light[2] / hue[2]});
    for (double& channel : hue) channel *= brightness;
    double misfit = 1;  // at least, so that no hue counts alone
    // Even where a channel was clipped, too much counts a little: a meadow's green would fit the evening sky.
    for (std::size_t i = 0; i < 3; ++i) misfit += 100 * (hue[i] - light[i]) * (1.005 - light[i]);
    double doubt = misfit * misfit * squaredDistance;
    if (isWhite) doubt *= misfit * misfit;  // pale leaves are almost like it where their green is clipped
    const double weight = 1 / (doubt * doubt * doubt);
    for (std::size_t i = 0; i < 3; ++i) mean[i] += weight * std::lerp(light[i], hue[i], light[i]);
  };
  add(neutral, 3, true);  // white counts like the next cell
  for (const HueCell& other : cells) {
    const int x = other.column - cell.column, y = other.row - cell.row;
    if (other.unclipped[0] > 0) add(other.unclipped, 1 + x * x + y * y, false);
  }
  return mean;
}

// The hues of a picture's lights, in some 4000 cells from its corner on: few enough to compare each with all.
inline Orv::WhiteBalanceRAW::HueMapParameters FindHues(const ORVImage& raw, int white,
                                                       const std::array<float, 3>& scales) {
  CheckPicture(raw);
  const Orv::Rect all = raw.GetValidRect();
  const int side = 1 + int(std::sqrt(double(all.GetWidth()) * all.GetHeight() / 4000));
  const int columns = (all.GetWidth() + side - 1) / side, rows = (all.GetHeight() + side - 1) / side;
  std::vector<HueCell> cells;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) cells.push_back({column, row});
  const auto forEachCell = [&](const auto& function) {  // on all cores
    const auto visit = [&](const Orv::Rect& index) { function(cells[std::size_t(index.GetLeft())]); };
    ForEachTile({0, 0, columns * rows, 1}, visit, 1);
  };
  forEachCell([&](HueCell& cell) {
    const Orv::Rect part(all.GetLeft() + side * cell.column, all.GetTop() + side * cell.row, side, side);
    AddLights(raw, part.GetIntersection(all), white, cell);
  });
  const SensorColour neutral{1 / scales[0], 1 / scales[1], 1 / scales[2]};
  forEachCell([&](HueCell& cell) { cell.hue = cell.clipped[0] > 0 ? GuessHue(cell, cells, neutral) : cell.unclipped; });
  const auto table = [&](std::size_t channel) {
    return MakeTable<float>(columns * rows, [&](int k) {
      const SensorColour& hue = cells[std::size_t(k)].hue;
      // Beside a channel with hardly any light, the others would become far too bright.
      return 32767 * std::max(hue[channel] / std::ranges::max(hue), 0.05);
    });
  };
  return {side, {columns, rows}, table(0), table(1), table(2)};
}

// Multiplies red, green and blue by their scales, and recovers lights that the sensor has clipped at `white`, which
// becomes 32767. To leave room for them, the result is darker: by so many stops as the function returns.
inline float BalanceWhite(const ORVImage& raw, int white, std::array<float, 3> scales, ORVImage& output) {
  using namespace Orv::WhiteBalanceRAW;
  // The map of hues begins at the origin, so the picture has to begin there, too.
  const auto moveToOrigin = [part = raw.GetValidRect()](ORVImage image) {
    return Orv::WrapPixelDataInORVImage(*image.GetSubPixelData(part));
  };
  const ORVImage input = moveToOrigin(raw);
  ORVImage balanced = moveToOrigin(output);
  const float highest = std::ranges::max(scales), inputScale = 32767 / float(white);
  for (float& scale : scales) scale /= highest;
  const HueMapParameters hues = FindHues(input, white, scales);
  HlrLUTParameters falling{{}, 100};  // to 0 at a distance of 1.5 cells, or the cells show
  for (int i = 0; i < 150; ++i) falling.table.push_back(1 - float(i) / 150);
  ForEachTile(input.GetValidRect(), [&](const Orv::Rect& tile) {
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(input, 0, tile, scales[0], scales[1], scales[2], 32767, true,
                                                          hues, falling, falling, falling, nullptr, true,
                                                          {inputScale, inputScale, inputScale}, balanced);
  });
  return std::log2(highest);
}

inline constexpr Matrix33<float> kSameColours{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

// How a raw picture is to look: brighter by some stops, though white stays white, through a rising curve from light to
// the values of a display, and with colours that a matrix mixes after it. Greys stay grey if each row of the matrix
// adds up to 1.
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
