/*
 * Times the steps around the filling of holes: warping a picture into floats, blending a moved or
 * turned copy of it through a mask, drawing a brush stroke as a mask, and normalizing. Warp and
 * Fill build table entries that differ only in matrix and hole. Strokes, masks and float images
 * are made on first use and kept, so that later calls time the work alone.
 */
#include "Emendo/Inpainting.h"

#include <cmath>
#include <map>

#include "Bench.h"
#include "Images.h"

namespace {

// A wavy line across the picture, as a hand draws it.
const std::vector<Orv::BrushStroke>& GetStrokes() {
  static const std::vector<Orv::BrushStroke> strokes = [] {
    Orv::BrushStroke stroke{.path = {}, .thickness = 200, .type = Orv::RawStroke::kAdd};
    // The line runs from 0.1 to about 0.85 across and swings between 0.3 and 0.7 down, in a little
    // more than one and a half waves.
    for (int i = 0; i < 500; ++i) stroke.path.push_back({0.1f + i * 0.0015f, 0.5f + 0.2f * std::sin(i * 0.02f)});
    return std::vector{stroke};
  }();
  return strokes;
}

// A patch from the right, or turned by 17 degrees.
constexpr Matrix33<float> kMoved{{1, 0, 700, 0, 1, -40, 0, 0, 1}},
    kTurned{{0.92f, 0.29f, -400, -0.29f, 0.92f, 900, 0, 0, 1}};

// The returned function outlives this call, so it captures the matrix by value.
Bench Warp(const std::string& name, const Matrix33<float>& matrix) {
  return {"Inpainting::ApplyAffineTransformAndConvertInFloat_throws " + name, Orv::kSampleType16s,
          Orv::kSampleLayoutRGB_Planar, [=](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
            // There is one such image for all entries built here: "moved" and "turned" write to
            // the same memory.
            static ORVImage warped = MakeColour(input.GetValidRect(), Orv::kSampleType32f);
            Orv::Inpainting::ApplyAffineTransformAndConvertInFloat_throws<2>(input, input.GetValidRect(), warped, rect,
                                                                             matrix);
          }};
}
// This name hides the helper that fills images, which is why the helper is called as ::Fill below.
Bench Fill(const std::string& name, const Matrix33<float>& matrix, const Orv::Rect& hole) {
  return {"Inpainting::ApplyTransformAndBlend_throws " + name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
          [=](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            // Shared by all entries built here and keyed by the hole's width alone: both entries
            // with the full-size hole use one mask, and a new hole needs a width of its own.
            static std::map<int, ORVImage> masks;
            ORVImage& mask = masks[hole.GetWidth()];
            const Orv::Rect all = input.GetValidRect();
            // A new map entry is an image without width, which tells that its mask is still to be
            // drawn: 0 inside the hole, 255 outside.
            if (!mask.GetWidth()) {
              mask = MakeGrey(all, Orv::kSampleType8u);
              ::Fill(mask, [&](int x, int y, int) { return hole.Includes({x, y, 1, 1}) ? 0 : 255; });
            }
            Orv::Inpainting::ApplyTransformAndBlend_throws<2>(input, all, all, output, rect, mask, all, matrix,
                                                              all.GetSize());
          }};
}

// The small hole has 400,000 of 24,000,000 pixels, less than 2 percent, and so shows what the call
// costs where little is to be filled.
constexpr Orv::Rect kEverywhere(0, 0, 6000, 4000), kPasserBy(2500, 1500, 400, 1000);
const Bench benches[] = {
    Warp("moved", kMoved),
    Warp("turned", kTurned),
    Fill("moved", kMoved, kEverywhere),
    Fill("turned", kTurned, kEverywhere),
    Fill("turned, small hole", kTurned, kPasserBy),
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
