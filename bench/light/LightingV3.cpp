/*
 * Measures the lighting correction in parts and as a whole: the guided filter on grey codes, the
 * gain applied from a luminance image, all steps in one call, and the gain computed through tone
 * curves. The helpers build tables with one entry for each code from 0 to 32767. Tables and
 * luminance are static in the callables, so the first call makes them and later ones only read
 * them.
 */
#include "Emendo/LightingV3.h"

#include <cmath>
#include <numeric>

#include "Bench.h"

using namespace Orv;

namespace {

Bench Filter(int radius) {
  return {"LightingV3::ApplyFastGuidedFilterWithBlur_throws, radius " + std::to_string(radius), kSampleType16s,
          kSampleLayoutY, [radius](const ORVImage& input, const Rect& rect, ORVImage& output) {
            LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(input, input.GetValidRect(), radius, output, rect);
          }};
}
// The slowest radius is the largest one at which the filter works at full size.
const Bench filters[] = {Filter(50), Filter(12)};

// Up to three times as bright in the shadows.
std::vector<float> ShadowGains() {
  std::vector<float> gains(32768);
  // The gain falls from 3 at code 0 to about 1.74 at 6000 and 1.01 at 32767. The cast comes before
  // the division, which would otherwise drop the fraction.
  for (int i = 0; i < 32768; ++i) gains[i] = 1 + 2 * std::exp(float(-i) / 6000);
  return gains;
}

// Each code maps to itself. Used as a tone curve, this leaves the luminance as the weights give
// it.
std::vector<int> AllCodes() {
  std::vector<int> codes(32768);
  std::iota(codes.begin(), codes.end(), 0);
  return codes;
}

// The weights add up to 1, so a grey pixel keeps its code as luminance. The table of codes is
// handed over as a raw pointer and must live until the call returns.
ORVImage Luminance(const ORVImage& picture) {
  const std::vector<int> codes = AllCodes();
  ORVImage luminance;
  ORVImage_Create(&luminance, picture.GetSize(), kSampleType16s, kSampleLayoutY);
  LightingV3::ComputeLuminanceAndApplyTC_throws<2>(picture, picture.GetValidRect(), {0.3f, 0.59f, 0.11f}, codes.data(),
                                                   luminance);
  return luminance;
}

const Bench gain("LightingV3::ApplyGain_throws", kSampleType16s, kSampleLayoutRGB_Planar,
                 [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                   static const std::vector<float> gains = ShadowGains();
                   // Taken from the first input and then reused, so that later calls measure the
                   // gain without the luminance step.
                   static const ORVImage luminance = Luminance(input);
                   LightingV3::ApplyGain_throws<2>(input, luminance, rect, gains.data(), nullptr, nullptr, output);
                 });

std::shared_ptr<ORVTileImage> MakeTileImage(const Size& size) {
  ORVImage image;
  ORVImage_Create(&image, size, kSampleType16s, kSampleLayoutY);
  return std::make_shared<ORVTileImage>(image);
}

// All three steps, as hosts call them.
const Bench lighting("LightingV3::ApplyGlobalLightingV3_throws, radius 50", kSampleType16s, kSampleLayoutRGB_Planar,
                     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                       static const std::vector<float> gains = ShadowGains();
                       static const std::vector<int> codes = AllCodes();
                       // Not const, unlike the tables above: it stays between calls, so whatever
                       // one call leaves in the masks is there for the next.
                       static LightingV3Mask kept(MakeTileImage(input.GetSize()), MakeTileImage(input.GetSize()));
                       LightingV3::ApplyGlobalLightingV3_throws<2>(input, input.GetValidRect(), rect,
                                                                   {0.3f, 0.59f, 0.11f}, codes.data(), 50, gains.data(),
                                                                   nullptr, nullptr, kept, output);
                     });

// A power curve over the codes, scaled so that 0 and 32767 stay where they are. With an exponent
// of 0.5, code 8192 goes to about 16384; with 1, codes keep their values. The table can start
// uninitialised because the loop writes all 32768 entries.
Lut Curve(float exponent) {
  Lut curve(kSampleType32f, 32768, Lut::kLutInitNone);
  for (int i = 0; i < 32768; ++i) curve.BufferAs<float>()[i] = 32767 * std::pow(float(i) / 32767, exponent);
  return curve;
}

// The exponents form pairs whose product is 1, so each inverse undoes its curve: 0.5 takes 8192 to
// about 16384, and 2 takes that back. When changing one of a pair, change the other as well.
LightingV3::ApplyData_Pix ToneChain() {
  LightingV3::ApplyData_Pix data;
  data.bodyTCLUT = Curve(0.5f);
  data.inverseBodyTCLUT = Curve(2);
  data.contrastLUT = Curve(1.25f);
  data.inverseContrastLUT = Curve(0.8f);
  return data;
}

const Bench exposure("LightingV3::ComputeGainAndApplyToImage_throws", kSampleType16s, kSampleLayoutRGB_Planar,
                     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                       static const LightingV3::ApplyData_Pix data = ToneChain();
                       // An exponent of 1 gives a curve without effect, passed for both of the
                       // last tables.
                       static const Lut same = Curve(1);
                       static const ORVImage luminance = Luminance(input);
                       LightingV3::ComputeGainAndApplyToImage_throws<2>(input, luminance, rect, 1, {}, data, same, same,
                                                                        output);
                     });

}  // namespace
