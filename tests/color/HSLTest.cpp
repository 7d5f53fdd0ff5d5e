/*
 * Exercises hue, saturation and lightness changes in HCY space, the hue map, and the trigonometry
 * in degrees. A Settings holds one global shift, three curves over the hue circle, masks with
 * local shifts and a factor; Apply and FindHue paint a test colour among other pixels, run a
 * function on part of the picture and return the result at one pixel. The two orders differ in
 * what the curves see: at once they are read at the original hue, in turn at the shifted one. Wild
 * combines awkward settings for the entries of the table at the end.
 */
#include "Emendo/HSL.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"
#include "Tiles.h"
#include "color/Trigonometry.h"

namespace {

using namespace Orv::HSL;
using Codes = std::array<int, 3>;
using Curves = std::array<std::array<float, 361>, 3>;
using Masks = std::vector<Orv::MaskWithParams<HSLLocalParams>>;

// kPart covers the columns 1 to 35 of row 5. Columns 1, 31 and 36 all carry the test colour, and
// 36 lies just outside, so it must keep its 0.
constexpr Orv::Rect kAll(-1, 4, 39, 2), kPart(1, 5, 35, 1);

// The same everywhere.
Curves Flat(float hue, float saturation, float lightness) {
  // There is an entry for each degree from 0 to 360. The three curves hold hue shifts in degrees,
  // saturation and lightness.
  Curves curves;
  curves[0].fill(hue);
  curves[1].fill(saturation);
  curves[2].fill(lightness);
  return curves;
}
// Steps that neighbouring hues take in opposite ways around the circle.
Curves WithStep(std::size_t degree, float shift) {
  Curves curves = Flat(0, 0, 0);
  curves[0][degree] = shift;
  return curves;
}
Masks MakeMasks(float value, float hueShift, float saturationShift = 0) {
  return {{MakeMask(value), {hueShift, saturationShift, {}, false}}};
}

// The defaults change nothing, so a case names only what it sets.
struct Settings {
  Details::PairHC pair{};
  Curves curves = Flat(0, 0, 0);
  Masks masks{};
  float factor = 1;
};
enum class Order { kAtOnce, kInTurn };

template <class T>
Codes Apply(Order order, const Settings& s, const Codes& color) {
  ORVImage picture = MakeColour(kAll, Orv::SampleTypeFromType_v<T>);
  // Some neighbours have hues at which a curve may jump.
  Fill(picture, [&](int x, int, int i) {
    return x % 5 == 1 ? color[std::size_t(i)] : std::array{255, x % 7, 0}[std::size_t(i)];
  });
  ORVImage result = MakeColour(kAll, Orv::SampleTypeFromType_v<T>);
  if (order == Order::kAtOnce)
    ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>(picture, kPart, s.pair, s.curves, s.masks, s.factor, result);
  else
    ApplyHSLInHCYSpace_throws<2>(picture, kPart, s.pair, s.curves, s.masks, s.factor, result);
  const auto at = [&](int x) { return Codes{At<T>(result, x, 5, 0), At<T>(result, x, 5, 1), At<T>(result, x, 5, 2)}; };
  // Equal colours at different places in the row must give equal results, whatever their
  // neighbours are.
  EXPECT_EQ(at(31), at(1));
  EXPECT_EQ(at(36), Codes());
  return at(1);
}

TEST(HSL, ChangesColors) {
  // Some rows check each other: a pair of 60 and a curve of 60 add up to 120, and 840 is two
  // circles plus 120. Grey has no chroma, so not even a lightness curve of 1 changes it. A
  // half-weight mask of 180 degrees mixes two opposite directions, which cancel and leave grey.
  const struct {
    Settings settings;
    Codes color, result;
  } cases[] = {
      {{}, {200, 100, 50}, {200, 100, 50}},
      {{.pair = {120, 0}}, {255, 0, 0}, {0, 181, 0}},
      {{.pair = {-120, 0}}, {255, 0, 0}, {48, 48, 255}},
      {{.pair = {60, 0}, .curves = Flat(60, 0, 0)}, {255, 0, 0}, {0, 181, 0}},
      {{.pair = {840, 0}}, {255, 0, 0}, {0, 181, 0}},
      {{.curves = Flat(0, 0, 0.5f)}, {200, 50, 50}, {255, 119, 119}},
      {{.curves = Flat(0, 0, -0.5f)}, {200, 50, 50}, {133, 0, 0}},
      {{.curves = Flat(0, 0, 1)}, {200, 50, 50}, {255, 188, 188}},
      {{.curves = Flat(0, 0, 0.5f), .factor = 0}, {200, 50, 50}, {200, 50, 50}},
      {{.curves = Flat(0, 0, 0.5f), .factor = 0}, {255, 0, 0}, {255, 0, 0}},
      {{.curves = Flat(0, -0.5f, 0)}, {100, 150, 200}, {120, 145, 170}},
      {{.curves = Flat(0, 0.5f, 0)}, {100, 150, 200}, {86, 153, 221}},
      {{.pair = {0, -1}}, {100, 150, 200}, {141, 141, 141}},
      {{.pair = {0, -1}, .curves = Flat(0, 1, 0)}, {200, 50, 50}, {236, 34, 34}},
      {{.pair = {0, 0.5f}}, {200, 100, 50}, {213, 96, 37}},
      {{.curves = Flat(50, 1, 1)}, {128, 128, 128}, {128, 128, 128}},
      {{.curves = WithStep(1, 200)}, {255, 2, 0}, {63, 150, 0}},  // linear from an entry of 0
      {{.curves = Flat(0, 0, -3)}, {200, 100, 50}, {0, 0, 0}},
      {{.masks = MakeMasks(1, 180)}, {200, 100, 50}, {49, 149, 199}},
      {{.masks = MakeMasks(0.5f, 90)}, {200, 100, 50}, {130, 139, 33}},
      {{.masks = MakeMasks(0, 90)}, {200, 100, 50}, {200, 100, 50}},
      {{.masks = MakeMasks(0.5f, -180)}, {100, 150, 200}, {141, 141, 141}},
  };
  for (const auto& c : cases)
    for (const Order order : {Order::kAtOnce, Order::kInTurn})
      EXPECT_EQ(Apply<std::uint8_t>(order, c.settings, c.color), c.result) << &c - cases;

  // 16-bit results may leave the range that 8-bit ones are cut to, so sums show whole: lightness
  // adds the same 5778 to 20000 and to 5000. In the 8-bit case above, 50 + 69 = 119, but 200 + 69
  // stops at 255.
  const std::pair<Settings, std::pair<Codes, Codes>> wide[] = {
      {{.pair = {120, 0}}, {{32767, 0, 0}, {0, 23265, 0}}},
      {{.curves = Flat(0, 0, 0.5f)}, {{20000, 5000, 5000}, {25778, 10778, 10778}}},
      {{.curves = Flat(0, 0, -3)}, {{20000, 10000, 5000}, {-4969, -1656, 0}}},
      {{}, {{-100, 200, 300}, {0, 225, 300}}},
      {{.factor = 0}, {{32767, 0, 0}, {32767, 0, 0}}},
  };
  for (const auto& [settings, colors] : wide)
    EXPECT_EQ(Apply<std::int16_t>(Order::kInTurn, settings, colors.first), colors.second);
}

TEST(HSL, ReadsCurvesAtTheHueBeforeOrAfter) {
  Settings settings{.pair = {60, 0}};
  // The first 31 entries, 0 to 30 degrees, take all saturation away. Red has hue 0, so at once it
  // turns grey. In turn it has moved to 60 degrees first, where the curve is 0, and stays yellow.
  std::fill_n(settings.curves[1].begin(), 31, -1.f);
  EXPECT_EQ(Apply<std::uint8_t>(Order::kAtOnce, settings, {255, 0, 0}), (Codes{76, 76, 76}));
  EXPECT_EQ(Apply<std::uint8_t>(Order::kInTurn, settings, {255, 0, 0}), (Codes{105, 105, 0}));
}

TEST(HSL, AppliesAllThatAMaskHas) {
  // The last member switches the mask's own curves on; masks made by MakeMasks leave it off.
  const HSLLocalParams params{0, -0.25f, Flat(90, -0.25f, 0), true};
  const auto some = MakeMask(kAll, 0, [](int x, int) { return x % 5 == 1 ? 0.5f : 0; });  // no neighbours
  const Settings settings{.masks = {{some, params}, {MakeMask(0.5f), {0, -0.25f, {}, false}}}};
  // The two masks add up to 0.5 * (-0.25 - 0.25) + 0.5 * -0.25 = -0.375, and the hue curve of 90
  // acts like a hue shift of 90 under the same weight.
  const Settings same{.pair = {0, -0.375f}, .masks = MakeMasks(0.5f, 90)};
  EXPECT_EQ(Apply<std::uint8_t>(Order::kInTurn, settings, {200, 100, 50}),
            Apply<std::uint8_t>(Order::kInTurn, same, {200, 100, 50}));
  // The function that works at once takes only the hue shift from a mask, which is 0 here; it
  // ignores the local saturation and curves.
  EXPECT_EQ(Apply<std::uint8_t>(Order::kAtOnce, settings, {200, 100, 50}), (Codes{200, 100, 50}));

  // A mask without a change limits the lightness.
  EXPECT_EQ(Apply<std::uint8_t>(Order::kInTurn, {.curves = Flat(0, 0, 2)}, {200, 100, 50}), (Codes{255, 255, 255}));
  EXPECT_EQ(Apply<std::uint8_t>(Order::kInTurn, {.curves = Flat(0, 0, 2), .masks = MakeMasks(0, 0)}, {200, 100, 50}),
            (Codes{255, 210, 188}));

  // Together they turn further than a circle.
  Settings thrice;
  // 3 * 150 = 450 degrees, a full circle and 90.
  for (int i = 0; i < 3; ++i) thrice.masks.push_back(MakeMasks(1, 150)[0]);
  EXPECT_EQ(Apply<std::uint8_t>(Order::kAtOnce, thrice, {255, 0, 0}),
            Apply<std::uint8_t>(Order::kAtOnce, {.pair = {90, 0}}, {255, 0, 0}));
}

TEST(HSL, LeavesWhatNoMaskTouches) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const auto mask = MakeMask({10, 0, 10, 10}, 0, [](int, int) { return 1; });
  // Multiplying these shifts by a weight of 0 would give NaN, so pixels outside the columns 10 to
  // 19 must not take them in at all. The picture is also its own output here.
  const Masks masks{{mask, {kInfinity, kInfinity, Flat(kInfinity, kInfinity, kInfinity), true}}};
  const Settings none;
  const auto apply = [&](Order order, const Masks& locals) {
    ORVImage picture = MakeColour(kAll);
    Fill(picture, [](int x, int y, int i) { return (x * 7919 + y * 6007 + i * 12345) % 32768; });
    const auto& function =
        order == Order::kAtOnce ? ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2> : ApplyHSLInHCYSpace_throws<2>;
    function(picture, kAll, none.pair, none.curves, locals, 1, picture);
    return picture;
  };
  for (const Order order : {Order::kAtOnce, Order::kInTurn}) {
    const ORVImage expected = apply(order, {}), changed = apply(order, masks);
    ForEachSample(changed, [&](auto code, int x, int y, int i) {
      if (x < 10 || x >= 20) ASSERT_EQ(code, At<short>(expected, x, y, i)) << x;
    });
  }
}

