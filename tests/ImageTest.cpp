/*
 * Writes to each sample that a new image must have, to show that its memory spans both its nominal
 * size and its valid rectangle, even where these lie apart.
 */
#include <gtest/gtest.h>

#include <cstdint>

#include "OrvFramework/Image.h"
#include "OrvFramework/PixelData.h"

namespace Orv {
namespace {

// Offsets count from pixel (0, 0) of the plane, so negative coordinates reach before that address.
std::int16_t& At(ORVBuffer& image, int plane, int x, int y) {
  auto* origin = static_cast<std::byte*>(image.GetChannelBufferAddress(plane));
  return *reinterpret_cast<std::int16_t*>(origin + std::int64_t{y} * image.GetRowByteSize() +
                                          x * image.GetPixelByteSize());
}

TEST(Image, MemoryCoversSizeAndValidRect) {
  for (const Rect valid : {Rect(0, 0, 20, 10), Rect(-5, -3, 7, 6), Rect(15, 8, 30, 30), Rect(50, 40, 5, 5)}) {
    ORVImage image;
    ASSERT_TRUE(ORVImage_Create(&image, 20, 10, kSampleType16s, kSampleLayoutRGB_Planar, &valid));
    EXPECT_EQ(image.GetValidRect(), valid);
    std::int16_t value = 0;
    for (const Rect& part : {valid, Rect(0, 0, 20, 10)}) {
      for (int plane = 0; plane < 3; ++plane) {
        for (int y = part.GetTop(); y <= part.GetBottom(); ++y) {
          for (int x = part.GetLeft(); x <= part.GetRight(); ++x) At(image, plane, x, y) = ++value;
        }
      }
    }
    // The last pass wrote 3 * 200 samples, and its first value survives only if no later sample
    // shares its memory.
    EXPECT_EQ(At(image, 0, 0, 0), value - 3 * 200 + 1);
    EXPECT_EQ(At(image, 2, 19, 9), value);
  }
}

}  // namespace
}  // namespace Orv
