#pragma once

#include <algorithm>
#include <cstdint>

namespace vey::mirel {

struct vbRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  bool operator==(const vbRect&) const = default;
};

// Tiles and grids begin with the members of a rectangle.
vbRect RectOf(const auto& record) { return {record.x, record.y, record.width, record.height}; }

void SetRect(const vbRect& rect, auto* record) {
  record->x = rect.x;
  record->y = rect.y;
  record->width = rect.width;
  record->height = rect.height;
}

// The part of a rectangle that lies in the bounds once it is moved by (dx, dy), as it lay before. It has no columns or
// no rows when nothing does. The bounds may be a tile or a grid.
vbRect vbRectIntersection(const auto& bounds, const vbRect& rect, std::int64_t dx = 0, std::int64_t dy = 0) {
  const auto clip = [](std::int64_t first, std::int64_t size, std::int32_t& start, std::int32_t& length) {
    const std::int64_t end = std::min(first + size, std::int64_t{start} + length);
    first = std::max<std::int64_t>(first, start);
    start = std::int32_t(first);
    length = std::int32_t(std::max<std::int64_t>(end - first, 0));
  };
  vbRect part = rect;
  clip(bounds.x - dx, bounds.width, part.x, part.width);
  clip(bounds.y - dy, bounds.height, part.y, part.height);
  return part;
}

// The smallest rectangle around both. One without columns or rows adds nothing.
inline vbRect vbRectUnion(const vbRect& a, const vbRect& b) {
  if (a.width == 0 || a.height == 0) return b;
  if (b.width == 0 || b.height == 0) return a;
  const std::int32_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

}  // namespace vey::mirel