// Without settings this calls the overload that shows the hues of the picture itself, otherwise
// the one that shows them after the changes.
int FindHue(const Codes& color, const Settings* settings = nullptr) {
  ORVImage picture = MakeColour(kAll, Orv::kSampleType8u), map = MakeGrey(kAll, Orv::kSampleType8u);
  Fill(picture, [&](int x, int, int i) {
    return x % 5 == 1 ? color[std::size_t(i)] : std::array{255, x % 7, 0}[std::size_t(i)];
  });
  if (settings)
    ComputeHueMap_throws<2>(picture, kPart, settings->pair, settings->curves, settings->masks, map);
  else
    ComputeHueMap_throws<2>(picture, kPart, map);
  EXPECT_EQ(At<std::uint8_t>(map, 31, 5), At<std::uint8_t>(map, 1, 5));
  EXPECT_EQ(At<std::uint8_t>(map, 36, 5), 0);
  return At<std::uint8_t>(map, 1, 5);
}

TEST(HueMap, ShowsHuesBeforeOrAfter) {
  // The circle is spread over 255 codes: 120 degrees give 120 / 360 * 255 = 85, and 180 degrees
  // give 127.5, rounded to 128.
  const std::pair<Codes, int> colors[] = {{{255, 0, 0}, 0},     {{255, 255, 0}, 42}, {{0, 255, 0}, 85},
                                          {{0, 200, 200}, 128}, {{0, 0, 255}, 170},  {{255, 0, 255}, 212},
                                          {{90, 90, 90}, 0}};
  const Settings none;
  for (const auto& [color, code] : colors) {
    EXPECT_EQ(FindHue(color), code);
    EXPECT_EQ(FindHue(color, &none), code);
  }
  // Grey counts as hue 0, so it can be turned here although its colour never changes. A mask mixes
  // directions, not angles: a weight of 0.75 on 180 degrees gives 0.25 - 0.75 = -0.5, which points
  // to 180 and not to 135. At 0.5 nothing is left, and the hue is 0.
  const struct {
    Settings settings;
    Codes color;
    int code;
  } cases[] = {{{.pair = {120, 0}}, {90, 90, 90}, 85},
               {{.pair = {-120, 1}}, {255, 0, 0}, 170},
               {{.masks = MakeMasks(0.5f, 180)}, {255, 0, 0}, 0},
               {{.masks = MakeMasks(0.75f, 180)}, {255, 0, 0}, 128},
               {{.masks = MakeMasks(0.5f, 90)}, {255, 0, 0}, 32},
               {{.masks = {{MakeMask(1), {0, 0, Flat(90, 0, 0), true}}}}, {255, 0, 0}, 64},
               {{.curves = WithStep(1, 200)}, {255, 2, 0}, 67},
               {{.curves = Flat(-0.000001f, 0, 0)}, {255, 0, 0}, 255}};  // 360 degrees, by rounding
  for (const auto& [settings, color, code] : cases) EXPECT_EQ(FindHue(color, &settings), code) << code;

  // 170 and -170 are neighbours across the circle.
  Settings across;
  for (std::size_t i = 0; i < 361; ++i) across.curves[0][i] = i % 2 == 0 ? 170.f : -170.f;
  // The hue is 60 * 2 / 240 = 0.5, halfway between two entries. The short way from 170 to -170
  // leads over 180; a plain average would give 0.
  EXPECT_EQ(FindHue({240, 2, 0}, &across), 128);  // half a degree
  const Codes turned = Apply<std::int16_t>(Order::kInTurn, across, {32760, 273, 0}),
              opposite = Apply<std::int16_t>(Order::kInTurn, {.pair = {180, 0}}, {32760, 273, 0});
  for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(turned[i], opposite[i], 1);
}

