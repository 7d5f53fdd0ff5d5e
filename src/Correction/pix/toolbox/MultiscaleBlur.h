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

// What a picture covers at half its size, with as much around it as still differs from its edge.
inline Region HalvePicture(const Region& picture) {
  return Detail::Inflate(Detail::ScaleDownRegion(picture, 2, 2), {1, 1, 1, 1});
}

// Halves a picture `levels` times. Beyond it the source must repeat the picture's edge, as images do.
template <AntiAliasing antiAliasing, class Source>
auto ReducePicture(unsigned levels, std::shared_ptr<Source> source, Region picture) {
  auto reduced = DownLevels<antiAliasing>(std::min(levels, kLevelsAtOnce), std::move(source));
  for (; levels > kLevelsAtOnce; levels -= kLevelsAtOnce) {
    for (unsigned i = 0; i < kLevelsAtOnce; ++i) picture = HalvePicture(picture);
    reduced = DownLevels<antiAliasing>(std::min(levels - kLevelsAtOnce, kLevelsAtOnce),
                                       MakeLink(Keep(std::move(reduced), picture)));
  }
  return reduced;
}

// Doubles a reduced picture `levels` times, one level at a time.
template <int planes>
FloatLink<planes> ExpandPicture(unsigned levels, FloatLink<planes> source) {
  if (levels <= kLevelsAtOnce) return UpLevels(levels, std::move(source));
  return UpLevels(kLevelsAtOnce, MakeLink(Keep(ExpandPicture(levels - kLevelsAtOnce, std::move(source)))));
}

// Blurs every plane of a source like a Gaussian. Beyond `picture` the source must repeat its edge.
template <AntiAliasing antiAliasing, class Source>
auto BlurWithSigma(std::shared_ptr<Source> source, const Region& picture, float sigma) {
  const auto [levels, radius] = FindBlurScale(sigma);
  if (levels == 0) return BlurWithRadius(std::move(source), radius);  // codes are blurred as they are
  return ExpandPicture(levels, BlurWithRadius(ReducePicture<antiAliasing>(levels, std::move(source), picture), radius));
}

}  // namespace Pix::Toolbox
