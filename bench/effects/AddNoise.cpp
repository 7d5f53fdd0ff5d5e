/*
 * Runs noise maps and desaturation over planar 16-bit RGB with different stages switched on. The
 * table describes each case as a Stages value, and AddNoise turns it into a bench whose callable
 * translates the flags into optional parameters. An absent optional leaves its stage out, and all
 * cases draw on one shared set of maps.
 */
#include "Emendo/AddNoise.h"

#include "Bench.h"
#include "Images.h"

namespace {

using namespace Orv::AddNoise;

struct Stages {
  std::optional<MedianFilterParams> median = {};
  bool hasVignetting = false, hasChrominance = false, hasDesaturation = false;
};

// Made once, for the first picture that comes.
struct Maps {
  ORVImage luminance, chrominance;
  std::vector<float> curve = std::vector<float>(32769, 100.f);
  // Has to stay below the curve: members are initialised in the order of their declaration, and
  // this one reads the curve.
  Orv::Lut desaturation = ComputeDesaturationLut_throws<2>(2, curve);

  // The chrominance map has half the width and height, so a picture of 6000 x 4000 gets one of
  // 3000 x 2000.
  explicit Maps(const Orv::Size& size)
      : luminance(MakeGrey({0, 0, size.GetWidth(), size.GetHeight()})),
        chrominance(MakeColour({0, 0, size.GetWidth() / 2, size.GetHeight() / 2})) {}
};

Bench AddNoise(const std::string& name, const Stages& stages) {
  return {"AddNoise " + name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
          [=](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            // One object serves all the benches made here, because their callables share this
            // body.
            static const Maps maps(input.GetSize());
            const Orv::Rect all = input.GetValidRect();
            std::optional<VignettingAmplParams> vignetting;
            // These are pointers into the maps, which must outlive the call; being static, they
            // do.
            if (stages.hasVignetting) vignetting = {&maps.luminance, 1.f, all, maps.curve.data()};
            std::optional<ChrominanceNoiseParams> chrominance;
            if (stages.hasChrominance)
              chrominance = {1.f, 0.5f, 0.5f, 0.5f, IsHalfPixelShift::No, IsHalfPixelShift::No};
            ApplyNoiseMapsAndDesaturate_throws<2>(
                input, stages.median, maps.luminance, {.gain = 1.f, .intensity = 1.f}, vignetting, &maps.chrominance,
                chrominance, stages.hasDesaturation ? std::optional(maps.desaturation) : std::nullopt, {}, all,
                maps.chrominance.GetValidRect(), rect, output);
          }};
}

const Bench benches[] = {
    AddNoise("luminance", {}),
    AddNoise("luminance and chrominance", {.hasChrominance = true}),
    AddNoise("median of 3 x 3", {.median = MedianFilterParams{1, 1.f}}),
    AddNoise("median of 3 x 3, in part", {.median = MedianFilterParams{1, 0.7f}}),
    AddNoise("median of 5 x 5", {.median = MedianFilterParams{2, 1.f}}),
    AddNoise("all stages", {MedianFilterParams{2, 0.5f}, true, true, true}),
};

}  // namespace
