/*
 * Gives bright, partly clipped pixels the hue of their surroundings, taken from a coarse map of
 * colours. The constructor copies the cells that a rectangle needs, with their channel order and
 * ratios, and tabulates the weights of distances for its columns and rows. For each batch of
 * pixels the nearest cells then vote, weighted by nearness and by how well the pixel keeps their
 * ratios. The mean hue is mixed with the pixel's own colour by brightness and confidence. Pixels
 * must lie within the rectangle given to the constructor.
 */
#include "raw/SurroundingHues.h"

#include <algorithm>
#include <cmath>

namespace Orv::WhiteBalanceRAW {

namespace {

// How far a pixel's channels, from 0 to 1, are from the ratios of a hue: the highest and the middle one. All are in the
// order of the hue's channels, the lowest first.
std::pair<F16, F16> Compare(const Color& channels, const F16& middleByLowest, const F16& highestByMiddle) {
  const auto difference = [](const F16& expected, const F16& found) {
    // If the lower of the two is 0.9, nearWhite is 0.6 and the difference counts 0.64 times. At 1
    // it does not count at all.
    const F16 nearWhite = Max(Fma(Min(expected, found), 4.f, -3.f), 0.f);  // 0 to 1 in the highest quarter
    return (1.f - nearWhite * nearWhite) * Abs(expected - found);          // clipped channels tell less
  };
  const auto& [lowest, middle, highest] = channels;
  const F16 expected = middleByLowest * lowest;
  // The closer the middle channel is to white, the more the expected value replaces it, since a
  // clipped one would predict too low a highest channel. At 0.2 it moves 4 percent of the way, at
  // 1 all of it.
  const F16 corrected = (expected - middle) * (middle * middle) + middle;
  return {difference(corrected * highestByMiddle, highest), difference(expected, middle)};
}

// The weight of a hue of each pixel's own by how well the pixel keeps its ratios.
F16 Agree(const Color& color, const Color& hue, const WeightTable& weights) {
  const auto [lowest, middle, highest, steps] = SortRGB(hue);
  // Avoids division by 0 in very dark hues: 0, 3 and 7 become 1, 4 and 8, with ratios of 4 and 2.
  // The constructor of SurroundingHues treats cells by the same rule, and the two have to stay
  // alike.
  const auto away = [&](const F16& v) { return Select(lowest < 1.f, Min(v + 1.f, kWhite<>), v); };
  // The colour is put in the order of the hue, not in its own, so that matching channels are
  // compared.
  const auto [ofHighest, ofMiddle] =
      Compare(SortRGB(color, steps), away(middle) / away(lowest), away(highest) / away(middle));
  return weights(ofHighest) * weights(ofMiddle);
}

}  // namespace

WeightTable::WeightTable(const HlrLUTParameters& parameters, float beyond)
    : entries_(parameters.table), scale_(parameters.scale), last_(int(entries_.size())) {
  // The size was taken before this, so last_ is the index of the added entry.
  entries_.push_back(beyond);
}

// The tables of weights are made by a method of the object while it is still being built. Whatever
// that method reads has to be declared, and so initialised, before them.
SurroundingHues::SurroundingHues(const HueMapParameters& map, const HlrLUTParameters& distances,
                                 const HlrLUTParameters& confidences, const HlrLUTParameters& agreements,
                                 int scaleLevel, const Rect& rect, float brighten)
    : cellsPerPixel_(float(1 << scaleLevel) / float(map.samplingSize)),
      left_(rect.GetLeft()),
      top_(rect.GetTop()),
      columnWeights_(WeighDistances(left_, std::max(rect.GetWidth(), F16::kPixels), {distances, 0})),
      rowWeights_(WeighDistances(top_, std::max(rect.GetHeight(), 0), {distances, 0})),
      confidences_(confidences, 0.0001f),
      agreements_(agreements, 0.0001f) {
  const int width = std::max(map.size.GetWidth(), 0), height = std::max(map.size.GetHeight(), 0);
  const auto cell = [this](int pixel, int reach, int cells) {
    return std::int64_t(std::clamp(std::rint(Locate(float(pixel))) + float(reach), 0.f, float(cells)));
  };
  // One cell more on each side, with ends exclusive: if the left edge is nearest to cell 10 and
  // the right one to cell 20, cells 9 to 21 are kept, as far as the map has them.
  region_ = {cell(rect.GetLeft(), -1, width), cell(rect.GetTop(), -1, height), cell(rect.GetRight(), 2, width),
             cell(rect.GetBottom(), 2, height)};
  cells_.reserve(std::size_t(region_.GetWidth() * region_.GetHeight()));

  const std::array planes{map.lutR.BufferAs<float>(), map.lutG.BufferAs<float>(), map.lutB.BufferAs<float>()};
  for (std::int64_t y = region_.y0; y < region_.y1; ++y)
    for (std::int64_t x = region_.x0; x < region_.x1; ++x) {
      Cell& c = cells_.emplace_back();
      for (int i = 0; i < 3; ++i) c.color[i] = planes[i][y * width + x] * brighten;
      c.order = {0, 1, 2};
      // Three swaps of neighbours sort three numbers: 5, 3, 1 turns into 3, 5, 1, then 3, 1, 5,
      // then 1, 3, 5.
      for (const int k : {0, 1, 0})
        if (c.color[c.order[k + 1]] < c.color[c.order[k]]) std::swap(c.order[k], c.order[k + 1]);
      const float lowest = c.color[c.order[0]], middle = c.color[c.order[1]], highest = c.color[c.order[2]];
      const auto away = [lowest](float v) { return lowest < 1 ? std::min(v + 1, kWhite<>) : v; };
      c.middleByLowest = away(middle) / away(lowest);
      c.highestByMiddle = away(highest) / away(middle);
    }
}

SurroundingHues::SideWeights SurroundingHues::WeighDistances(int firstPixel, int pixels,
                                                             const WeightTable& distances) const {
  SideWeights weights;
  weights.fill(std::vector<float>(pixels));
  for (int i = 0; i < pixels; ++i) {
    const float position = Locate(float(firstPixel + i)), nearest = std::rint(position);
    // Three adjacent cells have different remainders by 3, so each finds its own table: cells 6, 7
    // and 8 go to 0, 1 and 2. A cell farther away would read the weight of another, which AddCells
    // has to prevent.
    for (const float cell : {nearest - 1, nearest, nearest + 1})
      weights[Modulo3(std::int64_t(cell))][i] = distances(std::abs(cell - position))[0];
  }
  return weights;
}

SurroundingHues::Sums SurroundingHues::AddCells(const Color& channels, std::int64_t x, std::int64_t y) const {
  // A batch goes through the cells of all its pixels, a few at a time.
  const F16 column = Locate(Pix::Columns<F16>(x));
  // The limits lie two cells outside the region, so a pixel far away gets a small number that is
  // still too far from any cell to receive a vote.
  const F16 nearestColumn = Nearest(Clamp(column, float(region_.x0 - 2), float(region_.x1 + 1)));
  const float row = Locate(float(y)),
              nearestRow = std::rint(std::clamp(row, float(region_.y0 - 2), float(region_.y1 + 1)));
  // Columns rise along a batch, so its first and last pixels bound the cells that any of its
  // pixels needs.
  const std::int64_t x0 = std::max(region_.x0, std::int64_t(nearestColumn[0]) - 1);
  const std::int64_t x1 = std::min(region_.x1, std::int64_t(nearestColumn[F16::kPixels - 1]) + 2);
  const std::int64_t y0 = std::max(region_.y0, std::int64_t(nearestRow) - 1);
  const std::int64_t y1 = std::min(region_.y1, std::int64_t(nearestRow) + 2);
  struct Vote {
    const Cell* cell;
    F16 near;
    WeightTable::Places highest, middle;
  };
  std::array<Vote, 4> votes;
  Sums sums;
  for (std::int64_t cellY = y0; cellY < y1; ++cellY) {
    const float down = std::abs(float(cellY) - row), rowWeight = rowWeights_[Modulo3(cellY)][y - top_];
    // The inner loop moves cellX on, by up to 4 cells, which is as many as votes can hold.
    for (std::int64_t cellX = x0; cellX < x1;) {
      int count = 0;
      for (const std::int64_t end = std::min(x1, cellX + 4); cellX < end; ++cellX) {
        const auto isFartherAcross = Abs(float(cellX) - column) > down;  // the greater distance counts
        const F16 columnWeight = Pix::LoadBatch<F16>(&columnWeights_[Modulo3(cellX)][x - left_]);
        // A batch may span more cells than one pixel uses. Those more than one column from a
        // pixel's nearest cell get 0, as the table holds no weight for them.
        const F16 near =
            Select(Abs(float(cellX) - nearestColumn) <= 1.f, Select(isFartherAcross, columnWeight, rowWeight), 0.f);
        if (All(near == 0.f)) continue;
        const Cell& cell = cells_[std::size_t((cellY - region_.y0) * region_.GetWidth() + cellX - region_.x0)];
        const Color sorted{channels[cell.order[0]], channels[cell.order[1]], channels[cell.order[2]]};
        const auto [highest, middle] = Compare(sorted, cell.middleByLowest, cell.highestByMiddle);
        votes[count++] = {&cell, near, agreements_.Find(highest), agreements_.Find(middle)};
      }
      for (int i = 0; i < count; ++i) {
        const Vote& vote = votes[i];
        const F16 weight = agreements_.Read(vote.highest) * agreements_.Read(vote.middle) * vote.near;
        for (int channel = 0; channel < 3; ++channel) sums.colors[channel] += Weigh(weight, vote.cell->color[channel]);
        sums.weights += weight;
        sums.nearness += vote.near;
      }
    }
  }
  return sums;
}

Color SurroundingHues::operator()(const Color& color, const Color& scales, std::int64_t x, std::int64_t y) const {
  const F16 brightness = Highest(color) / kWhite<>;
  // Dark colours keep their hue, and white stays white, whatever its hue was.
  const auto needsNone = (brightness < kBright) | (Lowest(color) >= kWhite<>);
  if (All(needsNone)) return color;

  const Color channels = kPerCode * color;
  const auto [colors, weights, nearness] = AddCells(channels, x, y);
  // Without any votes the hue is 0 instead of 0 / 0. Confidence is then 0 as well, so this hue is
  // not used.
  const Color hue = PerChannel(colors, [&](const F16& v) { return Select(weights > 0.f, v / weights, 0.f); });
  const F16 known = Select(nearness > 0.f, weights / nearness, 0.f);
  // It is enough if 1 percent of the nearness agrees; a share of 0.002 still gives 0.2. The mean
  // hue must also suit the pixel itself.
  const F16 confidence = Min(known * 100.f, 1.f) * Agree(channels, hue, confidences_);
  // The pixel's own share falls from 1 at kBright to 0 at white: a brightness of 0.625 is halfway
  // and leaves 0.75.
  const F16 aboveDark = (Min(brightness, 1.f) - kBright) / (1 - kBright), own = 1.f - aboveDark * aboveDark;
  Color clipped;
  // What remains of a channel if it is cut at white after white balance: 30000 with a scale of 2
  // becomes 16383.5. Scales must not be 0.
  for (int i = 0; i < 3; ++i) clipped[i] = Min(color[i] * scales[i], kWhite<>) / scales[i];
  return Select(needsNone, color, Lerp(own, Lerp(confidence, clipped, hue), color));
}

}  // namespace Orv::WhiteBalanceRAW
