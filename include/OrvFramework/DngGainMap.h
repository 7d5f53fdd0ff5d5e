#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "OrvFramework/Geometry.h"
#include "OrvFramework/RawLayout.h"

// What the corrections read of a DNG file's gain maps, and of the camera that took the picture.

namespace Orv {

namespace DngOpcodes {

// A grid of gains. Spacing and origin are in units of the active area's width and height.
class GainMap {
 public:
  using Vector = VecBase2D_T<double, Details::VectorTag>;
  GainMap(const Size& mapSize, const Vector& spacing, const Vector& origin, std::vector<float> gains)
      : size_(mapSize), spacing_(spacing), origin_(origin), gains_(std::move(gains)) {}

  Size GetMapSize() const { return size_; }
  Vector GetMapSpacing() const { return spacing_; }
  Vector GetMapOrigin() const { return origin_; }
  // 1 outside the grid.
  float GetGain(int row, int column, int plane) const {
    const bool isInside = row >= 0 && row < size_.GetHeight() && column >= 0 && column < size_.GetWidth() && plane == 0;
    const std::size_t i = isInside ? std::size_t(row) * size_.GetWidth() + column : gains_.size();
    return i < gains_.size() ? gains_[i] : 1.f;
  }

 private:
  Size size_;
  Vector spacing_, origin_;
  std::vector<float> gains_;
};

}  // namespace DngOpcodes

struct CameraBodyInfo {
  std::optional<CFALayout> cfaLayout;
  VecBase2D_T<int, Details::VectorTag> offset;  // from the caller's pixels to those of the file
};

struct ImageMetaData {
  std::optional<Rect> dngActiveArea;
  std::vector<DngOpcodes::GainMap> gainMapOpcodes;
};

}  // namespace Orv
