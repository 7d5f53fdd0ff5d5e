#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "Emendo/VeyMirel.h"

// Rectangles of pixels, in the frame that all tiles of a call share.

namespace vey::mirel {

// What holds for both kinds of tiles: namespace `lockable` offers it too.
inline namespace vbCommon {

struct vbRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  bool operator==(const vbRect&) const = default;
};

}  // namespace vbCommon

// What the library's own functions share.
namespace vbDetail {

// Tiles and grids begin with the members of a rectangle.
vbRect RectOf(const auto& record) { return {record.x, record.y, record.width, record.height}; }

void SetRect(const vbRect& rect, auto* record) {
  record->x = rect.x;
  record->y = rect.y;
  record->width = rect.width;
  record->height = rect.height;
}

bool IsInside(const auto& bounds, std::int64_t x, std::int64_t y) {
  x -= bounds.x, y -= bounds.y;
  return x >= 0 && x < bounds.width && y >= 0 && y < bounds.height;
}

// The part of a rectangle that lies in the bounds once it is moved by (dx, dy), as it lay before. When nothing does, a
// size comes out as 0 or less, but not below `least`.
vbRect PartInside(const auto& bounds, vbRect rect, std::int64_t dx = 0, std::int64_t dy = 0, std::int32_t least = 0) {
  const auto clip = [least](std::int64_t first, std::int64_t size, std::int32_t& start, std::int32_t& length) {
    const std::int64_t end = std::min(first + size, std::int64_t{start} + length);
    first = std::max<std::int64_t>(first, start);
    start = std::int32_t(first);
    length = std::int32_t(std::max<std::int64_t>(end - first, least));
  };
  clip(bounds.x - dx, bounds.width, rect.x, rect.width);
  clip(bounds.y - dy, bounds.height, rect.y, rect.height);
  return rect;
}

}  // namespace vbDetail

// Cut a rectangle down to what lies in the bounds, which may also be a tile or a grid. Where nothing does, the width or
// height is 0 or less.
vbRect* vbRectIntersection(vbRect* result, const auto* bounds, const vbRect* rect) {
  *result = vbDetail::PartInside(*bounds, *rect, 0, 0, INT32_MIN);
  return result;
}
vbError vbRectIntersect(const auto* bounds, const vbRect* rect, vbRect* result) {
  vbRectIntersection(result, bounds, rect);
  return VB_ERROR_NONE;
}
inline vbError vbClipRect(std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height, vbRect* rect) {
  const vbRect bounds{x, y, width, height};
  return vbRectIntersect(&bounds, rect, rect);
}

// The same, but a width or height is never less than 0. They are objects: a call of a function would find those above
// as well, by its arguments.
namespace lockable {
inline constexpr auto vbRectIntersection = [](vbRect* result, const auto* bounds, const vbRect* rect) {
  *result = vbDetail::PartInside(*bounds, *rect);
  return result;
};
inline constexpr auto vbRectIntersect = [](const auto* bounds, const vbRect* rect, vbRect* result) {
  vbRectIntersection(result, bounds, rect);
  return VB_ERROR_NONE;
};
inline constexpr auto vbClipRect = [](std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height,
                                      vbRect* rect) {
  const vbRect bounds{x, y, width, height};
  return vbRectIntersect(&bounds, rect, rect);
};
}  // namespace lockable

inline namespace vbCommon {

inline bool vbIsRectInside(const vbRect* inner, const vbRect* outer) {
  return vbDetail::PartInside(*outer, *inner, 0, 0, INT32_MIN) == *inner;
}

// The smallest rectangle around both. One without columns or rows adds nothing.
inline vbRect* vbGetRectUnion(vbRect* result, const vbRect* a, const vbRect* b) {
  const auto isEmpty = [](const vbRect& rect) { return rect.width == 0 || rect.height == 0; };
  if (isEmpty(*a) || isEmpty(*b)) {
    *result = isEmpty(*a) ? *b : *a;
    return result;
  }
  const std::int64_t x = std::min(a->x, b->x), y = std::min(a->y, b->y);
  const std::int64_t right = std::max(std::int64_t{a->x} + a->width, std::int64_t{b->x} + b->width),
                     bottom = std::max(std::int64_t{a->y} + a->height, std::int64_t{b->y} + b->height);
  *result = {std::int32_t(x), std::int32_t(y), std::int32_t(right - x), std::int32_t(bottom - y)};
  return result;
}
inline void vbRectUnion(const vbRect* a, const vbRect* b, vbRect* result) { vbGetRectUnion(result, a, b); }

inline std::int32_t vbCountLeadingZeros(std::uint64_t value) { return std::countl_zero(value); }

}  // namespace vbCommon
}  // namespace vey::mirel
