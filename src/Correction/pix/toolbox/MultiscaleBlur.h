#pragma once

#include "pix/Keep.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Pyramid.h"

// Blurs of any width at a cost that does not grow with it: the picture is halved, blurred, and doubled again.

namespace Pix::Toolbox {

struct BlurScale {
  unsigned levels;  // halvings before the blur
  float radius;     // of the blur that is left to do then
};

// For a blur like a Gaussian of this sigma, in pixels. Halving and doubling blur as well; what they contribute is taken
// off at each level.
inline BlurScale FindBlurScale(float sigma) {
  PRECONDITION(std::abs(sigma) < 1e8f && "Invalid sigma.");  // wider than any picture, and not-a-number
  BlurScale scale{0, (sigma + sigma) * sigma};
  for (; scale.radius > 8; ++scale.levels) scale.radius = scale.radius * 0.25f - 0.75f;
  return scale;
}

// A run reads 2^levels pixels and more around what it is to make, so deep pyramids are made in several.
inline constexpr unsigned kLevelsAtOnce = 4;

// What a picture covers when it is halved `levels` times, with as much around it as still differs from its edge.
inline Region HalvePicture(unsigned levels, Region picture) {
  for (; levels > 0; --levels) picture = Detail::Inflate(Detail::ScaleDownRegion(picture, 2, 2), {1, 1, 1, 1});
  return picture;
}

// Halves a picture `levels` times. Beyond it the source must repeat the picture's edge, as images do.
template <AntiAliasing antiAliasing, class Source>
auto ReducePicture(unsigned levels, std::shared_ptr<Source> source, Region picture) {
  auto reduced = DownLevels<antiAliasing>(std::min(levels, kLevelsAtOnce), std::move(source));
  for (; levels > kLevelsAtOnce; levels -= kLevelsAtOnce) {
    picture = HalvePicture(kLevelsAtOnce, picture);
    reduced = DownLevels<antiAliasing>(std::min(levels - kLevelsAtOnce, kLevelsAtOnce),
                                       MakeLink(Keep(std::move(reduced), picture)));
  }
  return reduced;
}

// Doubles a reduced picture `levels` times, one level at a time. `finish` gets the picture at each size, and the number
// of levels that are left to go.
template <int planes, class Finish>
FloatLink<planes> ExpandPicture(unsigned levels, FloatLink<planes> picture, const Finish& finish) {
  while (levels-- > 0) {
    picture = finish(UpLevels(1, std::move(picture)), levels);
    if (levels > 0 && levels % kLevelsAtOnce == 0) picture = MakeLink(Keep(std::move(picture)));
  }
  return picture;
}
template <int planes>
FloatLink<planes> ExpandPicture(unsigned levels, FloatLink<planes> picture) {
  return ExpandPicture(levels, std::move(picture), [](const auto& doubled, unsigned) { return doubled; });
}

// Blurs every plane of a source like a Gaussian. Beyond `picture` the source must repeat its edge.
template <AntiAliasing antiAliasing, class Source>
auto BlurWithSigma(std::shared_ptr<Source> source, const Region& picture, float sigma) {
  if (std::isnan(sigma)) return BlurWithRadius(std::move(source), sigma);  // refuses it in words that hosts know
  const auto [levels, radius] = FindBlurScale(sigma);
  if (levels == 0) return BlurWithRadius(std::move(source), radius);  // codes are blurred as they are
  return ExpandPicture(levels, BlurWithRadius(ReducePicture<antiAliasing>(levels, std::move(source), picture), radius));
}

}  // namespace Pix::Toolbox
