/*
 * Compares the halation effect with a model of it, computed sample by sample. The model is built
 * from Fields, functions of x and y: highlights are widened, reduced to the ring around them,
 * blurred into a mask and multiplied with a blurred colour. Other tests cover a small readable
 * area, settings that add nothing, sizes to be refused, and memory. All calls go through Apply.
 */
#include "Emendo/Halation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "Allocated.h"
#include "Field.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using Orv::Rect;
using std::max;

constexpr Rect kAll(-9, 4, 75, 61), kReadable(-7, 5, 70, 58);

struct Parameters {
  int radius = 7, levels = 1;
  std::optional<int> hue = {};
  float maskSigma = 3, colorSigma = 5, strength = 0.8f, threshold = 0.6f, boost = 1.3f;
};

// The effect takes its numbers in another order than Parameters holds them, and int and float
// convert silently, so a swapped argument would still compile.
void Apply(const ORVImage& in, const Parameters& p, const Rect& part, ORVImage& out, const Rect& readable = kReadable) {
  Orv::Halation::ApplyHalation_throws<2>(in, readable, part, p.strength, p.radius, p.threshold, p.levels, p.hue,
                                         p.boost, p.maskSigma, p.colorSigma, out);
}

// Lamps in the evening, one of them at the edge.
ORVImage MakeLamps() {
  ORVImage image = MakeColour(kAll);
  Fill(image, [](int x, int y, int channel) {
    const bool isLamp = std::hypot(x - 20, y - 30) < 5 || std::hypot(x + 8, y - 60) < 9 || (x == 50 && y == 20);
    // In even columns a lamp is 32767 in all channels; at x = 21 they are 32767, 29767 and 26767.
    // The ramp starts below zero: channel 0 at (-9, 4) gets 500 - 810 + 240 = -70.
    return isLamp ? 32767 - 3000 * channel * (x % 2) : 500 + 90 * x + 60 * y + 1000 * channel;
  });
  return image;
}

Field Widen(const Field& f, int radius, int levels = 0) {
  // Far reaches are taken from maxima of 2 x 2 pixels, halving until at most 16 is left. Radius 34
  // goes 34, 17, 8; on the way back 8 doubles to 16, the lowest bit of 17 adds 1, and 17 doubles
  // to 34.
  if (radius >> levels > 16) {
    const Field pooled([=](int x, int y) {
      return max(max(f(2 * x, 2 * y), f(2 * x + 1, 2 * y)), max(f(2 * x, 2 * y + 1), f(2 * x + 1, 2 * y + 1)));
    });
    const Field wide = Expand(Widen(pooled, radius, levels + 1), 2);
    return radius >> levels & 1 ? Widen(wide, 1) : wide;
  }
  const int n = radius >> levels;
  const auto along = [n](auto value) {
    float highest = value(-n);
    for (int k = -n; k <= n; ++k) highest = max(highest, value(k));
    return highest;
  };
  // The maximum of a square is that of its columns' maxima, so two passes of 2n + 1 samples do for
  // (2n + 1) * (2n + 1).
  const Field rows([=](int x, int y) { return along([=](int k) { return f(x, y + k); }); });
  return Field([=](int x, int y) { return along([=](int k) { return rows(x + k, y); }); });
}

Field Enlarge(Field f, int levels, int radius = 0) {
  while (levels-- > 0) {
    f = Expand(f, 2);
    // Puts back the bits that shifting the radius dropped. Radius 14 at 2 levels arrives widened
    // by 3, becomes 3 * 2 + 1 = 7 and then 7 * 2 = 14. Radius 0 only enlarges.
    if (radius >> levels & 1) f = Widen(f, 1);
  }
  return f;
}

