#pragma once

#include "OrvFramework/Lut3D.h"
#include "pix/BatchMath.h"
#include "pix/Check.h"
#include "pix/Memory.h"
#include "pix/Run.h"

// Hosts compute a rendering table in several calls, each for a range of its cells. A range counts floats, four a cell.

namespace Orv {

inline constexpr int Components = 4;  // hosts know this name from the texts of failed checks

inline void CheckCells(const Lut3D::Storage& renderingLUT) {
  PRECONDITION(renderingLUT.GetComponentsPerCell() == Components && "Incompatible LUT component size.");
}

// What every such call tests before it writes.
inline void CheckCellRange(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                           const Lut3D::Storage& outputLUT) {
  CheckCells(renderingLUT);
  PRECONDITION(stopX > startX && "Invalid selected ROI");
  PRECONDITION(startX % Components == 0 && "Invalid starting index, it should be multiple of components");
  PRECONDITION(stopX % Components == 0 && "Invalid last index, it should be multiple of components");
  CheckCells(outputLUT);
  const auto size = std::int64_t(std::min(renderingLUT.GetData().size(), outputLUT.GetData().size()));
  PRECONDITION(startX >= 0 && stopX <= size && "The range leaves the table.");
}

// The colour of a cell, and a cell for one.
template <class B>
Pix::RGB<B> GetColor(const std::array<B, Components>& cell) {
  return {cell[0], cell[1], cell[2]};
}
template <class B>
std::array<B, Components> MakeCell(const Pix::RGB<B>& color, const std::type_identity_t<B>& fourth = 0.f) {
  return {color[0], color[1], color[2], fourth};
}

// A cell with what a map of the host's makes of a colour.
inline std::array<float, Components> ApplyMap(const DNGHSV3DLut& map, const std::array<float, 3>& color) {
  std::array<float, Components> cell{};
  map.Execute(color.data(), cell.data());
  cell[3] = 0;
  return cell;
}

// A node of colours after a map of the host's, which sees each of them once.
template <class Colors>
auto ApplyMap(const DNGHSV3DLut& map, std::shared_ptr<Colors> colors) {
  using One = Pix::Batch<float, 1, 1>;
  return Pix::Kernel<One>(std::move(colors), [&map](const auto& at) {
    const auto [r, g, b] = at();
    const auto cell = ApplyMap(map, {r[0], g[0], b[0]});
    return std::array<One, 3>{cell[0], cell[1], cell[2]};
  });
}

// The two ends of a graph over such a range. Both tables may be the same.
class CellRange {
 public:
  CellRange(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX, Lut3D::Storage& outputLUT)
      : cells_{startX / Components, 0, stopX / Components, 1} {
    CheckCellRange(renderingLUT, startX, stopX, outputLUT);
    input_ = renderingLUT.GetData().data() + startX;
    output_ = outputLUT.GetData().data() + startX;
  }

  auto Source() const { return Pix::FromMemory<Components>(input_, 0, cells_); }
  auto Destination() const { return Pix::ToMemory<Components>(output_, 0, cells_); }

 private:
  Pix::Region cells_;
  const float* input_;
  float* output_;
};

// Fills a range of the output's cells with a kernel function of the input's.
template <class Function>
void ProcessCells(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                  Lut3D::Storage& outputLUT, const Function& function) {
  const CellRange cells(renderingLUT, startX, stopX, outputLUT);
  Pix::ProcessRegion(Pix::Kernel<Pix::F16>(cells.Source(), function), cells.Destination());
}

// Passes the colours of a range through a map of the host's, one after the other.
inline void MapCells(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                     const DNGHSV3DLut& map, Lut3D::Storage& outputLUT) {
  CheckCellRange(renderingLUT, startX, stopX, outputLUT);
  for (std::int64_t i = startX; i < stopX; i += Components) {
    const float* const color = renderingLUT.GetData().data() + i;
    const auto cell = ApplyMap(map, {color[0], color[1], color[2]});
    std::copy(cell.begin(), cell.end(), outputLUT.GetData().begin() + i);
  }
}

}  // namespace Orv
