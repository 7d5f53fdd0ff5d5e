#include "Emendo/UnsharpMask.h"

#include <cmath>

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
    if (radius > 0) slope_ = cornerOffset / radius;
  }

  template <class At>
  F16 operator()(const At& at) const {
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
  const bool hasMasks = !masks.empty();
  std::vector<Pix::FloatLink<3>> blurs;
  const auto addBlur = [&](float sigma) {
    using Pix::Toolbox::AntiAliasing, Pix::Toolbox::BlurWithSigma;
    blurs.push_back(BlurWithSigma<AntiAliasing::kOn>(source, Pix::ToRegion(inputRect), sigma));
  };
  if (isGlobalUSM) addBlur(globalSigma);
  if (hasMasks) addBlur(localSigma);

  // Amounts are computed beforehand: all else of a pixel would wait for its square root.
  std::vector<Pix::FloatLink<>> amounts;
  const auto addAmount = [&](const auto& amountAt) { amounts.push_back(Pix::MakeLink(Pix::Generate<F16>(amountAt))); };
  if (isGlobalUSM) addAmount(RadialAmount(input.GetSize(), globalAmount, cornerAmountOffset));
  if (hasMasks) addAmount([masks = SampleMasks(masks)](const auto& at) { return AddLocal(0.f, masks, at); });

  const int local = isGlobalUSM ? 1 : 0;  // the place of the masked blur and its amount
  const float noise = globalAmount < 0 ? 0.f : threshold * (kWhite<> / 255);
  const auto all = Pix::Zip(source, Pix::Zip(blurs), Pix::Zip(amounts));
  const auto sharpened = Pix::Kernel<F16>(all, [=](const auto& at) {
    const Color color = Plane<0>(at);
    const auto blurred = Plane<1>(at);
    const auto amount = Plane<2>(at);
    const auto detail = [&](int i) { return amount(i) * (color - blurred(i)); };
    Color result = color;
    if (isGlobalUSM) result = result + RemoveNoise(detail(0), noise);
    if (hasMasks) result = result + detail(local);
    return Clamp(result, 0.f, kWhite<>);
  });
  Pix::ProcessRegion(sharpened, Pix::Planes<std::int16_t>(output, outputRect));
}

template EMENDO_API decltype(ApplyUnsharpMask<2>) ApplyUnsharpMask<2>;

}  // namespace Orv::UnsharpMask
