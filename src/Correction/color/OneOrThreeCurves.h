#pragma once

#include "color/CurveFormulas.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"

namespace Orv::ColorRendering {

inline FloatTable ReadCurves(const Lut& curve) { return FloatTable(curve); }
inline std::array<FloatTable, 3> ReadCurves(const std::array<Lut, 3>& curves) {
  return {FloatTable(curves[0]), FloatTable(curves[1]), FloatTable(curves[2])};
}

// The host's curves for a rendering, in codes. It borrows them.
class OneOrThreeCurves {
 public:
  explicit OneOrThreeCurves(const OneOrThree<Lut>& curves)
      : tables_(std::visit([](const auto& luts) -> Tables { return ReadCurves(luts); }, curves.curves)) {}

  template <class B>
  Pix::RGB<B> operator()(const Pix::RGB<B>& codes) const {
    return std::visit([&](const auto& tables) { return PerChannel(codes, tables); }, tables_);
  }

  // On colours from 0 to 1. A curve for all channels keeps their hue.
  template <class B>
  Pix::RGB<B> ApplyToColors(const Pix::RGB<B>& color) const {
    const FloatTable* const one = std::get_if<FloatTable>(&tables_);
    if (one == nullptr) return kPerCode * (*this)(kWhite<> * color);
    return ApplyHuePreserving(color, [one](const B& x) { return (*one)(kWhite<> * x) * kPerCode; });
  }

 private:
  using Tables = std::variant<FloatTable, std::array<FloatTable, 3>>;
  Tables tables_;
};

}  // namespace Orv::ColorRendering
