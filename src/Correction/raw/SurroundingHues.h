#pragma once

#include <vector>

#include "pix/Region.h"
#include "raw/HighlightRecovery.h"

// What a clipped pixel may have been, told from the hue map's cells around it.

namespace Orv::WhiteBalanceRAW {

// Weights by a value, with one more for all values beyond the table.
class WeightTable {
 public:
  WeightTable(const HlrLUTParameters& parameters, float beyond);
  F16 operator()(const F16& value) const {
    // Without a sign, negative numbers lie beyond the table too. Entries are read one by one: gathering is slower.
    const auto i = Min(Pix::Convert<std::uint32_t>(ConvertToInt(value * scale_)), std::uint32_t(last_));
    return F16::Map([&, entries = entries_.data()](int k) {
      std::uint64_t pairs[4];
      std::memcpy(pairs, &i.v[k], sizeof pairs);
      return [&]<int... n>(std::integer_sequence<int, n...>) {
        return F16::Vec{entries[std::uint32_t(pairs[n / 2] >> n % 2 * 32)]...};
      }(std::make_integer_sequence<int, 8>());
    });
  }

 private:
  std::vector<float> entries_;
  float scale_;
  int last_;
};

class SurroundingHues {
 public:
  // Takes in the cells around a rectangle of the picture. `brighten` leads from codes of the input to those of white.
  SurroundingHues(const HueMapParameters& map, const HlrLUTParameters& distances, const HlrLUTParameters& confidences,
                  const HlrLUTParameters& agreements, int scaleLevel, const Rect& rect, float brighten);

  // Draws bright colours towards the hue around them, the more the brighter they are.
  Color operator()(const Color& color, const Color& scales, const F16& x, float y) const;

 private:
  struct Cell {
    std::array<float, 3> color;
    std::array<int, 3> order;  // its channels from the lowest to the highest
    float middleByLowest, highestByMiddle;
  };
  // The position of pixels in the map, where whole numbers are the centres of cells.
  template <class T>
  T Locate(const T& position) const {
    return cellsPerPixel_ * position - 0.5f;
  }

  float cellsPerPixel_;
  Pix::Region region_;  // of the cells that are kept, row by row
  std::vector<Cell> cells_;
  WeightTable distances_, confidences_, agreements_;
};

}  // namespace Orv::WhiteBalanceRAW
