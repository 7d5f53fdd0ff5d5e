/*
 * Tests two effects on planar 16-bit pictures: one draws colours towards their brightness, the
 * other shifts and enlarges some of the colour planes and leaves the rest in place. The fixture
 * fills the input with scattered codes, Print marks the output with -7 before each run, and Code
 * tells which input sample a plane should show. Results are compared exactly, and calls that fail
 * must leave the marks alone.
 */
#include "Emendo/PrintOffset.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::PrintOffset;
using Orv::Rect;

constexpr Rect kAll(-4, 2, 40, 21), kReadable(-2, 3, 33, 15);

TEST(PrintOffset, DrawsColoursTowardsTheirBrightness) {
  // The brightness weighs the channels by 0.3, 0.59 and 0.11: 300 + 1180 + 330 = 1810 in the
  // second case. Each channel moves by amount times its distance to that, so -1 takes 1000 down to
  // 190. What leaves 16 bits is cut to -32768 or 32767.
  constexpr struct {
    float amount;
    std::array<int, 3> color, expected;
  } kCases[] = {
      {0, {-700, 20, 32767}, {-700, 20, 32767}},  {1, {1000, 2000, 3000}, {1810, 1810, 1810}},
      {0.5f, {32767, 0, 0}, {21299, 4915, 4915}}, {-1, {1000, 2000, 3000}, {190, 2190, 4190}},
      {3, {32767, 0, 0}, {-32768, 29490, 29490}}, {1e6f, {32767, 0, 0}, {-32768, 32767, 32767}},
  };
  for (const auto& [amount, color, expected] : kCases) {
    ORVImage picture = MakeColour({0, 0, 33, 2});
    Fill(picture, [&](int, int, int channel) { return color[channel]; });
    ApplyDesaturation_throws<2>(picture, {0, 0, 33, 2}, picture, {0, 0, 33, 2}, amount);  // in place
    ForEachSample(picture, [&](auto sample, int x, int, int channel) {
      EXPECT_EQ(sample, expected[channel]) << amount << " at " << x;
    });
  }
}

struct PrintEffectTest : testing::Test {
  ORVImage in = MakeColour(kAll), out = MakeColour(kAll);
  PrintEffectTest() {
    // The remainder keeps its sign, so some codes are negative: at (-4, 2) channel 0 has -19662 %
    // 9000 = -1662, which leaves -662.
    Fill(in, [](int x, int y, int channel) { return 1000 + (x * 7919 + y * 6007 + channel * 104729) % 9000; });
  }
  void Print(Palette palette, InvertPalette invert, int dx, int dy, float zoom, const Rect& part = kAll) {
    Fill(out, [](int, int, int) { return -7; });
    ApplyPrintEffectShiftZoom_throws<2>(in, kReadable, out, part, palette, invert, {dx, dy}, zoom);
  }
  // The plane's own code, its edge repeated; or, moved, 0 beyond the picture.
  float Code(int x, int y, int channel, bool isMoved) {
    // The two kinds of plane end at different borders. At (-4, 2) a moved one gives the sample
    // there, since it is read from all of the picture; an unmoved one gives that of (-2, 3), the
    // corner of kReadable.
    if (isMoved) return kAll.Includes({x, y, 1, 1}) ? At<short>(in, x, y, channel) : 0;
    return At<short>(in, std::clamp(x, kReadable.GetLeft(), kReadable.GetRight()),
                     std::clamp(y, kReadable.GetTop(), kReadable.GetBottom()), channel);
  }
};

TEST_F(PrintEffectTest, MovesPlanes) {
  const Rect part(-3, 4, 35, 17);
  for (const int palette : {0, 1, 2})
    for (const int invert : {0, 1, 255}) {
      Print(Palette(palette), InvertPalette(invert), 3, -2, 1, part);
      ForEachSample(out, [&](auto sample, int x, int y, int channel) {
        // Without inversion the chosen plane moves; with it, the other two do. 255 stands for any
        // value but 0 and must act like 1.
        const bool isMoved = (channel == palette) != (invert != 0);
        const float expected = isMoved ? Code(x - 3, y + 2, channel, true) : Code(x, y, channel, false);
        EXPECT_EQ(sample, part.Includes({x, y, 1, 1}) ? expected : -7) << palette << " " << x << " " << y;
      });
    }
  // Subtracting this shift from a coordinate can overflow an int, yet the plane has to come out as
  // 0.
  constexpr int kFar = std::numeric_limits<int>::min();
  Print(Palette::kRed, InvertPalette::kNo, kFar, kFar, 1);
  ForEachSample(out, [&](auto sample, int x, int y, int channel) {
    EXPECT_EQ(sample, channel == 0 ? 0 : Code(x, y, channel, false));
  });
}

