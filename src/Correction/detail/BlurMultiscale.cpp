#include "Emendo/BlurMultiscale.h"

#include <algorithm>
#include <cmath>

#include "pix/Images.h"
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

// The part of the input that an output needs: what each doubling, the blur and each halving read.
Pix::Region FindInput(const Pix::Region& output, const Scale& scale) {
  const int reach = int(std::fmin(std::ceil(scale.radius), 8.f));
  auto [left, top, right, bottom] = output;
  for (unsigned i = 0; i < scale.levels; ++i) {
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

// What a picture has of a region; where that is nothing, the nearest pixels, which go on as its edge.
Pix::Region Clip(const Pix::Region& region, const Pix::Region& picture) {
  const std::int64_t left = std::max(picture.x0, std::min(region.x0, picture.x1 - 1));
  const std::int64_t top = std::max(picture.y0, std::min(region.y0, picture.y1 - 1));
  return {left, top, std::min(picture.x1, std::max(region.x1, left + 1)),
          std::min(picture.y1, std::max(region.y1, top + 1))};
}

// One run halves at most this often: what a run reads around the picture doubles with each level.
constexpr unsigned kLevelsAtOnce = 4;

// A part of the picture that many levels down, with as much around it as still differs from its edge.
ORVImage Reduce(const ORVImage& image, const Rect& part) {
  auto [left, top, right, bottom] = Pix::ToRegion(part);
  for (unsigned i = 0; i < kLevelsAtOnce; ++i) {
    left = (left >> 1) - 1, top = (top >> 1) - 1;
    right = ((right + 1) >> 1) + 1, bottom = ((bottom + 1) >> 1) + 1;
  }
  const Rect rect = Pix::ToRect({left, top, right, bottom});
  ORVImage reduced;
  PRECONDITION(ORVImage_Create(&reduced, rect.GetSize(), kSampleType32f, kSampleLayoutY, &rect));
  const auto source = Pix::Grey<const float>(image, part);
  Pix::ProcessRegion(Pix::Toolbox::DownLevels<Pix::Toolbox::AntiAliasing::kOn>(kLevelsAtOnce, source),
                     Pix::Grey<float>(reduced, rect));
  return reduced;
}

}  // namespace

template <int Variant>
void ApplyBlurMultiscale(const ORVImage& input, float sigma, ORVImage& output) {
  const Scale scale = FindScale(sigma);
  const Pix::Region needed = FindInput(Pix::ToRegion(output.GetValidRect()), scale);
  ORVImage picture = input;
  Rect part = Pix::ToRect(Clip(needed, Pix::ToRegion(input.GetValidRect())));
  unsigned levelsLeft = scale.levels;
  for (; levelsLeft > kLevelsAtOnce; levelsLeft -= kLevelsAtOnce) {
    picture = Reduce(picture, part);
    part = picture.GetValidRect();
  }
  const auto source = Pix::Grey<const float>(picture, part);
  const auto reduced = Pix::Toolbox::DownLevels<Pix::Toolbox::AntiAliasing::kOn>(levelsLeft, source);
  const auto blurred = Pix::Toolbox::UpLevels(scale.levels, Pix::Toolbox::BlurWithRadius(reduced, scale.radius));
  const auto destination = Pix::Grey<float>(output, output.GetValidRect());
  Pix::ProcessRegion(blurred, destination);
}

template <int Variant>
Rect InflateROIForBlurMultiscale(const Rect& outputRect, float sigma) {
  return Pix::ToRect(FindInput(Pix::ToRegion(outputRect), FindScale(sigma)));
}

template EMENDO_API decltype(ApplyBlurMultiscale<2>) ApplyBlurMultiscale<2>;
template EMENDO_API decltype(InflateROIForBlurMultiscale<2>) InflateROIForBlurMultiscale<2>;

}  // namespace Orv::BlurMultiscale
