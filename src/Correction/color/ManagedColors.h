#pragma once

#include "Emendo/CheckedValue.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"

// What all conversions of colour management begin with: the colours of pictures in several layouts.

namespace Orv::ColorManagement {

using Pix::F32;
using Color = Pix::RGB<F32>;

// The colour of a pixel: where it has four components, they are blue, green, red and another.
template <class B>
Pix::RGB<B> ToRGB(const Pix::RGB<B>& rgb) {
  return rgb;
}
template <class B>
Pix::RGB<B> ToRGB(const std::array<B, 4>& bgra) {
  return {bgra[2], bgra[1], bgra[0]};
}

// Calls a function with the picture as a source of one of these kinds of pixels.
template <class T, class Function>
void OpenPicture(const ORVImage& input, const Rect& rect, const Function& function) {
  constexpr SampleLayout kPlanar = kSampleLayoutRGB_Planar, kRGB{9}, kBGRA{13};
  const SampleLayout layout = TypeSafe::CheckedEnum<SampleLayout, kPlanar, kRGB, kBGRA>(input.GetSampleLayout());
  if (layout == kPlanar)
    function(Pix::Planes<const T>(input, rect));
  else if (layout == kRGB)
    function(Pix::Interleaved<const T, 3>(input, rect));
  else
    function(Pix::Interleaved<const T, 4>(input, rect));
}

}  // namespace Orv::ColorManagement
