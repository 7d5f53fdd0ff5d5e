/*
 * Measures corrections made early in raw development: vignetting on planar RGB, and moving red and
 * blue between a Bayer mosaic and a smaller colour picture. The two vignetting benches share one
 * function and its tables and differ in a flag.
 */
#include <cmath>

#include "Bench.h"
#include "Emendo/LCA.h"
#include "Emendo/Vignetting.h"
#include "Images.h"

namespace {

constexpr auto kCodes = Orv::kSampleType16s;
constexpr auto kColours = Orv::kSampleLayoutRGB_Planar, kMosaic = Orv::kSampleLayoutY;

// Brightens the corners by two stops.
void CorrectVignetting(const ORVImage& input, const Orv::Rect& rect, bool linear, ORVImage& output) {
  // The gain grows with the square of the index, from 1 at entry 0 to 4 at entry 1023, which is
  // two stops. The ceiling is 4 throughout. The tone curve lifts the middle: entry 16384 holds
  // about 17559, while the last, 32768, holds 32767.
  static const Orv::Lut amplification = MakeTable<float>(1025, [](float i) { return 1 + 3 * (i / 1023) * (i / 1023); }),
                        ceiling = MakeTable<float>(129, [](float) { return 4.f; }),
                        tone = MakeTable<float>(32769, [](float i) { return 32767 * std::pow(i / 32768, 0.9f); });
  // Centre and radius belong to a picture of 6000 x 4000: from its middle to a corner it is the
  // root of 3000² + 2000², about 3606.
  Orv::Vignetting::CorrectVignetting_throws<2>(input, amplification, ceiling, {3000, 2000}, 3606, linear, tone, tone,
                                               rect, output);
}

// A block of 2 x 2 mosaic samples becomes one pixel. With an odd side, the division drops the last
// row or column.
ORVImage HalfSize(const ORVImage& mosaic) { return MakeColour({0, 0, mosaic.GetWidth() / 2, mosaic.GetHeight() / 2}); }

const Bench benches[] = {
    {"Vignetting::CorrectVignetting", kCodes, kColours,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       CorrectVignetting(input, rect, true, output);
     }},
    {"Vignetting::CorrectVignetting, toned", kCodes, kColours,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       CorrectVignetting(input, rect, false, output);
     }},
    {"LCA::CopyRedAndBlueFromCFA", kCodes, kMosaic,
     [](const ORVImage& input, ORVImage&) {
       // Written by the call and therefore not const, while the copy back below only reads a
       // picture of its own.
       static ORVImage picture = HalfSize(input);
       Orv::LCA::CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>(input, Orv::kBayerRGGB, 2, 16384, picture);
     }},
    {"LCA::CopyRedAndBlueToCFA", kCodes, kMosaic,
     [](const ORVImage& input, ORVImage& output) {
       static const ORVImage picture = HalfSize(input);
       Orv::LCA::UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>(picture, 2, 16384, Orv::kBayerRGGB, output);
     }},
};

}  // namespace
