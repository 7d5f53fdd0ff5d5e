/*
 * Times adjustments of hue, saturation and lightness in HCY space, without a mask and with one,
 * and the making of a hue map. The curves and the mask are built in the first run that asks for
 * them and kept, so later runs time the correction alone.
 */
#include "Emendo/HSL.h"

#include "Bench.h"
#include "color/Pictures.h"

namespace {

using namespace Orv::HSL;
using Curves = std::array<std::array<float, 361>, 3>;
using Masks = std::vector<Orv::MaskWithParams<HSLLocalParams>>;

constexpr auto k16 = Orv::kSampleType16s;
constexpr auto kRGB = Orv::kSampleLayoutRGB_Planar;

const Curves& GetCurves() {
  static const Curves curves = [] {
    Curves waves;
    // Both ends are included, hence 361 entries. Dividing by 57.3 turns degrees into radians, so
    // at 90 degrees the sine is about 1 and the curves reach 20, 0.3 and 0.3; at 270 they reach
    // the negatives.
    for (std::size_t degree = 0; degree <= 360; ++degree) {
      const float wave = std::sin(float(degree) / 57.3f);
      waves[0][degree] = 20 * wave;
      waves[1][degree] = waves[2][degree] = 0.3f * wave;
    }
    return waves;
  }();
  return curves;
}
const Masks& GetMasks(const ORVImage& model) {
  // The mask is a ramp across the picture: 0 up to x = 2000, 0.5 at x = 3000 and 1 from x = 4000
  // on, so both ends and the values between them are covered.
  static const Masks masks{
      {MakeMask(model.GetValidRect(), 0, [](int x, int) { return std::clamp(x - 2000, 0, 2000) / 2000.f; }),
       {30, 0.2f, GetCurves(), true}}};
  return masks;
}

const Bench benches[] = {
    {"ApplyGlobalHSLAndLocalHueInHCYSpace_throws, no mask", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>(input, rect, {10, 0.1f}, GetCurves(), {}, 1, output);
     }},
    {"ApplyGlobalHSLAndLocalHueInHCYSpace_throws, one mask", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>(input, rect, {10, 0.1f}, GetCurves(), GetMasks(input), 1, output);
     }},
    {"ApplyHSLInHCYSpace_throws, no mask", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyHSLInHCYSpace_throws<2>(input, rect, {10, 0.1f}, GetCurves(), {}, 1, output);
     }},
    {"ApplyHSLInHCYSpace_throws, one mask with curves", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyHSLInHCYSpace_throws<2>(input, rect, {10, 0.1f}, GetCurves(), GetMasks(input), 1, output);
     }},
    {"ComputeHueMap_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       static ORVImage hues = MakeGrey(input.GetValidRect(), Orv::kSampleType8u);
       ComputeHueMap_throws<2>(input, rect, hues);
     }},
};

}  // namespace
