#pragma once

#include <vector>

#include "OrvFramework/Api.h"
#include "OrvFramework/Geometry.h"

namespace Orv {

// A brush drawn along a path. Both kinds of strokes hold the same.
struct RawStroke {
  enum StrokeType : int { kAdd = 0, kRemove = 1 };  // every value but 0 removes

  std::vector<VecBase2D_T<float, Details::PointTag>> path;  // in fractions of the image's size
  float thickness{};                                        // diameter in pixels at full resolution
  StrokeType type{};
};
struct BrushStroke {
  std::vector<VecBase2D_T<float, Details::PointTag>> path;
  float thickness{};
  RawStroke::StrokeType type{};
};

// The path in pixels.
template <class T>
std::vector<VecBase2D_T<T, Details::PointTag>> GetPathUnnormalized(
    const std::vector<VecBase2D_T<float, Details::PointTag>>& path, const Size& size) {
  std::vector<VecBase2D_T<T, Details::PointTag>> pixels;
  pixels.reserve(path.size());
  for (const auto& [x, y] : path) pixels.push_back({T(x * size.GetWidth()), T(y * size.GetHeight())});
  return pixels;
}

// Appends the places where the brush touches down: those of the path, since brushes are drawn from one to the next.
// False for a radius that is negative or no number. The third argument and the distance are not looked at.
ORV_API bool GetBrushSamplingPoints(const std::vector<VecBase2D_T<float, Details::PointTag>>& path, float radius,
                                    float unused, float& residualDistance,
                                    std::vector<VecBase2D_T<float, Details::PointTag>>& stamps);

}  // namespace Orv
