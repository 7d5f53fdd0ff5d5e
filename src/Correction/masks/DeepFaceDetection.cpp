/*
 * Scales a picture of 16-bit codes to the fixed input size of a face detection model and turns the
 * codes into floats in the same pass.
 */
#include "Emendo/DeepFaceDetection.h"

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/toolbox/Resize.h"
#include "shared/Codes.h"

namespace Orv::DeepFaceDetection {

template <int Variant>
void ResizeAndNormalize(const ORVImage& input, ORVImage& output, float scale) {
  PRECONDITION((output.GetSize() == Orv::DeepFaceDetection::kModelInputSize) &&
               (output.GetValidRect().GetSize() == Orv::DeepFaceDetection::kModelInputSize));
  // Both axes get the same scale, which keeps the proportions; where the scaled picture ends
  // before the output does, zero padding fills the rest.
  const auto source = Pix::Planes<const std::int16_t>(input, Rect::FromSize(input.GetSize()), Pix::Padding::kZero);
  const auto destination = Pix::Planes<float>(output, Rect::FromSize(kModelInputSize));
  const auto resized = Pix::Toolbox::Resize<std::int16_t>(source, scale, scale);
  Pix::ProcessRegion(Pix::Kernel<Pix::F16>(resized, [](const auto& at) { return kPerCode * at(); }), destination);
}

template EMENDO_API decltype(ResizeAndNormalize<2>) ResizeAndNormalize<2>;

}  // namespace Orv::DeepFaceDetection
