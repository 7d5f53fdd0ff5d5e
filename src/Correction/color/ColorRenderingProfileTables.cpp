/*
 * Bakes camera profiles into rendering tables: cells startX to stopX pass through the stages of a
 * profile and land in the output table. Most stages are links, each reading the one before, and a
 * last kernel writes the cells. The results differ in kind: one function yields finished
 * gamma-encoded colours, another the differences in hue, saturation and value between a cell and
 * its profile colour.
 */
#include "Emendo/ColorRendering.h"

#include "color/CellRange.h"
#include "color/Gamut.h"
#include "color/HsvCells.h"
#include "color/OneOrThreeCurves.h"
#include "pix/Link.h"

namespace Orv::ColorRendering {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

}  // namespace

template <int Variant>
void ComputeDCPRenderingLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                   const std::optional<RenderingScalesAndColorFilterData>& scalesAndColorFilter,
                                   IsInputInOrvWideGamut isInputInOrvWideGamut, const Matrix33<float>& matrixIn,
                                   const Matrix33<float>& matrixOut, const DCPRenderingData& dcpRenderingData,
                                   float lookAndToneAmount, float gamutSoftness, Lut3D::Storage& outputLUT) {
  // Both curves are required here, while ComputeHSVLUT_DCP_throws treats them as optional.
  PRECONDITION(dcpRenderingData.exposureCompensationLUT.IsInitialized() &&
               "DCP exposure compensation LUT is not initialized");
  PRECONDITION(dcpRenderingData.toneCurveLUT.IsInitialized() && "DCP tone curve LUT is not initialized");
  const FloatTable exposureCurve(dcpRenderingData.exposureCompensationLUT), toneCurve(dcpRenderingData.toneCurveLUT);
  const auto scaled = FindScaledGamut(scalesAndColorFilter);
  const QuadraticKnee knee(gamutSoftness);

  const CellRange cells(renderingLUT, startX, stopX, outputLUT);
  const auto exposed = Pix::MakeLink(Pix::Kernel<F16>(cells.Source(), [&](const auto& at) {
    Color color = GetColor(at());
    // Gamut compression works with white at 1 but the curves expect codes, so the colour is scaled
    // down and up again.
    if (scaled) color = kWhite<> * CompressGamut(scaled->knee, scaled->scales * (kPerCode * color));
    if (isInputInOrvWideGamut != IsInputInOrvWideGamut::kNo) color = Clamp(matrixIn * color, 0.f, kWhite<>);
    return PerChannel(color, exposureCurve);
  }));
  // Without a look table, both inputs of the last kernel are the same link. Links share one type
  // whatever their kernel, which this choice needs.
  const auto look =
      dcpRenderingData.lookTable ? Pix::MakeLink(ApplyMap(*dcpRenderingData.lookTable, exposed)) : exposed;
  const auto rendered = Pix::Kernel<F16>(Pix::Zip(exposed, look), [&](const auto& at) {
    const Color toned = ApplyHuePreserving(Plane<1>(at), toneCurve);
    // The amount blends from the exposed colour at 0 to the one with look and tone curve at 1. The
    // matrix and the gamma apply either way.
    const Color color = matrixOut * (kPerCode * Lerp(lookAndToneAmount, Plane<0>(at), toned));
    return MakeCell(kWhite<> * EncodeGamma(CompressGamut(knee, color)));
  });
  Pix::ProcessRegion(rendered, cells.Destination());
}

template <int Variant>
void ComputeHSVLUT_DCP_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& matrixIn, const std::unique_ptr<DNGHSV3DLut>& hueSatMap,
                              const std::unique_ptr<DCPRenderingData>& dcpRenderingData,
                              const Matrix33<float>& matrixOut, const std::optional<OneOrThree<Lut>>& toneCurves,
                              Lut3D::Storage& outputLUT) {
  std::optional<OneOrThreeCurves> finalCurves;
  if (toneCurves) finalCurves.emplace(*toneCurves);
  const CellRange cells(renderingLUT, startX, stopX, outputLUT);
  // Has to stand before the first access through the pointer.
  PRECONDITION(dcpRenderingData && "Missing DCP rendering data.");
  const auto exposureCurve = ReadIfThere(dcpRenderingData->exposureCompensationLUT);
  const auto toneCurve = ReadIfThere(dcpRenderingData->toneCurveLUT);

  const auto source = cells.Source();
  // The cells hold hue, saturation and value, so they become RGB first. Each optional stage then
  // replaces `colors` with a link that reads the former one, which fixes the order: hue map,
  // exposure, look.
  auto colors = Pix::MakeLink(Pix::Kernel<F16>(
      source, [&](const auto& at) { return kWhite<> * Clamp(matrixIn * HSVToRGB(GetColor(at())), 0.f, 1.f); }));
  if (hueSatMap) colors = Pix::MakeLink(ApplyMap(*hueSatMap, colors));
  if (exposureCurve)
    colors = Pix::MakeLink(Pix::Kernel<F16>(colors, [&](const auto& at) { return PerChannel(at(), *exposureCurve); }));
  if (dcpRenderingData->lookTable) colors = Pix::MakeLink(ApplyMap(*dcpRenderingData->lookTable, colors));

  const auto differences = Pix::Kernel<F16>(Pix::Zip(source, colors), [&](const auto& at) {
    const Color original = GetColor(Plane<0>(at));
    // Cells with a value above 0.95 are rejected from the start. The clamp further down gets the
    // same mask, to mark colours out of range.
    F16::Mask isRejected = original[2] > 0.95f;
    Color color = Plane<1>(at);
    if (toneCurve) color = ApplyHuePreserving(color, *toneCurve);
    color = ClampAndMarkOutOfRange<F16>{isRejected}(matrixOut * (kPerCode * color));
    // The final curves come after this step, so they get colours that are gamma-encoded and freed
    // of the Naka-Rushton curve.
    color = InverseNakaRushtonHuePreserving(EncodeGamma(color));
    if (finalCurves) color = finalCurves->ApplyToColors(color);
    return HSVDifference(original, RGBToHSV(color), 1.f, isRejected);
  });
  Pix::ProcessRegion(differences, cells.Destination());
}

template <int Variant>
void ComputeHueSatLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const DNGHSV3DLut& hsvTable, Lut3D::Storage& outputLUT) {
  MapCells(renderingLUT, startX, stopX, hsvTable, outputLUT);
}

template EMENDO_API decltype(ComputeDCPRenderingLUT_throws<2>) ComputeDCPRenderingLUT_throws<2>;
template EMENDO_API decltype(ComputeHSVLUT_DCP_throws<2>) ComputeHSVLUT_DCP_throws<2>;
template EMENDO_API decltype(ComputeHueSatLUT_throws<2>) ComputeHueSatLUT_throws<2>;

}  // namespace Orv::ColorRendering