TEST(HSL, RefusesOrLogsBeforeItWrites) {
  const Settings none;
  const Masks missing{{nullptr, {}}};
  ORVImage bytes = MakeColour(kAll, Orv::kSampleType8u), codes = MakeColour(kAll), grey = MakeGrey(kAll);
  const auto apply = [&](const ORVImage& input, const Masks& masks, ORVImage& output) {
    return Failure([&] { ApplyHSLInHCYSpace_throws<2>(input, kAll, none.pair, none.curves, masks, 1, output); });
  };
  EXPECT_NE(apply(bytes, {}, codes).find("Incompatible sample type when making zip."), std::string::npos);
  EXPECT_NE(apply(codes, missing, codes).find("Missing mask."), std::string::npos);
  EXPECT_NE(Failure([&] { ComputeHueMap_throws<2>(codes, kAll, grey); }).find("Incompatible sample type for output."),
            std::string::npos);

  const ORVImage floats = MakeColour(kAll, Orv::kSampleType32f);
  const auto records = Logged([&] {
    // An unsupported input type is logged and not thrown, even though the mask is missing too: the
    // switch on the type comes before the check of the masks.
    EXPECT_EQ(apply(floats, missing, codes), "none");
    ComputeHueMap_throws<2>(floats, kAll, grey);
  });
  EXPECT_EQ(records, std::vector<std::string>(2, "SwitchOnExplicitType: Unsupported pixel type (kSampleType32f)"));
}

