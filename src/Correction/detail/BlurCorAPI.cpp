/*
 * Sharpens a grey picture of 16-bit codes: the source is blurred with a radius, and what the blur
 * takes away is added to the source once more, times an amount.
 */
#include "Emendo/BlurCorAPI.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "shared/Codes.h"

namespace Orv::BlurCorAPI {

namespace {

template <class Source, class Blurred>
auto Sharpen(const std::shared_ptr<Source>& source, const std::shared_ptr<Blurred>& blurred, float amount) {
  const float low = amount == 0 ? -32768.f : 0.f;  // an unchanged picture keeps its negative codes
  return Pix::Kernel<Pix::F16>(Pix::Zip(source, blurred), [amount, low](const auto& at) {
    const auto [value, blur] = at();
    // With an amount of 0.5, a value of 1000 over a blur of 800 becomes 200 * 0.5 + 1000 = 1100.
    return Clamp((value - blur) * amount + value, low, kWhite<>);
  });
}

}  // namespace

template <int Variant>
void ApplySharpen_throws(const ORVImage& input, const Rect& validRect, const SharpnessParameters& parameters,
                         const Rect& outputRect, ORVImage& output) {
  const auto source = Pix::Grey<const std::int16_t>(input, validRect);
  const auto destination = Pix::Grey<std::int16_t>(output, outputRect);
  const auto blurred = Pix::Toolbox::BlurWithRadius(source, parameters.radius);
  Pix::ProcessRegion(Sharpen(source, blurred, parameters.amount), destination);
}

template EMENDO_API decltype(ApplySharpen_throws<2>) ApplySharpen_throws<2>;

}  // namespace Orv::BlurCorAPI
