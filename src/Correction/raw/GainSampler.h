#pragma once

#include "Emendo/GainMap.h"
#include "pix/TableLookup.h"

namespace Orv {

// The gains of one plane of a valid map for batches of pixels in a row. Positions count from the corner of the area it
// covers.
class GainSampler {
 public:
  GainSampler(const GainMap& map, int plane)
      : gains_(map.gains.data() + std::size_t(map.width) * map.height * plane),
        width_(map.width),
        height_(map.height),
        scaleX_(map.scaleX),
        scaleY_(map.scaleY) {}

  template <class Batch>
  Batch operator()(const Batch& x, float y) const {
    const auto [column, right] = Locate(x * scaleX_, width_);
    const auto [row, below] = Locate(Pix::F8(y * scaleY_), height_);
    const auto blendRow = [&](int i) {
      const auto [a, b] = Pix::GatherPairs(gains_ + (row[0] + i) * std::int64_t{width_}, column);
      return Weigh(1.f - right, a) + Weigh(right, b);
    };
    return Weigh(Batch(1 - below[0]), blendRow(0)) + Weigh(Batch(below[0]), blendRow(1));
  }

 private:
  // The grid point before a position, and how far the position lies from there to the next, 0 to 1.
  template <class Batch>
  static std::pair<typename Batch::Mask, Batch> Locate(const Batch& position, int points) {
    const Batch inside = Clamp(position, 0.f, float(points - 1));
    const Batch before = Min(Floor(inside), float(points - 2));
    return {Pix::Convert<std::int32_t>(before), inside - before};
  }

  const float* gains_;
  int width_, height_;
  float scaleX_, scaleY_;
};

}  // namespace Orv
