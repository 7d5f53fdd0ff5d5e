/*
 * Runs a convolution over planar RGB at radii 1, 2 and 5, the largest in both 16-bit and 8-bit
 * samples so that the two can be compared.
 */
#include "Emendo/Sample.h"

#include "Bench.h"

namespace {

Bench::Correction BoxMean(int radius) {
  // Captured by value, because the parameter is gone when the returned callable runs.
  return [radius](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
    Orv::Sample::ApplyConvolution_throws<2>(input, output, input.GetValidRect(), rect, 1, radius);
  };
}

const Bench benches[] = {
    {"ApplyConvolution_throws, radius 1", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, BoxMean(1)},
    {"ApplyConvolution_throws, radius 2", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, BoxMean(2)},
    {"ApplyConvolution_throws, radius 5", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, BoxMean(5)},
    {"ApplyConvolution_throws, radius 5, bytes", Orv::kSampleType8u, Orv::kSampleLayoutRGB_Planar, BoxMean(5)},
};

}  // namespace
