#pragma once

#include <cmath>

#include "pix/Interpolate.h"

namespace Pix::Toolbox {

// Scales a source by the factors of output size to input size, linearly, pixel centres onto pixel centres. It does not
// smooth: reduce strongly with the pyramid instead.
template <class Sample, class Source>
auto Resize(std::shared_ptr<Source> source, float scaleX, float scaleY) {
  for (const float scale : {scaleX, scaleY})
    if (!std::isnormal(scale) || scale < 0) throw Detail::Exception("Invalid scale");
  const float stepX = 1.f / scaleX, stepY = 1.f / scaleY;
  const auto map = [stepX, stepY](float x0, float y0, float x1, float y1) {
    return std::array{(0.5f + x0) * stepX - 0.5f, (0.5f + y0) * stepY - 0.5f, (0.5f + x1) * stepX - 0.5f,
                      (0.5f + y1) * stepY - 0.5f};
  };
  constexpr int kWidth = std::is_same_v<Sample, float> ? 8 : 16;
  return Kernel<F16, {.width = kWidth}, Sample>(
      Interpolate<Linear>(std::move(source), map),
      [stepX, stepY](const auto& at) { return at()((at.x() + 0.5f) * stepX - 0.5f, (at.y() + 0.5f) * stepY - 0.5f); });
}

}  // namespace Pix::Toolbox
