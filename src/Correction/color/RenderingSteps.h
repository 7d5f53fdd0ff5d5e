#pragma once

#include <cmath>

#include "color/ToneCurves.h"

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
  ToneCurves curves_;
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
      : jpegTC_(jpegTC),
        inputCurve_(inputCurve),
        outputCurve_(outputCurve),
        encode_(jpegTC, outputCurve),
        inputMatrix_(inputMatrix),
        inputGammaMatrix_(inputGammaMatrix),
        gain_(kPerCode * std::pow(2.f, rendering.renderingExposure)),
        toneCurveInputMatrix_(rendering.toneCurveInputMatrix),
        renderTones_(rendering, outputMatrix) {}

  // The colour is given in codes as well.
  template <class Color, class Clamp>
  Color operator()(const Color& codes, const Color& color, const Clamp& clamp) const {
    const Color mixed = clamp(inputMatrix_ * DecodeGamma(Decode(codes, color)));
    const Color toned = outputCurve_(kWhite<> * clamp(inputGammaMatrix_ * EncodeGamma(mixed)));
    return encode_(renderTones_(clamp(toneCurveInputMatrix_ * (gain_ * toned)), clamp));
  }

 private:
  template <class Color>
  Color Decode(const Color& codes, const Color& color) const {
    if (jpegTC_ == JPEGTC::kCurve) return kPerCode * inputCurve_(codes);
    if (jpegTC_ != JPEGTC::kNakaRushton) return {};
    return NakaRushtonHuePreserving(PerChannel(color, [](const auto& value) { return Max(value, 0.f); }));
  }

  JPEGTC jpegTC_;
  ToneCurves inputCurve_, outputCurve_;
  JpegEncoding encode_;
  Matrix33<float> inputMatrix_, inputGammaMatrix_;
  float gain_;  // of codes
  Matrix33<float> toneCurveInputMatrix_;
  ToneRendering renderTones_;
};

}  // namespace Orv::ColorRendering
