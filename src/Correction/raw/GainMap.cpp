/*
 * Sets up a three-plane gain grid over an area and samples it one pixel at a time. Init must
 * succeed first, as it derives the scales from pixels to grid steps.
 */
#include "Emendo/GainMap.h"

#include <climits>

#include "raw/GainSampler.h"
#include "shared/Log.h"

namespace Orv {

bool GainMap::Init(int gridWidth, int gridHeight, const Rect& area, const Vector& areaOffset) {
  constexpr const char* kFunction = "Orv::GainMap::Init";
  constexpr int kPlanes = 3;
  // Multiplied in 64 bits; the limit keeps the count over all three planes within an int.
  if (gridWidth < 0 || gridHeight < 0 || std::int64_t{gridWidth} * gridHeight > INT_MAX / kPlanes) {
    LogFormatted("{}: {} x {} gains are impossible", kFunction, gridWidth, gridHeight);
    return false;
  }
  width = gridWidth, height = gridHeight, planes = kPlanes;
  gains.resize(std::size_t(width) * height * planes);
  coveredArea = area, offset = areaOffset;
  // A side of one pixel would make a divisor below zero. The grid and area are already replaced
  // here, the scales not.
  if (area.GetWidth() <= 1 || area.GetHeight() <= 1) {
    LogFormatted("{}:{} : Invalid covered area", kFunction, 108);
    return false;
  }
  // Intervals are counted, not points: 5 gains across 101 pixels give 4 / 100 = 0.04.
  scaleX = (float(width) - 1) / (float(area.GetWidth()) - 1);
  scaleY = (float(height) - 1) / (float(area.GetHeight()) - 1);
  return true;
}

bool GainMap::InterpolateGainMap(int x, int y, int plane, float* result, int mode) const {
  if (!IsValid() || plane < 0 || plane >= planes) {
    LogFormatted("{}: invalid gain map", "Orv::GainMap::InterpolateGainMap");
    return false;
  }
  const auto fromCorner = [mode](int position, int toArea, int corner) {
    // Only mode 1 adds the offset; 64 bits keep the sum from overflowing.
    return float(std::int64_t{position} + (mode == 1 ? toArea : 0) - corner);
  };
  *result = GainSampler(*this, plane)(Pix::F8(fromCorner(x, offset.x, coveredArea.GetLeft())),
                                      fromCorner(y, offset.y, coveredArea.GetTop()))[0];
  return true;
}

}  // namespace Orv
