#include "Emendo/Halation.h"

#include <cmath>
#include <stdexcept>

#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Extremes.h"
#include "pix/toolbox/MultiscaleBlur.h"
#include "shared/Codes.h"
#include "shared/HueMath.h"

namespace Orv::Halation {

namespace {

using Pix::F16;
using Pix::FloatLink;
using Color = Pix::RGB<F16>;
using Pix::Toolbox::Axis;

constexpr auto kMeans = Pix::Toolbox::AntiAliasing::kOff;
constexpr int kFarthestStep = 16;  // that lights are widened by at one size of the picture

// How much brighter than the threshold each pixel is; white where no channel has detail left.
FloatLink<> FindHighlights(FloatLink<3> picture, float threshold) {
  const float start = kWhite<> * threshold, gain = 1 / std::max(kWhite<> - start, 1.f);
  const float excessWeight = std::pow(threshold, 10.f);
  return Pix::MakeLink(Pix::Kernel<F16>(std::move(picture), [=](const auto& at) {
    const Color color = at();
    const auto [r, g, b] = color;
    const F16 light = 0.299f * r + 0.587f * g + 0.114f * b, excess = Max(light - start, 0.f);
    const F16 part = Min(excess * gain, 1.f);
    const F16 highlight = (light * (1 - excessWeight) + excess * excessWeight) * (part * part * part);
    return Select(Lowest(color) >= kWhite<>, kWhite<>, highlight);
  }));
}

// Doubles the picture `levels` times and widens its lights by the last bits of the radius, each at its own level.
FloatLink<> Enlarge(unsigned levels, FloatLink<> picture, int radius) {
  return Pix::Toolbox::ExpandPicture(levels, std::move(picture), [radius](const FloatLink<>& doubled, unsigned level) {
    return radius >> level & 1 ? Pix::MakeLink(Pix::Toolbox::Max2D<1>(doubled)) : doubled;
  });
}

// The largest of each pixel and those a step before and after it.
template <Axis axis, class Source>
auto Spread(std::shared_ptr<Source> lights, int step) {
  using namespace Pix::Toolbox;
  const auto largest = [step](const auto& at) { return Max(Max(Along<axis>(at, -step), at()), Along<axis>(at, step)); };
  return Pix::Kernel<F16, {.margin = Reach<axis>(9)}>(std::move(lights), largest, Reach<axis>(step));
}

// Widens the lights by a radius in pixels, most of it where the picture is so small that few are left to go.
FloatLink<> Widen(FloatLink<> lights, const Pix::Region& picture, int radius) {
  unsigned levels = 0;
  for (; radius >> levels > kFarthestStep; ++levels)
    lights = Pix::MakeLink(Pix::Toolbox::MaxPool2x2(std::move(lights)));
  if (levels > 0) lights = Pix::MakeLink(Pix::Keep(std::move(lights), Pix::Toolbox::HalvePicture(levels, picture)));
  const int wanted = radius >> levels;
  for (int reach = 0; reach < wanted;) {  // by 1, 3 and 9: a step leaves no gap between what is as wide already
    const int step = std::min(2 * reach + 1, wanted - reach);
    lights = Pix::MakeLink(Spread<Axis::kHorizontal>(Spread<Axis::kVertical>(std::move(lights), step), step));
    reach += step;
  }
  return Enlarge(levels, std::move(lights), radius);
}

Color AddLight(const Color& color, const F16& amount, const Color& light, float strength) {
  return Clamp(strength * (amount * light) + color, 0.f, kWhite<>);
}

}  // namespace

template <int Variant>
void ApplyHalation_throws(const ORVImage& input, const Rect& inputRect, const Rect& outputRect, float strength,
                          int haloRadius, float threshold, int levels, std::optional<int> hue, float boost,
                          float maskSigma, float colorSigma, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, inputRect);
  const auto destination = Pix::Planes<std::int16_t>(output, outputRect);
  if (levels < 0) throw std::length_error("vector<bool> too long");
  PRECONDITION(levels <= 31 && "Too many levels.");

  const Pix::Region all = Pix::ToRegion(inputRect), picture = Pix::Toolbox::HalvePicture(levels, all);
  const float scale = std::ldexp(1.f, -levels);
  // Lights as wide as the picture and all that a blur sees around it grow no further.
  const int radius = int(std::min<std::int64_t>(haloRadius >> levels, picture.GetWidth() + picture.GetHeight() + 4096));

  // Wide halos take several runs, which all read the halved picture. Halved once, it is quicker made again than kept.
  const auto halved = Pix::Toolbox::ReducePicture<kMeans>(levels, source, all);
  const auto small = levels > 1 && radius > kFarthestStep ? Pix::MakeLink(Pix::Keep(halved, picture)) : halved;

  const auto highlights = FindHighlights(small, threshold);
  const auto ring = Pix::Kernel<F16>(Pix::Zip(Widen(highlights, picture, radius), highlights), [](const auto& at) {
    const auto [widened, highlight] = at();
    return Max(widened - highlight, 0.f);
  });
  const std::int64_t reach = 2 * std::max(radius, 0);
  const Pix::Region lit{picture.x0 - reach, picture.y0 - reach, picture.x1 + reach, picture.y1 + reach};
  const auto mask = Enlarge(levels, Pix::Toolbox::BlurWithSigma<kMeans>(ring, lit, scale * maskSigma), haloRadius);

  const auto blurColors = [&](const auto& colors) {
    using namespace Pix::Toolbox;
    return ExpandPicture(levels, BlurWithSigma<kMeans>(colors, picture, scale * colorSigma));
  };

  if (hue) {
    const auto brightest = Pix::Kernel<F16>(small, [boost](const auto& at) { return Highest(at()) * boost; });
    const auto glowing = Pix::Kernel<F16>(Pix::Zip(source, mask, blurColors(brightest)),
                                          [strength, pure = GetPureColor(F16(float(*hue)))](const auto& at) {
                                            const auto [color, ringed, brightness] = at();
                                            return AddLight(color, kPerCode * ringed * brightness, pure, strength);
                                          });
    Pix::ProcessRegion(glowing, destination);
  } else {
    const auto glowing = Pix::Kernel<F16>(Pix::Zip(source, mask, blurColors(small)), [strength](const auto& at) {
      const auto [color, ringed, colors] = at();
      return AddLight(color, kPerCode * ringed, colors, strength);
    });
    Pix::ProcessRegion(glowing, destination);
  }
}

template EMENDO_API decltype(ApplyHalation_throws<2>) ApplyHalation_throws<2>;

}  // namespace Orv::Halation
