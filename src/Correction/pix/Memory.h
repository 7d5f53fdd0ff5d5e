#pragma once

#include "pix/Combinators.h"
#include "pix/Destination.h"
#include "pix/ImageSource.h"

// Sources and destinations over plain memory: tables, tensors, tiles of the host.
//
//   const auto noise = Pix::FromMemory(table, 120, {0, 0, 120, 120});
//   const auto colors = Pix::FromMemory<3>(pixels, 3 * width, region);   // interleaved
//
// `samples` is the first one of the region, `stride` counts samples from a row to the next: it is negative where rows
// lie bottom up.

namespace Pix {

namespace Detail {
// Where column 0 of row 0 of the frame would be.
template <class T>
T* FindFrame(T* samples, std::int64_t stride, const Region& region, int components) {
  if (region.IsEmpty()) return samples;
  if (samples == nullptr) throw Exception("Received nullptr.");
  return samples - region.y0 * stride - region.x0 * components;
}
}  // namespace Detail

template <int components = 1, class T>
auto FromMemory(const T* samples, std::int64_t stride, const Region& region, Padding padding = Padding::kRepeatEdge) {
  using namespace Detail;
  auto source =
      std::make_shared<ImageSourceExpr<T>>(ImagePlane<T>{FindFrame(samples, stride, region, components), stride,
                                                         ScaleUpRegion(region, components, 1), components, padding});
  if constexpr (components == 1)
    return source;
  else
    return MakeGroup<components, 1>(std::move(source));
}

template <int components = 1, class T>
auto ToMemory(T* samples, std::int64_t stride, const Region& region) {
  using namespace Detail;
  auto destination = std::make_shared<ImageDestinationExpr<T>>(FindFrame(samples, stride, region, components), stride,
                                                               ScaleUpRegion(region, components, 1));
  if constexpr (components == 1)
    return destination;
  else
    return MakeGroup<components, 1>(std::move(destination));
}

}  // namespace Pix
