#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "Images.h"

// Calls a function with the samples of some rows, and with their x, y and channel: large pictures take long.
template <class Function>
void ForEachSampleOf(std::initializer_list<int> rows, const ORVImage& image, const Function& function) {
  for (const int y : rows)
    for (int x = 0; x < image.GetWidth(); ++x)
      for (int channel = 0; channel < 3; ++channel) function(At<float>(image, x, y, channel), x, y, channel);
}

// A pixel of an image that is scaled by these factors, linearly, without its last rounding. Beyond the image its edge
// is repeated; with a frame around it, the columns and rows of that are not counted.
template <class T>
float Resized(const ORVImage& image, float scaleX, float scaleY, int x, int y, int channel = 0, int frame = 0) {
  const float u = (x + 0.5f) * (1 / scaleX) - 0.5f, v = (y + 0.5f) * (1 / scaleY) - 0.5f;
  const float left = std::floor(u), top = std::floor(v);
  const auto sample = [&](float column, float row) {
    const int i = int(std::clamp(column + frame, 0.f, image.GetWidth() - 1.f));
    const int j = int(std::clamp(row + frame, 0.f, image.GetHeight() - 1.f));
    return float(At<T>(image, i, j, channel));
  };
  const auto between = [](float t, float a, float b) { return (b - a) * t + a; };
  return between(u - left, between(v - top, sample(left, top), sample(left, top + 1)),
                 between(v - top, sample(left + 1, top), sample(left + 1, top + 1)));
}
