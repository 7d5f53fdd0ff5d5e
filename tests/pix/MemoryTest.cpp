/*
 * Runs small graphs between plain arrays and checks which samples a pointer, a row stride counted
 * in samples and a region select.
 */
#include "pix/Memory.h"

#include <gtest/gtest.h>

#include <numeric>

#include "pix/Run.h"

using namespace Pix;

namespace {

// Pixels of three components in rows of 10 pixels, the lowest row first in memory.
TEST(Memory, HoldsRowsBottomUp) {
  std::array<std::int16_t, 90> samples;
  std::iota(samples.begin(), samples.end(), std::int16_t(0));
  std::array<std::int16_t, 24> copy{};
  const Region region{100, -5, 104, -3};  // columns 4 to 7 of the two upper rows
  // The pointer is that of the region's first pixel: the top row begins at sample 60 and column 4
  // is 12 further, so row -5 starts with 72. The stride of -30 leads to 42 for row -4.
  const auto source = FromMemory<3>(samples.data() + 60 + 12, -30, region);
  // At column 100 the left neighbour is outside the region, so the edge repeats and 72 to 74
  // appear twice.
  const auto left = Kernel<F16, {.margin = MarginH<1>}>(source, [](const auto& at) { return at(-1); });
  ProcessRegion(left, ToMemory<3>(copy.data(), 12, region));
  EXPECT_EQ(copy, (std::array<std::int16_t, 24>{72, 73, 74, 72, 73, 74, 75, 76, 77, 78, 79, 80,
                                                42, 43, 44, 42, 43, 44, 45, 46, 47, 48, 49, 50}));
  // The first row is copied over the second, so copy[23] takes the 80 of copy[11].
  ProcessRegion(FromMemory(copy.data(), 12, {0, 0, 12, 2}), ToMemory(copy.data() + 12, -12, {0, 0, 12, 1}));
  EXPECT_EQ(copy[23], 80);
}

TEST(Memory, MustBeThereForPixels) {
  EXPECT_NO_THROW(ToMemory(static_cast<float*>(nullptr), 10, {0, 0, 0, 4}));
  // The unary plus turns both lambdas into function pointers, since the list needs a single type.
  for (const auto& build : {+[] { (void)FromMemory(static_cast<const float*>(nullptr), 4, {0, 0, 4, 4}); },
                            +[] { (void)ToMemory(static_cast<float*>(nullptr), 4, {0, 0, 4, 4}); }}) {
    try {
      build();
      ADD_FAILURE();
    } catch (const Detail::Exception& error) {
      EXPECT_STREQ(error.what(), "Received nullptr.");
    }
  }
}

}  // namespace
