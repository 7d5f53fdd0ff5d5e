/*
 * Times kernels that work on float tiles, two of them sums over four planes, by calling them
 * through the helpers that take images and a rectangle.
 */
#include "Bench.h"
#include "LibVeyMirel/FloatTile.h"

namespace {

Bench::Correction Sum(TileSum sum, Orv::SampleLayout layout) {
  return [=](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
    static ORVImage output;
    // Both sums share this static, so it is made anew when the layout changes. That happens in the
    // whole-picture run, before tiles use it.
    if (output.GetSampleLayout() != layout) output = MakeImage(input.GetValidRect(), Orv::kSampleType32f, layout);
    SumPlanes(sum, input, rect, output);
  };
}

constexpr Orv::SampleType kFloat = Orv::kSampleType32f;
constexpr Orv::SampleLayout kFourPlanes = Orv::kSampleLayoutRGBA_Planar;
const Bench benches[] = {
    {"vwave_sum_grayscale", kFloat, kFourPlanes, Sum(vey::mirel::vwave_sum_grayscale<2>, Orv::kSampleLayoutY)},
    {"vwave_sum_cb", kFloat, kFourPlanes, Sum(vey::mirel::vwave_sum_cb<2>, kInterleavedRGB)},
    {"csPowerThreeChannels", kFloat, kInterleavedRGB, Power},
};

}  // namespace
