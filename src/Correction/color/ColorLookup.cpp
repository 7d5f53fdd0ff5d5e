#include "Emendo/ColorLookup.h"

#include "color/CellRange.h"
#include "color/DomainTable.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::ColorLookup {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;
constexpr float kGamma = 2.2f;

Color ApplyToneCurve(const Color& color, const ColorSpaceTransform::HomeMadeTransformData& transform) {
  return InterpolateLut1DRGB(2047.f * color, transform.toneCurve.data());
}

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
    const Color linear = PowRGB(kPerCode * old, kGamma);
    const Color there = ApplyToneCurve(Clamp(first.matrix * linear, 0.f, 1.f), first);
    const Color back = second.matrix * ApplyToneCurve(colors(there), second);
    return MakeCell(Lerp(amount, old, kWhite<> * PowRGB(Clamp(back, 0.f, 1.f), 1 / kGamma)), cell[3]);
  });
}

template EMENDO_API decltype(Apply3DLUT_throws<2>) Apply3DLUT_throws<2>;
template EMENDO_API decltype(ApplyColorLookup_throws<2>) ApplyColorLookup_throws<2>;

}  // namespace Orv::ColorLookup
