/*
 * Builds raster masks for tests, either from a function of the place or from a single value that
 * goes in as outsideValue.
 */
#pragma once

#include <gtest/gtest.h>

#include "OrvFramework/Mask.h"

// A float mask that holds value(x, y) inside its valid rect.
template <class Value>
std::shared_ptr<Orv::RasterizedMask> MakeMask(const Orv::Rect& validRect, float outsideValue, Value value) {
  auto mask = std::make_shared<Orv::RasterizedMask>();
  mask->outsideValue = outsideValue;
  EXPECT_TRUE(ORVImage_Create(&mask->image, 0, 0, Orv::kSampleType32f, Orv::kSampleLayoutY, &validRect));
  // The address belongs to pixel (0, 0), which may lie outside the valid rect. Rows above it have
  // a negative y, so the offset is computed in a signed type.
  auto* const samples = static_cast<std::byte*>(mask->image.GetChannelBufferAddress(0));
  for (int y = validRect.GetTop(); y <= validRect.GetBottom(); ++y) {
    auto* const row = reinterpret_cast<float*>(samples + std::ptrdiff_t{y} * mask->image.GetRowByteSize());
    for (int x = validRect.GetLeft(); x <= validRect.GetRight(); ++x) row[x] = float(value(x, y));
  }
  return mask;
}
// The same value everywhere.
inline std::shared_ptr<Orv::RasterizedMask> MakeMask(float value) {
  return MakeMask(Orv::Rect(), value, [](int, int) { return 0; });
}
