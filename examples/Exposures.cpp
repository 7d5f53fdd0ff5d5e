#include <algorithm>
#include <cmath>

#include "Emendo/LightingV3.h"
#include "Emendo/ToneCurve.h"
#include "Pictures.h"

namespace {

// A function of values from 0 to 1 as a table of codes.
template <class T>
Orv::Lut Curve(float (*function)(float)) {
  return MakeTable<T>(32768, [=](int code) { return 32767 * function(float(code) / 32767); });
}

float Encode(float light) { return std::pow(light, 1 / 2.2f); }
float Decode(float value) { return std::pow(value, 2.2f); }
float OpenShadows(float value) { return 2 * value / (1 + value); }
float CloseShadows(float value) { return value / (2 - value); }
float Keep(float value) { return value; }

// What the user sets: stops for the whole picture, others that masks add, and a curve of shadows and lights with its
// inverse.
struct Exposure {
  float stops = 0;
  std::vector<Orv::MaskWithParams<float>> masks{};
  float (*curve)(float) = Keep;
  float (*inverse)(float) = Keep;
};

// Exposes a picture of display codes, in tiles on all cores.
void Expose(const ORVImage& input, const Exposure& exposure, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  const auto convert = [&](const ORVImage& from, const Orv::Lut& curve, ORVImage& to) {
    const std::array curves{curve, curve, curve};
    ForEachTile(all, [&](const Orv::Rect& tile) {
      Orv::ToneCurve::InvertImageAndApplyToneCurve<2>(from, tile, Orv::ToneCurve::InvertImage::kNo, &curves, to);
    });
  };
  ORVImage linear = MakeColour(all);
  convert(input, Curve<std::int16_t>(Decode), linear);

  const Orv::LightingV3::ApplyData_Pix toneChain{.photographicExposure = true,
                                                 .luminanceWeights = {0.3f, 0.59f, 0.11f},
                                                 .composedLuminanceLUT = Curve<int>(Encode),
                                                 .bodyTCLUT = Curve<float>(Encode),
                                                 .inverseBodyTCLUT = Curve<float>(Decode)};
  const Orv::Lut curve = Curve<float>(exposure.curve), inverse = Curve<float>(exposure.inverse);
  const Orv::Lut noLighting = Curve<float>(Keep);
  const int radius = all.GetSize().Max() / 50;
  Orv::LightingV3Mask luminances(std::make_shared<ORVTileImage>(MakeGrey(all)),
                                 std::make_shared<ORVTileImage>(MakeGrey(all)));
  const auto expose = [&](const Orv::Rect& tile) {
    using namespace Orv::LightingV3;
    const Orv::Rect read = GetInputROIForFastGuidedFilter_throws<2>(tile, radius).GetIntersection(all);
    ApplyExposureAndGlobalSelectiveTone_throws<2>(linear, read, tile, exposure.masks, toneChain, exposure.stops, curve,
                                                  inverse, radius, noLighting, luminances, output);
  };
  ForEachTile(all, expose, 1024);
  convert(output, Curve<std::int16_t>(Encode), output);
}

const Picture pictures[] = {
    {"exposed", "LightingV3.h", "a stop more light, and still colour in the clouds",
     [](const ORVImage& input, ORVImage& output) { Expose(input, {.stops = 1}, output); }},
    {"sky-held", "LightingV3.h", "opened shadows, and the sky held back by two stops as with a graduated filter",
     [](const ORVImage& input, ORVImage& output) {
       const Orv::Rect all = input.GetValidRect();
       const auto sky = MakeMask(all, 0, [&](int, int y) { return std::clamp(4 - 7. * y / all.GetHeight(), 0., 1.); });
       Expose(input, {.masks = {{sky, -2.f}}, .curve = OpenShadows, .inverse = CloseShadows}, output);
     }}};

}  // namespace
