#pragma once

#include <gtest/gtest.h>

#include "Emendo/ColorManagement.h"
#include "Images.h"

// Pictures and tables for colour management.

using Color = std::array<float, 3>;

inline constexpr Orv::SampleLayout kPlanar = Orv::kSampleLayoutRGB_Planar, kInterleavedBGRA{13};
inline constexpr Orv::Rect kAll(-3, 2, 45, 3), kPart(-1, 3, 37, 1);

// A host's table: the cells for red, green and blue from 0 to 1.
template <class Cell>
std::vector<float> MakeTable(const Cell& cell) {
  std::vector<float> table;
  for (int i = 0; i < 65 * 65 * 65; ++i) {
    const std::array<float, 4> values = cell(float(i % 65) / 63, float(i / 65 % 65) / 63, float(i / 4225) / 63);
    table.insert(table.end(), values.begin(), values.end());
  }
  return table;
}

// Red, green or blue of a pixel in any layout.
template <class T>
T& ChannelAt(ORVImage& picture, int x, int y, int channel) {
  return At<T>(picture, x, y, picture.GetSampleLayout() == kInterleavedBGRA ? 2 - channel : channel);
}

// Colours from black to white, with some codes below black where there are such.
template <class T>
ORVImage MakeColors(Orv::SampleLayout layout) {
  ORVImage picture = MakeImage(kAll, Orv::SampleTypeFromType_v<T>, layout);
  Fill(picture, [](int, int, int) { return 77; });
  constexpr int kWhite = std::numeric_limits<T>::max();
  for (int y = kAll.GetTop(); y <= kAll.GetBottom(); ++y)
    for (int x = kAll.GetLeft(); x <= kAll.GetRight(); ++x)
      for (int channel = 0; channel < 3; ++channel)
        ChannelAt<T>(picture, x, y, channel) =
            T(x == 0                   ? 0
              : x == 1                 ? kWhite
              : x == 2 && kWhite > 255 ? -100
                                       : (x + 3) * (channel + 2) * kWhite / 53 % kWhite);
  return picture;
}
