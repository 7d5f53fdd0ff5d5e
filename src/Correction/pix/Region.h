#pragma once

#include <algorithm>
#include <cstdint>
#include <stdexcept>

namespace Pix {

// A rectangle of pixels in the frame that all images of a call share; the ends are excluded.
// A new one is empty, and the union with it changes nothing.
struct Region {
  std::int64_t x0 = INT64_MAX, y0 = INT64_MAX, x1 = INT64_MIN, y1 = INT64_MIN;

  std::int64_t GetWidth() const { return x1 - x0; }
  std::int64_t GetHeight() const { return y1 - y0; }
  bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
  bool operator==(const Region&) const = default;
};

inline Region Union(const Region& a, const Region& b) {
  return {std::min(a.x0, b.x0), std::min(a.y0, b.y0), std::max(a.x1, b.x1), std::max(a.y1, b.y1)};
}

// Kernels work on whole batches, so whatever they load is at least one batch wide.
inline Region Widen(Region region, std::int64_t width) {
  region.x1 = std::max(region.x1, region.x0 + width);
  return region;
}

// How far a kernel reads around its pixel.
struct Margin {
  std::int64_t left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Margin&) const = default;
};

namespace Detail {

inline Region Inflate(const Region& r, const Margin& m) {
  return {r.x0 - m.left, r.y0 - m.top, r.x1 + m.right, r.y1 + m.bottom};
}

inline Region MoveRegion(const Region& r, std::int64_t dx, std::int64_t dy) {
  return {r.x0 + dx, r.y0 + dy, r.x1 + dx, r.y1 + dy};
}

constexpr std::int64_t FloorDivide(std::int64_t a, std::int64_t q) { return a / q - (a % q < 0); }
constexpr std::int64_t CeilDivide(std::int64_t a, std::int64_t q) { return -FloorDivide(-a, q); }

// Between pixels of nx by ny samples and the samples themselves.
inline Region ScaleUpRegion(const Region& r, std::int64_t nx, std::int64_t ny) {
  return {r.x0 * nx, r.y0 * ny, r.x1 * nx, r.y1 * ny};
}
inline Region ScaleDownRegion(const Region& r, std::int64_t nx, std::int64_t ny) {
  return {FloorDivide(r.x0, nx), FloorDivide(r.y0, ny), CeilDivide(r.x1, nx), CeilDivide(r.y1, ny)};
}

// A graph that contradicts itself.
struct Exception : std::runtime_error {
  using std::runtime_error::runtime_error;
};

}  // namespace Detail

// A kernel that reads n pixels to either side along one axis.
template <int n>
constexpr Margin MarginV{0, n, 0, n};
template <int n>
constexpr Margin MarginH{n, 0, n, 0};

}  // namespace Pix
