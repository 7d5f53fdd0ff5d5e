/*
 * Imitates faults and tricks of film, print and glass, one function for each picture. Each makes
 * what its correction needs besides the picture, such as grain, a paler copy, a second exposure or
 * a glass tile, and lets the correction write to the output. The double exposure alone works on
 * interleaved unsigned samples, so codes are doubled on the way in and halved on the way out.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "Emendo/AddNoise.h"
#include "Emendo/DoubleExposure.h"
#include "Emendo/GlassPattern.h"
#include "Emendo/Halation.h"
#include "Emendo/PrintOffset.h"
#include "Pictures.h"

namespace {

using Orv::Rect;

ORVImage MakeGrains(ORVImage image, float strength) {
  // Without a seed the generator starts the same way in each call, so the picture has the same
  // grain in every run.
  std::mt19937 random;
  std::normal_distribution<float> grain(0, strength);
  Fill(image, [&](int, int, int) { return grain(random); });
  return image;
}

void AddGrain(const ORVImage& input, ORVImage& output) {
  using namespace Orv::AddNoise;
  // Rounded up, so that an odd last column or row is covered too: a width of 601 gives 301.
  const Rect all = input.GetValidRect(), half(0, 0, (all.GetWidth() + 1) / 2, (all.GetHeight() + 1) / 2);
  const ORVImage grains = MakeGrains(MakeGrey(all), 1300), colours = MakeGrains(MakeColour(half), 1000);
  const ChrominanceNoiseParams chrominance{0.8f, 0.3f, 0.3f, 0.3f, IsHalfPixelShift::No, IsHalfPixelShift::No};
  // The same value for every code from 0 to 32768, which takes 32769 entries.
  const std::vector<float> noiseCurve(32769, 1500.f);
  ApplyNoiseMapsAndDesaturate_throws<2>(input, MedianFilterParams{.radius = 1, .strength = 1}, grains,
                                        {.gain = {}, .intensity = 1}, {}, &colours, chrominance,
                                        ComputeDesaturationLut_throws<2>(4, noiseCurve), {}, all, half, all, output);
}

void ShiftRed(const ORVImage& input, ORVImage& output) {
  using namespace Orv::PrintOffset;
  const Rect all = input.GetValidRect();
  ORVImage pale = MakeColour(all);
  // Colours are weakened first, into an image of their own, and the plate is then shifted from
  // there to the output.
  ApplyDesaturation_throws<2>(input, all, pale, all, 0.25f);
  ApplyPrintEffectShiftZoom_throws<2>(pale, all, output, all, Palette::kRed, InvertPalette::kNo, {3, 2}, 1.001f);
}

void Glow(const ORVImage& input, ORVImage& output) {
  const Rect all = input.GetValidRect();
  Orv::Halation::ApplyHalation_throws<2>(input, all, all, 2.5f, 14, 0.93f, 1, 12, 1, 14, 20, output);
}

void ExposeTwice(const ORVImage& input, ORVImage& output) {
  const Rect all = input.GetValidRect();
  const auto make = [&] { return MakeImage(all, Orv::kSampleType16u, kInterleavedRGB); };
  ORVImage first = make(), second = make(), film = make(), picture = input;
  // Negative codes become 0 first, for they would wrap around or be cut in unsigned samples. The
  // largest code becomes 65534.
  Fill(first, [&](int x, int y, int channel) { return 2 * std::max<int>(At<short>(picture, x, y, channel), 0); });
  // Reads the first exposure from right to left, so that one must be filled before. Column 0 gets
  // what lies in the last column.
  Fill(second, [&](int x, int y, int channel) { return At<unsigned short>(first, all.GetRight() - x, y, channel); });
  Orv::DoubleExposure::ApplyDoubleExposure<2>(first, second, 0.9f, 0.45f, Orv::BlendingMode::kScreen, film, all);
  // Even the largest sample fits again: 65535 / 2 is 32767.
  Fill(output, [&](int x, int y, int channel) { return At<unsigned short>(film, x, y, channel) / 2; });
}

void LookThroughRibs(const ORVImage& input, ORVImage& output) {
  using namespace Orv::GlassPattern;
  ORVImage rib = MakeGrey({0, 0, 48, 4}, Orv::kSampleType8u);
  // One whole wave across the tile: 0 at the left edge, 255 at columns 23 and 24, and 0 again at
  // column 47. Neighbouring tiles therefore join without a step.
  Fill(rib, [](int x, int, int) { return 127.5 - 127.5 * std::cos((x + 0.5) / 24 * std::numbers::pi); });
  // Width, height and extent must agree with the tile drawn above. The transform is the identity,
  // so ribs stand upright at their own size.
  const GlassPatternImageData ribs{.image = std::make_shared<ORVImage>(rib),
                                   .tileWidth = 48,
                                   .tileHeight = 4,
                                   .patternExtent = {0, 0, 48, 4},
                                   .transform = {1, 0, 0, 0, 1, 0}};
  const Rect all = input.GetValidRect();
  ApplyGlassPattern_throws<2>(input, all, ribs, {.blur = 0.2f, .softness = 0.1f, .reserved = 0, .strength = 1}, 30, all,
                              output);
}

const Picture pictures[] = {
    {"grainy", "AddNoise.h", "a sensitive film: grain, a little colour in it, and pale shadows", AddGrain},
    {"misprinted", "PrintOffset.h", "a cheap poster, whose red plate lies beside the others", ShiftRed},
    {"glowing", "Halation.h", "lights that glow red, as on film without a backing", Glow},
    {"exposed-twice", "DoubleExposure.h", "the lake and, on the same film, the lake from the other side", ExposeTwice},
    {"behind-glass", "GlassPattern.h", "the view through a bathroom window of upright ribs", LookThroughRibs}};

}  // namespace
