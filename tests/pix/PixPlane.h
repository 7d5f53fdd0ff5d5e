/*
 * Holds the samples of a region row by row without gaps and hands out graph nodes that point into
 * them. Pixels are addressed by picture coordinates, which may be negative, through a pointer to
 * column 0 of row 0. The nodes get that pointer when they are made, so the plane must outlive them
 * and its vector must not reallocate in between.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "pix/Destination.h"
#include "pix/ImageSource.h"

// A plane of plain memory as input, output and reference of the engine's tests.
template <class T>
struct Plane {
  Pix::Region region;
  std::vector<T> samples;

  explicit Plane(const Pix::Region& r, T value = T(0))
      : region(r), samples(std::size_t(r.GetWidth() * r.GetHeight()), value) {}
  template <class F>
    requires std::is_invocable_v<F, int, int>
  Plane(const Pix::Region& r, F f) : Plane(r) {
    for (std::int64_t y = r.y0; y < r.y1; ++y)
      for (std::int64_t x = r.x0; x < r.x1; ++x) (*this)(x, y) = T(f(int(x), int(y)));
  }

  // Column 0 of row 0.
  T* Frame() { return samples.empty() ? nullptr : samples.data() - region.y0 * region.GetWidth() - region.x0; }
  // For region {2, 2, 5, 4} the width is 3, so (2, 2) is 2 * 3 + 2 = 8 from the frame, which is
  // samples[0]. Coordinates must be inside the region.
  T& operator()(std::int64_t x, std::int64_t y) { return Frame()[y * region.GetWidth() + x]; }
  // With the edge repeated.
  T At(std::int64_t x, std::int64_t y) {
    // The region must have pixels, as clamp needs a lower bound that is not above the upper one.
    return (*this)(std::clamp(x, region.x0, region.x1 - 1), std::clamp(y, region.y0, region.y1 - 1));
  }

  auto Source(Pix::Padding padding = Pix::Padding::kRepeatEdge) { return Source(region, padding); }
  // The readable region may differ from the plane's own, while the stride stays that of the plane.
  auto Source(const Pix::Region& readable, Pix::Padding padding) {
    return std::make_shared<Pix::Detail::ImageSourceExpr<T>>(
        Pix::ImagePlane<T>{.data = Frame(), .stride = region.GetWidth(), .region = readable, .padding = padding});
  }
  auto Destination() { return Destination(region); }
  auto Destination(const Pix::Region& writable) {
    return std::make_shared<Pix::Detail::ImageDestinationExpr<T>>(Frame(), region.GetWidth(), writable);
  }
};
