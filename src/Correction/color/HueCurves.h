#pragma once

#include <array>
#include <cmath>

#include "pix/TableLookup.h"

namespace Orv::HSL {

// The host's curves over the hue, arranged so that a pixel reads all that it needs at once. Which way around the circle
// a shift is interpolated depends on the two entries alone, so it is decided here.
class HueCurves {
 public:
  explicit HueCurves(const std::array<std::array<float, 361>, 3>& curves) {
    for (std::size_t degree = 0; degree < cells_.size(); ++degree)
      for (std::size_t i = 0; i < 3; ++i) {
        float here = curves[i][degree], next = curves[i][std::min<std::size_t>(degree + 1, 360)];
        if (i == 0 && here != 0 && next != 0 && std::abs(here - next) >= 180) (here < next ? here : next) += 360;
        cells_[degree][i] = here;
        cells_[degree][i + 4] = next - here;
      }
  }

  template <class B>
  struct Values {
    B shift, saturation, lightness;
  };
  // At hues from 0 to 360.
  template <class B>
  Values<B> operator()(const B& hue) const {
    const B inside = Clamp(hue, 0.f, 360.f), f = inside - Floor(inside);
    const auto columns = Pix::GatherRows(cells_.data(), Pix::Convert<std::int32_t>(inside));
    const auto value = [&](std::size_t i) { return columns[i + 4] * f + columns[i]; };
    return {value(0), value(1), value(2)};
  }

 private:
  std::array<Pix::Vector<float, 8>, 361> cells_{};  // three values, and how much they grow up to the next degree
};

}  // namespace Orv::HSL
