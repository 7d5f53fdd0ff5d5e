/*
 * Checks Orv::MaskBlend against samples worked out here by table or by formula. BasicBlend mixes a
 * processed picture into an original by a mode and a mask, and NormalBlend lays several pictures
 * over one original, each with its own mask. The tests paint small pictures from a function of x,
 * y and channel, blend inside a rectangle and compare the output sample by sample. The table
 * kModes is shared: the colour test and the mask test loop over it, and the name test compares its
 * size. Refused calls are judged by their message and by an output that keeps its zeros.
 */
#include "Emendo/MaskBlend.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdint>
#include <limits>

#include "Emendo/Format.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using enum Orv::BlendingMode;
using Codes = std::array<int, 3>;

constexpr Orv::SampleLayout kOtherInterleaved{10};
constexpr auto kPlanar = Orv::kSampleLayoutRGB_Planar, kWithAlpha = Orv::kSampleLayoutRGBA_Interlaced;

template <class T, class Value>
ORVImage MakePicture(Orv::SampleLayout layout, const Orv::Rect& validRect, const Value& value) {
  ORVImage picture = MakeImage(validRect, Orv::SampleTypeFromType_v<T>, layout);
  Fill(picture, value);
  return picture;
}
// The tests count on zeros in a picture made without a value: it serves as black, and as an output
// in which a stray write shows.
template <class T>
ORVImage MakePicture(Orv::SampleLayout layout, const Orv::Rect& validRect) {
  return MakeImage(validRect, Orv::SampleTypeFromType_v<T>, layout);
}

template <class T>
constexpr int kWhite = std::numeric_limits<T>::max();

// The store rule for what lies near the range.
template <class T>
int Code(float value) {
  // Rounding comes first and follows the current rounding mode, by default to the even neighbour
  // on a tie. The clamp then holds what is out of range: 32768.4 becomes 32767 for signed samples,
  // and -3 becomes 0 for unsigned ones.
  return int(std::clamp(std::nearbyint(value), float(std::numeric_limits<T>::min()), float(kWhite<T>)));
}

// What each mode makes of two colours, in codes up to 32767.
constexpr Codes kOriginals[] = {{16000, 20000, 32767}, {0, 6000, 28000}};
constexpr Codes kProcessed[] = {{24000, 9000, 16000}, {10000, 32767, 0}};
// The first index of blended is the pixel, the second the channel, as in the two tables above. For
// kMultiply the first sample is 16000 * 24000 / 32767 = 11719, and for kScreen it is 16000 + 24000
// - 11719 = 28281.
constexpr struct {
  Orv::BlendingMode mode;
  Codes blended[2];
} kModes[] = {
    {kNormal, {{24000, 9000, 16000}, {10000, 32767, 0}}},
    {kMultiply, {{11719, 5493, 16000}, {0, 6000, 0}}},
    {kScreen, {{28281, 23507, 32767}, {10000, 32767, 28000}}},
    {kScreen2, {{31567, 26050, 32767}, {16948, 32767, 28000}}},
    {kDarken, {{16000, 9000, 16000}, {0, 6000, 0}}},
    {kLighten, {{24000, 20000, 32767}, {10000, 32767, 28000}}},
    {kDifference, {{8000, 11000, 16767}, {10000, 26767, 28000}}},
    {kExclusion, {{16562, 18013, 16767}, {10000, 26767, 28000}}},
    {kOverlay, {{23438, 14246, 32767}, {0, 12000, 23233}}},
    {kHue, {{31081, 14314, 22138}, {2964, 9713, 0}}},
    {kSaturation, {{16443, 20022, 31443}, {0, 6000, 28000}}},
    {kLuminosity, {{10066, 14066, 26833}, {19102, 22030, 32767}}},
    {kColor, {{29934, 14934, 21934}, {2964, 9713, 0}}},
    {kColorBurn, {{9875, 0, 32767}, {0, 6000, 0}}},
    {kColorDodge, {{32767, 27574, 32767}, {0, 32767, 28000}}},
    {kSoftLight, {{19206, 16488, 32767}, {0, 14035, 23927}}},
    {kHardLight, {{23795, 10987, 32000}, {0, 32767, 0}}},
    {kRelighten, {{22491, 10987, 32000}, {0, 21435, 0}}},
};
// One past the last index of the name table, so no mode has this value. BasicBlend must refuse it
// and formatting must give an empty text.
constexpr Orv::BlendingMode kNoMode{Orv::kBlendingModeNames.size()};

