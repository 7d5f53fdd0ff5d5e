/*
 * Fills colour tables by running a rendering over the cells of an input table between startX and
 * stopX. The RGB functions store the rendered colour itself, whereas the HSV ones go through
 * ComputeDifferences and store how hue, saturation and value change. The renderer is built once,
 * before the loop, and is handed a clamping step as its last argument; that argument is how the
 * HSV path learns which colours to reject.
 */
#include "Emendo/ColorRendering.h"

#include "color/CellRange.h"
#include "color/HsvCells.h"
#include "color/RenderingSteps.h"

namespace Orv::ColorRendering {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

// An ordinary function, so that it can be passed to a renderer by name.
Color ClampColor(const Color& color) { return Clamp(color, 0.f, 1.f); }

// Fills cells with what becomes of their hues, saturations and values when their colours are rendered.
template <class Render>
void ComputeDifferences(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                        const RenderingData& rendering, const Render& render, Lut3D::Storage& outputLUT) {
  // Depends on the rendering alone and not on the cell, so it is settled before the loop.
  const float greySaturation = rendering.renderingBW == IsRenderingBW::kNo ? 1 : 0;
  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    const Color original = GetColor(at());
    // Bright colours are rejected from the start: a value of 0.96 is, 0.95 is not. The clamp is
    // handed the same mask, so rendering has to come before the difference that reads it.
    F16::Mask isRejected = original[2] > 0.95f;
    const Color rendered = render(HSVToRGB(original), ClampAndMarkOutOfRange<F16>{isRejected});
    return HSVDifference(original, RGBToHSV(rendered), greySaturation, isRejected);
  });
}

}  // namespace

template <int Variant>
void ComputeRGBLUT_Raw_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& outputMatrix, float exposure, const RenderingData& rendering,
                              Lut3D::Storage& outputLUT) {
  const auto render = RenderRaw(rendering, outputMatrix, exposure);
  // Codes are scaled to the range from 0 to 1 and clamped before they enter the renderer, which
  // gets the same clamp for its own use.
  ProcessCells(renderingLUT, startX, stopX, outputLUT,
               [&](const auto& at) { return MakeCell(render(ClampColor(kPerCode * GetColor(at())), ClampColor)); });
}

template <int Variant>
void ComputeRGBLUT_JPEG_throws(JPEGTC jpegTC, const Lut3D::Storage& renderingLUT, std::int64_t startX,
                               std::int64_t stopX, const Matrix33<float>& inputMatrix,
                               const Matrix33<float>& outputMatrix, const Lut& inputCurve, const Lut& outputCurve,
                               const Matrix33<float>& inputGammaMatrix, const RenderingData& rendering,
                               Lut3D::Storage& outputLUT) {
  const auto render =
      RenderJpeg(jpegTC, inputMatrix, outputMatrix, inputCurve, outputCurve, inputGammaMatrix, rendering);
  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    // The renderer takes the colour twice, first in codes and then scaled by kPerCode. Unlike in
    // the raw function, neither is clamped beforehand.
    const Color codes = GetColor(at());
    return MakeCell(render(codes, kPerCode * codes, ClampColor));
  });
}

template <int Variant>
void ComputeHSVLUT_Raw_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& outputMatrix, float exposure, const RenderingData& rendering,
                              const OneOrThree<Lut>& tcComposedInv, Lut3D::Storage& outputLUT) {
  // One curve for all channels must be paired with one inverse, and three with three.
  PRECONDITION(rendering.tc.IsSameForAllChannels() == tcComposedInv.IsSameForAllChannels());
  const auto render = RenderRaw(rendering, outputMatrix, exposure);
  const OneOrThreeCurves curves(tcComposedInv);
  // The inverse curves act on the rendered colour, so the differences are measured after them.
  ComputeDifferences(
      renderingLUT, startX, stopX, rendering,
      [&](const Color& color, const auto& clamp) { return curves.ApplyToColors(render(color, clamp)); }, outputLUT);
}

template <int Variant>
void ComputeHSVLUT_JPEG_throws(JPEGTC jpegTC, const Lut3D::Storage& renderingLUT, std::int64_t startX,
                               std::int64_t stopX, const Matrix33<float>& inputMatrix,
                               const Matrix33<float>& outputMatrix, const Lut& inputCurve, const Lut& outputCurve,
                               const Matrix33<float>& inputGammaMatrix, const RenderingData& rendering,
                               const OneOrThree<Lut>& tcComposedInv, Lut3D::Storage& outputLUT) {
  PRECONDITION(rendering.tc.IsSameForAllChannels() == tcComposedInv.IsSameForAllChannels());
  const auto render =
      RenderJpeg(jpegTC, inputMatrix, outputMatrix, inputCurve, outputCurve, inputGammaMatrix, rendering);
  const OneOrThreeCurves curves(tcComposedInv);
  ComputeDifferences(
      renderingLUT, startX, stopX, rendering,
      [&](const Color& color, const auto& clamp) {
        // The colour comes from HSV and runs from 0 to 1, so here the codes are derived from it,
        // the reverse of the RGB function. Swapping the first two arguments would still compile.
        return curves.ApplyToColors(render(kWhite<> * color, color, clamp));
      },
      outputLUT);
}

// The template bodies are in a source file, so code elsewhere can link only to the variants
// instantiated here. Using decltype saves repeating the signature.
template EMENDO_API decltype(ComputeRGBLUT_Raw_throws<2>) ComputeRGBLUT_Raw_throws<2>;
template EMENDO_API decltype(ComputeRGBLUT_JPEG_throws<2>) ComputeRGBLUT_JPEG_throws<2>;
template EMENDO_API decltype(ComputeHSVLUT_Raw_throws<2>) ComputeHSVLUT_Raw_throws<2>;
template EMENDO_API decltype(ComputeHSVLUT_JPEG_throws<2>) ComputeHSVLUT_JPEG_throws<2>;

}  // namespace Orv::ColorRendering
