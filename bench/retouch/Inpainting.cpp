#include "Emendo/Inpainting.h"

#include <cmath>

#include "Bench.h"
#include "Images.h"

namespace {

// A wavy line across the picture, as a hand draws it.
const std::vector<Orv::BrushStroke>& GetStrokes() {
  static const std::vector<Orv::BrushStroke> strokes = [] {
    Orv::BrushStroke stroke{.path = {}, .thickness = 200, .type = Orv::RawStroke::kAdd};
    for (int i = 0; i < 500; ++i) stroke.path.push_back({0.1f + i * 0.0015f, 0.5f + 0.2f * std::sin(i * 0.02f)});
    return std::vector{stroke};
  }();
  return strokes;
}

const Bench benches[] = {
    {"Inpainting::ConvertPathToLabeledMask, 500 points", Orv::kSampleType8u, Orv::kSampleLayoutY,
     [](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
       Orv::Inpainting::ConvertPathToLabeledMask<2>(GetStrokes(), output, rect, 1);
     }},
    {"Inpainting::NormalizeImageByImageNetMeanAndStd", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, ORVImage&) {
       static ORVImage normalized = MakeColour(input.GetValidRect(), Orv::kSampleType32f);
       Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(input, normalized);
     }},
};

}  // namespace
