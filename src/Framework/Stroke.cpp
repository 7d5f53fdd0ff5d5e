/*
 * Takes the points of a path as stamps, adding none between them.
 */
#include "OrvFramework/Stroke.h"

#include <cmath>

namespace Orv {

bool GetBrushSamplingPoints(const std::vector<VecBase2D_T<float, Details::PointTag>>& path, float radius, float, float&,
                            std::vector<VecBase2D_T<float, Details::PointTag>>& stamps) {
  if (!std::isfinite(radius) || radius < 0) return false;
  // Stamps that are already there stay, and a rejected radius leaves them untouched.
  stamps.insert(stamps.end(), path.begin(), path.end());
  return true;
}

}  // namespace Orv
