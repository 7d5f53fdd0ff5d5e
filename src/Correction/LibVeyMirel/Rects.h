#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace vey::mirel {

struct vbRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  bool operator==(const vbRect&) const = default;
};

// Tiles and grids begin with the members of a rectangle, and may be given for one that is only read.
vbRect RectOf(const auto& record) { return {record.x, record.y, record.width, record.height}; }

void SetRect(const vbRect& rect, auto* record) {
  record->x = rect.x;
  record->y = rect.y;
  record->width = rect.width;
  record->height = rect.height;
}

// Cut a rectangle down to what lies in the bounds. When it misses them, its size comes out as 0 or less ...
inline constexpr auto vbClipRect = [](std::int64_t x, std::int64_t y, std::int64_t width, std::int64_t height,
                                      vbRect* rect) {
  const auto clip = [](std::int64_t first, std::int64_t end, std::int32_t& start, std::int32_t& size) {
    end = std::min(end, std::int64_t{start} + size);
    start = std::int32_t(first = std::max(first, std::int64_t{start}));
    size = std::int32_t(std::max<std::int64_t>(end - first, INT32_MIN));
  };
  clip(x, x + width, rect->x, rect->width);
  clip(y, y + height, rect->y, rect->height);
};
inline constexpr auto vbRectIntersection = [](vbRect* out, const auto* bounds, const vbRect* rect) {
  *out = *rect;
  vbClipRect(bounds->x, bounds->y, bounds->width, bounds->height, out);
  return out;
};
inline constexpr auto vbRectIntersect = [](const auto* bounds, const vbRect* rect, vbRect* out) {
  vbRectIntersection(out, bounds, rect);
};
namespace lockable {  // ... and as 0 beside lockable tiles
inline constexpr auto vbRectIntersection = [](vbRect* out, const auto* bounds, const vbRect* rect) {
  mirel::vbRectIntersection(out, bounds, rect);
  out->width = std::max(out->width, 0);
  out->height = std::max(out->height, 0);
  return out;
};
inline constexpr auto vbRectIntersect = [](const auto* bounds, const vbRect* rect, vbRect* out) {
  vbRectIntersection(out, bounds, rect);
};
inline constexpr auto vbClipRect = [](std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height,
                                      vbRect* rect) {
  const vbRect bounds{x, y, width, height};
  vbRectIntersection(rect, &bounds, rect);
};
}  // namespace lockable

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
  vbRect part;
  return *vbRectIntersection(&part, outer, inner) == *inner;
}

inline std::int32_t vbCountLeadingZeros(std::uint64_t value) { return std::countl_zero(value); }

}  // namespace vey::mirel
