/*
 * Puts two grey-image operations on the bench: sharpening of 16-bit codes and multiscale blur of
 * floats, each at several strengths. Small factories capture the one value that varies and return
 * a callable for the table at the end. The tile case is a plain function instead, since its sigma
 * and rectangle are fixed.
 */
#include "Bench.h"
#include "Emendo/BlurCorAPI.h"
#include "Emendo/BlurMultiscale.h"
#include "Images.h"

namespace {

Bench::Correction Sharpen(float radius) {
  return [radius](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
    Orv::BlurCorAPI::ApplySharpen_throws<2>(input, input.GetValidRect(), {.radius = radius, .amount = 1}, rect, output);
  };
}
Bench::WholeCorrection Blur(float sigma) {
  return [sigma](const ORVImage& input, ORVImage& output) {
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(input, sigma, output);
  };
}
// Hosts that work in tiles pay for what a tile needs, not for the picture around it.
void BlurTile(const ORVImage& input, ORVImage&) {
  const Orv::Rect part(3000, 2000, 256, 256);
  // Made anew in each call, so creating the tile is part of the measured work. The input has to
  // reach 3256 x 2256 pixels to contain it.
  ORVImage tile = MakeGrey(part, Orv::kSampleType32f);
  Orv::BlurMultiscale::ApplyBlurMultiscale<2>(input, 50, tile);
}

const Bench benches[] = {
    {"ApplySharpen_throws, radius 2", Orv::kSampleType16s, Orv::kSampleLayoutY, Sharpen(2)},
    {"ApplySharpen_throws, radius 9", Orv::kSampleType16s, Orv::kSampleLayoutY, Sharpen(9)},
    {"ApplyBlurMultiscale, sigma 2", Orv::kSampleType32f, Orv::kSampleLayoutY, Blur(2)},
    {"ApplyBlurMultiscale, sigma 10", Orv::kSampleType32f, Orv::kSampleLayoutY, Blur(10)},
    {"ApplyBlurMultiscale, sigma 50", Orv::kSampleType32f, Orv::kSampleLayoutY, Blur(50)},
    {"ApplyBlurMultiscale, sigma 50, a tile of 256 x 256", Orv::kSampleType32f, Orv::kSampleLayoutY, BlurTile},
};

}  // namespace
