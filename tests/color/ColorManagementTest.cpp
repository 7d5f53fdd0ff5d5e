/*
 * Checks how pictures are shown on a screen, counted into histograms and exported, with and
 * without a colour table. Each expected value comes from the formula that filled the table,
 * applied to the picture's own channels, with negative codes taken as 0. Pictures, screens and
 * exports share the region kAll, and many calls cover only kPart, so writes outside the request
 * can be noticed. The refusal tests break one condition at a time and look for part of the
 * message.
 */
#include "ManagedColors.h"
#include "Tiles.h"

namespace {

using namespace Orv::ColorManagement;
using Orv::Histogram::Arrays;

ORVImage MakeScreen() { return MakeImage(kAll, Orv::kSampleType8u, Orv::kSampleLayoutRGBA_Interlaced); }

const std::vector<float>& ScreenTable() {  // blue, green, red and alpha
  // The formulas are linear, so interpolation in the table adds no error of its own. Green runs
  // from 300 down to -20 and leaves the range of a byte at both ends. The table is built once, and
  // its data stays valid for every test that takes the pointer.
  static const std::vector<float> table = MakeTable(
      [](float r, float g, float b) { return std::array{10 + 200 * b, 300 - 320 * g, 128 * r + 64 * b, 200.f}; });
  return table;
}

// Shows the same colours from each layout, through the table and directly. T is the picture's
// sample type, whose largest value counts as 1.
template <class T>
void ShowsColors() {
  // The cast gives both list entries one type, without which the list could not be deduced.
  for (const Orv::SampleLayout layout : {kPlanar, kInterleavedRGB, kInterleavedBGRA})
    for (const float* const table : {ScreenTable().data(), static_cast<const float*>(nullptr)}) {
      ORVImage picture = MakeColors<T>(layout), screen = MakeScreen();
      Display_throws<2>(picture, kPart, table, screen);
      ForEachSample(screen, [&](float byte, int x, int y, int component) {
        const auto channel = [&](int i) {
          return std::max(float(ChannelAt<T>(picture, x, y, i)) / std::numeric_limits<T>::max(), 0.f);
        };
        const float r = channel(0), g = channel(1), b = channel(2);
        // The screen stores blue first, so without a table the channels appear in reverse and
        // alpha becomes 255.
        const std::array expected = table ? std::array{10 + 200 * b, 300 - 320 * g, 128 * r + 64 * b, 200.f}
                                          : std::array{255 * b, 255 * g, 255 * r, 255.f};
        const bool isInside = kPart.Includes({x, y, 1, 1});
        // Rounding to a byte may move a value by half a code; the rest of the margin is for float
        // error.
        EXPECT_NEAR(byte, isInside ? std::clamp(expected[std::size_t(component)], 0.f, 255.f) : 0, 0.501)
            << layout << ": " << x << " " << component;
      });
    }
}

TEST(Display, ShowsColors) {
  ShowsColors<std::uint8_t>();
  ShowsColors<std::int16_t>();
}

// Compares counts with ones made here pixel by pixel. Four consecutive keys belong together, one
// for each channel or ink, and each histogram has 256 bins of 128 codes.
class DisplayWithHistogram : public testing::Test {
 protected:
  static Arrays MakeArrays(std::initializer_list<unsigned> keys) {
    Arrays arrays;
    // Bin 3 starts at 5, so a call that overwrites counts instead of adding to them is noticed.
    for (const unsigned key : keys) arrays.counts[key][3] = 5;
    return arrays;
  }
  // Counts code(x, y, i) of each pixel in 128s.
  template <class Code>
  static void ExpectCounts(const Arrays& arrays, unsigned firstKey, unsigned times, const Code& code) {
    for (int i = 0; i < 4; ++i) {
      Orv::Histogram::Counts expected{};
      expected[3] = 5;
      // Right and bottom belong to the rectangle, hence the <= in both loops.
      for (int y = kAll.GetTop(); y <= kAll.GetBottom(); ++y)
        for (int x = kAll.GetLeft(); x <= kAll.GetRight(); ++x)
          expected[std::size_t(std::clamp(int(std::nearbyint(code(x, y, i))) >> 7, 0, 255))] += times;
      // Values are rounded before they are sorted into bins: 127.4 becomes 127 and falls into bin
      // 0, 127.5 becomes 128 and falls into bin 1. Codes below 0 go to bin 0.
      EXPECT_EQ(arrays.counts.at(firstKey + unsigned(i)), expected) << i;
    }
  }
  ORVImage picture = MakeColors<std::int16_t>(kPlanar), screen = MakeScreen();
};

TEST_F(DisplayWithHistogram, CountsColorsAndInks) {
  const auto channel = [&](int x, int y, int i) { return float(ChannelAt<std::int16_t>(picture, x, y, i)); };
  // The fourth histogram of a colour picture counts luminance, a weighted sum of the other three
  // channels.
  const auto withLuminance = [](const auto& color) {
    return [color](int x, int y, int i) {
      if (i < 3) return color(x, y, i);
      return 0.3f * color(x, y, 0) + 0.59f * color(x, y, 1) + 0.11f * color(x, y, 2);
    };
  };
  Arrays arrays = MakeArrays({1, 2, 3, 4});
  // The second call must add to the first, so each pixel counts twice. What is counted are the
  // picture's own codes, although the screen is drawn through a table.
  for (int i = 0; i < 2; ++i)
    DisplayWithHistogram_throws<2>(picture, kAll, ScreenTable().data(), nullptr, screen, arrays, false);
  ExpectCounts(arrays, 1, 2, withLuminance(channel));
  ORVImage alone = MakeScreen();
  Display_throws<2>(picture, kAll, ScreenTable().data(), alone);
  // Counting must not alter what is shown.
  ForEachSample(screen, [&](int byte, int x, int y, int i) { EXPECT_EQ(byte, At<std::uint8_t>(alone, x, y, i)); });

  // Each ink has one value everywhere, and two of them are beyond the range.
  const std::array inks{127.4f, 127.5f, -1e9f, 1e9f};
  // The table gives all colours the same inks, so all pixels of an ink share a bin: 0, 1, 0 and
  // 255 in turn.
  const std::vector<float> table = MakeTable([&](float, float, float) { return inks; });
  Arrays inkArrays = MakeArrays({5, 6, 7, 8});
  DisplayWithHistogram_throws<2>(picture, kAll, nullptr, table.data(), screen, inkArrays, true);
  ExpectCounts(inkArrays, 5, 1, [&](int, int, int i) { return std::clamp(inks[std::size_t(i)], -32768.f, 32767.f); });

  arrays = MakeArrays({1, 2, 3, 4});
  // Now the first three values of the second table count as red, green and blue, in place of the
  // picture's codes. Luminance is 0.3 * 127 + 0.59 * 128 - 0.11 * 32768, about -3491, and goes to
  // bin 0.
  DisplayWithHistogram_throws<2>(picture, kAll, nullptr, table.data(), screen, arrays, false);
  ExpectCounts(arrays, 1, 1,
               withLuminance([](int, int, int i) { return std::array{127.f, 128.f, -32768.f}[std::size_t(i)]; }));
}

TEST_F(DisplayWithHistogram, RefusesBeforeItCounts) {
  const Arrays all = MakeArrays({1, 2, 3, 4, 5, 6, 7, 8}), three = MakeArrays({1, 2, 3});
  // Each case has one fault: the key 4 is absent, the rectangle is smaller than the screen, or
  // inks are requested without a table for them.
  const struct {
    Arrays arrays;
    Orv::Rect rect;
    bool cmyk;
    std::string text;
  } cases[] = {{three, kAll, false, "invalid unordered_map<K, T> key"},
               {all, kPart, false, "Output regions differ."},
               {all, kAll, true, "Missing table."}};
  for (const auto& [arrays, rect, cmyk, text] : cases) {
    // The call works on a copy, so the untouched original can be compared with it.
    Arrays counted = arrays;
    EXPECT_NE(Failure([&] {
                DisplayWithHistogram_throws<2>(picture, rect, nullptr, nullptr, screen, counted, cmyk);
              }).find(text),
              std::string::npos)
        << text;
    EXPECT_EQ(counted.counts, arrays.counts);
    // Alpha would be 255 here if anything had been drawn.
    EXPECT_EQ(At<std::uint8_t>(screen, 1, 3, 3), 0);
  }
}

TEST(Export, WritesCodesOrFloats) {
  // The values are on the scale of 16-bit codes. The second exceeds 32767 for strong reds, and the
  // third lies exactly between two codes.
  const auto cell = [](float r, float g, float b) {
    return std::array{32767 * g, 40000 * r, 16383.5f, 9000 - 9000 * b};
  };
  const std::vector<float> table = MakeTable(cell);
  ORVImage picture = MakeColors<std::int16_t>(kInterleavedRGB), floats = MakeColour(kAll, Orv::kSampleType32f),
           codes = MakeColour(kAll), copy = MakeColour(kAll), copiedFloats = MakeColour(kAll, Orv::kSampleType32f),
           inks = MakeImage(kAll, Orv::kSampleType16s, Orv::kSampleLayoutCMYK_Planar);
  ExportRGB_throws<2>(picture, kPart, table.data(), floats);
  ExportRGB_throws<2>(picture, kPart, table.data(), codes);
  ExportRGB_throws<2>(picture, kPart, nullptr, copy);
  ExportRGB_throws<2>(picture, kPart, nullptr, copiedFloats);
  ExportCMYK_throws<2>(picture, kPart, table.data(), inks);
  for (int x = kPart.GetLeft(); x <= kPart.GetRight(); ++x) {
    const auto code = [&](int i) { return At<std::int16_t>(picture, x, 3, i); };
    const auto value = [&](int i) { return float(std::max<int>(code(i), 0)) / 32767; };
    const auto expected = cell(value(0), value(1), value(2));
    for (int i = 0; i < 4; ++i) {
      // Only 16-bit output is limited to 32767. Float output keeps the excess: red 1 gives 40000 /
      // 32767, about 1.22.
      const float ink = std::min(expected[std::size_t(i)], 32767.f);
      EXPECT_NEAR(At<std::int16_t>(inks, x, 3, i), ink, 0.51) << x << " " << i;
      // The fourth value exists only for inks.
      if (i == 3) continue;
      EXPECT_NEAR(At<std::int16_t>(codes, x, 3, i), ink, 0.51) << x << " " << i;
      EXPECT_NEAR(At<float>(floats, x, 3, i), expected[std::size_t(i)] / 32767, 1e-6) << x << " " << i;
      // Without a table codes are copied as they are, even those below 0.
      EXPECT_EQ(At<std::int16_t>(copy, x, 3, i), code(i));
      // The comparison is exact, so the factor must be the rounded reciprocal; dividing by 32767
      // could differ in the last bit.
      EXPECT_EQ(At<float>(copiedFloats, x, 3, i), float(code(i)) * (1 / 32767.f));
    }
  }
  EXPECT_EQ(At<std::int16_t>(codes, 5, 3, 2), 16384);  // ties to even
}

TEST(ColorManagement, RefusesBeforeItWrites) {
  ORVImage picture = MakeColors<std::int16_t>(kPlanar), bytes = MakeColors<std::uint8_t>(kPlanar),
           screen = MakeScreen(), rgba = MakeImage(kAll, Orv::kSampleType16s, Orv::kSampleLayoutRGBA_Interlaced),
           codes = MakeColour(kAll), inks = MakeImage(kAll, Orv::kSampleType16s, Orv::kSampleLayoutCMYK_Planar);
  const auto failure = [&](const auto& call) { return Failure(call); };
  // The calls run while this list is built, and each entry pairs the resulting message with the
  // part it must contain. In the last case columns 0 to 42 are requested, but the picture ends at
  // column -3 + 45 - 1 = 41.
  const std::pair<std::string, std::string> cases[] = {
      {failure([&] { Display_throws<2>(rgba, kAll, nullptr, screen); }), "kSampleLayoutRGBA_Interlaced not in range."},
      {failure([&] { Display_throws<2>(MakeColour(kAll, Orv::kSampleType32f), kAll, nullptr, screen); }),
       " not in range."},
      {failure([&] { Display_throws<2>(picture, kAll, nullptr, codes); }),
       "Incompatible sample type when making group, got kSampleType16s expect kSampleType8u."},
      {failure([&] { ExportRGB_throws<2>(bytes, kAll, nullptr, codes); }),
       "\"Incompatible sample type when making zip.\" ; precondition failed."},
      {failure([&] { ExportRGB_throws<2>(picture, kAll, nullptr, inks); }), "Incompatible sample layout."},
      {failure([&] { ExportCMYK_throws<2>(picture, kAll, nullptr, inks); }), "Missing table."},
      {failure([&] { ExportRGB_throws<2>(picture, {0, 2, 43, 1}, nullptr, codes); }),
       "Rect=(0, 2, 43, 1) is not included in valid rect=(-3, 2, 45, 3)."},
  };
  for (const auto& [text, part] : cases) EXPECT_NE(text.find(part), std::string::npos) << text;
}

// Input and output differ in type and layout here, so both pairs are given.
const TiledTest tiled("Display", Orv::kSampleType16s, kPlanar, Orv::kSampleType8u, Orv::kSampleLayoutRGBA_Interlaced,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        Display_throws<2>(input, rect, ScreenTable().data(), output);
                      });

}  // namespace
