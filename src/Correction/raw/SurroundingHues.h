#pragma once

#include <vector>

#include "pix/Region.h"
#include "raw/HighlightRecovery.h"

// What a clipped pixel may have been, told from the hue map's cells around it.

namespace Orv::WhiteBalanceRAW {

// Weights by a value, with one more for all values beyond the table.
class WeightTable {
 public:
  using Places = Pix::Batch<std::uint32_t, 2, 8>;

  WeightTable(const HlrLUTParameters& parameters, float beyond);
  F16 operator()(const F16& value) const { return Read(Find(value)); }

  // Both halves of this, for many values: it is faster to find all of them first.
  Places Find(const F16& value) const {
    // Without a sign, negative numbers lie beyond the table too.
    return Min(Pix::Convert<std::uint32_t>(ConvertToInt(value * scale_)), std::uint32_t(last_));
  }
  F16 Read(const Places& places) const {
    return F16::Map([&, entries = entries_.data()](int k) {  // one by one: gathering is slower
      std::uint64_t pairs[4];
      std::memcpy(pairs, &places.v[k], sizeof pairs);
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
  Color operator()(const Color& color, const Color& scales, std::int64_t x, std::int64_t y) const;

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

  // The weights of the three cells that each pixel along a side of the rectangle looks at, by their distance. The
  // numbers of three cells in a row differ modulo 3.
  using SideWeights = std::array<std::vector<float>, 3>;
  SideWeights WeighDistances(int firstPixel, int pixels, const WeightTable& distances) const;
  static int Modulo3(std::int64_t cell) { return int((cell % 3 + 3) % 3); }

  // What the 3 x 3 cells around each pixel add up to: their colours by how well the pixel keeps their ratios, and the
  // weights with this and without.
  struct Sums {
    Color colors;
    F16 weights, nearness;
  };
  Sums AddCells(const Color& channels, std::int64_t x, std::int64_t y) const;

  float cellsPerPixel_;
  std::int64_t left_, top_;
  SideWeights columnWeights_, rowWeights_;
  Pix::Region region_;  // of the cells that are kept, row by row
  std::vector<Cell> cells_;
  WeightTable confidences_, agreements_;
};

}  // namespace Orv::WhiteBalanceRAW
