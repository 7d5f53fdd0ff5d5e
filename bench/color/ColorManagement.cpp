/*
 * Times the conversion of pictures for display and export, with and without a colour table, and
 * the maps that warn of clipped or out-of-gamut colours. Smooth and random pictures are compared
 * because neighbouring pixels read nearby cells of the table in one and scattered cells in the
 * other. Results for the screen and the warnings go to static images that the benchmarks share, so
 * what one leaves there is what the next one finds.
 */
#include "Emendo/ColorManagement.h"

#include "Bench.h"
#include "color/Pictures.h"

namespace {

using namespace Orv::ColorManagement;

constexpr auto k16 = Orv::kSampleType16s;
constexpr auto kRGB = Orv::kSampleLayoutRGB_Planar;

// Sized by the first model and kept from then on, so each later model must have the same size.
// This holds because Bench makes all its pictures equally large.
ORVImage& Screen(const ORVImage& model) {
  static ORVImage screen = MakeImage(model.GetValidRect(), Orv::kSampleType8u, Orv::kSampleLayoutRGBA_Interlaced);
  return screen;
}
ORVImage& Warnings(const ORVImage& model) {
  static ORVImage warnings = MakeGrey(model.GetValidRect(), Orv::kSampleType8u);
  return warnings;
}
void Count(const ORVImage& picture, const float* histogramLut, bool cmyk) {
  static Orv::Histogram::Arrays histograms;
  // The bare index is there for its side effect: with a container such as std::map it creates the
  // entry for the key. Keys 1 to 8 thus exist before the histogram call.
  for (unsigned key = 1; key <= 8; ++key) histograms.counts[key];
  DisplayWithHistogram_throws<2>(picture, picture.GetValidRect(), nullptr, histogramLut, Screen(picture), histograms,
                                 cmyk);
}

const Bench benches[] = {
    {"Display_throws, smooth picture", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       Display_throws<2>(Smooth(input), rect, Table().data(), Screen(input));
     }},
    {"Display_throws, random colours", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       Display_throws<2>(Random(input), rect, Table().data(), Screen(input));
     }},
    {"Display_throws, without a table", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       Display_throws<2>(input, rect, nullptr, Screen(input));
     }},
    {"DisplayWithHistogram_throws, without tables", k16, kRGB,
     [](const ORVImage& input, ORVImage&) { Count(input, nullptr, false); }},
    {"DisplayWithHistogram_throws, smooth picture without tables", k16, kRGB,
     [](const ORVImage& input, ORVImage&) { Count(Smooth(input), nullptr, false); }},
    {"DisplayWithHistogram_throws, inks of a smooth picture", k16, kRGB,
     [](const ORVImage& input, ORVImage&) { Count(Smooth(input), Table().data(), true); }},
    {"ExportRGB_throws, smooth picture", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ExportRGB_throws<2>(Smooth(input), rect, Table().data(), output);
     }},
    {"ComputeClippingAndOutOfGamutMap_throws, without tables", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       ComputeClippingAndOutOfGamutMap_throws<2>(input, rect, nullptr, nullptr, Warnings(input));
     }},
    {"ComputeClippingAndOutOfGamutMap_throws, two tables, smooth picture", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       ComputeClippingAndOutOfGamutMap_throws<2>(Smooth(input), rect, Table().data(), Table().data(), Warnings(input));
     }},
    {"ApplyClippingAndOutOfGamutOnImage_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage&) {
       // The order of the list matters here: the warnings are those the two benchmarks above wrote
       // last, and the screen is what the display benchmarks left. If the pattern skips them, both
       // images are as they were made.
       ApplyClippingAndOutOfGamutOnImage_throws<2>(Warnings(input), rect, Screen(input), ClippingShadowActive::kOn,
                                                   ClippingHighlightActive::kOn, {{255, 0, 0}}, {{0, 255, 0}});
     }},
};

}  // namespace
