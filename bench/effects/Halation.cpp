/*
 * Runs halation on planar 16-bit RGB at growing radii and reduced working sizes, with and without
 * a hue.
 */
#include "Emendo/Halation.h"

#include "Bench.h"

namespace {

// An empty hue means that none is given, which is not the same as a hue of 0. Sigma is passed on
// twice.
Bench Glow(const std::string& name, int radius, int levels, std::optional<int> hue, float sigma) {
  return {"ApplyHalation_throws " + name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
          [=](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            Orv::Halation::ApplyHalation_throws<2>(input, input.GetValidRect(), rect, 0.7f, radius, 0.8f, levels, hue,
                                                   1, sigma, sigma, output);
          }};
}

const Bench benches[] = {
    Glow("at half the size", 20, 1, {}, 20),
    Glow("at a quarter", 60, 2, {}, 60),
    Glow("at a quarter, with a hue", 60, 2, 15, 60),
    Glow("at a quarter, wide", 300, 2, {}, 300),
};

}  // namespace