template <class T>
void BlendsInEveryMode(Orv::SampleLayout layout, Orv::SampleLayout processedLayout) {
  // Stretches a code of the tables to the white of T. For unsigned samples 24000 becomes 24000 /
  // 32767 * 65535 = 48000.7, which is stored in a picture as 48001.
  const auto code = [](int code) { return double(code) / 32767 * kWhite<T>; };
  const Orv::Rect rect(0, 0, 2, 1);
  const ORVImage original =
      MakePicture<T>(layout, rect, [&](int x, int, int channel) { return std::lround(code(kOriginals[x][channel])); });
  const ORVImage processed = MakePicture<T>(processedLayout, rect, [&](int x, int, int channel) {
    // Alpha is full, so that the results of the table hold unchanged. It also has to be handled
    // apart, because the rows of kProcessed have only three entries.
    return channel == 3 ? kWhite<T> : std::lround(code(kProcessed[x][channel]));
  });
  ORVImage output = MakePicture<T>(layout, rect);
  for (const auto& [mode, blended] : kModes) {
    Orv::MaskBlend::BasicBlend<2>(original, processed, rect, mode, MakeMask(1), output);
    for (int x = 0; x < 2; ++x)
      for (int channel = 0; channel < 3; ++channel)
        EXPECT_NEAR(At<T>(output, x, 0, channel), code(blended[x][channel]), 2) << mode << " " << x << channel;
  }
}

// Both pictures share a layout, or the processed one is RGBA over an interleaved original. RGBA
// over a planar original is not among the pairs, since BasicBlend refuses it.
TEST(MaskBlend, BlendsInEveryMode) {
  BlendsInEveryMode<std::int16_t>(kPlanar, kPlanar);
  BlendsInEveryMode<std::uint16_t>(kPlanar, kPlanar);
  BlendsInEveryMode<std::int16_t>(kInterleavedRGB, kInterleavedRGB);
  BlendsInEveryMode<std::uint16_t>(kOtherInterleaved, kOtherInterleaved);
  BlendsInEveryMode<std::int16_t>(kOtherInterleaved, kWithAlpha);
  BlendsInEveryMode<std::uint16_t>(kInterleavedRGB, kWithAlpha);
}

// Rectangles around the width of a batch, a mask that covers part of them, and an output that is one of the inputs.
TEST(MaskBlend, MixesByMaskAndAlphaInsideTheRect) {
  // The picture spans x from -3 to 56 and y from 2 to 6, the covered part x from 5 to 24 and y
  // from 3 to 4. Blended rectangles start at (-1, 3) and are three rows high, so their last row
  // lies wholly outside the covered part.
  constexpr Orv::Rect kAll(-3, 2, 60, 5), kCovered(5, 3, 20, 2);
  const auto coverage = [](int x, int y) { return 0.03f * float(x) + 0.2f * float(y - 3); };
  // Outside kCovered the weight is -0.25, which moves a sample away from the blended colour. A
  // blend that skipped such pixels or clamped the weight to zero would fail.
  const auto mask = MakeMask(kCovered, -0.25f, coverage);
  const auto below = [](int x, int y, int channel) { return 7000 * channel + 300 * x + 7 * y; };
  const auto above = [](int x, int y, int channel) { return 30000 - 7000 * channel - 100 * x + y; };
  // The results are compared exactly, so the order of the float operations matters. At x = 10, y =
  // 3, channel 0, the codes 3021 and 29003 multiply to 2673.97, and the weight 0.3 gives 2916.89,
  // stored as 2917. With an alpha of 8003 / 32767 only 0.244 of that change is kept, which gives
  // 2995.57, stored as 2996.
  const auto blended = [&](int x, int y, int channel, bool hasAlpha) {
    constexpr float kScale = 1.f / 32767;
    const auto original = float(below(x, y, channel)), processed = float(above(x, y, channel));
    const float weight = kCovered.Includes({x, y, 1, 1}) ? coverage(x, y) : -0.25f;
    const float mixed = (original * kScale * (processed * kScale) * 32767 - original) * weight + original;
    return Code<std::int16_t>(hasAlpha ? (mixed - original) * (float(above(x, y, 3)) * kScale) + original : mixed);
  };

  for (const auto& [layout, processedLayout] :
       {std::pair{kPlanar, kPlanar}, {kInterleavedRGB, kInterleavedRGB}, {kInterleavedRGB, kWithAlpha}})
    for (const int width : {0, 1, 15, 16, 17, 33, 48})
      for (const int place : {0, 1, 2}) {
        // The output takes the layout of the original, so an RGBA processed picture can't double
        // as the output.
        if (place == 2 && layout != processedLayout) continue;
        // Made anew on each pass, because the blend may write into either input.
        ORVImage original = MakePicture<short>(layout, kAll, below),
                 processed = MakePicture<short>(processedLayout, kAll, above), other = MakePicture<short>(layout, kAll);
        ORVImage& output = *std::array{&other, &original, &processed}[place];
        const Orv::Rect rect(-1, 3, width, 3);
        Orv::MaskBlend::BasicBlend<2>(original, processed, rect, kMultiply, mask, output);
        ForEachSample(output, [&](int code, int x, int y, int channel) {
          // What the output held before the call. Samples outside the rectangle must still hold
          // it, and with a width of 0 that means the whole picture.
          const int before = place == 0 ? 0 : place == 1 ? below(x, y, channel) : above(x, y, channel);
          const bool inside = rect.Includes({x, y, 1, 1});
          ASSERT_EQ(code, inside ? blended(x, y, channel, processedLayout == kWithAlpha) : before)
              << processedLayout << " " << width << " " << place << " at " << x << " " << y << " " << channel;
        });
      }
}

