/*
 * Moves cells startX to stopX of a rendering table into another colour space: it decodes them with
 * a plain power of 2.2, applies the matrix, compresses the gamut and reads the tone curve for each
 * channel.
 */
#include "Emendo/ColorManagement.h"
#include "color/CellRange.h"
#include "color/Gamut.h"
#include "shared/Codes.h"

namespace Orv::ColorManagement {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

}  // namespace

template <int Variant>
void ApplyHomeMadeColorSpaceTransform_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                             const ColorSpaceTransform::HomeMadeTransformData& transformData,
                                             float compressionStrength, RenderingLUT& outputLUT) {
  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    const auto cell = at();
    const Color linear = PowRGB(kPerCode * GetColor(cell), 2.2f);
    const Color color = ColorRendering::CompressGamut(transformData.luminanceWeights, compressionStrength,
                                                      transformData.matrix * linear);
    // The clamp keeps the position inside the table: 0.5 gives 1023.5, halfway between two
    // entries, and anything from 1 up gives 2047.
    const Color toned = InterpolateLut1DRGB(2047.f * Clamp(color, 0.f, 1.f), transformData.toneCurve.data());
    return MakeCell(kWhite<> * toned, cell[3]);
  });
}

template EMENDO_API decltype(ApplyHomeMadeColorSpaceTransform_throws<2>) ApplyHomeMadeColorSpaceTransform_throws<2>;

}  // namespace Orv::ColorManagement
