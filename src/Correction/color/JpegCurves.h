#pragma once

#include "color/CurveFormulas.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"

// The curves that JPEG pictures are encoded with: tables of their own, which are borrowed, or the Naka-Rushton curve.
// Colours go from 0 to 1.

namespace Orv::ColorRendering {

// What rendering tables and tone curves begin with: the curve. They end with its inverse.
struct JpegCurve {
  // The colour is given in codes as well.
  template <class B>
  Pix::RGB<B> Apply(const Pix::RGB<B>& codes, const Pix::RGB<B>& color) const {
    if (mode == JPEGTC::kCurve) return kPerCode * PerChannel(codes, table);
    if (mode != JPEGTC::kNakaRushton) return {};
    return NakaRushtonHuePreserving(PerChannel(color, [](const B& value) { return Max(value, 0.f); }));
  }

  template <class B>
  B TakeBack(const B& value) const {
    if (mode == JPEGTC::kCurve) return table(kWhite<> * value) * kPerCode;
    return mode == JPEGTC::kNakaRushton ? InverseNakaRushton(value) : B(0.f);
  }
  template <class B>
  Pix::RGB<B> TakeBack(const Pix::RGB<B>& color) const {
    if (mode == JPEGTC::kNakaRushton) return InverseNakaRushtonHuePreserving(color);
    return PerChannel(color, [this](const B& value) { return TakeBack(value); });
  }

  JPEGTC mode;
  FloatTable table;
};

// How the codes of a picture stand for the colours that a rendering table is read at, and for those that it holds.
class PictureCoding {
 public:
  PictureCoding(IsLinear isLinear, JPEGTC jpegTC, const std::optional<Lut>& tcJPEG, const std::optional<Lut>& tcJPEGInv)
      : isLinear_(isLinear != IsLinear::kNo), jpegTC_(jpegTC) {
    if (!isLinear_ && jpegTC_ == JPEGTC::kCurve) {
      PRECONDITION(tcJPEG);
      PRECONDITION(tcJPEGInv);
      curves_ = {FloatTable(*tcJPEG), FloatTable(*tcJPEGInv)};
    }
  }

  template <class B>
  Pix::RGB<B> Decode(const Pix::RGB<B>& codes) const {
    if (isLinear_) return kPerCode * codes;
    if (curves_)
      return kPerCode * PerChannel(codes, [this](const B& code) { return curves_->decode(ConvertToInt(code)); });
    if (jpegTC_ == JPEGTC::kNakaRushton) return InverseNakaRushtonHuePreserving(Clamp(kPerCode * codes, 0.f, 1.f));
    return {};
  }
  template <class B>
  Pix::RGB<B> Encode(const Pix::RGB<B>& color) const {
    return curves_ ? PerChannel(kWhite<> * color, curves_->encode) : kWhite<> * NakaRushtonHuePreserving(color);
  }
  template <class B>
  B Encode(const B& grey) const {
    return curves_ ? curves_->encode(kWhite<> * grey) : NakaRushton(grey) * kWhite<>;
  }

 private:
  struct Curves {
    FloatTable encode, decode;
  };

  bool isLinear_;
  JPEGTC jpegTC_;
  std::optional<Curves> curves_;
};

}  // namespace Orv::ColorRendering
