#pragma once

#include <algorithm>

#include "pix/Images.h"

namespace Orv {

// The smallest rectangle around all samples that a function accepts, or an empty one.
template <class T, class Function>
Rect FindBounds(const ORVImage& image, const Rect& rect, const Function& isInside) {
  const auto source = Pix::Grey<const T>(image, rect);
  const auto& [data, stride, region, components, padding] = source->GetPlane();
  Pix::Region bounds;
  for (std::int64_t y = region.y0; y < region.y1; ++y) {
    const T *const begin = data + y * stride + region.x0, *const end = begin + region.GetWidth();
    const T* const first = std::find_if(begin, end, isInside);
    if (first == end) continue;
    const T* const last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isInside).base();
    bounds = Union(bounds, {region.x0 + (first - begin), y, region.x0 + (last - begin), y + 1});
  }
  return bounds.IsEmpty() ? Rect() : Pix::ToRect(bounds);
}

}  // namespace Orv