// Halved until what is left is narrow, and there the mean of two binomial blurs.
Field Blur(const Field& f, float sigma) {
  // Twice the square of sigma, as a binomial of 2k tosses has the variance k / 2. Halving the size
  // quarters it: sigma 3 gives 18, then 18 / 4 - 0.75 = 3.75 at one level.
  float variance = 2 * sigma * sigma;
  int levels = 0;
  for (; variance > 8; ++levels) variance = variance / 4 - 0.75f;
  const Field small = levels == 0 ? f : Reduce(f, 1 << levels);
  // The chance that 2 * trials coin tosses end k off the middle: 1/2, and 1/4 on either side, for
  // trials = 1. Factorials are taken as logarithms, so they don't overflow.
  const auto weight = [](int trials, int k) {
    return k > trials
               ? 0
               : std::exp(std::lgamma(2. * trials + 1) - std::lgamma(trials + k + 1.) - std::lgamma(trials - k + 1.)) /
                     std::pow(4, trials);
  };
  const int n = int(std::ceil(variance));
  std::vector<float> weights(n + 1);
  // A variance of 3.75 mixes a quarter of the weights for 3 with three quarters of those for 4;
  // the shorter row counts as 0 at its missing end.
  for (int k = 0; k <= n; ++k)
    weights[k] = float(std::lerp(weight(int(variance), k), weight(n, k), variance - std::floor(variance)));
  const auto along = [=](auto value) {
    float sum = value(0) * weights[0];
    for (int k = 1; k <= n; ++k) sum += (value(-k) + value(k)) * weights[k];
    return sum;
  };
  const Field rows([=](int x, int y) { return along([=](int k) { return small(x, y + k); }); });
  return Enlarge(Field([=](int x, int y) { return along([=](int k) { return rows(x + k, y); }); }), levels);
}

TEST(Halation, RingsLights) {
  ORVImage in = MakeLamps(), out = MakeColour(kAll);
  const Rect part(-8, 4, 73, 60);
  for (const Parameters& p : {Parameters{.radius = 5, .levels = 0},
                              {},
                              {.radius = 14, .levels = 2, .maskSigma = 9},
                              {.radius = 34, .levels = 0},
                              {.radius = 266, .levels = 3, .maskSigma = 90, .threshold = 0.1f},
                              {.hue = 30},
                              {.radius = 21, .levels = 2, .hue = 300}}) {
    std::vector<Field> colors, work;
    for (int i = 0; i < 3; ++i) {
      colors.emplace_back([&, i](int x, int y) {
        return At<short>(in, std::clamp(x, kReadable.GetLeft(), kReadable.GetRight()),
                         std::clamp(y, kReadable.GetTop(), kReadable.GetBottom()), i);
      });
      work.push_back(p.levels == 0 ? colors[i] : Reduce(colors[i], 1 << p.levels));
    }
    const Field highlights([=](int x, int y) {
      const float r = work[0](x, y), g = work[1](x, y), b = work[2](x, y);
      const float light = 0.299f * r + 0.587f * g + 0.114f * b, start = 32767 * p.threshold;
      const float excess = max(light - start, 0.f), part = std::min(excess / (32767 - start), 1.f);
      // For a threshold of 0.6 this is about 0.006, so nearly the whole light counts, not its
      // excess. The cube of part lets it set in gradually above the threshold.
      const float w = std::pow(p.threshold, 10.f);
      return std::min({r, g, b}) >= 32767 ? 32767 : (light * (1 - w) + excess * w) * part * part * part;
    });
    const Field widened = Widen(highlights, p.radius >> p.levels);
    // Inside an even light wider than the reach, both values are the same and nothing is left, so
    // the glow lies around it.
    const Field ring([=](int x, int y) { return max(widened(x, y) - highlights(x, y), 0.f); });
    const float scale = 1.f / float(1 << p.levels);
    const Field mask = Enlarge(Blur(ring, p.maskSigma * scale), p.levels, p.radius);
    const Field light([=](int x, int y) { return max(max(work[0](x, y), work[1](x, y)), work[2](x, y)) * p.boost; });
    std::vector<Field> halo;
    for (int i = 0; i < 3; ++i) halo.push_back(Enlarge(Blur(p.hue ? light : work[i], p.colorSigma * scale), p.levels));
    // The colours are written out for hues 30 and 300 alone; another hue in the list above needs
    // its own here.
    const std::array<float, 3> pure = !p.hue         ? std::array{1.f, 1.f, 1.f}
                                      : *p.hue == 30 ? std::array{1.f, 0.5f, 0.f}
                                                     : std::array{1.f, 0.f, 1.f};

    // Marks what must stay untouched: columns -9 and 65 and row 64 lie outside part.
    Fill(out, [](int, int, int) { return -7; });
    Apply(in, p, part, out);
    double brightest = 0;
    ForEachSample(out, [&](auto sample, int x, int y, int i) {
      const float glow = p.strength * pure[i] * halo[i](x, y) * mask(x, y) / 32767;
      brightest = max<double>(brightest, glow);
      EXPECT_NEAR(sample, part.Includes({x, y, 1, 1}) ? std::clamp(colors[i](x, y) + glow, 0.f, 32767.f) : -7, 1)
          << p.radius << " " << p.levels << ": " << x << " " << y << " " << i;
    });
    EXPECT_GT(brightest, 1000);
  }
}

