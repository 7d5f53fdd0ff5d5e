/*
 * Lays a pattern of glass ribs over planar 16-bit RGB, once with a blur of 0 and once with 0.5.
 * Both benches use one pattern, built in the first call.
 */
#include "Emendo/GlassPattern.h"

#include <cmath>

#include "Bench.h"
#include "Images.h"

namespace {

Bench Glass(const std::string& name, float blur) {
  return {"ApplyGlassPattern_throws " + name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
          [blur](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            static const Orv::GlassPattern::GlassPatternImageData ribs = [] {
              ORVImage image = MakeGrey({0, 0, 512, 512}, Orv::kSampleType8u);
              // The product of sine and cosine stays within -1 and 1, so values run from 0.1 to
              // 254.9 and fit a byte. Across, the wave repeats about every 64 pixels.
              Fill(image, [](int x, int y, int) { return 127.5 + 127.4 * std::sin(x * 0.098) * std::cos(y * 0.012); });
              return Orv::GlassPattern::GlassPatternImageData{
                  std::make_shared<ORVImage>(image), 512, 512, {0, 0, 512, 512}, {0.7f, 0.1f, 0, -0.1f, 0.7f, 0}};
            }();
            Orv::GlassPattern::ApplyGlassPattern_throws<2>(input, input.GetValidRect(), ribs, {blur, 0.2f, 0, 1}, 40,
                                                           rect, output);
          }};
}

const Bench benches[] = {Glass("sharp", 0), Glass("blurred", 0.5f)};

}  // namespace
