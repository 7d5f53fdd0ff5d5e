#pragma once

#include <random>

#include "Images.h"

// Pictures whose neighbours read the same cells of a table, and pictures whose don't. They have the size of the first
// image that is asked for.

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
  static const ORVImage picture = Paint(model, [](int, int, int) { return random() >> 16; });
  return picture;
}