// Where little of a picture is read, lights reach as far as if its edge went on.
TEST(Halation, RingsLightsFarBeyondWhatIsRead) {
  // Columns 20 to 22 hold the last white one and two of 9000, so repeating their edges gives the
  // whole picture again, and both results must agree exactly.
  constexpr Rect kLittle(20, 30, 3, 3);
  ORVImage in = MakeColour(kAll), expected = MakeColour(kAll), out = MakeColour(kAll);
  Fill(in, [](int x, int, int) { return x <= 20 ? 32767 : 9000; });
  const Parameters parameters{.radius = 40, .levels = 0};
  Apply(in, parameters, kAll, expected, kAll);
  Apply(in, parameters, kAll, out, kLittle);
  EXPECT_GT(At<short>(expected, 58, 40), 10000);
  ForEachSample(out, [&](auto sample, int x, int y, int i) {
    EXPECT_EQ(sample, At<short>(expected, x, y, i)) << x << " " << y << " " << i;
  });
}

TEST(Halation, LeavesPicturesWithoutARing) {
  ORVImage in = MakeLamps(), out = MakeColour(kAll);
  // Three ways to no glow: strength 0, a radius that is 7 >> 3 = 0 in the reduced picture, and a
  // negative radius.
  for (const Parameters& p : {Parameters{.strength = 0}, {.radius = 7, .levels = 3}, {.radius = -100, .hue = 9}}) {
    Apply(in, p, kAll, out, kAll);
    ForEachSample(out, [&](auto sample, int x, int y, int i) {
      EXPECT_EQ(sample, std::clamp<int>(At<short>(in, x, y, i), 0, 32767));
    });
  }
}

TEST(Halation, TakesAnyFiniteSize) {
  ORVImage in = MakeLamps(), out = MakeColour(kAll);
  for (const Parameters& p : {Parameters{.radius = 1 << 30}, {.levels = 31}, {.maskSigma = 1e5f, .colorSigma = 1e5f}})
    EXPECT_EQ(Failure([&] { Apply(in, p, kAll, out); }), "none");
  Fill(out, [](int, int, int) { return -7; });
  EXPECT_THROW(Apply(in, {.levels = -1}, kAll, out), std::length_error);
  EXPECT_NE(Failure([&] { Apply(in, {.levels = 32}, kAll, out); }).find("Too many levels."), std::string::npos);
  for (const float sigma : {std::nanf(""), HUGE_VALF, 1e30f}) {
    EXPECT_NE(Failure([&] { Apply(in, {.maskSigma = sigma}, kAll, out); }), "none");
    EXPECT_NE(Failure([&] { Apply(in, {.colorSigma = sigma}, kAll, out); }), "none");
  }
  EXPECT_EQ(At<short>(out, 0, 9), -7);
}

#ifndef _WIN32  // where the memory of a DLL isn't counted
TEST(Halation, KeepsNoPictureOfHalfTheSize) {
  constexpr Rect kLarge(0, 0, 1200, 800);
  const ORVImage in = MakeColour(kLarge);
  ORVImage out = MakeColour(kLarge);
  // Set back only now, or the two pictures would count. One plane of half the size in floats takes
  // 600 * 400 * 4 = 960000 bytes, the limit itself.
  allocated = 0;
  Apply(in, {.radius = 60, .levels = 1}, kLarge, out, kLarge);
  EXPECT_LT(allocated, 1200 * 800);
}
#endif

const TiledTest tiled[] = {
    {"Halation", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       Apply(input, {.radius = 45, .levels = 1, .threshold = 0.3f}, rect, output, input.GetValidRect());
     }},
    {"Halation with a hue", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       Apply(input, {.radius = 9, .levels = 2, .hue = 20, .maskSigma = 90, .colorSigma = 70, .threshold = 0.3f}, rect,
             output, input.GetValidRect());
     }},
};

}  // namespace
