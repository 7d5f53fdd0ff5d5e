/*
 * Runs the helpers and recipes for hosts on small computed pictures and compares the results with
 * the formulas that made them. Colour pictures mostly hold 16-bit codes with 32767 as full scale.
 * Several white balance tests divide each light by the scale of its channel and cut it at 1; the
 * balanced picture is then expected at half the light, because the largest scale is 2.
 */
#include <gtest/gtest.h>

#include "../examples/Recipes.h"
#include "Allocated.h"
#include "Images.h"

// What hosts are offered to take over.
namespace {

TEST(Host, BytesSurviveAsCodes) {
  constexpr Orv::Size kSize(17, 5);
  std::vector<std::uint8_t> bytes(3 * 17 * 5);
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::uint8_t(255 - i);
  const ORVImage picture = FromBytes(bytes, kSize);
  EXPECT_EQ(At<short>(picture, 0, 0, 0), 32767);
  // The last of the 255 bytes is 255 - 254 = 1, and 32767 / 255 = 128.5 is cut to 128.
  EXPECT_EQ(At<short>(picture, 16, 4, 2), 128);
  EXPECT_EQ(ToBytes(picture), bytes);
  bytes.pop_back();
  EXPECT_EQ(Failure([&] { FromBytes(bytes, kSize); }), "Too few bytes for a picture of this size");
  for (const ORVImage& other :
       {MakeGrey(picture.GetValidRect()), MakeColour(picture.GetValidRect(), Orv::kSampleType8u)})
    for (const auto& use :
         {+[](const ORVImage& image) { ToBytes(image); }, +[](const ORVImage& image) { MakeReference(image); }})
      EXPECT_EQ(Failure([&] { use(other); }), "The image doesn't have three planes of 16-bit codes");
}

TEST(Host, CropsBecomeTheirOwnBytes) {
  ORVImage crop = MakeColour({-2, 3, 3, 2});
  // The division cuts 128.5 to 128, so ToBytes has to round to get 1 back. Samples are numbered
  // plane by plane here; the expected bytes have them pixel by pixel.
  Fill(crop, [](int x, int y, int channel) { return 32767 * (x + 2 + 3 * (y - 3) + 6 * channel) / 255; });
  EXPECT_EQ(ToBytes(crop), (std::vector<std::uint8_t>{0, 6, 12, 1, 7, 13, 2, 8, 14, 3, 9, 15, 4, 10, 16, 5, 11, 17}));
}

TEST(Host, FillingStopsAtTheLastCode) {
  ORVImage byte = MakeGrey({0, 0, 1, 1}, Orv::kSampleType8u);
  const auto fill = [&](auto value) {
    Fill(byte, [=](int, int, int) { return value; });
    return int(At<std::uint8_t>(byte, 0, 0));
  };
  EXPECT_EQ(fill(-1), 0);
  EXPECT_EQ(fill(300), 255);
  EXPECT_EQ(fill(254.4), 254);
  EXPECT_EQ(fill(254.6), 255);
  EXPECT_EQ(fill(1e30), 255);
}

TEST(Host, SamplesMayBeNamedByTheirType) {
  ORVImage picture = MakeColour({0, 0, 2, 2}), bytes = MakeGrey({0, 0, 2, 2}, Orv::kSampleType8u);
  const auto darken = [](short& code, int, int, int) { code = -1; };
  ForEachSample(picture, darken);
  EXPECT_EQ(At<short>(picture, 1, 1, 2), -1);
  // A visitor that names short must be refused for bytes, or its writes would run into the next
  // samples.
  EXPECT_NE(Failure([&] { ForEachSample(bytes, darken); }), "none");
}

// Shadows turn black where a table is too coarse for them.
TEST(Host, RecipesKeepAllGreys) {
  const Orv::Rect all(0, 0, 256, 1);
  ORVImage greys = MakeColour(all), raw = MakeColour(all), output = MakeColour(all);
  // Adding 127 before the division by 255 rounds to the nearest code.
  Fill(greys, [](int x, int, int) { return (x * 32767 + 127) / 255; });
  const std::vector<std::uint8_t> bytes = ToBytes(greys);
  Expose(greys, {}, output);
  EXPECT_EQ(ToBytes(output), bytes);

  // Linear light this time: Develop without any changes has to undo Decode for all 256 greys.
  Fill(raw, [](int x, int, int) { return 32767 * Decode(float(x) / 255); });
  Develop(raw, kSameColours, {}, output);
  EXPECT_EQ(ToBytes(output), bytes);
}

// Also in shadows, and where it leads out of the gamut.
TEST(Host, DevelopedColoursFollowTheMatrix) {
  const Orv::Rect all(0, 0, 256, 3);
  ORVImage raw = MakeColour(all), same = MakeColour(all), output = MakeColour(all);
  // The divisors 1, 3 and 5 move on by one channel in each row, so that each channel is the
  // strongest once.
  Fill(raw,
       [](int x, int y, int channel) { return 32767 * Decode(float(x) / 255) / float(2 * ((channel + y) % 3) + 1); });
  Develop(raw, kSameColours, {}, same);
  // The rows of both matrices add up to 1, so greys stay. The first matrix makes everything grey;
  // the second has negative weights that can lead below 0 or above 32767, which is why the
  // expectation is clamped.
  for (const Matrix33<float>& colours : {Matrix33<float>{{0.3f, 0.6f, 0.1f, 0.3f, 0.6f, 0.1f, 0.3f, 0.6f, 0.1f}},
                                         Matrix33<float>{{3, -1.5f, -0.5f, -1, 2.5f, -0.5f, -1, -1.5f, 3.5f}}}) {
    Develop(raw, kSameColours, {.colours = colours}, output);
    ForEachSample(output, [&](int code, int x, int y, int channel) {
      float mixed = 0;
      // The matrix is expected to act on developed codes, not on the raw light.
      for (int i = 0; i < 3; ++i) mixed += colours.m[std::size_t(3 * channel + i)] * At<short>(same, x, y, i);
      EXPECT_NEAR(code, std::clamp(mixed, 0.f, 32767.f), 2) << "at " << x << ", " << y;
    });
  }
}

// Green is clipped first: there the others tell how bright a grey was.
TEST(Host, WhiteBalanceRecoversClippedLights) {
  constexpr std::array<float, 3> kScales{2, 1, 1.6f};
  constexpr int kWhite = 3839;
  constexpr Orv::Rect kCrop(20, 100, 44, 20);
  ORVImage raw = MakeColour(kCrop), balanced = MakeColour(kCrop);
  // Green reaches white at column 32 and blue after 51. Red would only at 64, just beside the
  // crop, so it tells the brightness everywhere.
  Fill(raw,
       [&](int x, int, int channel) { return std::min(kWhite * float(x) / 32 / kScales[channel], float(kWhite)); });
  EXPECT_EQ(BalanceWhite(raw, kWhite, kScales, balanced), 1);
  ForEachSample(balanced, [](int code, int x, int, int channel) {
    EXPECT_NEAR(code, 32767 * x / 64, 110) << x << " " << channel;
  });
}

TEST(Host, WhiteBalanceTakesPicturesBeforeTheOrigin) {
  ORVImage picture = MakeColour({-100, 20, 9, 3});
  // Red gives 2 * 24000 and blue 1.6 * 30000, both 48000, so green should be 48000 too. Halved for
  // the output, that is 24000.
  Fill(picture, [](int, int, int channel) { return std::array{24000, 32767, 30000}[channel]; });  // a clipped white
  EXPECT_EQ(FindHues(picture, 32767, {2, 1, 1.6f}).lutG.BufferAs<float>()[0], 32767);
  BalanceWhite(picture, 32767, {2, 1, 1.6f}, picture);
  ForEachSample(picture, [](int code, int, int, int) { EXPECT_NEAR(code, 24000, 100); });
}

// Inside a wide light, only its edges and the other channels tell what the clipped one would be.
TEST(Host, ClippedLightsKeepTheirHue) {
  constexpr std::array<float, 3> kScales{2, 1, 1.6f};
  constexpr Orv::Rect kAll(0, 0, 240, 40);
  ORVImage raw = MakeColour(kAll), balanced = MakeColour(kAll);
  const auto expectGreenLikeRed = [&](const auto& light) {  // where the light is yellow or white
    Fill(raw, [&](int x, int, int i) { return 32767 * std::min(light(x)[std::size_t(i)] / kScales[i], 1.f); });
    BalanceWhite(raw, 32767, kScales, balanced);
    for (int x = 0; x < 240; ++x)
      if (light(x)[0] == light(x)[1])
        EXPECT_NEAR(At<short>(balanced, x, 20, 1), At<short>(balanced, x, 20, 0), 2000) << "at " << x;
  };
  // Green is clipped from column 172 on, where 1.4 * x / 240 passes 1; red and blue stay below
  // their limits.
  expectGreenLikeRed([](int x) {
    const float brightness = 1.4f * float(x) / 240;
    return std::array{brightness, brightness, 0.4f * brightness};
  });
  // Nothing is clipped here, and yellow without blue must stay yellow.
  expectGreenLikeRed([](int x) { return std::array{float(x) / 240, float(x) / 240, 0.f}; });
  constexpr std::array kCloud{1.4f, 1.4f, 1.4f}, kSky{0.22f, 0.42f, 0.85f};
  // The sky has unequal red and green and isn't compared. It offers the clouds a wrong hue at
  // their edge.
  expectGreenLikeRed([=](int x) { return x < 60 ? kSky : kCloud; });
}

// There the nearest light has another hue. Also in a panorama.
TEST(Host, ClippedSkiesAreBlueBehindBranches) {
  constexpr std::array<float, 3> kScales{2, 1, 1.6f}, kSky{0.22f, 0.42f, 0.85f};
  ORVImage raw = MakeColour({0, 0, 2400, 40}), balanced = MakeColour(raw.GetValidRect());
  Fill(raw, [&](int x, int, int i) {
    // Behind the grey strip the sky is three times as bright: green and blue are clipped (1.26 > 1
    // and 2.55 > 1.6), and only red is left.
    const float light = x < 600 ? kSky[i] : x < 900 ? 0.5f : 3 * kSky[i];
    return 32767 * std::min(light / kScales[i], 1.f);
  });
  BalanceWhite(raw, 32767, kScales, balanced);
  // Green should be near 32767 * 1.26 / 2 = 20643. Left clipped it would be 16383, outside the
  // tolerance of 3500.
  for (int x = 1000; x < 2400; ++x) EXPECT_NEAR(At<short>(balanced, x, 20, 1), 32767 * 3 * kSky[1] / 2, 3500);
}

// Where green is clipped, red and blue alone tell them apart.
TEST(Host, ClippedLeavesAreGreenAndPaperIsWhite) {
  constexpr std::array<float, 3> kScales{2, 1, 1.6f}, kLeaf{0.92f, 1.4f, 0.87f}, kPaper{1.05f, 1.05f, 1.05f};
  ORVImage raw = MakeColour({0, 0, 240, 40}), balanced = MakeColour(raw.GetValidRect());
  for (const auto& bright : {kLeaf, kPaper}) {
    // The left part is the darker leaf in both rounds, so beside the paper the nearest unclipped
    // hue is the wrong one.
    Fill(raw,
         [&](int x, int, int i) { return 32767 * std::min((x < 60 ? kLeaf[i] / 2 : bright[i]) / kScales[i], 1.f); });
    BalanceWhite(raw, 32767, kScales, balanced);
    for (int x = 64; x < 240; ++x) EXPECT_NEAR(At<short>(balanced, x, 20, 1), 32767 * bright[1] / 2, 1000) << x;
  }
}

// The green of meadows would fit them best.
TEST(Host, ClippedSunsetsAreNotGreen) {
  constexpr std::array<float, 3> kScales{2, 1, 1.6f}, kMeadow{0.3f, 0.6f, 0.15f}, kSky{0.95f, 0.72f, 0.5f},
      kSunset{2.35f, 1.73f, 1.06f};
  ORVImage raw = MakeColour({0, 0, 240, 40}), balanced = MakeColour(raw.GetValidRect());
  Fill(raw, [&](int x, int, int i) {
    // Of the sunset only blue is below its limit, 1.06 of 1.6; red and green are both cut.
    return 32767 * std::min((x < 40 ? kMeadow : x < 60 ? kSky : kSunset)[i] / kScales[i], 1.f);
  });
  BalanceWhite(raw, 32767, kScales, balanced);
  for (int x = 60; x < 240; ++x) EXPECT_LT(At<short>(balanced, x, 20, 1), At<short>(balanced, x, 20, 0)) << x;
}

TEST(Host, EachPixelLiesInOneTile) {
  const Orv::Rect rect(-3, 40, 1100, 600);
  ORVImage counts = MakeGrey(rect, Orv::kSampleType8u);
  // A pixel left out would count 0, and one in two tiles 2.
  ForEachTile(rect, [&](const Orv::Rect& tile) {
    for (int y = tile.GetTop(); y <= tile.GetBottom(); ++y)
      for (int x = tile.GetLeft(); x <= tile.GetRight(); ++x) ++At<std::uint8_t>(counts, x, y);
  });
  ForEachSample(counts, [](int count, int x, int y, int) { ASSERT_EQ(count, 1) << x << ", " << y; });

  EXPECT_EQ(Failure([&] { ForEachTile(rect, [](const Orv::Rect&) { throw std::runtime_error("no tile"); }); }),
            "no tile");
  // Starting a thread may fail from here on, and the call must still succeed. This comes last
  // because the limit holds until the end of the scope.
  const EndOfMemory end;  // also for threads
  EXPECT_EQ(Failure([&] { ForEachTile(rect, [](const Orv::Rect&) {}); }), "none");
}

}  // namespace
