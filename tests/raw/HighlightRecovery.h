/*
 * Corrects the white balance of one pixel at a time, with or without recovery of clipped
 * highlights. Correct brings the codes to a scale that ends at kWhite. For recovery, FindHue then
 * gathers the colour around the pixel from the hue map, and EstimateFromOthers rebuilds channels
 * near white from the others; otherwise the pixel's own colour serves as its hue. Balance applies
 * the scales and bends the result towards white. Parameters only refers to its map and tables, so
 * they must outlive it.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "Emendo/WhiteBalanceRAW.h"

// Highlight recovery for one pixel after the other, as a reference for the batches.

namespace HighlightRecovery {

using Color = std::array<float, 3>;
constexpr float kWhite = 32767;

inline float Bend(float v, float limit, float knee) {
  if (v >= limit) return kWhite;
  if (v < knee) return v;
  // The curve leaves the knee with slope 1 and reaches kWhite at the limit. With knee 0 and limit
  // 65534, v = 32767 gives a = 16383.5 and a result of about 21845. The returns above leave knee
  // <= v < limit, so limit - knee can't be 0.
  const float a = (v - knee) / (limit - knee) * (limit - kWhite), b = a + kWhite - knee;
  return std::min(kWhite, (kWhite - knee) / b * (v - knee) + knee);
}

inline Color Ratios(Color hue) {
  // The lower bound of 1 keeps the division finite for black: {0, 200, 400} gives {1, 200, 400}.
  for (float& v : hue) v = std::clamp(v, 1.f, kWhite);
  const float scale = 1 / *std::min_element(hue.begin(), hue.end());
  for (float& v : hue) v *= scale;
  return hue;
}

inline Color Balance(const Color& color, const Color& ratios, const Color& scales) {
  Color limits, result;
  for (int i = 0; i < 3; ++i) limits[i] = kWhite * ratios[i] * scales[i];
  int top = 0;  // the last one of several
  for (int i = 1; i < 3; ++i)
    if (limits[i] >= limits[top]) top = i;
  for (int i = 0; i < 3; ++i) {
    // Channels that clip earlier also bend earlier. With limits of 32767 and 65534, the knees lie
    // at 0.375 and 0.75 of white.
    const float knee = i == top ? 0.75f : std::min(0.75f, limits[i] * (0.75f / limits[top]));
    result[i] = Bend(scales[i] * color[i], limits[i], knee * std::min(kWhite, limits[i]));
  }
  return result;
}

inline float Read(const Orv::WhiteBalanceRAW::HlrLUTParameters& weights, float value, float beyond) {
  const float i = std::rint(value * weights.scale);
  // A NaN fails the comparison and gets beyond, so it is never turned into an index.
  return i >= 0 && i < float(weights.table.size()) ? weights.table[std::size_t(i)] : beyond;
}

inline float Agree(Color hue, const Color& pixel, const Orv::WhiteBalanceRAW::HlrLUTParameters& weights) {
  std::array<int, 3> order{0, 1, 2};
  std::sort(order.begin(), order.end(), [&](int a, int b) { return std::pair(hue[a], a) < std::pair(hue[b], b); });
  if (hue[order[0]] < 1)
    for (float& v : hue) v = std::min(v + 1, kWhite);
  const auto p = [&](int i) { return pixel[order[i]] * (1 / kWhite); };
  const auto difference = [](float expected, float found) {
    const float d = std::abs(found - expected), m = std::min(expected, found) - 0.75f;
    // Near white a difference counts for less: it shrinks to 0.75 * d where the smaller value is
    // 0.875, and to 0 at 1.
    return m > 0 ? (1 - m * m * 16) * d : d;
  };
  const float expected = hue[order[1]] / hue[order[0]] * p(0);
  // Moves the measured value towards the expected one by its own square, so 0.5 goes a quarter of
  // the way.
  const float corrected = (expected - p(1)) * (p(1) * p(1)) + p(1);
  return Read(weights, difference(corrected * (hue[order[2]] / hue[order[1]]), p(2)), 1e-4f) *
         Read(weights, difference(expected, p(1)), 1e-4f);
}

struct Parameters {
  const Orv::WhiteBalanceRAW::HueMapParameters& hueMap;
  const Orv::WhiteBalanceRAW::HlrLUTParameters &distances, &confidences, &agreements;
  float whiteLevel;
  int scaleLevel;
};

inline Color FindHue(const Parameters& p, const Color& color, const Color& scales, int x, int y) {
  const float brightness = *std::max_element(color.begin(), color.end()) / kWhite;
  if (brightness < 0.25f) return color;
  const float cells = std::ldexp(1.f, p.scaleLevel) / float(p.hueMap.samplingSize);
  // With scaleLevel 1 and samplingSize 8, a pixel spans 0.25 cells, and x = 10 falls on the centre
  // of cell 2.
  const float fx = cells * float(x) - 0.5f, fy = cells * float(y) - 0.5f;
  const int ix = int(std::rint(fx)), iy = int(std::rint(fy));
  const int width = p.hueMap.size.GetWidth(), height = p.hueMap.size.GetHeight();
  Color sum{};
  float weights = 0, nearness = 0;
  for (int cy = std::max(iy - 1, 0); cy <= std::min(iy + 1, height - 1); ++cy)
    for (int cx = std::max(ix - 1, 0); cx <= std::min(ix + 1, width - 1); ++cx) {
      Color hue;
      const Orv::Lut* const planes[] = {&p.hueMap.lutR, &p.hueMap.lutG, &p.hueMap.lutB};
      for (int i = 0; i < 3; ++i) hue[i] = planes[i]->BufferAs<float>()[cy * width + cx] * (kWhite / p.whiteLevel);
      const float near = Read(p.distances, std::max(std::abs(float(cx) - fx), std::abs(float(cy) - fy)), 0);
      const float weight = Agree(hue, color, p.agreements) * near;
      for (int i = 0; i < 3; ++i) sum[i] += weight * hue[i];
      weights += weight, nearness += near;
    }
  for (float& v : sum) v = weights > 0 ? v / weights : 0;
  // weights / nearness is the mean agreement of the cells. A mean of 0.005 gives 0.5 here, which
  // the agreement of the averaged hue with the pixel then scales.
  const float confidence =
      std::min(1.f, 100 * (nearness > 0 ? weights / nearness : 0)) * Agree(sum, color, p.confidences);
  // At a brightness of 0.25 own is 1, which joins the early return without a step. It is 0.75 at
  // 0.625 and 0 at white, where the recovered value takes over.
  const float above = (std::min(1.f, brightness) - 0.25f) / 0.75f, own = 1 - above * above;
  Color result;
  for (int i = 0; i < 3; ++i) {
    const float clipped = std::min(kWhite, color[i] * scales[i]) / scales[i];
    const float recovered = (sum[i] - clipped) * confidence + clipped;
    result[i] = (color[i] - recovered) * own + recovered;
  }
  return result;
}

inline Color EstimateFromOthers(const Color& n, const Color& h, const Color& ratios) {
  Color middle, clip, self, result;
  for (int i = 0; i < 3; ++i) {
    const float v = n[i] / kWhite;
    // This weight is about 1 at half white and 0 at white, since a clipped channel says nothing
    // about the others.
    middle[i] = (v * v + 0.0001f) * 16 * (1 - v) * (1 - v);
    clip[i] = std::max(0.f, 2 * v - 1) * std::max(0.f, 2 * v - 1);
    // Keeps the weights above 0 when all three channels are clipped. The result is then ratios *
    // kWhite, which Balance turns into white.
    self[i] = v > 0.8f ? (v - 0.8f) * 0.001f / (1 - 0.8f) : 0x1p-23f;
  }
  const auto raise = [&](int i, int j, float other) {  // channel i by the channel j
    float a = other * h[i], b = n[i] * h[j];
    if (b < 1) a += 1, b += 1;
    // With h[i] twice h[j], other = 20000 and n[i] = 32767, a / b is about 1.22 and channel i
    // rises to 40000. It is never lowered, and up to half white clip is 0 and leaves it alone.
    return std::max(1.f, (a / b - 1) * clip[i] + 1) * n[i];
  };
  for (int i = 0; i < 3; ++i) {
    float sum = self[i] * ratios[i] * n[i], weights = self[i];
    for (int j = 0; j < 3; ++j) {
      if (j == i) continue;
      const int k = 3 - i - j;
      // Channel j is first raised by the third channel, k, so two clipped channels can both be
      // rebuilt from one.
      sum += middle[j] * raise(i, j, raise(j, k, n[k]));
      weights += middle[j];
    }
    result[i] = sum / weights;
  }
  return result;
}

// What the correction makes of a pixel's codes.
inline Color Correct(const Parameters& p, bool recover, const Color& codes, const Color& scales, int x, int y) {
  const float k = kWhite / p.whiteLevel;
  Color color;
  for (int i = 0; i < 3; ++i) color[i] = std::clamp(codes[i] * k, 0.f, kWhite);
  Color result;
  if (recover && 0.25f * p.whiteLevel < *std::max_element(color.begin(), color.end())) {
    const Color hue = FindHue(p, color, scales, x, y), ratios = Ratios(hue);
    result = Balance(EstimateFromOthers(color, hue, ratios), ratios, scales);
  } else {
    result = Balance(color, Ratios(color), scales);
  }
  for (float& v : result) v = Bend(v * (1 / k), p.whiteLevel, 0.8f * std::min(kWhite, p.whiteLevel));
  return result;
}

}  // namespace HighlightRecovery
