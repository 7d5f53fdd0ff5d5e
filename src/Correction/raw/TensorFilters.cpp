/*
 * Softens or sharpens planar pictures of 16-bit codes with a small separable blur. Both entry
 * points check the weight, build a lazy chain of kernels over the source, and compute only when
 * ProcessRegion pulls that chain into the output. Sharpening zips the source with its own blur and
 * pushes each pixel away from it.
 */
#include "Emendo/DeepRaw2RGB.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Axis.h"
#include "shared/Codes.h"

namespace Orv::DeepRaw2RGB {

namespace {

using Pix::F16;
using Pix::Toolbox::Axis;

template <Axis axis, class Source>
auto BlurAlong(const Source& source, float centerWeight, bool staysInRange) {
  // The two neighbours share what the centre leaves over, so the weights add up to 1 and flat
  // areas keep their value: 0.5 gives 0.25, 0.5, 0.25. The margin of 1 lets the kernel read one
  // pixel beyond on either side.
  return Pix::Kernel<F16, {.margin = Pix::Toolbox::Reach<axis>(1)}>(
      source, Pix::PerPlane([center = centerWeight, side = (1 - centerWeight) * 0.5f, staysInRange](const auto& at) {
        const F16 blurred =
            Pix::Toolbox::Along<axis>(at, -1) * side + at() * center + Pix::Toolbox::Along<axis>(at, 1) * side;
        return staysInRange ? Clamp(blurred, 0.f, kWhite<>) : blurred;
      }));
}

template <class Source>
auto Blur(const Source& source, float centerWeight, bool staysInRange) {
  return BlurAlong<Axis::kHorizontal>(BlurAlong<Axis::kVertical>(source, centerWeight, staysInRange), centerWeight,
                                      staysInRange);
}

void CheckWeight(float centerWeight) {
  // Above 1 the side weights would turn negative.
  PRECONDITION(centerWeight <= 1.f);
  // At 1/3 all three weights are equal, so above it the centre always counts most.
  PRECONDITION(centerWeight > 1.f / 3.f);
}

}  // namespace

template <int Variant>
void ApplySmooth_throws(const ORVImage& input, const Rect& inputRect, float centerWeight, ORVImage& output,
                        const Rect& outputRect) {
  CheckWeight(centerWeight);
  const auto source = Pix::Planes<const std::int16_t>(input, inputRect);
  Pix::ProcessRegion(Blur(source, centerWeight, true), Pix::Planes<std::int16_t>(output, outputRect));
}

template <int Variant>
void ApplyUnsharpMask_throws(const ORVImage& input, const Rect& inputRect, float centerWeight,
                             float amplificationFactor, ORVImage& output, const Rect& outputRect) {
  CheckWeight(centerWeight);
  PRECONDITION(amplificationFactor >= 0.f);
  const auto source = Pix::Planes<const std::int16_t>(input, inputRect);
  // The blur is not clamped here, as the difference needs its true value; only the result is. With
  // factor 0.5, colour 1000 and blur 900 become 1050. Factor 0 leaves just the clamped source.
  const auto sharpened =
      Pix::Kernel<F16>(Pix::Zip(source, Blur(source, centerWeight, false)), [amplificationFactor](const auto& at) {
        const auto [color, blurred] = at();
        return Pix::Clamp(amplificationFactor * (color - blurred) + color, 0.f, kWhite<>);
      });
  Pix::ProcessRegion(sharpened, Pix::Planes<std::int16_t>(output, outputRect));
}

template EMENDO_API decltype(ApplySmooth_throws<2>) ApplySmooth_throws<2>;
template EMENDO_API decltype(ApplyUnsharpMask_throws<2>) ApplyUnsharpMask_throws<2>;

}  // namespace Orv::DeepRaw2RGB
