/*
 * Sharpens a colour picture by adding detail to it, which is its difference from a blurred copy
 * times an amount. The global detail has an amount that depends on the distance from the centre,
 * and it is freed from noise; the local detail takes its amount from masks. Either can be missing:
 * those in use are put into a list, and a last kernel adds the whole list to the source and clamps
 * the result.
 */
#include "Emendo/UnsharpMask.h"

#include <cmath>
#include <functional>

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/toolbox/MultiscaleBlur.h"
#include "shared/Codes.h"
#include "shared/MaskSampling.h"

namespace Orv::UnsharpMask {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

// Grows from the centre of an image to its corners.
class RadialAmount {
 public:
  RadialAmount(const Size& image, float atCentre, float cornerOffset)
      : centreX_(float(image.GetWidth() - 1) * 0.5f),
        centreY_(float(image.GetHeight() - 1) * 0.5f),
        atCentre_(atCentre) {
    const float radius = std::sqrt(centreY_ * centreY_ + centreX_ * centreX_);
    // An image of a single pixel has no radius, and its slope stays 0.
    if (radius > 0) slope_ = cornerOffset / radius;
  }

  template <class At>
  F16 operator()(const At& at) const {
    // Without a slope the root is spared. With 1 at the centre, an offset of 0.5 and corners 1000
    // pixels away, a pixel at a distance of 400 gets 400 * 0.0005 + 1 = 1.2.
    if (slope_ == 0) return atCentre_;
    const F16 dx = at.x() - centreX_, dy = at.y() - centreY_;
    return Sqrt(dx * dx + dy * dy) * slope_ + atCentre_;
  }

 private:
  float centreX_, centreY_, atCentre_, slope_ = 0;
};

// Takes the threshold off all detail, and leaves nothing of pixels that are below it on average.
Color RemoveNoise(const Color& detail, float threshold) {
  const auto isDetail = Abs(detail[0]) + Abs(detail[1]) + Abs(detail[2]) >= threshold * 3;
  return Pix::PerChannel(detail, [&](const F16& value) {
    // A threshold of 10 makes 25 a 15 and -4 a 0. A negative one strengthens detail instead: -10
    // makes 25 a 35 and -25 a -35, and every pixel then passes as detail.
    const F16 noise = threshold >= 0 ? Clamp(value, -threshold, threshold)
                                     : Select(value > 0.f, threshold, Select(value < 0.f, -threshold, 0.f));
    return Select(isDetail, value - noise, 0.f);
  });
}

}  // namespace

template <int Variant>
void ApplyUnsharpMask(const ORVImage& input, bool isGlobalUSM, float globalSigma, float localSigma, float globalAmount,
                      float cornerAmountOffset, float threshold, const std::vector<MaskWithParams<float>>& masks,
                      const Rect& inputRect, const Rect& outputRect, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, inputRect);
  std::vector<Pix::FloatLink<3>> details;
  // What a blur takes away, times the amount at each pixel.
  const auto addDetail = [&](float sigma, const auto& amountAt, const auto& finish) {
    using Pix::Toolbox::AntiAliasing, Pix::Toolbox::BlurWithSigma;
    const auto blurred = BlurWithSigma<AntiAliasing::kOn>(source, Pix::ToRegion(inputRect), sigma);
    // The kernel lives on in the list after this call, so it holds copies of the amount and of the
    // last step.
    details.push_back(Pix::MakeLink(Pix::Kernel<F16>(Pix::Zip(source, blurred), [amountAt, finish](const auto& at) {
      const auto [color, blur] = at();
      return finish(amountAt(at) * (color - blur));
    })));
  };
  // The threshold is given on a scale where white is 255. It is compared with detail that already
  // has its amount, and a negative amount goes without it.
  const float noise = globalAmount < 0 ? 0.f : threshold * (kWhite<> / 255);
  if (isGlobalUSM)
    addDetail(globalSigma, RadialAmount(input.GetSize(), globalAmount, cornerAmountOffset),
              [noise](const Color& detail) { return RemoveNoise(detail, noise); });
  const auto localAmount = [masks = SampleMasks(masks)](const auto& at) { return AddLocal(0.f, masks, at); };
  if (!masks.empty()) addDetail(localSigma, localAmount, std::identity());

  const auto sharpened =
      Pix::Kernel<F16>(Pix::Zip(source, Pix::Zip(details)), [count = details.size()](const auto& at) {
        Color color = Plane<0>(at);
        const auto detail = Plane<1>(at);
        // With an empty list the source passes through, clamped.
        for (std::size_t i = 0; i < count; ++i) color = color + detail(i);
        return Clamp(color, 0.f, kWhite<>);
      });
  Pix::ProcessRegion(sharpened, Pix::Planes<std::int16_t>(output, outputRect));
}

template EMENDO_API decltype(ApplyUnsharpMask<2>) ApplyUnsharpMask<2>;

}  // namespace Orv::UnsharpMask
