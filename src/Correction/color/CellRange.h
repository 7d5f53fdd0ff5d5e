#pragma once

#include "OrvFramework/Lut3D.h"
#include "pix/Check.h"
#include "pix/Combinators.h"
#include "pix/Destination.h"
#include "pix/ImageSource.h"
#include "pix/Run.h"

// Hosts compute a rendering table in several calls, each for a range of its cells. A range counts floats, four a cell.

namespace Orv {

inline constexpr int Components = 4;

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

// Fills a range of the output's cells with a kernel function of the input's: `auto [r, g, b, rest] = at()`. Both may
// be the same table.
template <class Function>
void ProcessCells(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                  Lut3D::Storage& outputLUT, const Function& function) {
  CheckCellRange(renderingLUT, startX, stopX, outputLUT);
  using namespace Pix::Detail;
  const Pix::Region row{startX, 0, stopX, 1};
  const auto source = std::make_shared<ImageSourceExpr<float>>(Pix::ImagePlane<float>{
      .data = renderingLUT.GetData().data(), .stride = 0, .region = row, .components = Components});
  const auto destination =
      Pix::MakeGroup<Components, 1>(std::make_shared<ImageDestinationExpr<float>>(outputLUT.GetData().data(), 0, row));
  Pix::ProcessRegion(Pix::Kernel<Pix::F16>(Pix::MakeGroup<Components, 1>(source), function), destination);
}

}  // namespace Orv