// A grey takes the luminosity of black with a rounding error, which may leave it just below black.
template <class T>
void TurnsGreysBlack() {
  // Gives every code from 0 to white one pixel: 256 columns by 128 rows for signed samples, by 256
  // rows for unsigned ones.
  constexpr Orv::Rect kRect(0, 0, 256, kWhite<T> / 256 + 1);
  const ORVImage greys = MakePicture<T>(kPlanar, kRect, [](int x, int y, int) { return 256 * y + x; }),
                 black = MakePicture<T>(kPlanar, kRect);
  ORVImage output = MakePicture<T>(kPlanar, kRect);
  // Even columns have no weight and must come back exactly. Odd columns are mixed half and half
  // with the result of the mode.
  const auto half = MakeMask(kRect, 0, [](int x, int) { return x % 2 ? 0.5f : 0.f; });
  Orv::MaskBlend::BasicBlend<2>(greys, black, kRect, kLuminosity, half, output);
  ForEachSample(output, [&](int code, int x, int y, int) {
    // An odd code halves to a tie, as 257 to 128.5, and either neighbour is accepted. A luminosity
    // result that strayed from black would pull the sample further off.
    ASSERT_NEAR(code, (256 * y + x) * (x % 2 ? 0.5 : 1), x % 2 ? 0.5 : 0) << x << " " << y;
  });
  // With the roles swapped, a grey has no colour to give and black keeps its luminosity, so the
  // output is exactly 0 at either weight.
  Orv::MaskBlend::BasicBlend<2>(black, greys, kRect, kColor, half, output);
  ForEachSample(output, [](int code, int x, int y, int) { ASSERT_EQ(code, 0) << x << " " << y; });
}

TEST(MaskBlend, KeepsPixelsOutsideTheMaskInEveryMode) {
  TurnsGreysBlack<std::int16_t>();
  TurnsGreysBlack<std::uint16_t>();

  constexpr Orv::Rect kRect(0, 0, 16, 1);
  // Negative originals meet processed codes from 0 to 32760, which is hard on formulas with
  // divisions, roots or powers. A NaN times a weight of zero is still NaN, so multiplying by the
  // weight would not be enough to bring back -100.
  const ORVImage original = MakePicture<short>(kPlanar, kRect, [](int, int, int) { return -100; }),
                 processed = MakePicture<short>(kPlanar, kRect, [](int x, int, int) { return 2184 * x; });
  ORVImage output = MakePicture<short>(kPlanar, kRect);
  const auto mask = MakeMask(kRect, 0, [](int x, int) { return x < 15 ? 0 : 1; });
  for (const auto& [mode, blended] : kModes) {
    Orv::MaskBlend::BasicBlend<2>(original, processed, kRect, mode, mask, output);
    for (int x = 0; x < 15; ++x) EXPECT_EQ(At<short>(output, x, 0), -100) << mode << " " << x;
    if (mode == kRelighten) EXPECT_EQ(At<short>(output, 15, 0), 0);  // it raises no negative number to a power
  }
}

