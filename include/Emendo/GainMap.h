#pragma once

#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Geometry.h"

namespace Orv {

// Gains that make up for a lens's shading: a grid for each of three planes, red, green and blue, laid over a part of
// the picture.
struct GainMap {
  using Vector = VecBase2D_T<int, Details::VectorTag>;

  // Lays a grid over an area: its corners lie on the area's corner pixels. Gains that the map has already are kept, new
  // ones are 0. The offset leads from the pixels of a caller to those of the area. False, and a log record: an area
  // narrower or lower than two pixels, or a grid of an impossible size.
  EMENDO_API bool Init(int gridWidth, int gridHeight, const Rect& area, const Vector& areaOffset);

  // The gain of a plane at a pixel, linear between the points of the grid; outside the area that of its edge. In mode 1
  // the offset is added to the pixel's position. False, a log record and no result: a map that isn't valid, or a plane
  // that it doesn't have.
  EMENDO_API bool InterpolateGainMap(int x, int y, int plane, float* result, int mode) const;

  int GetWidth() const { return width; }
  int GetHeight() const { return height; }
  int GetNbPlanes() const { return planes; }
  bool HasAllGains() const {
    return width >= 1 && height >= 1 && planes >= 1 && gains.size() / planes / width >= std::size_t(height);
  }
  // Whether it can be interpolated: it has all its gains, and at least two points along each side.
  bool IsValid() const { return width >= 2 && height >= 2 && HasAllGains(); }

  std::vector<float> gains;  // plane by plane and row by row
  int width = 0, height = 0, planes = 0;
  float scaleX = 1, scaleY = 1;  // grid points for each pixel
  Rect coveredArea;
  Vector offset;
};

}  // namespace Orv
