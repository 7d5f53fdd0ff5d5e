#pragma once

#include <cmath>

#include "color/JpegCurves.h"
#include "color/OneOrThreeCurves.h"

// How tables are rendered for raw and for JPEG pictures: colours from 0 to 1 in and out. `clamp` is what the caller
// does with colours that may leave this range.

namespace Orv::ColorRendering {

// What both have in common.
class ToneRendering {
 public:
  ToneRendering(const RenderingData& rendering, const Matrix33<float>& outputMatrix)
      : curves_(rendering.tc), toneCurveOutputMatrix_(rendering.toneCurveOutputMatrix), outputMatrix_(outputMatrix) {}

  template <class Color, class Clamp>
  Color operator()(const Color& color, const Clamp& clamp) const {
    const Color toned = kPerCode * curves_(kWhite<> * color);
    return EncodeGamma(outputMatrix_ * DecodeGamma(clamp(toneCurveOutputMatrix_ * toned)));
  }

 private:
  OneOrThreeCurves curves_;
  Matrix33<float> toneCurveOutputMatrix_, outputMatrix_;
};

class RawRendering {
 public:
  RawRendering(const RenderingData& rendering, const Matrix33<float>& outputMatrix, float exposure)
      : beforeMatrix_(0.84f - exposure),
        afterMatrix_(exposure - rendering.renderingExposure),
        toneCurveInputMatrix_(rendering.toneCurveInputMatrix),
        renderTones_(rendering, outputMatrix) {}

  template <class Color, class Clamp>
  Color operator()(const Color& color, const Clamp& clamp) const {
    const Color mixed = clamp(toneCurveInputMatrix_ * ApplyBrightnessCurveHuePreserving(beforeMatrix_, color));
    return InverseNakaRushtonHuePreserving(renderTones_(ApplyBrightnessCurveHuePreserving(afterMatrix_, mixed), clamp));
  }

 private:
  Details::BrightnessData beforeMatrix_, afterMatrix_;
  Matrix33<float> toneCurveInputMatrix_;
  ToneRendering renderTones_;
};

class JpegRendering {
 public:
  JpegRendering(JPEGTC jpegTC, const Matrix33<float>& inputMatrix, const Matrix33<float>& outputMatrix,
                const Lut& inputCurve, const Lut& outputCurve, const Matrix33<float>& inputGammaMatrix,
                const RenderingData& rendering)
      : input_{jpegTC, FloatTable(inputCurve)},
        output_{jpegTC, FloatTable(outputCurve)},
        inputMatrix_(inputMatrix),
        inputGammaMatrix_(inputGammaMatrix),
        gain_(kPerCode * std::pow(2.f, rendering.renderingExposure)),
        toneCurveInputMatrix_(rendering.toneCurveInputMatrix),
        renderTones_(rendering, outputMatrix) {}

  // The colour is given in codes as well.
  template <class Color, class Clamp>
  Color operator()(const Color& codes, const Color& color, const Clamp& clamp) const {
    const Color mixed = clamp(inputMatrix_ * DecodeGamma(input_.Decode(codes, color)));
    const Color toned = PerChannel(kWhite<> * clamp(inputGammaMatrix_ * EncodeGamma(mixed)), output_.table);
    return output_.Encode(renderTones_(clamp(toneCurveInputMatrix_ * (gain_ * toned)), clamp));
  }

 private:
  JpegCurve input_, output_;
  Matrix33<float> inputMatrix_, inputGammaMatrix_;
  float gain_;  // of codes
  Matrix33<float> toneCurveInputMatrix_;
  ToneRendering renderTones_;
};

}  // namespace Orv::ColorRendering
