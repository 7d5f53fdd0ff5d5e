/*
 * Integer sizes and rectangles of pixels, with the set operations that the image code cuts and
 * joins areas by. A Rect keeps its top-left pixel and its sides; the operations turn these into
 * 64-bit ends, one past the last pixel, compare those, and go back through FromEnds, which never
 * yields a negative side. Constructors check nothing, so a negative side can exist and counts as
 * empty.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <iosfwd>

#include "OrvFramework/Api.h"

namespace Orv {

namespace Details {
// Empty types that make points and vectors distinct, so that one can't be passed for the other by
// mistake.
struct PointTag {};
struct VectorTag {};
}  // namespace Details

template <class T, class Tag>
struct VecBase2D_T {
  T x{};
  T y{};
};

class Size {
 public:
  constexpr Size() = default;
  constexpr Size(int width, int height) : width_(width), height_(height) {}

  constexpr int GetWidth() const { return width_; }
  constexpr int GetHeight() const { return height_; }
  constexpr int Max() const { return std::max(width_, height_); }
  // The products are plain int, so the caller keeps them in range.
  constexpr Size operator*(int factor) const { return {width_ * factor, height_ * factor}; }
  constexpr bool operator==(const Size& other) const = default;

 private:
  int width_ = 0;
  int height_ = 0;
};

// A rectangle of pixels. All rects of one call share a coordinate frame and may start at negative positions.
class Rect {
 public:
  constexpr Rect() = default;
  constexpr Rect(int left, int top, int width, int height) : left_(left), top_(top), width_(width), height_(height) {}
  static constexpr Rect FromSize(const Size& size) { return {0, 0, size.GetWidth(), size.GetHeight()}; }
  // Both corners are pixels inside.
  static constexpr Rect FromPoints(const VecBase2D_T<int, Details::PointTag>& topLeft,
                                   const VecBase2D_T<int, Details::PointTag>& bottomRight) {
    // The added 1 turns the last pixel into an end, in 64 bits so that a corner at the largest int
    // doesn't overflow. Corners (2, 3) and (5, 3) give width 4 and height 1.
    return FromEnds(topLeft.x, topLeft.y, std::int64_t{bottomRight.x} + 1, std::int64_t{bottomRight.y} + 1);
  }

  constexpr int GetLeft() const { return left_; }
  constexpr int GetTop() const { return top_; }
  constexpr int GetWidth() const { return width_; }
  constexpr int GetHeight() const { return height_; }
  // The last column and row inside.
  constexpr int GetRight() const { return static_cast<int>(EndX() - 1); }
  // For an empty rect this is the row before its top: top 0 and height 0 give -1.
  constexpr int GetBottom() const { return static_cast<int>(EndY() - 1); }
  constexpr Size GetSize() const { return {width_, height_}; }
  constexpr VecBase2D_T<int, Details::PointTag> GetBottomRightPoint() const { return {GetRight(), GetBottom()}; }
  // Measured along pixel edges, not pixel indices: left 0 and width 4 give 2.0, the border between
  // pixels 1 and 2.
  constexpr VecBase2D_T<float, Details::PointTag> GetCenterPoint() const {
    return {left_ + width_ / 2.0f, top_ + height_ / 2.0f};
  }

  // Compares edges only, so an empty rect whose edges lie within this one is included, although
  // TestIntersection is false for it.
  constexpr bool Includes(const Rect& other) const {
    return left_ <= other.left_ && top_ <= other.top_ && other.EndX() <= EndX() && other.EndY() <= EndY();
  }
  // Whether there is at least one common pixel.
  constexpr bool TestIntersection(const Rect& other) const { return !GetIntersection(other).IsEmpty(); }
  // Rects that don't meet give a side of 0, not a negative one: columns 0 to 3 and 10 to 14 give
  // left 10 and end 4, hence width 0.
  constexpr Rect GetIntersection(const Rect& other) const {
    return FromEnds(std::max(left_, other.left_), std::max(top_, other.top_), std::min(EndX(), other.EndX()),
                    std::min(EndY(), other.EndY()));
  }
  // The smallest rect around both. An empty one adds nothing.
  constexpr Rect GetBoundingRectWith(const Rect& other) const {
    // Without these two tests, an empty rect at (0, 0) would stretch the result to the origin. If
    // both are empty, this one comes back.
    if (other.IsEmpty()) return *this;
    if (IsEmpty()) return other;
    return FromEnds(std::min(left_, other.left_), std::min(top_, other.top_), std::max(EndX(), other.EndX()),
                    std::max(EndY(), other.EndY()));
  }
  constexpr Rect GetTranslatedRect(int dx, int dy) const { return {left_ + dx, top_ + dy, width_, height_}; }
  // A negative n shrinks the rect, and nothing stops at 0: width 4 with n = -3 becomes -2, which
  // counts as empty.
  constexpr Rect GetInflatedRect(int n) const { return {left_ - n, top_ - n, width_ + 2 * n, height_ + 2 * n}; }

  constexpr void Translate(int dx, int dy) { *this = GetTranslatedRect(dx, dy); }
  // Cuts this rect down to what lies in the other; false when no pixel is left.
  constexpr bool Clip(const Rect& other) {
    *this = GetIntersection(other);
    // The rect has been overwritten by now, so a caller that needs the old one after a false
    // answer must keep a copy.
    return !IsEmpty();
  }
  // Moves each side out by its own amount.
  constexpr void Inflate(int left, int top, int right, int bottom) {
    *this = {left_ - left, top_ - top, width_ + left + right, height_ + top + bottom};
  }
  constexpr void Inflate(int n) { *this = GetInflatedRect(n); }

  // Compares all four fields, so two empty rects at different places are not equal.
  constexpr bool operator==(const Rect& other) const = default;

 private:
  // 64-bit, because left + width may exceed int even when both fit.
  constexpr std::int64_t EndX() const { return std::int64_t{left_} + width_; }
  constexpr std::int64_t EndY() const { return std::int64_t{top_} + height_; }
  constexpr bool IsEmpty() const { return width_ <= 0 || height_ <= 0; }
  // Takes ends one past the last pixel. An end before its start gives side 0, while the position
  // is kept as passed. A side must still fit int after the cast.
  static constexpr Rect FromEnds(int left, int top, std::int64_t endX, std::int64_t endY) {
    return {left, top, static_cast<int>(std::max<std::int64_t>(0, endX - left)),
            static_cast<int>(std::max<std::int64_t>(0, endY - top))};
  }

  int left_ = 0;
  int top_ = 0;
  int width_ = 0;
  int height_ = 0;
};
// The fmt formatter in Format.h prints through this operator. Only <iosfwd> is included here, so
// code that streams a Rect needs <ostream> itself.
ORV_API std::ostream& operator<<(std::ostream& stream, const Rect& rect);

struct RectFloat {
  float left{};
  float top{};
  float width{};
  float height{};
};

}  // namespace Orv
