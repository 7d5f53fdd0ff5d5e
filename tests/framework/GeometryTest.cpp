/*
 * Fixes the conventions of Rect, given by left, top, width and height: its right and bottom are
 * the last pixels inside, and empty ones still have a position.
 */
#include "OrvFramework/Geometry.h"

#include <gtest/gtest.h>

#include <climits>
#include <ostream>

namespace Orv {
namespace {

TEST(Rect, RightAndBottomAreInside) {
  const Rect rect = Rect::FromPoints({0, 768}, {1023, 1023});
  EXPECT_EQ(rect, Rect(0, 768, 1024, 256));
  EXPECT_EQ(rect.GetRight(), 1023);
  EXPECT_EQ(rect.GetBottom(), 1023);
  // The middle of the area, 768 + 256 / 2, not of the first and last row, which would be 895.5.
  EXPECT_EQ(rect.GetCenterPoint().y, 896.0f);
}

TEST(Rect, IntersectsAndBounds) {
  const Rect rect(-10, 5, 20, 10);
  struct Case {
    Rect other;
    Rect common;
    Rect around;
    bool inside;
  };
  // A common part without pixels still starts at the larger left and top. An empty rect adds
  // nothing to the bounds, wherever it lies.
  const Case cases[] = {
      {{-10, 5, 20, 10}, {-10, 5, 20, 10}, {-10, 5, 20, 10}, true},
      {{9, 14, 1, 1}, {9, 14, 1, 1}, {-10, 5, 20, 10}, true},
      {{9, 14, 2, 1}, {9, 14, 1, 1}, {-10, 5, 21, 10}, false},
      {{0, 0, 100, 100}, {0, 5, 10, 10}, {-10, 0, 110, 100}, false},
      {{10, 5, 5, 5}, {10, 5, 0, 5}, {-10, 5, 25, 10}, false},  // they only touch
      {{30, 30, 5, 5}, {30, 30, 0, 0}, {-10, 5, 45, 30}, false},
      {{0, 0, 0, 0}, {0, 5, 0, 0}, {-10, 5, 20, 10}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.other));
    EXPECT_EQ(rect.GetIntersection(c.other), c.common);
    EXPECT_EQ(rect.Includes(c.other), c.inside);
    Rect clipped = rect;
    const bool hasPixels = c.common.GetWidth() > 0 && c.common.GetHeight() > 0;
    // Clip stores the common part even when it returns false.
    EXPECT_EQ(clipped.Clip(c.other), hasPixels);
    EXPECT_EQ(clipped, c.common);
    EXPECT_EQ(rect.TestIntersection(c.other), hasPixels);
    EXPECT_EQ(rect.GetBoundingRectWith(c.other), c.around);
    EXPECT_EQ(c.other.GetBoundingRectWith(rect), c.around);
  }
}

TEST(Rect, EndsMayLieBeyond32Bits) {
  // The last column would be INT_MAX + 8, so sums of position and width need more than an int.
  const Rect far(INT_MAX - 1, 0, 10, 10);
  EXPECT_FALSE(Rect(0, 0, 10, 10).Includes(far));
  EXPECT_EQ(far.GetIntersection(Rect(INT_MAX, 0, 5, 5)), Rect(INT_MAX, 0, 5, 5));
}

TEST(Rect, InflatesEmptyOnesToo) {
  Rect rect(50, 50, 0, 0);
  // The four sides grow separately: only right and bottom here, then all of them by 2.
  rect.Inflate(0, 0, 1, 1);
  EXPECT_EQ(rect, Rect(50, 50, 1, 1));
  rect.Inflate(2);
  EXPECT_EQ(rect, Rect(48, 48, 5, 5));
}

}  // namespace
}  // namespace Orv