TEST_F(PrintEffectTest, EnlargesThemAroundTheOrigin) {
  for (const float zoom : {3.f, 0.5f, 1.01f, 1e-4f}) {  // the last one leaves nothing, and takes no memory
    Print(Palette::kBlue, InvertPalette::kNo, 2, 1, zoom);
    const float step = 1 / zoom;
    const auto enlarged = [&](int x, int y) {
      // Pixel centres are mapped, and the shift of (2, 1) is taken off in pixels of the input, so
      // it grows with the zoom. At zoom 3, x = 7 gives 7.5 / 3 - 0.5 = 2 and shows input column 0.
      // Comparing exactly, the steps must keep this order in floats.
      const float u = (float(x) + 0.5f) * step - 0.5f, v = (float(y) + 0.5f) * step - 0.5f;
      const float i = std::floor(u), j = std::floor(v);
      const auto column = [&](int k) {
        const float above = Code(int(i) - 2 + k, int(j) - 1, 2, true), below = Code(int(i) - 2 + k, int(j), 2, true);
        return (below - above) * (v - j) + above;
      };
      return std::nearbyint((column(1) - column(0)) * (u - i) + column(0));
    };
    ForEachSample(out, [&](auto sample, int x, int y, int channel) {
      EXPECT_EQ(sample, channel == 2 ? enlarged(x, y) : Code(x, y, channel, false)) << zoom << ": " << x << " " << y;
    });
  }
}

TEST_F(PrintEffectTest, RefusesBeforeItWrites) {
  // 1e-40 is above zero, but its reciprocal is infinite as a float.
  for (const float zoom : {0.f, -1.f, 1e-40f, std::numeric_limits<float>::infinity(), std::nanf("")}) {
    EXPECT_EQ(Failure([&] { Print(Palette::kBlue, InvertPalette::kNo, 0, 0, zoom); }), "Invalid scale");
    EXPECT_EQ(Failure([&] { Print(Palette(3), InvertPalette::kNo, 0, 0, zoom); }), "none");
    EXPECT_EQ(At<short>(out, 0, 5), -7);
  }
  for (const int palette : {0, 1, 2}) {
    // The chosen plane stays in place here and needs an edge to repeat, while the other two don't.
    // Trying each palette shows that none of the moved planes is written before the empty area is
    // noticed.
    EXPECT_EQ(Failure([&] {
                ApplyPrintEffectShiftZoom_throws<2>(in, {0, 5, 0, 0}, out, kAll, Palette(palette), InvertPalette::kYes,
                                                    {0, 0}, 2);
              }),
              "An image without pixels has no edge to repeat.");
    for (const int channel : {0, 1, 2}) EXPECT_EQ(At<short>(out, 0, 5, channel), -7);
  }
  ORVImage bytes = MakeColour(kAll, Orv::kSampleType8u);
  const auto desaturate = [&](const ORVImage& from, const Rect& rect, ORVImage& to) {
    return Failure([&] { ApplyDesaturation_throws<2>(from, rect, to, rect, 1); });
  };
  EXPECT_NE(desaturate(in, {0, 0, 99, 1}, out).find("Pix::Detail::MakeZip::185"), std::string::npos);
  EXPECT_NE(desaturate(in, kAll, bytes).find("Incompatible sample type when making zip."), std::string::npos);
}

const TiledTest tiled("PrintEffect", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Rect& rect, ORVImage& output) {
                        ApplyPrintEffectShiftZoom_throws<2>(input, input.GetValidRect(), output, rect, Palette::kGreen,
                                                            InvertPalette::kYes, {4, -3}, 1.03f);
                      });

}  // namespace