TEST(Trigonometry, WorksInDegrees) {
  using Pix::F8;
  // Multiples of 7.5 are exact in float, so the loop meets 720 itself.
  for (float angle = -720; angle <= 720; angle += 7.5f) {
    const auto [x, y] = Orv::GetDirection(F8(angle));
    const double radians = angle * (std::acos(-1.) / 180);
    EXPECT_NEAR(x[0], std::cos(radians), 2e-7) << angle;
    EXPECT_NEAR(y[0], std::sin(radians), 2e-7) << angle;
    // The direction is three times too long on purpose: the angle must not depend on its length.
    // The remainder below drops whole circles, as an angle of 720 can't come back as such.
    const float back = Orv::GetAngle(Orv::Direction<F8>{3.f * x, 3.f * y})[0];
    EXPECT_NEAR(std::remainder(back - angle, 360.f), 0, 3e-5) << angle;
  }
  // Must be exactly 0, although the sine of pi rounded to float is not. The zero direction needs a
  // defined angle as well, since opposite hues can cancel.
  EXPECT_EQ(Orv::GetDirection(F8(180.f)).y[0], 0);
  EXPECT_EQ(Orv::GetAngle(Orv::Direction<F8>{0.f, 0.f})[0], 0);
}

// Jumping curves and all kinds of weights: no pixel may look at its neighbours.
const Settings& Wild() {
  static const Settings settings = [] {
    Settings wild{.pair = {35, 0.1f}};
    for (std::size_t i = 0; i < 361; ++i) {
      // Neighbouring degrees go from 0 to 170 to -170, so both linear steps and steps across the
      // half circle occur. The other two curves run from -0.4 to 0.4.
      wild.curves[0][i] = i % 3 == 0 ? 0.f : i % 3 == 1 ? 170.f : -170.f;
      wild.curves[1][i] = wild.curves[2][i] = float(i % 9) / 10 - 0.4f;
    }
    // Columns of nine pixels with weights 0, 0, 1, 1 and 0.5. Adding 90 keeps the index from going
    // negative left of the origin, as in the second mask, which starts at -10.
    const auto value = [](int x, int) { return std::array{0.f, 0.f, 1.f, 1.f, 0.5f}[std::size_t((x + 90) / 9 % 5)]; };
    wild.masks = {{MakeMask({20, 10, 100, 50}, 0, value), {180, 0.3f, wild.curves, true}},
                  {MakeMask({-10, 30, 90, 30}, 1, value), {75, 0, {}, false}}};
    return wild;
  }();
  return settings;
}
// Each entry names the sample type and layout of its input; the hue map adds those of its output,
// which differ. The lambdas capture nothing, so they fetch their settings from Wild.
const TiledTest tiled[] = {
    {"HSL at once", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       const Settings& s = Wild();
       ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>(input, rect, s.pair, s.curves, s.masks, s.factor, output);
     }},
    {"HSL in turn", Orv::kSampleType8u, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       const Settings& s = Wild();
       ApplyHSLInHCYSpace_throws<2>(input, rect, s.pair, s.curves, s.masks, s.factor, output);
     }},
    {"HueMap", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Orv::kSampleType8u, Orv::kSampleLayoutY,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ComputeHueMap_throws<2>(input, rect, Wild().pair, Wild().curves, Wild().masks, output);
     }},
};

}  // namespace
