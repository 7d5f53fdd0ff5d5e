#include "Emendo/BlurMultiscale.h"

#include <cmath>

#include "pix/ImageNodes.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Pyramid.h"

namespace Orv::BlurMultiscale {

namespace {

// A sigma beyond 10^8 leaves a radius that the blur refuses.
constexpr unsigned kMaxLevels = 28;

struct Scale {
  unsigned levels;  // halvings before the blur
  float radius;     // of the blur that is left to do then
};

// Halving and doubling blur as well; what they contribute is taken off at each level.
Scale FindScale(float sigma) {
  Scale scale{0, (sigma + sigma) * sigma};
  for (; scale.radius > 8 && scale.levels < kMaxLevels; ++scale.levels) scale.radius = scale.radius * 0.25f - 0.75f;
  return scale;
}

// One run halves at most this often: what a run reads around the picture doubles with each level.
constexpr unsigned kLevelsAtOnce = 4;

// The picture that many levels down, with as much around it as still differs from its edge.
ORVImage Reduce(const ORVImage& image) {
  auto [left, top, right, bottom] = Pix::ToRegion(image.GetValidRect());
  for (unsigned i = 0; i < kLevelsAtOnce; ++i) {
    left = (left >> 1) - 1, top = (top >> 1) - 1;
    right = ((right + 1) >> 1) + 1, bottom = ((bottom + 1) >> 1) + 1;
  }
  const Rect rect = Pix::ToRect({left, top, right, bottom});
  ORVImage reduced;
  PRECONDITION(ORVImage_Create(&reduced, rect.GetSize(), kSampleType32f, kSampleLayoutY, &rect));
  const auto source = Pix::InChannel<float>(image, 0, image.GetValidRect());
  Pix::ProcessRegion(Pix::Toolbox::DownLevels<Pix::Toolbox::AntiAliasing::kOn>(kLevelsAtOnce, source),
                     Pix::OutChannel<float>(reduced, 0, rect));
  return reduced;
}

}  // namespace

template <int Variant>
void ApplyBlurMultiscale(const ORVImage& input, float sigma, ORVImage& output) {
  const auto [levels, radius] = FindScale(sigma);
  ORVImage picture = input;
  unsigned levelsLeft = levels;
  for (; levelsLeft > kLevelsAtOnce; levelsLeft -= kLevelsAtOnce) picture = Reduce(picture);
  const auto source = Pix::InChannel<float>(picture, 0, picture.GetValidRect());
  const auto reduced = Pix::Toolbox::DownLevels<Pix::Toolbox::AntiAliasing::kOn>(levelsLeft, source);
  const auto blurred = Pix::Toolbox::UpLevels(levels, Pix::Toolbox::BlurWithRadius(reduced, radius));
  const auto destination = Pix::OutChannel<float>(output, 0, output.GetValidRect());
  Pix::ProcessRegion(blurred, destination);
}

template <int Variant>
Rect InflateROIForBlurMultiscale(const Rect& outputRect, float sigma) {
  const auto [levels, radius] = FindScale(sigma);
  const int reach = int(std::fmin(std::ceil(radius), 8.f));
  auto [left, top, right, bottom] = Pix::ToRegion(outputRect);
  // The pixels that each doubling, the blur and each halving read.
  for (unsigned i = 0; i < levels; ++i) {
    left = (left - 1) >> 1, top = (top - 1) >> 1;
    right = (right >> 1) + 1, bottom = (bottom >> 1) + 1;
  }
  left -= reach, top -= reach, right += reach, bottom += reach;
  for (unsigned i = 0; i < levels; ++i) {
    left = 2 * left - 1, top = 2 * top - 1;
    right = 2 * right + 1, bottom = 2 * bottom + 1;
  }
  return Pix::ToRect({left, top, right, bottom});
}

template EMENDO_API void ApplyBlurMultiscale<2>(const ORVImage&, float, ORVImage&);
template EMENDO_API Rect InflateROIForBlurMultiscale<2>(const Rect&, float);

}  // namespace Orv::BlurMultiscale
