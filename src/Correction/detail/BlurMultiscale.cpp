/*
 * Blurs a grey float picture with a sigma, and tells which part of the input an output rectangle
 * needs for it.
 */
#include "Emendo/BlurMultiscale.h"

#include "pix/Images.h"
#include "pix/toolbox/MultiscaleBlur.h"

namespace Orv::BlurMultiscale {

namespace {

// The part of the input that an output needs: what each doubling, the blur and each halving read.
Pix::Region FindInput(const Pix::Region& output, const Pix::Toolbox::BlurScale& scale) {
  // Followed backwards from the output: one level and a radius of 3 turn 10 to 20 into 4 to 11,
  // then into 1 to 14, then into 1 to 29.
  const int reach = int(std::ceil(scale.radius));
  auto [left, top, right, bottom] = output;
  for (unsigned i = 0; i < scale.levels; ++i) {
    // A shift rounds down below 0 too, where a division would round towards 0 and could lose a
    // pixel.
    left = (left - 1) >> 1, top = (top - 1) >> 1;
    right = (right >> 1) + 1, bottom = (bottom >> 1) + 1;
  }
  left -= reach, top -= reach, right += reach, bottom += reach;
  for (unsigned i = 0; i < scale.levels; ++i) {
    left = 2 * left - 1, top = 2 * top - 1;
    right = 2 * right + 1, bottom = 2 * bottom + 1;
  }
  return {left, top, right, bottom};
}

}  // namespace

template <int Variant>
void ApplyBlurMultiscale(const ORVImage& input, float sigma, ORVImage& output) {
  using Pix::Toolbox::AntiAliasing, Pix::Toolbox::BlurWithSigma;
  const Rect picture = input.GetValidRect();
  const auto blurred =
      BlurWithSigma<AntiAliasing::kOn>(Pix::Grey<const float>(input, picture), Pix::ToRegion(picture), sigma);
  Pix::ProcessRegion(blurred, Pix::Grey<float>(output, output.GetValidRect()));
}

template <int Variant>
Rect InflateROIForBlurMultiscale(const Rect& outputRect, float sigma) {
  // The scale has to come from the same sigma as the blur itself, or the margins don't fit.
  return Pix::ToRect(FindInput(Pix::ToRegion(outputRect), Pix::Toolbox::FindBlurScale(sigma)));
}

template EMENDO_API decltype(ApplyBlurMultiscale<2>) ApplyBlurMultiscale<2>;
template EMENDO_API decltype(InflateROIForBlurMultiscale<2>) InflateROIForBlurMultiscale<2>;

}  // namespace Orv::BlurMultiscale
