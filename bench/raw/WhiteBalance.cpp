/*
 * Times the plain scaling of the channels against the recovery of clipped highlights, which goes
 * through one helper with the same gains. The recovery runs on a picture too dark to clip, with
 * recovery switched off, on a drawn landscape and on the input itself. Tables and drawn pictures
 * are static: the first call makes them from its input, and later calls with other rectangles
 * reuse them, so all inputs must have the same size.
 */
#include <array>
#include <cmath>

#include "Bench.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Images.h"

namespace {

using namespace Orv::WhiteBalanceRAW;

constexpr int kCell = 64;  // pixels along a side

// Cells of a colour that changes slowly.
HueMapParameters MakeHueMap(const Orv::Size& picture) {
  // The extra cell covers the rest of a division: a width of 6000 gives 93 whole cells and 48
  // pixels more, hence 94.
  const Orv::Size size(picture.GetWidth() / kCell + 1, picture.GetHeight() / kCell + 1);
  const auto plane = [&](float code) {
    // Values climb by 10 from cell to cell up to 990 above the start, then fall back to it.
    return MakeTable<float>(size.GetWidth() * size.GetHeight(), [=](int i) { return code + 10 * float(i % 100); });
  };
  return {kCell, size, plane(9000), plane(12000), plane(7000)};
}
HlrLUTParameters MakeWeights(float scale) {
  HlrLUTParameters weights{{}, scale};
  // Weights fall from 1 at entry 0 over 0.37 at entry 64 to 0.02 at entry 255.
  for (int i = 0; i < 256; ++i) weights.table.push_back(std::exp(-float(i) / 64));
  return weights;
}

// Dark ground below a bright sky, with a sun around which 5 percent of the pixels are clipped.
ORVImage MakeLandscape(const ORVImage& noise) {
  ORVImage picture = MakeColour(noise.GetValidRect());
  Fill(picture, [&](int x, int y, int channel) {
    const float height = 1 - float(y) / float(noise.GetHeight()),
                fromSun = std::hypot(float(x - 4200), float(y - 1000));
    // At the sun's centre this is about 139,000, far above the largest code, and Fill cuts it to
    // 32767. Since the channels are weighted differently, green clips out to about 670 pixels from
    // the sun, blue to 570 and red to 530, which leaves rings where only some channels are lost.
    const float light = 1000 + 12000 * height * height + 4 * 32767 * std::exp(-fromSun * fromSun / 270000);
    return light * std::array{0.6f, 1.f, 0.7f}[channel] + float(At<std::int16_t>(noise, x, y, channel) % 64);
  });
  return picture;
}

void RecoverHighlights(const ORVImage& input, const Orv::Rect& rect, bool recover, ORVImage& output) {
  static const HueMapParameters hueMap = MakeHueMap(input.GetSize());
  static const HlrLUTParameters distances = MakeWeights(128), others = MakeWeights(1024);
  RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(input, 0, rect, 2, 1, 1.5f, 32767, recover, hueMap, distances,
                                                        others, others, nullptr, false, {}, output);
}

const Bench benches[] = {
    {"WhiteBalanceRAW::ApplyScaleAndClamp", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyScaleAndClamp_throws<2>(input, rect, {2, 1, 1.5f}, 32767, output);
     }},
    {"WhiteBalanceRAW::RecoverHighlights, none", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       // A quarter of the largest code is 8192, and the largest gain of 2 makes that 16384, so no
       // pixel can clip. The whole picture is scaled in the first call, even if `rect` is only a
       // part of it.
       static ORVImage dark = [&] {
         ORVImage picture = MakeColour(input.GetValidRect());
         ApplyScaleAndClamp_throws<2>(input, input.GetValidRect(), {0.25f, 0.25f, 0.25f}, 32767, picture);
         return picture;
       }();
       RecoverHighlights(dark, rect, true, output);
     }},
    {"WhiteBalanceRAW::RecoverHighlights, off", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       RecoverHighlights(input, rect, false, output);
     }},
    {"WhiteBalanceRAW::RecoverHighlights, a landscape with a sun", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       static const ORVImage landscape = MakeLandscape(input);
       RecoverHighlights(landscape, rect, true, output);
     }},
    {"WhiteBalanceRAW::RecoverHighlights, everywhere", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       RecoverHighlights(input, rect, true, output);
     }},
};

}  // namespace