template <class T>
void LaysPicturesOverEachOther(Orv::SampleLayout layout) {
  constexpr Orv::Rect kRect(0, 0, 20, 2);
  const auto make = [&](const auto& value) { return MakePicture<T>(layout, kRect, value); };
  // In row 0 the first picture is the original plus 1, and in row 1 it is 1000 higher still. The
  // weight of the first picture can thus be read from the result.
  const ORVImage original = make([](int x, int, int channel) { return 10 * channel + x; }),
                 first = make([](int x, int y, int channel) { return 10 * channel + x + 1 + 1000 * y; });
  ORVImage second = make([](int x, int, int) { return kWhite<T> - x; }), output = MakePicture<T>(layout, kRect);
  const auto blend = [&](float firstWeight, float secondWeight, ORVImage& result) {
    // The null picture at the end has no mask to go with it, and the call must succeed all the
    // same.
    Orv::MaskBlend::NormalBlend<2>(original, {&first, &second, nullptr}, kRect,
                                   {{"", MakeMask(firstWeight)}, {"", MakeMask(secondWeight)}}, result);
  };
  const int last = Orv::GetNumChannelsForSampleLayout(layout) - 1;

  blend(0.25f, 0.25f, output);  // nothing is rounded on the way
  for (int x = 0; x < 20; ++x) {
    // The first picture adds a quarter of 1, then the second is mixed in by a quarter. For one
    // signed channel and x = 1 that is (32766 - 1.25) * 0.25 + 1.25 = 8192.4375, stored as 8192.
    const float value = float(10 * last + x) + 0.25f;
    ASSERT_EQ(At<T>(output, x, 0, last), Code<T>((float(kWhite<T> - x) - value) * 0.25f + value)) << x;
  }
  blend(1.f, 0.f, output);
  EXPECT_EQ(At<T>(output, 19, 1, last), 10 * last + 1020);
  blend(0.f, -1.f, output);  // beyond the range
  // A weight of -1 gives twice the original less the second picture. With one signed channel that
  // is 38 - 32748 = -32710, which still fits; unsigned samples would go below zero and are held at
  // 0.
  EXPECT_EQ(At<T>(output, 19, 1, last),
            std::max<int>(std::numeric_limits<T>::min(), 2 * (10 * last + 19) - kWhite<T> + 19));
  blend(0.f, 2.f, output);
  EXPECT_EQ(At<T>(output, 19, 1, last), kWhite<T>);
  blend(0.5f, 0.5f, second);  // onto a picture of its own
  // Signed samples give (32748 - 19.5) * 0.5 + 19.5 = 16383.75, stored as 16384. The second
  // picture has to be read before its samples are overwritten.
  EXPECT_EQ(At<T>(second, 19, 0), Code<T>((float(kWhite<T> - 19) - 19.5f) * 0.5f + 19.5f));
}

TEST(MaskBlend, LaysPicturesOverEachOther) {
  LaysPicturesOverEachOther<std::int16_t>(Orv::kSampleLayoutY);
  LaysPicturesOverEachOther<std::uint16_t>(kPlanar);
  LaysPicturesOverEachOther<std::int16_t>(kInterleavedRGB);
}

