#pragma once

#include <algorithm>
#include <array>

#include "pix/Images.h"

namespace Orv {

// The smallest rectangle around all samples that a function accepts, or an empty one.
template <class T, class Function>
Rect FindBounds(const ORVImage& image, const Rect& rect, const Function& isInside) {
  const auto source = Pix::Grey<const T>(image, rect);
  const auto& [data, stride, region, components, padding] = source->GetPlane();
  if (region.IsEmpty()) return {};
  Pix::Region bounds;
  for (std::int64_t y = region.y0; y < region.y1; ++y) {
    const T *const begin = data + y * stride + region.x0, *const end = begin + region.GetWidth();
    if (std::count_if(begin, end, isInside) == 0) continue;  // in batches, which a search can't be
    const T* const first = std::find_if(begin, end, isInside);
    const T* const last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isInside).base();
    bounds = Union(bounds, {region.x0 + (first - begin), y, region.x0 + (last - begin), y + 1});
  }
  return bounds.IsEmpty() ? Rect() : Pix::ToRect(bounds);
}

// The parts of a rectangle around another one: above, to the left, to the right and below. Some may be empty.
inline std::array<Rect, 4> GetSurroundings(const Rect& outer, Rect inner) {
  if (!inner.Clip(outer)) return {outer};
  const int left = outer.GetLeft(), top = outer.GetTop(), below = inner.GetBottom() + 1, behind = inner.GetRight() + 1;
  return {Rect(left, top, outer.GetWidth(), inner.GetTop() - top),
          Rect(left, inner.GetTop(), inner.GetLeft() - left, inner.GetHeight()),
          Rect(behind, inner.GetTop(), outer.GetRight() + 1 - behind, inner.GetHeight()),
          Rect(left, below, outer.GetWidth(), outer.GetBottom() + 1 - below)};
}

}  // namespace Orv
