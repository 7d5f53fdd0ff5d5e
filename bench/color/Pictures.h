/*
 * Supplies a colour table and two test pictures, each built at first use and then shared. The
 * model gives only the size, and only in the first call.
 */
#pragma once

#include <cmath>
#include <random>

#include "Images.h"

// A table of colours in codes.
inline const std::vector<float>& Table() {
  static const std::vector<float> table = [] {
    std::vector<float> cells(65 * 65 * 65 * 4);
    for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = 32767 * std::pow(float(i % 260) / 259, 0.8f);
    return cells;
  }();
  return table;
}

// Pictures whose neighbours read the same cells, and pictures whose don't.
template <class Code>
ORVImage Paint(const ORVImage& model, const Code& code) {
  ORVImage picture = MakeColour(model.GetValidRect());
  Fill(picture, code);
  return picture;
}
inline const ORVImage& Smooth(const ORVImage& model) {
  static const ORVImage picture =
      Paint(model, [](int x, int y, int plane) { return (x * (plane + 1) + y * 2) % 32768; });
  return picture;
}
inline const ORVImage& Random(const ORVImage& model) {
  static std::minstd_rand random;
  // The generator yields at most 2147483646, so dropping 16 bits leaves codes from 0 to 32767.
  static const ORVImage picture = Paint(model, [](int, int, int) { return random() >> 16; });
  return picture;
}