TEST(MaskBlend, RefusesBeforeItWrites) {
  constexpr Orv::Rect kRect(0, 0, 20, 2), kWider(0, 0, 21, 2);
  const ORVImage planar = MakePicture<short>(kPlanar, kRect, [](int, int, int) { return 1; }),
                 interleaved = MakePicture<short>(kInterleavedRGB, kRect),
                 otherAlpha = MakePicture<short>(Orv::SampleLayout(12), kRect),
                 withAlpha = MakePicture<short>(kWithAlpha, kRect),
                 narrower = MakePicture<short>(kPlanar, {0, 0, 19, 2}),
                 isUnsigned = MakePicture<unsigned short>(kPlanar, kRect);
  ORVImage output = MakePicture<short>(kPlanar, kRect);
  const auto mask = MakeMask(1);

  // Each text is searched for anywhere in the message. The row with kNoMode lacks a mask as well
  // and still expects the complaint about the mode, so the mode has to be examined before the
  // mask.
  const struct {
    const ORVImage &original, &processed;
    Orv::Rect rect;
    Orv::BlendingMode mode;
    std::shared_ptr<Orv::RasterizedMask> mask;
    std::string text;  // the end of it
  } cases[] = {
      {planar, isUnsigned, kRect, kNormal, mask,
       "Orv::MaskBlend::BasicBlend::220::orig.GetSampleType() == output.GetSampleType() && orig.GetSampleType() == "
       "processed.GetSampleType() ; condition failed. BlendApplier: orig=kSampleType16s, "
       "processed=kSampleType16u and output=kSampleType16s images must have the same sample type."},
      {interleaved, planar, kRect, kNormal, mask, "images must have the same sample layout"},
      {planar, interleaved, kRect, kNormal, mask, "images must have the same sample layout"},
      {planar, otherAlpha, kRect, kNormal, mask, "BlendApplier: processed image must have RGBA_Interlaced layout"},
      {planar, withAlpha, kRect, kNormal, mask, "Incompatible sample layout."},
      {planar, narrower, kWider, kNormal, mask, "Rect=(0, 0, 21, 2) is not included in valid rect=(0, 0, 19, 2)."},
      {planar, planar, kRect, kNoMode, nullptr, "SwitchHelper::Expander: Unsupported Value : . If you see"},
      {planar, planar, kRect, kNormal, nullptr, "Missing mask."},
  };
  for (const auto& c : cases)
    EXPECT_NE(Failure([&] {
                Orv::MaskBlend::BasicBlend<2>(c.original, c.processed, c.rect, c.mode, c.mask, output);
              }).find(c.text),
              std::string::npos)
        << c.text;

  using Masks = std::vector<std::pair<std::string, std::shared_ptr<const Orv::RasterizedMask>>>;
  // In turn: a picture without a mask, two masks for one picture, a null mask, a null picture and
  // a picture in another layout.
  for (const auto& [processed, masks] : {std::pair{std::vector<const ORVImage*>{&planar}, Masks{}},
                                         {{&planar}, Masks{{"", mask}, {"", mask}}},
                                         {{&planar}, Masks{{"", nullptr}}},
                                         {{&planar, nullptr}, Masks{{"", mask}, {"", mask}}},
                                         {{&planar, &interleaved}, Masks{{"", mask}, {"", mask}}}})
    EXPECT_THROW(Orv::MaskBlend::NormalBlend<2>(planar, processed, kRect, masks, output), std::runtime_error);
  EXPECT_NE(Failure([&] { Orv::MaskBlend::NormalBlend<2>(planar, {}, kWider, {}, output); }).find("valid rect"),
            std::string::npos);  // pictures come before masks
  // The planar picture holds 1 everywhere, so a normal blend of it would have left 1 here.
  EXPECT_EQ(At<short>(output, 0, 0), 0);
}

// Whatever else is missing.
TEST(MaskBlend, LogsOtherSampleTypes) {
  constexpr Orv::Rect kRect(0, 0, 20, 2);
  const ORVImage original = MakePicture<std::uint8_t>(kPlanar, kRect, [](int, int, int) { return 1; });
  ORVImage output = MakePicture<std::uint8_t>(kPlanar, kRect);
  const auto records = Logged([&] {
    Orv::MaskBlend::BasicBlend<2>(original, original, kRect, kNormal, nullptr, output);
    Orv::MaskBlend::NormalBlend<2>(original, {}, kRect, {}, output);
  });
  // One record for each call. An unsupported sample type is logged, not thrown, and it is found
  // before the null mask, which makes BasicBlend throw for 16-bit samples.
  EXPECT_EQ(records, std::vector<std::string>(2, "SwitchOnExplicitType: Unsupported pixel type (kSampleType8u)"));
  EXPECT_EQ(At<std::uint8_t>(output, 0, 0), 0);
}

TEST(BlendingMode, HasAName) {
  const std::vector<std::string> names = Orv::GetBlendingModeNames();
  // A mode that is added to the names but not to kModes fails here, so the tests that loop over
  // the table can't miss it unnoticed.
  ASSERT_EQ(names.size(), std::size(kModes));
  EXPECT_EQ(fmt::format("{} {} {} {}", kScreen2, kHue, kColor, kRelighten), "Screen2 Hue Color Relighten");
  // Values beyond either end of the name table format as nothing.
  EXPECT_EQ(fmt::format("{}{}", kNoMode, Orv::BlendingMode(-1)), "");
  EXPECT_EQ(names[17], "Relighten");
}

// The mask depends on absolute x and y only, with weights from 0 to 0.95 inside its area and 0
// outside. A pixel therefore gets the same weight whichever rectangle is asked for.
const TiledTest tiled("BasicBlend", Orv::kSampleType16s, kPlanar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        const auto mask =
                            MakeMask({10, 10, 70, 60}, 0, [](int x, int y) { return (x + y) % 20 / 20.f; });
                        Orv::MaskBlend::BasicBlend<2>(input, input, rect, kSoftLight, mask, output);
                      });

}  // namespace
