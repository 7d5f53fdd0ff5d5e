/*
 * Models the steps of colour rendering one colour at a time, for tests to hold the library's
 * tables and pictures against. Colours here are fractions from 0 for black to 1 for white, while
 * samples and the curves from MakeCurve hold codes with white at 32767. Tests chain the plain
 * functions for curves, gamut and HSV into an expected result. ExpectCells runs a table builder
 * over a lattice and compares its cells with such a chain.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "Emendo/ColorRendering.h"
#include "Images.h"

// References for colour rendering, in double precision and written like the description of each step.

namespace ColorReference {

using Orv::Lut, Orv::Lut3D::Storage;
using Color = std::array<double, 3>;
using Curve = std::function<double(double)>;

// Entry 32768 repeats the one for white, so that a reader that interpolates finds a neighbour
// after entry 32767.
inline Lut MakeCurve(const Curve& curve) {
  return MakeTable<float>(32769, [&](int i) { return 32767 * curve(std::min(i, 32767) / 32767.); });
}
inline double Identity(double x) { return x; }
inline double Contrast(double x) { return x * x * (3 - 2 * x); }
inline double NakaRushton(double x) { return 11 * x / (10 * x + 1); }
// Solves y = 11x / (10x + 1) for x. The divisor reaches zero at y = 1.1, so y has to stay below
// that.
inline double InverseNakaRushton(double y) { return y / (11 - 10 * y); }

inline Color ForEach(Color color, const Curve& f) {
  for (double& value : color) value = f(value);
  return color;
}
inline Color operator*(const Matrix33<float>& matrix, const Color& c) {
  const auto& m = matrix.m;
  return {m[0] * c[0] + m[1] * c[1] + m[2] * c[2], m[3] * c[0] + m[4] * c[1] + m[5] * c[2],
          m[6] * c[0] + m[7] * c[1] + m[8] * c[2]};
}
inline Color ClampColor(const Color& color) {
  return ForEach(color, [](double x) { return std::clamp(x, 0., 1.); });
}
// `isClipped` is set where there was something to clip.
inline Color Clip(const Color& color, bool& isClipped) {
  // A flag that is already set stays set, so one flag can gather the clipping of several steps.
  isClipped = isClipped || ClampColor(color) != color;
  return ClampColor(color);
}
inline Color ToPower(const Color& color, double exponent) {
  // A negative base with a fractional exponent would give NaN, so what is below black counts as
  // black.
  return ForEach(color, [=](double x) { return std::pow(std::max(x, 0.), exponent); });
}
// The lowest and the highest channel follow the curve, and the middle one keeps its place between them: between their
// powers before and after.
inline Color KeepHue(const Color& color, const Curve& curve, double before = 1, double after = 1) {
  // With Contrast and both powers 1, {0, 0.25, 1} stays as it is: the middle is a quarter of the
  // way up before and after, although Contrast(0.25) is 0.156.
  const auto [low, high] = std::minmax({color[0], color[1], color[2]});
  const auto between = [](double x, double from, double to, double exponent) {
    return (std::pow(x, exponent) - std::pow(from, exponent)) / (std::pow(to, exponent) - std::pow(from, exponent));
  };
  const double first = std::pow(curve(low), after), last = std::pow(curve(high), after);
  return ForEach(color, [&](double x) {
    // In a grey, low equals high and the interpolation would divide zero by zero.
    if (x == low || x == high) return curve(x);
    return std::pow(first + between(x, low, high, before) * (last - first), 1 / after);
  });
}
inline Color Brighten(const Color& color, double stops) {
  // One stop gives gain 2, endX 0.5 and endY 1, so the knee lies at 0.15 and is mapped to 0.3.
  const double gain = std::exp2(stops), endX = std::min(1., 1 / gain), endY = std::min(1., gain);
  return KeepHue(color, [=](double x) {
    const double kneeX = 0.3 * endX, kneeY = 0.3 * endY, t = x - kneeX;
    if (t < 0) return gain * x;
    // Starts at the knee with the slope of the line, gain, and reaches 1 at x = 1. For one stop t
    // is 0.85 there: 0.7 * 0.85 / 0.85 + 0.3 = 1.
    return ((1 - endY) / (1 - kneeX) * t + endY - kneeY) * t / ((1 - endX) / (1 - kneeX) * t + endX - kneeX) + kneeY;
  });
}
inline Color EncodeRaw(const Color& color) { return KeepHue(color, InverseNakaRushton, 1, 0.5); }

// Towards the grey, at whose distance 1 the gamut ends. The knee has the power 2 or 8.
inline Color CompressGamut(const Color& color, double softness, int power) {
  // Softness 0 still leaves a small a of about 0.0099, which keeps the divisor of the knee above
  // zero.
  const double grey = (11 * color[0] + 13 * color[1] + 8 * color[2]) / 32, a = (softness + 0.01) / 1.01;
  double sum = 0;
  // Each channel's distance from the grey is measured against the room it has towards 0 or 1. The
  // lower bound keeps black and white from dividing by zero.
  for (const double x : color) sum += std::pow((x - grey) / std::max(x < grey ? grey : 1 - grey, 0x1p-16), 4);
  const double n = std::pow(sum, 0.25), end = 1 + (power - 1) * a;
  // Joins both neighbours without a step: at n = 1 - a it gives 1 - a, and at n = end it gives 1.
  const double knee = 1 - std::pow(end - n, power) / (power * std::pow(power * a, power - 1));
  const double factor = n <= 1 - a ? 1 : n >= end ? 1 / n : knee / n;
  return ClampColor(ForEach(color, [=](double x) { return grey + factor * (x - grey); }));
}

// From colours to hues in degrees, saturations and values, and back.
inline Color ToColor(const Color& hsv) {
  const auto [hue, saturation, value] = hsv;
  // The numbers 5, 3 and 1 offset the hue for red, green and blue. Hue 0 gives k = 5 for red,
  // which keeps the value, and 3 and 1 for the others, which lose value * saturation.
  return ForEach({5, 3, 1}, [=](double n) {
    const double k = std::fmod(n + hue / 60, 6);
    return value - value * saturation * std::clamp(std::min(k, 4 - k), 0., 1.);
  });
}
inline Color ToHSV(const Color& color) {
  const auto [r, g, b] = color;
  const double high = std::max({r, g, b}), range = high - std::min({r, g, b});
  if (range == 0) return {0, 0, high};
  const double sector = high == r ? (g - b) / range : high == g ? 2 + (b - r) / range : 4 + (r - g) / range;
  // Adding 360 before the remainder brings the negative hues of reds that lean to blue into range:
  // sector -1 becomes 300.
  return {std::fmod(sector * 60 + 360, 360), range / high, high};
}

// The cell for a colour that is rendered: its shift of hue and the factors of its saturation and value.
inline Color Difference(const Color& hsv, const std::function<Color(const Color& color, bool& isClipped)>& render,
                        double greySaturation) {
  // Bright colours are rejected before rendering, whether or not anything is clipped later.
  bool isRejected = hsv[2] > 0.95;
  const Color to = ToHSV(render(ToColor(hsv), isRejected));
  if (isRejected) return {-1000, -1, -1};
  // A grey or black has no saturation or value to divide by, so its cell is fixed.
  if (hsv[1] == 0 || hsv[2] == 0) return {0, greySaturation, 1};
  const double shift = to[0] - hsv[0];
  // Takes the shorter way round: from hue 350 to 10 the difference of -340 becomes 20.
  return {shift < -180 ? shift + 360 : shift > 180 ? shift - 360 : shift, to[1] / hsv[1], to[2] / hsv[2]};
}

// A lattice of colours in codes, beyond black and white too.
inline Storage MakeColors() {
  Storage table({9, 9, 9}, 4);
  for (std::size_t i = 0; i < 729; ++i) {
    // Red runs fastest. Steps 0 to 8 become codes from -4681 to 37448, with black at step 1 and
    // white at step 8 - 1.
    for (std::size_t m = 0; m < 3; ++m)
      table.GetData()[4 * i + m] = 32767 * (float(std::array{i % 9, i / 9 % 9, i / 81}[m]) - 1) / 7;
    // A marker that builders have to replace by 0, which ExpectCells checks.
    table.GetData()[4 * i + 3] = 99;
  }
  return table;
}
// One of hues, saturations and values.
inline Storage MakeHSV() {
  Storage table({13, 5, 6}, 4);
  for (std::size_t i = 0; i < 13 * 5 * 6; ++i) {
    const std::array cell{float(i % 13) * 30, float(i / 13 % 5) / 4, float(i / 65) / 5, 99.f};
    std::copy(cell.begin(), cell.end(), table.GetData().begin() + std::ptrdiff_t(4 * i));
  }
  return table;
}

using Compute = std::function<void(const Storage& in, std::int64_t start, std::int64_t stop, Storage& out)>;

inline Storage Render(const Storage& colors, const Compute& compute) {
  Storage out = colors;
  // The range counts floats, four to a cell, and not cells.
  compute(colors, 0, std::int64_t(colors.GetData().size()), out);
  return out;
}
inline void ExpectCells(const Storage& colors, const Compute& compute,
                        const std::function<Color(const Color&)>& expected, double tolerance) {
  const Storage out = Render(colors, compute);
  for (std::size_t i = 0; i < out.GetData().size(); i += 4) {
    const float *const in = &colors.GetData()[i], *const cell = &out.GetData()[i];
    const Color want = expected({in[0], in[1], in[2]});
    for (std::size_t m = 0; m < 3; ++m)
      ASSERT_NEAR(cell[m], want[m], tolerance) << in[0] << " " << in[1] << " " << in[2] << ", " << m;
    ASSERT_EQ(cell[3], 0);
  }
}
inline Color FromCodes(const Color& codes) {
  return ClampColor(ForEach(codes, [](double x) { return x / 32767; }));
}

}  // namespace ColorReference
