#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>

namespace vey::mirel {

struct vbRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
};

// Tiles and grids begin with the members of a rectangle, and may be given wherever one is read.
template <class Record>
vbRect RectOf(const Record& record) {
  return {record.x, record.y, record.width, record.height};
}

// Cuts a rectangle down to what lies in the bounds. One that misses them comes out with a width or height below 1.
inline void vbClipRect(std::int64_t x, std::int64_t y, std::int64_t width, std::int64_t height, vbRect* rect) {
  const auto clip = [](std::int64_t first, std::int64_t size, std::int32_t& start, std::int32_t& count) {
    const std::int64_t begin = std::max<std::int64_t>(start, first),
                       end = std::min(first + size, std::int64_t{start} + count);
    start = std::int32_t(begin);
    count = std::int32_t(std::max<std::int64_t>(end - begin, std::numeric_limits<std::int32_t>::min()));
  };
  clip(x, width, rect->x, rect->width);
  clip(y, height, rect->y, rect->height);
}
template <class Bounds>
vbRect* vbRectIntersection(vbRect* out, const Bounds* bounds, const vbRect* rect) {
  *out = *rect;
  vbClipRect(bounds->x, bounds->y, bounds->width, bounds->height, out);
  return out;
}
template <class Bounds>
void vbRectIntersect(const Bounds* bounds, const vbRect* rect, vbRect* out) {
  vbRectIntersection(out, bounds, rect);
}

// The smallest rectangle around both. One without columns or rows adds nothing.
inline void vbRectUnion(const vbRect* a, const vbRect* b, vbRect* result) {
  const auto isEmpty = [](const vbRect& rect) { return rect.width == 0 || rect.height == 0; };
  if (isEmpty(*a) || isEmpty(*b)) {
    *result = isEmpty(*a) ? *b : *a;
    return;
  }
  const std::int32_t x = std::min(a->x, b->x), y = std::min(a->y, b->y);
  *result = {x, y, std::max(a->x + a->width, b->x + b->width) - x, std::max(a->y + a->height, b->y + b->height) - y};
}
inline vbRect* vbGetRectUnion(vbRect* out, const vbRect* a, const vbRect* b) {
  vbRectUnion(a, b, out);
  return out;
}

inline bool vbIsRectInside(const vbRect* inner, const vbRect* outer) {
  return inner->x >= outer->x && inner->y >= outer->y && inner->x + inner->width <= outer->x + outer->width &&
         inner->y + inner->height <= outer->y + outer->height;
}

inline std::int32_t vbCountLeadingZeros(std::uint64_t value) { return std::countl_zero(value); }

}  // namespace vey::mirel
