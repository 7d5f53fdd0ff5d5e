/*
 * Checks the warning map of a picture and its painting onto a screen. A warning is one byte: the
 * lowest three bits mark red, green and blue that are too dark, the next three those that are too
 * bright, 0x80 a colour that the first table moves too far, and 0x40 the same for the second
 * table. The first tests find these bits for single colours; the painting test starts from given
 * bits.
 */
#include "ManagedColors.h"
#include "Tiles.h"

namespace {

using namespace Orv::ColorManagement;

// The warnings for one colour, whatever the width of the picture.
int FindWarnings(const std::array<int, 3>& color, const std::vector<float>* first = nullptr,
                 const std::vector<float>* second = nullptr) {
  const Orv::Rect all(0, 0, 35, 2);
  ORVImage picture = MakeColour(all);
  Fill(picture, [&](int, int, int channel) { return color[std::size_t(channel)]; });
  int warnings = 0;
  for (const int width : {35, 1}) {
    ORVImage map = MakeGrey(all, Orv::kSampleType8u);
    const Orv::Rect rect(0, 1, width, 1);
    ComputeClippingAndOutOfGamutMap_throws<2>(picture, rect, first ? first->data() : nullptr,
                                              second ? second->data() : nullptr, map);
    warnings = At<std::uint8_t>(map, 0, 1);
    // Pixels inside the rectangle must all agree with its first one, and row 0, which was not
    // requested, must stay 0.
    ForEachSample(map,
                  [&](int flags, int x, int y, int) { EXPECT_EQ(flags, rect.Includes({x, y, 1, 1}) ? warnings : 0); });
  }
  return warnings;
}

TEST(ColorWarnings, FindClippedChannels) {
  // These pin the limits: 256 is still too dark and 257 is not, 32511 is too bright and 32510 is
  // not. In the first case dark red gives 0x01 and bright blue 0x20.
  const std::pair<std::array<int, 3>, int> cases[] = {
      {{100, 16384, 32767}, 0x21}, {{256, 257, -5}, 0x05}, {{32510, 32511, 32767}, 0x30}, {{32767, 0, 20000}, 0x0a}};
  for (const auto& [color, warnings] : cases) EXPECT_EQ(FindWarnings(color), warnings) << color[0];
}

TEST(ColorWarnings, FindColorsThatATableMoves) {
  const auto to = [](float red, float others) {
    return MakeTable([=](float, float, float) { return std::array{red, others, others, 0.f}; });
  };
  // Against 20000, red moves by 1024 in the first table and by 1025 in the second, just within and
  // just beyond what is tolerated there.
  const std::vector<float> near = to(21024, 20000), far = to(21025, 20000), back = to(20000, 20000),
                           dark = to(2500, 1000);
  const std::array bright{20000, 20000, 20000};
  EXPECT_EQ(FindWarnings(bright, &near), 0);
  EXPECT_EQ(FindWarnings(bright, &far), 0x80);
  EXPECT_EQ(FindWarnings(bright, nullptr, &far), 0x40);
  // The second table returns the picture's own colour and is flagged all the same, so it is
  // measured against the result of the first.
  EXPECT_EQ(FindWarnings(bright, &far, &back), 0xc0);
  EXPECT_EQ(FindWarnings({1000, 1000, 1000}, &dark), 0);  // 1500 codes, which nobody sees there
  // Further apart than a code can tell.
  const std::vector<float> white = to(32767, 32767);
  // The distance is 65535 codes, which does not fit into 16 bits. The bit 0x01 is there because
  // red is below 0.
  EXPECT_EQ(FindWarnings({-32768, 20000, 20000}, &white), 0x81);
}

TEST(ColorWarnings, ArePaintedOntoTheScreen) {
  using Bytes = std::array<unsigned char, 3>;
  constexpr auto kOff = ClippingShadowActive::kOff, kOn = ClippingShadowActive::kOn;
  constexpr auto kNo = ClippingHighlightActive::kOff, kYes = ClippingHighlightActive::kOn;
  const Bytes red{255, 0, 0}, green{0, 255, 0}, pink{255, 0, 51}, orange{255, 51, 0}, old{30, 20, 10};
  // Dark channels are painted 255 and bright ones 0, while the other channels keep their old
  // value. A colour for a table's warning replaces the whole pixel, even over a dark channel. If
  // both tables warn and both colours are given, the hue halfway between them is painted: green at
  // 120 degrees and red at 0 give yellow at 60. Pink at 348 and orange at 12 must meet at 0, not
  // at 180.
  const struct {
    int flags;
    ClippingShadowActive shadow;
    ClippingHighlightActive highlight;
    std::optional<Bytes> first, second;
    Bytes painted;
  } cases[] = {
      {0xff, kOff, kNo, {}, {}, old},
      {0x05, kOn, kYes, {}, {}, {255, 20, 255}},
      {0x28, kOn, kYes, {}, {}, {0, 20, 0}},
      {0x2a, kOff, kYes, {}, {}, {0, 20, 0}},
      {0x81, kOn, kNo, green, {}, green},
      {0xc0, kOff, kNo, green, {}, green},
      {0xc0, kOff, kNo, {}, red, red},
      {0x40, kOff, kNo, green, red, red},
      {0x80, kOff, kNo, green, red, green},
      {0xc0, kOff, kNo, green, red, {255, 255, 0}},
      {0xc0, kOff, kNo, pink, orange, {255, 0, 0}},  // across the start of the circle of hues
  };
  const Orv::Rect all(-1, 0, 50, 2), part(0, 1, 33, 1);
  ORVImage map = MakeGrey(all, Orv::kSampleType8u);
  for (const auto& c : cases) {
    // One pixel without warnings among the others must keep its colour.
    Fill(map, [&](int x, int, int) { return x == 7 ? 0 : c.flags; });
    ORVImage screen = MakeImage(all, Orv::kSampleType8u, Orv::kSampleLayoutRGBA_Interlaced);
    Fill(screen, [](int, int, int component) { return 10 * component + 10; });
    ApplyClippingAndOutOfGamutOnImage_throws<2>(map, part, screen, c.shadow, c.highlight, c.first, c.second);
    ForEachSample(screen, [&](int byte, int x, int y, int component) {
      const bool isPainted = x != 7 && component < 3 && part.Includes({x, y, 1, 1});
      // The colours are written red first, but the screen stores blue first, and alpha is never
      // painted.
      EXPECT_EQ(byte, isPainted ? c.painted[std::size_t(2 - component)] : 10 * component + 10)
          << c.flags << ": " << x << " " << component;
    });
  }
}

const TiledTest tiled("ColorWarnings", Orv::kSampleType16s, kPlanar, Orv::kSampleType8u, Orv::kSampleLayoutY,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // The table is built on the first call and kept for later ones. It serves
                        // as both tables, so the second measures how far it moves a colour that it
                        // has already moved once.
                        static const std::vector<float> table = MakeTable([](float r, float g, float b) {
                          return std::array{30000 * r, 30000 * g, 20000 * (r + b), 0.f};
                        });
                        ComputeClippingAndOutOfGamutMap_throws<2>(input, rect, table.data(), table.data(), output);
                      });

}  // namespace
