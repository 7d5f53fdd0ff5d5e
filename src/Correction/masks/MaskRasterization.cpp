/*
 * Merges a list of rasterized masks into one grey rectangle of the output, scaled to the white of
 * its sample type.
 */
#include "Emendo/MaskRasterization.h"

#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/MaskSampling.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::MaskRasterization {

template <int Variant>
void BlendMasks(const std::list<std::shared_ptr<const RasterizedMask>>& masks, ORVImage& output,
                const Rect& outputRect) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t, float>(output.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto destination = Pix::Grey<T>(output, outputRect);
    const std::vector<MaskSampler> samplers(masks.begin(), masks.end());
    const auto united = Pix::Generate<Pix::F16>([&](const auto& at) {
      Pix::F16 sum = 0.f;
      // The uncovered shares are multiplied: two masks of 0.5 give 1 - 0.5 * 0.5 = 0.75. An empty
      // list leaves the sum at 0.
      for (const MaskSampler& mask : samplers) sum = 1.f - (1.f - mask(at)) * (1.f - sum);
      return sum * kWhite<T>;
    });
    Pix::ProcessRegion(united, destination);
  });
}

template EMENDO_API decltype(BlendMasks<2>) BlendMasks<2>;

}  // namespace Orv::MaskRasterization
