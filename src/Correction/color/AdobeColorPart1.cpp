/*
 * Renders a rectangle of a 16-bit planar picture: each colour is scaled, goes through a matrix, an
 * optional hue and saturation table and a gain, and is then multiplied by an optional gain map
 * that depends on its place and brightness. All steps sit in one kernel, which runs as the
 * destination is filled. A second entry point passes a range of table cells through a map of the
 * host's.
 */
#include "Emendo/AdobeColorPart1.h"

#include "color/CellRange.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::AdobeColorPart1 {

namespace {

using Pix::F32;
using Color = Pix::RGB<F32>;

// The host's gain map, read between its gains.
class GainMap {
 public:
  GainMap(const GainMapWrapper& map, const Size& picture)
      : map_(map), width_(float(picture.GetWidth())), height_(float(picture.GetHeight())) {
    PRECONDITION(map.gains != nullptr && "Missing gain map.");
    for (const std::uint64_t count : {map.rows, map.columns, map.levels})
      PRECONDITION(count > 0 && count <= Pix::kMostNodes && "Invalid size of the gain map.");
    // Positions in the map are computed as 32-bit integers, so longer tables count only up to what
    // those can reach.
    const std::uint64_t size = std::min<std::uint64_t>(map.gains->size(), INT32_MAX);
    // The table holds one row, column and level more than the counts say, because reading always
    // touches the next neighbour: 2 rows, 3 columns and 4 levels need 3 * 4 * 5 = 60 gains.
    const std::uint64_t places = (map.rows + 1) * (map.columns + 1);
    PRECONDITION(places <= size && places * (map.levels + 1) <= size && "The gain map is too short.");
  }

  F32 operator()(const F32& x, const F32& y, const Color& color) const {
    const auto& [r, g, b] = color;
    const auto& w = map_.weights;
    const F32 value = w[0] * r + w[1] * g + w[2] * b + w[3] * Lowest(color) + w[4] * Highest(color);
    // Pixels beyond the map take the gains of its edge. At the last column the fraction is 0, so
    // the extra one after it is read but has no weight.
    const F32 column = Clamp((x / width_ - map_.originX) / map_.spacingX, 0.f, float(map_.columns - 1));
    const F32 row = Clamp((y / height_ - map_.originY) / map_.spacingY, 0.f, float(map_.rows - 1));
    const F32 level = Clamp(value / kWhite<>, 0.f, 1.f) * float(map_.levels - 1);

    const int levelStep = int(map_.levels + 1), rowStep = int(map_.columns + 1);
    const auto whole = [](const F32& v) { return Pix::Convert<std::int32_t>(v); };
    // Levels lie innermost, then columns, then rows. With 3 columns and 4 levels, row 1, column 2
    // and level 3 give (1 * 4 + 2) * 5 + 3 = 33.
    const auto first = (whole(row) * rowStep + whole(column)) * levelStep + whole(level);
    const auto blend = [](const F32& position, const F32& here, const F32& next) {
      const F32 f = position - Floor(position);
      return (1.f - f) * here + f * next;
    };
    // At a column, for the level below and the one above.
    const auto atColumn = [&](int dx) {
      const auto [low, high] = Pix::GatherPairs(map_.gains->data(), first + dx * levelStep);
      const auto [nextLow, nextHigh] = Pix::GatherPairs(map_.gains->data(), first + (dx + rowStep) * levelStep);
      return std::pair(blend(row, low, nextLow), blend(row, high, nextHigh));
    };
    const auto [leftLow, leftHigh] = atColumn(0);
    const auto [rightLow, rightHigh] = atColumn(1);
    return blend(level, blend(column, leftLow, rightLow), blend(column, leftHigh, rightHigh));
  }

 private:
  GainMapWrapper map_;
  float width_, height_;
};

}  // namespace

template <int Variant>
void ApplyAdobeColorPart1(const ORVImage& input, const Rect& rect, float inputFullScale, const Matrix33<float>& matrix,
                          float outputGain, const std::vector<float>& hueSatLut,
                          const std::optional<GainMapWrapper>& gainMap, float gainMapStrength, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  std::optional<RenderingTable> hueSatTable;
  if (!hueSatLut.empty()) {
    PRECONDITION(hueSatLut.size() == RenderingTable::kSize && "Invalid size of the hue and saturation table.");
    hueSatTable.emplace(hueSatLut);
  }
  std::optional<GainMap> gains;
  // The map spreads over the whole picture, hence the size of the input and not that of `rect`.
  if (gainMap) gains.emplace(*gainMap, input.GetSize());

  const float scale = kWhite<> / inputFullScale;
  const auto colors = Pix::Kernel<F32>(source, [=](const auto& at) {
    Color color = matrix * (scale * at());
    // The matrix can leave the range from 0 to white, so the colour is brought back before the
    // table is read.
    if (hueSatTable) color = hueSatTable->Read(Clamp(color, 0.f, kWhite<>));
    color = outputGain * color;
    if (!gains) return Clamp(color, 0.f, kWhite<>);
    // The strength fades the gain towards 1: a gain of 1.5 at strength 0.5 gives 0.5 * 0.5 + 1 =
    // 1.25, and strength 0 leaves the colour as it is.
    return (((*gains)(at.x(), at.y(), color) - 1.f) * gainMapStrength + 1.f) * color;
  });
  Pix::ProcessRegion(colors, destination);
}

template <int Variant>
void ComputeHueSatLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const DNGHSV3DLut& hueSatMap, Lut3D::Storage& outputLUT) {
  // The range counts floats and not cells: 4 to 12 covers the cells 1 and 2.
  MapCells(renderingLUT, startX, stopX, hueSatMap, outputLUT);
}

// The templates are defined here, so another variant can be linked only once it is instantiated
// here too.
template EMENDO_API decltype(ApplyAdobeColorPart1<2>) ApplyAdobeColorPart1<2>;
template EMENDO_API decltype(ComputeHueSatLUT_throws<2>) ComputeHueSatLUT_throws<2>;

}  // namespace Orv::AdobeColorPart1
