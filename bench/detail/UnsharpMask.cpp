/*
 * Runs unsharp masking on planar 16-bit RGB, with sigmas from 0.5 to 300 and an empty list of
 * masks, and once more with two masks that bring in a second sigma.
 */
#include "Emendo/UnsharpMask.h"

#include "Bench.h"
#include "Images.h"

namespace {

Bench::Correction Sharpen(float sigma) {
  return [sigma](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
    Orv::UnsharpMask::ApplyUnsharpMask<2>(input, true, sigma, 0, 1, 0.2f, 2, {}, input.GetValidRect(), rect, output);
  };
}
void SharpenThroughMasks(const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
  // Built in the first call and kept, so later calls do not pay for the masks. They overlap where
  // x and y both run from 1000 to 3000, so that area meets two masks of opposite sign. The dot in
  // 100. makes the division a floating one: a sum of 2055 leaves 55 and gives 0.55, not 0.
  static const std::vector<Orv::MaskWithParams<float>> masks{
      {MakeMask({1000, 1000, 4000, 2000}, 0, [](int x, int y) { return (x + y) % 100 / 100.; }), 1},
      {MakeMask({0, 0, 3000, 4000}, 0.5f, [](int x, int y) { return (x + y) % 200 / 200.; }), -0.5f}};
  Orv::UnsharpMask::ApplyUnsharpMask<2>(input, true, 2, 20, 1, 0.2f, 2, masks, input.GetValidRect(), rect, output);
}

const Bench benches[] = {
    {"ApplyUnsharpMask, sigma 0.5", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Sharpen(0.5f)},
    {"ApplyUnsharpMask, sigma 2", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Sharpen(2)},
    {"ApplyUnsharpMask, sigma 20", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Sharpen(20)},
    {"ApplyUnsharpMask, sigma 300", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Sharpen(300)},
    {"ApplyUnsharpMask, sigma 2, and 20 through masks", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     SharpenThroughMasks},
};

}  // namespace
