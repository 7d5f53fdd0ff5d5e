/*
 * Checks that a rectangle made from two corners contains both: rows 768 to 1023 give a height of
 * 256.
 */
#include <gtest/gtest.h>

#include "OrvFramework/Geometry.h"

namespace Orv {
namespace {

TEST(Rect, EndsAreInside) {
  const Rect rect = Rect::FromPoints({0, 768}, {1023, 1023});
  EXPECT_EQ(rect, Rect(0, 768, 1024, 256));
  EXPECT_EQ(rect.GetRight(), 1023);
  EXPECT_EQ(rect.GetBottom(), 1023);
}

}  // namespace
}  // namespace Orv
