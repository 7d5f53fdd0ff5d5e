#include "Emendo/Inpainting.h"

#include "OrvFramework/PixelData.h"
#include "pix/Images.h"
#include "shared/ImageNet.h"

namespace Orv::Inpainting {

template <int Variant>
void NormalizeImageByImageNetMeanAndStd(const ORVImage& input, ORVImage& output) {
  PRECONDITION(input.GetSize() == output.GetSize());
  PRECONDITION(CheckPixelDataTypesLayouts(input, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}));
  const Rect all = Rect::FromSize(input.GetSize());
  const auto source = Pix::Planes<const std::int16_t>(input, all);
  const auto destination = Pix::Planes<float>(output, all);
  Pix::ProcessRegion(NormalizeLikeImageNet(source), destination);
}

template EMENDO_API decltype(NormalizeImageByImageNetMeanAndStd<2>) NormalizeImageByImageNetMeanAndStd<2>;

}  // namespace Orv::Inpainting
