/*
 * Carries pictures through colour conversions: matrices, camera profiles and the Naka-Rushton
 * curve with its inverse. Each public function prepares what is the same for all pixels, such as
 * knees and curve data, and passes a small function to MapColors, which reads and writes the
 * planes. That function gets codes and must return codes, while most steps inside it work with
 * white at 1; hence the scaling before and after.
 */
#include "Emendo/ColorRendering.h"

#include "color/CurveFormulas.h"
#include "color/Gamut.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::ColorRendering {

namespace {

using Pix::F32;
using Color = Pix::RGB<F32>;

// Carries each colour of a picture through a function, in codes.
template <class Function>
void MapColors(const ORVImage& input, const Rect& rect, ORVImage& output, const Function& function) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  Pix::ProcessRegion(Pix::Kernel<F32>(source, [=](const auto& at) { return function(at()); }), destination);
}

// Builds the step that both profile functions share. Codes are divided by `inputScale` and
// clamped, so a code at or above that scale counts as 1 before the matrix. The reciprocal and the
// knee are worked out once, not per pixel. The result still has white at 1, and the callers bring
// it to codes in different ways.
auto ApplyProfileMatrix(float inputScale, const Matrix33<float>& matrix, float gamutSoftness) {
  return [matrix, scale = 1 / inputScale, knee = QuadraticKnee(gamutSoftness)](const Color& codes) {
    return CompressGamut(knee, matrix * Clamp(scale * codes, 0.f, 1.f));
  };
}

}  // namespace

template <int Variant>
void ApplyMatrix_throws(const ORVImage& input, const Rect& rect, const Matrix33<float>& matrix, ORVImage& output) {
  // A matrix acts alike on any scale, so the codes need no conversion and only the clamp has to
  // know white.
  MapColors(input, rect, output, [=](const Color& codes) { return Clamp(matrix * codes, 0.f, kWhite<>); });
}

template <int Variant>
void ApplyDCPColorMatrix_throws(const ORVImage& input, const Rect& rect, float inputScale,
                                const Matrix33<float>& matrix, float gamutSoftness, ORVImage& output) {
  MapColors(input, rect, output, [apply = ApplyProfileMatrix(inputScale, matrix, gamutSoftness)](const Color& codes) {
    return kWhite<> * apply(codes);
  });
}

template <int Variant>
void ApplyDCPColorMatrixAndHueSatMap_throws(const ORVImage& input, const Rect& rect, float inputScale,
                                            const Matrix33<float>& matrix, float gamutSoftness,
                                            const float* hueSatLutData, ORVImage& output) {
  PRECONDITION(hueSatLutData && "Hue-Sat Lut is missing");
  const RenderingTable map(hueSatLutData);
  const auto apply = ApplyProfileMatrix(inputScale, matrix, gamutSoftness);
  // The 1 tells the table that white is 1 in its input. What it returns is already in codes, so no
  // factor follows.
  MapColors(input, rect, output, [=](const Color& codes) { return map.Read(apply(codes), 1); });
}

template <int Variant>
void ConvertFromSensorColorToWorkingColor_throws(const ORVImage& input, const Rect& rect, float exposure,
                                                 const Matrix33<float>& matrix, float gamutSoftness, ORVImage& output) {
  // The curve takes the exposure relative to neutral, so a neutral exposure gives it 0.
  const Details::BrightnessData brighten(exposure - kNeutralRawExposure);
  const QuadraticKnee knee(gamutSoftness);
  MapColors(input, rect, output, [=](const Color& codes) {
    // Brightening comes before the matrix, in sensor colours. The gamut is compressed last, since
    // the matrix can push channels out of range.
    return kWhite<> * CompressGamut(knee, matrix * ApplyBrightnessCurveHuePreserving(brighten, kPerCode * codes));
  });
}

template <int Variant>
void ApplyNakaRushton_throws(const ORVImage& input, const Rect& rect, ORVImage& output) {
  MapColors(input, rect, output,
            [](const Color& codes) { return kWhite<> * PerChannel(kPerCode * codes, NakaRushton<F32>); });
}
template <int Variant>
void UnapplyNakaRushton_throws(const ORVImage& input, const Rect& rect, ORVImage& output) {
  MapColors(input, rect, output,
            [](const Color& codes) { return kWhite<> * PerChannel(kPerCode * codes, InverseNakaRushton<F32>); });
}

template EMENDO_API decltype(ApplyMatrix_throws<2>) ApplyMatrix_throws<2>;
template EMENDO_API decltype(ApplyDCPColorMatrix_throws<2>) ApplyDCPColorMatrix_throws<2>;
template EMENDO_API decltype(ApplyDCPColorMatrixAndHueSatMap_throws<2>) ApplyDCPColorMatrixAndHueSatMap_throws<2>;
template EMENDO_API decltype(ConvertFromSensorColorToWorkingColor_throws<2>)
    ConvertFromSensorColorToWorkingColor_throws<2>;
template EMENDO_API decltype(ApplyNakaRushton_throws<2>) ApplyNakaRushton_throws<2>;
template EMENDO_API decltype(UnapplyNakaRushton_throws<2>) UnapplyNakaRushton_throws<2>;

}  // namespace Orv::ColorRendering
