#pragma once

#include "color/ColorCurves.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"

namespace Orv::ColorRendering {

// The tone curves of the three channels, in codes. It borrows them.
class ToneCurves {
 public:
  explicit ToneCurves(const std::array<Lut, 3>& curves)
      : tables_{FloatTable(curves[0]), FloatTable(curves[1]), FloatTable(curves[2])} {}
  explicit ToneCurves(const Lut& curve) : tables_{FloatTable(curve), FloatTable(curve), FloatTable(curve)} {}
  explicit ToneCurves(const OneOrThree<Lut>& curves)
      : ToneCurves(std::visit([](const auto& tables) { return ToneCurves(tables); }, curves.curves)) {
    isOne_ = curves.IsSameForAllChannels();
  }

  template <class B>
  Pix::RGB<B> operator()(const Pix::RGB<B>& codes) const {
    return {tables_[0](codes[0]), tables_[1](codes[1]), tables_[2](codes[2])};
  }

  // On colours from 0 to 1. A curve for all channels keeps their hue.
  template <class B>
  Pix::RGB<B> ApplyToColors(const Pix::RGB<B>& color) const {
    if (!isOne_) return kPerCode * (*this)(kWhite<> * color);
    return ApplyHuePreserving(color, [this](const B& x) { return tables_[0](kWhite<> * x) * kPerCode; });
  }

 private:
  std::array<FloatTable, 3> tables_;
  bool isOne_ = false;
};

// How a JPEG picture encodes colours from 0 to 1. It borrows the curve.
class JpegEncoding {
 public:
  JpegEncoding(JPEGTC mode, const Lut& curve) : mode_(mode), curve_(curve) {}

  template <class B>
  B operator()(const B& value) const {
    if (mode_ == JPEGTC::kCurve) return curve_(kWhite<> * value) * kPerCode;
    return mode_ == JPEGTC::kNakaRushton ? InverseNakaRushton(value) : B(0.f);
  }
  template <class B>
  Pix::RGB<B> operator()(const Pix::RGB<B>& color) const {
    if (mode_ == JPEGTC::kNakaRushton) return InverseNakaRushtonHuePreserving(color);
    return PerChannel(color, *this);
  }

 private:
  JPEGTC mode_;
  FloatTable curve_;
};

}  // namespace Orv::ColorRendering
