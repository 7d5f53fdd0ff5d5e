#pragma once

#include <cmath>

#include "color/JpegCurves.h"
#include "color/OneOrThreeCurves.h"

// How tables are rendered for raw and for JPEG pictures: functions of colours from 0 to 1. `clamp` is what the caller
// does with colours that may leave this range.

namespace Orv::ColorRendering {

// What both have in common.
inline auto RenderTones(const RenderingData& rendering, const Matrix33<float>& outputMatrix) {
  return [outputMatrix, curves = OneOrThreeCurves(rendering.tc),
          toneCurveOutputMatrix = rendering.toneCurveOutputMatrix](const auto& color, const auto& clamp) {
    const auto toned = kPerCode * curves(kWhite<> * color);
    const auto mixed = outputMatrix * DecodeGamma(clamp(toneCurveOutputMatrix * toned));
    return EncodeGamma(Clamp(mixed, 0.f, 1.f));  // a cell far above white would outweigh all around it
  };
}

inline auto RenderRaw(const RenderingData& rendering, const Matrix33<float>& outputMatrix, float exposure) {
  return [firstCurve = Details::BrightnessData(kNeutralRawExposure - exposure), matrix = rendering.toneCurveInputMatrix,
          secondCurve = Details::BrightnessData(exposure - rendering.renderingExposure),
          renderTones = RenderTones(rendering, outputMatrix)](const auto& color, const auto& clamp) {
    const auto mixed = clamp(matrix * ApplyBrightnessCurveHuePreserving(firstCurve, color));
    return InverseNakaRushtonHuePreserving(renderTones(ApplyBrightnessCurveHuePreserving(secondCurve, mixed), clamp));
  };
}

// Gets the colours in codes as well.
inline auto RenderJpeg(JPEGTC jpegTC, const Matrix33<float>& inputMatrix, const Matrix33<float>& outputMatrix,
                       const Lut& inputCurve, const Lut& outputCurve, const Matrix33<float>& inputGammaMatrix,
                       const RenderingData& rendering) {
  return [inputMatrix, inputGammaMatrix, input = JpegCurve{jpegTC, FloatTable(inputCurve)},
          output = JpegCurve{jpegTC, FloatTable(outputCurve)}, toneCurveInputMatrix = rendering.toneCurveInputMatrix,
          gain = kPerCode * std::pow(2.f, rendering.renderingExposure),
          renderTones = RenderTones(rendering, outputMatrix)](const auto& codes, const auto& color, const auto& clamp) {
    const auto mixed = clamp(inputMatrix * DecodeGamma(input.Apply(codes, color)));
    const auto toned = PerChannel(kWhite<> * clamp(inputGammaMatrix * EncodeGamma(mixed)), output.table);
    return output.TakeBack(renderTones(clamp(toneCurveInputMatrix * (gain * toned)), clamp));
  };
}

}  // namespace Orv::ColorRendering
