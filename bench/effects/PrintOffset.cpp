/*
 * Runs the print effect on planar 16-bit RGB: its desaturation alone, then the shift and zoom with
 * the palette plain and inverted.
 */
#include "Emendo/PrintOffset.h"

#include "Bench.h"

namespace {

using namespace Orv::PrintOffset;

constexpr auto kCodes = Orv::kSampleType16s;
constexpr auto kPlanes = Orv::kSampleLayoutRGB_Planar;

Bench::Correction Print(InvertPalette invert, float zoom) {
  return [=](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
    ApplyPrintEffectShiftZoom_throws<2>(input, input.GetValidRect(), output, rect, Palette::kRed, invert, {12, -5},
                                        zoom);
  };
}

const Bench benches[] = {
    {"PrintOffset::ApplyDesaturation_throws", kCodes, kPlanes,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyDesaturation_throws<2>(input, input.GetValidRect(), output, rect, 0.5f);
     }},
    {"PrintOffset, one plane moved", kCodes, kPlanes, Print(InvertPalette::kNo, 1)},
    {"PrintOffset, two planes enlarged", kCodes, kPlanes, Print(InvertPalette::kYes, 1.01f)},
};

}  // namespace
