#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>

namespace vey::mirel {

struct vbRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
};

// Tiles and grids begin with the members of a rectangle, and may be given for one that is only read.
template <class Record>
vbRect RectOf(const Record& record) {
  return {record.x, record.y, record.width, record.height};
}

template <class Record>
void SetRect(const vbRect& rect, Record* record) {
  record->x = rect.x;
  record->y = rect.y;
  record->width = rect.width;
  record->height = rect.height;
}

// Cut a rectangle down to what lies in the bounds. When it misses them, its size comes out as 0 in one of the builds,
// and as low as `lowest` in the other.
template <std::int32_t lowest>
struct ClipRect {
  void operator()(std::int64_t x, std::int64_t y, std::int64_t width, std::int64_t height, vbRect* rect) const {
    const auto clip = [](std::int64_t first, std::int64_t end, std::int32_t& start, std::int32_t& size) {
      end = std::min(end, std::int64_t{start} + size);
      first = std::max(first, std::int64_t{start});
      start = std::int32_t(first);
      size = std::int32_t(std::max<std::int64_t>(end - first, lowest));
    };
    clip(x, x + width, rect->x, rect->width);
    clip(y, y + height, rect->y, rect->height);
  }
};
template <std::int32_t lowest>
struct IntersectRects {
  vbRect* operator()(vbRect* out, const auto* bounds, const vbRect* rect) const {
    *out = *rect;
    ClipRect<lowest>()(bounds->x, bounds->y, bounds->width, bounds->height, out);
    return out;
  }
};
inline constexpr ClipRect<std::numeric_limits<std::int32_t>::min()> vbClipRect;
inline constexpr IntersectRects<std::numeric_limits<std::int32_t>::min()> vbRectIntersection;
inline constexpr auto vbRectIntersect = [](const auto* bounds, const vbRect* rect, vbRect* out) {
  vbRectIntersection(out, bounds, rect);
};
namespace lockable {
inline constexpr ClipRect<0> vbClipRect;
inline constexpr IntersectRects<0> vbRectIntersection;
inline constexpr auto vbRectIntersect = [](const auto* bounds, const vbRect* rect, vbRect* out) {
  vbRectIntersection(out, bounds, rect);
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
  const auto isInside = [](std::int64_t first, std::int64_t size, std::int64_t outerFirst, std::int64_t outerSize) {
    return first >= outerFirst && first + size <= outerFirst + outerSize;
  };
  return isInside(inner->x, inner->width, outer->x, outer->width) &&
         isInside(inner->y, inner->height, outer->y, outer->height);
}

inline std::int32_t vbCountLeadingZeros(std::uint64_t value) { return std::countl_zero(value); }

}  // namespace vey::mirel
