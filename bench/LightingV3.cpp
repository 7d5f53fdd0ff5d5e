/*
 * Times the guided filter with blur on 16-bit samples at radii 50, 12 and 0, over the whole
 * picture, with the radius in the row's name.
 */
#include "Emendo/LightingV3.h"

#include "Bench.h"

namespace {

const Bench Filter(int radius) {
  return {"LightingV3::ApplyFastGuidedFilterWithBlur_throws, radius " + std::to_string(radius), Orv::kSampleType16s,
          Orv::kSampleLayoutY, [radius](const ORVImage& input, ORVImage& output) {
            const Orv::Rect all = input.GetValidRect();
            Orv::LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(input, all, radius, output, all);
          }};
}
const Bench filters[] = {Filter(50), Filter(12), Filter(0)};

}  // namespace
