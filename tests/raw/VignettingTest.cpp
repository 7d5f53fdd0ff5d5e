/*
 * Checks the correction of light that a lens loses away from the centre. A lens model gives the
 * light left at a distance, ComputeAmplificationLUT_throws turns it into a table of gains, and
 * CorrectVignetting_throws multiplies pixels by the gain at their distance, up to a ceiling that
 * depends on their brightest colour. The tests do the same sums in double precision and compare
 * within about half a code.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Emendo/Vignetting.h"
#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::Vignetting;

Orv::Lut Constant(int size, float value) {
  return MakeTable<float>(size, [value](int) { return value; });
}

// The light of a lens that gets darker outwards in a straight line.
struct Darkening : AttenuationFunction {
  explicit Darkening(float slope) : slope_(slope) {}
  float Evaluate(float distance, float) const override { return 1 + slope_ * distance; }
  float slope_;
};
VignettingData Lens(float slope) { return VignettingData(std::make_shared<Darkening>(slope)); }

TEST(VignettingGains, AreWhatTheLensTakes) {
  const Orv::Lut linear = MakeTable<float>(32769, [](int i) { return float(i); });
  const Orv::Lut gains = ComputeAmplificationLUT_throws<2>(Lens(-0.001f), 500, linear);
  ASSERT_EQ(gains.Size(), 1025u);
  const float* const gain = gains.BufferAs<float>();
  // Entry 1023 stands for the full distance of 500, where half the light is left and the gain is
  // 2. Entry 512 gives about 1.33.
  for (const int i : {0, 1, 17, 512, 1023}) EXPECT_NEAR(gain[i], 1 / (1 - 0.5 * i / 1023), 1e-5) << i;
  EXPECT_EQ(gain[1024], gain[1023]);

  // Light beyond 1 counts as 1; where none is left, the tone table's black is.
  EXPECT_EQ(ComputeAmplificationLUT_throws<2>(Lens(1), 500, linear).BufferAs<float>()[1023], 1);
  // The table gives 1 for no light and 32768 for full light, so the gain is their quotient and not
  // a division by zero.
  const Orv::Lut lifted = MakeTable<float>(32769, [](int i) { return float(i + 1); });
  EXPECT_EQ(ComputeAmplificationLUT_throws<2>(Lens(-1), 500, lifted).BufferAs<float>()[1023], 32768);

  EXPECT_EQ(Failure([&] { ComputeAmplificationLUT_throws<2>(VignettingData(nullptr), 500, linear); }),
            "vignettingData.Attenuation() && \"No Attenuation function found in the CAF\" ; precondition failed.");
  EXPECT_EQ(Failure([&] {
              ComputeAmplificationLUT_throws<2>(Lens(1), 500,
                                                Orv::Lut(Orv::kSampleType32s, 32769, Orv::Lut::kLutInitZero));
            }),
            "BufferAs called with the wrong sample type");
  EXPECT_NE(Failure([&] { ComputeAmplificationLUT_throws<2>(Lens(1), 500, Constant(1000, 1)); }), "none");
}

TEST(Vignetting, MultipliesByTheGainAtTheDistanceUpToTheCeiling) {
  const Orv::Rect all(-20, 5, 70, 40), part(-18, 7, 53, 30);
  // The gain rises from 1 to about 3 with the distance, while the ceiling falls from 3 as the
  // pixel gets brighter. toLight halves and toCodes doubles, so one undoes the other.
  const Orv::Lut amplification = MakeTable<float>(1025, [](int i) { return 1 + float(std::min(i, 1023)) / 512; }),
                 ceiling = MakeTable<float>(129, [](int i) { return 3 - float(i) / 64; }),
                 toLight = MakeTable<float>(32769, [](int i) { return std::min(float(i), 32767.f) * 0.5f; }),
                 toCodes = MakeTable<float>(32769, [](int i) { return std::min(float(i), 32767.f) * 2.f; });
  ORVImage in = MakeColour(all), linear = MakeColour(all), toned = MakeColour(all), map = MakeGrey(all),
           found = MakeGrey(all);
  Fill(in, [](int x, int y, int channel) { return (x * 777 + y * 1234 + channel * 9000 + 40000) % 32900 - 200; });
  ORVImage withMap = MakeColour(all);
  constexpr float kRadius = 25;
  CorrectVignetting_throws<2>(in, amplification, ceiling, {10.5f, 20}, kRadius, true, {}, {}, part, linear);
  CorrectVignetting_throws<2>(in, amplification, ceiling, {10.5f, 20}, kRadius, false, toCodes, toLight, part, toned);
  CorrectVignettingAndComputeAmpliMap_throws<2>(in, amplification, ceiling, {10.5f, 20}, kRadius, part, withMap, map);
  // Needs linear as the first call left it, since it finds the gains from the picture before and
  // after.
  ComputeAmplificationMap<2>(in, linear, part, found);

  // One gain serves all three colours. At (23, 20) the distance is half the radius and the gain
  // about 2; if the brightest colour is at 0.8, the ceiling of about 1.41 wins.
  const auto correct = [&](int x, int y, int channel, double scale) {
    const auto light = [&](int i) { return At<short>(in, x, y, i) * scale / 32767; };
    const double brightest = std::max({light(0), light(1), light(2), 0.0});
    const double gain = 1 + std::min(std::hypot(x - 10.5, y - 20) / kRadius, 1.0) * 1023 / 512;
    return std::clamp(light(channel) * std::min(gain, 3 - brightest * 127 / 64), 0.0, 1.0) * 32767;
  };
  ForEachSample(linear, [&](auto code, int x, int y, int channel) {
    if (!part.Includes({x, y, 1, 1})) {
      ASSERT_EQ(code, 0);
      return;
    }
    ASSERT_NEAR(code, correct(x, y, channel, 1), 0.51) << x << " " << y;
    ASSERT_EQ(At<short>(withMap, x, y, channel), code);
    const int before = std::max<int>(At<short>(in, x, y, channel), 0);  // tables begin with black
    if (before > 0)
      ASSERT_NEAR(At<short>(toned, x, y, channel), std::min(2 * correct(x, y, channel, 0.5), 32767.0), 0.6);
    if (channel != 1) return;
    const int green = At<short>(in, x, y, 1);
    // 4096 means a gain of 1, which is also the answer for a green of 0. map uses the result
    // before rounding: green 1 with a gain of 1.4 gives 5734 there, but 4096 in found, which sees
    // the rounded code 1.
    ASSERT_NEAR(At<short>(map, x, y), green == 0 ? 4096 : 4096 * correct(x, y, 1, 1) / green, 0.51);
    ASSERT_EQ(At<short>(found, x, y),
              green == 0 ? 4096 : std::clamp<long>(std::lrint(4096.f * code / float(green)), -32768, 32767));
  });
}

TEST(Vignetting, ReadsNothingOutsideItsTables) {
  const Orv::Rect all(0, 0, 20, 2);
  const Orv::Lut amplification = Constant(1025, 2), ceiling = Constant(129, 2), tone = Constant(32769, 1e9f);
  ORVImage in = MakeColour(all), out = MakeColour(all);
  Fill(in, [](int, int, int) { return -32768; });
  // A radius of zero makes the distance ratio 0 / 0 at the centre pixel and infinite elsewhere,
  // and tone values of 1e9 lie far beyond the last table index. The results of these calls are not
  // compared.
  for (const float radius : {0.f, -1.f, 1e-30f})
    CorrectVignetting_throws<2>(in, amplification, ceiling, {5, 0}, radius, false, tone, tone, all, out);
  CorrectVignetting_throws<2>(in, amplification, ceiling, {5, 0}, 9, true, {}, {}, all, out);
  EXPECT_EQ(At<short>(out, 3, 0), 0);

  const auto correct = [&](const Orv::Lut& a, const Orv::Lut& b, const Orv::Lut& c) {
    return Failure([&] { CorrectVignetting_throws<2>(in, a, b, {5, 0}, 9, false, c, tone, all, out); });
  };
  // The 7 has to survive the refusals below: sizes and sample type are checked before this pixel
  // is written.
  At<short>(out, 3, 0) = 7;
  EXPECT_NE(correct(Constant(1000, 2), ceiling, tone), "none");
  EXPECT_NE(correct(amplification, Constant(100, 2), tone), "none");
  EXPECT_NE(correct(amplification, ceiling, Constant(4096, 2)), "none");
  EXPECT_EQ(correct(Orv::Lut(Orv::kSampleType32s, 1025, Orv::Lut::kLutInitZero), ceiling, tone),
            "BufferAs called with the wrong sample type");
  EXPECT_EQ(At<short>(out, 3, 0), 7);
}

const TiledTest tiled("CorrectVignetting", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        // Above entry 700 the gain would pass 2, so the constant ceiling takes
                        // over. The centre is given in picture coordinates, so the gains do not
                        // depend on where rect lies.
                        CorrectVignetting_throws<2>(input,
                                                    MakeTable<float>(1025, [](int i) { return 1 + float(i) / 700; }),
                                                    Constant(129, 2), {30, 20}, 60, true, {}, {}, rect, output);
                      });

}  // namespace
