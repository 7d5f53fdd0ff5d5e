/*
 * Applies three-dimensional colour tables, either to the pixels of a 16-bit picture or to cells
 * startX to stopX of a rendering table. The picture path is a single table read per pixel. The
 * cell path goes into the colour space of the table and back: it decodes gamma, applies the first
 * transform, reads the table, applies the second transform and encodes gamma again.
 */
#include "Emendo/ColorLookup.h"

#include "color/CellRange.h"
#include "color/CurveFormulas.h"
#include "color/DomainTable.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::ColorLookup {

namespace {

using ColorRendering::ApplyProfileCurve;
using ColorRendering::DecodeGamma;
using ColorRendering::EncodeGamma;
using Color = Pix::RGB<Pix::F16>;

}  // namespace

template <int Variant>
void Apply3DLUT_throws(const ORVImage& input, const Rect& rect, const float* table, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  const auto colors =
      Pix::Kernel<Pix::F32>(source, [cells = RenderingTable(table)](const auto& at) { return cells.Read(at()); });
  Pix::ProcessRegion(colors, destination);
}

template <int Variant>
void ApplyColorLookup_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const ColorSpaceTransform::HomeMadeTransformData& first,
                             const ColorSpaceTransform::HomeMadeTransformData& second,
                             const Lut3D::StorageWithInputDomain& table, const std::array<std::uint64_t, 3>& shape,
                             float amount, RenderingLUT& outputLUT) {
  CheckCellRange(renderingLUT, startX, stopX, outputLUT);
  const DomainTable colors(table);
  PRECONDITION(shape == table.GetShape() && "Incompatible shape of the colour table.");

  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    const auto cell = at();
    const Color old = GetColor(cell);
    const Color linear = DecodeGamma(kPerCode * old);
    // The two transforms mirror each other: the first runs matrix then curve, the second curve
    // then matrix.
    const Color there = ApplyProfileCurve(first, first.matrix * linear);
    const Color back = second.matrix * ApplyProfileCurve(second, colors(there));
    // Mixing happens in codes, so the new colour is scaled to white first. An amount of 0 keeps
    // the old colour and 1 takes the new one; the fourth value of the cell passes through.
    return MakeCell(Lerp(amount, old, kWhite<> * EncodeGamma(Clamp(back, 0.f, 1.f))), cell[3]);
  });
}

template EMENDO_API decltype(Apply3DLUT_throws<2>) Apply3DLUT_throws<2>;
template EMENDO_API decltype(ApplyColorLookup_throws<2>) ApplyColorLookup_throws<2>;

}  // namespace Orv::ColorLookup
