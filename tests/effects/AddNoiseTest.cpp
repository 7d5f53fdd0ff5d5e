/*
 * Compares ApplyNoiseMapsAndDesaturate_throws with a slow reference that computes one pixel at a
 * time. The fixture holds random images and the optional settings of each stage; Run passes them
 * on, and Check draws a part and compares each sample with Expected, which goes through median,
 * luminance noise, chrominance noise and desaturation in that order. Settings stay in force until
 * a test resets them, so later checks combine stages. Separate tests cover lost light without
 * green, refusals, the areas to be read, the desaturation table and tiles.
 */
#include "Emendo/AddNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <random>

#include "Images.h"
#include "Tiles.h"

namespace {

using namespace Orv::AddNoise;

// kHalf is kAll at half size with both ends rounded down: columns -5 to 39 become -3 to 19, and
// rows 3 to 28 become 1 to 14.
constexpr Orv::Rect kAll(-5, 3, 45, 26), kHalf(-3, 1, 23, 14);

// Codes from `low` to `high`.
ORVImage Random(ORVImage image, int low, int high) {
  // One generator with the default seed serves all calls, so images differ from each other, and
  // what an image holds depends on the calls made before it.
  static std::mt19937 random;
  Fill(image, [&](int, int, int) { return std::uniform_int_distribution(low, high)(random); });
  return image;
}

// The comparison is false for NaN, which therefore becomes 0; infinity ends at 32767.
float Clamped(float v) { return v > 0 ? std::min(v, 32767.f) : 0; }
// Check allows no tolerance, so the order of operations here is part of the expected result.
float Lerp(float t, float a, float b) { return (b - a) * t + a; }
// The shift rounds down for negative numbers too: -5 gives -3, where -5 / 2 would give -2.
int Floor(int a) { return a >> 1; }

struct AddNoiseTest : testing::Test {
  ORVImage in = Random(MakeColour(kAll), -500, 3000), out = MakeColour(kAll),
           luminance = Random(MakeGrey(kAll), -400, 400), chrominance = Random(MakeColour(kHalf), -400, 400),
           vignetting = Random(MakeGrey(kAll), 0, 3);
  // One entry more than there are codes from 0 to 32767, so that interpolation at 32767 can still
  // read its right neighbour.
  std::vector<float> curve = std::vector<float>(32769);
  std::optional<MedianFilterParams> median;
  LuminanceNoiseParams luminanceParams{.gain = {}, .intensity = 0.8f};
  std::optional<VignettingAmplParams> vignettingParams;
  std::optional<ChrominanceNoiseParams> chrominanceParams;
  std::optional<Orv::Lut> desaturation;
  std::vector<Orv::MaskWithParams<float>> masks;

  AddNoiseTest() {
    for (std::size_t i = 0; i < curve.size(); ++i) curve[i] = 100 + std::sqrt(float(i));
  }
  void Run(const Orv::Rect& part, const ORVImage* chrominanceMap) {
    ApplyNoiseMapsAndDesaturate_throws<2>(in, median, luminance, luminanceParams, vignettingParams, chrominanceMap,
                                          chrominanceParams, desaturation, masks, kAll, kHalf, part, out);
  }

  float Input(int x, int y, int plane) {
    const auto code = [&](int column, int row) {
      return At<short>(in, std::clamp(column, kAll.GetLeft(), kAll.GetRight()),
                       std::clamp(row, kAll.GetTop(), kAll.GetBottom()), plane);
    };
    if (!median) return code(x, y);
    const int n = median->radius;
    std::vector<short> window;
    for (int dy = -n; dy <= n; ++dy)
      for (int dx = -n; dx <= n; ++dx) window.push_back(code(x + dx, y + dy));
    // The window has an odd number of codes, 9 or 25, so the middle one is the median. A strength
    // above 1 goes past it, and Expected clamps the result later.
    std::sort(window.begin(), window.end());
    return Lerp(median->strength, code(x, y), window[window.size() / 2]);
  }
  float Chrominance(int x, int y, int plane) {
    const auto code = [&](int column, int row) {
      return float(At<short>(chrominance, std::clamp(column, kHalf.GetLeft(), kHalf.GetRight()),
                             std::clamp(row, kHalf.GetTop(), kHalf.GetBottom()), plane));
    };
    // A shift moves the map by one pixel.
    const int u = x + int(chrominanceParams->horizontalShift), v = y + int(chrominanceParams->verticalShift);
    // Each pixel takes 3/4 from the map sample that covers it and 1/4 from the next nearest, in
    // both directions. Columns 4 and 5 both lean on sample 2: 4 mixes it with sample 1, 5 with
    // sample 3.
    const float fx = u & 1 ? 0.25f : 0.75f, fy = v & 1 ? 0.25f : 0.75f;
    const int i = Floor(u - 1), j = Floor(v - 1);
    const auto row = [&](int k) { return Lerp(fx, code(i, k), code(i + 1, k)); };
    return Lerp(fy, row(j), row(j + 1));
  }
  std::array<float, 3> Expected(int x, int y) {
    std::array<float, 3> c{Input(x, y, 0), Input(x, y, 1), Input(x, y, 2)};
    const float mean = std::max((c[0] + c[1] + c[2]) / 3, 0.f);
    // Dark pixels get less noise: the weight rises from 0.4 at a mean of 0 through 0.7 at 250 to 1
    // at 500. The mean is taken after the median but before noise is added.
    const float weight = mean < 500 ? mean * 0.6f * 0.002f + 0.4f : 1;
    float intensity = luminanceParams.intensity;
    for (const auto& [mask, own] : masks) {
      const bool isInside = mask->image.GetValidRect().Includes({x, y, 1, 1});
      ORVImage image = mask->image;
      // A mask value of 0 keeps the intensity so far and 1 replaces it, so the order of masks
      // matters. From 0.8, a value of 0.1 towards 2 gives 0.92, then 0.3 towards 0 gives 0.644.
      intensity = Lerp(isInside ? At<float>(image, x, y) : mask->outsideValue, intensity, own);
    }
    float noise = At<short>(luminance, x, y) * luminanceParams.gain.value_or(1);
    const auto read = [&](float at) {
      const int i = int(at);
      return Lerp(at - float(i), curve[i], curve[i + 1]);
    };
    // Green alone sets the ratio of the two curve readings. A map value of 0 makes the quotient
    // infinite or NaN; Clamped turns that into a valid index before the curve is read.
    if (vignettingParams)
      noise = read(Clamped(c[1])) * noise /
              read(Clamped(vignettingParams->amplitude * c[1] / float(At<short>(vignetting, x, y))));
    for (float& v : c) v = Clamped(v + weight * intensity * noise);
    if (chrominanceParams) {
      const auto& p = *chrominanceParams;
      // Plane 1 of the map reaches all three channels through their weights, while planes 0 and 2
      // go to red and blue only.
      const float all = Chrominance(x, y, 1);
      c = {Clamped(c[0] + p.weightR * all + p.chromaWeight * Chrominance(x, y, 0)), Clamped(c[1] + p.weightG * all),
           Clamped(c[2] + p.weightB * all + p.chromaWeight * Chrominance(x, y, 2))};
    }
    if (desaturation) {
      // The clamping above keeps this within 0 to 32767, so table[1] stays inside the 32769
      // entries. A factor of 0 sets red and blue to green, 1 leaves them, and green never changes.
      const float highest = std::max({c[0], c[1], c[2]});
      const auto* const table = desaturation->BufferAs<float>() + int(highest);
      const float factor = Lerp(highest - std::floor(highest), table[0], table[1]);
      c[0] = Lerp(factor, c[1], c[0]), c[2] = Lerp(factor, c[1], c[2]);
    }
    return c;
  }
  void Check(const char* stages) {
    // The part leaves a margin on each side of kAll, where -7 must survive. Results are never
    // negative, so -7 cannot come from the computation.
    const Orv::Rect part(-4, 5, 41, 23);
    Fill(out, [](int, int, int) { return -7; });
    Run(part, &chrominance);
    ForEachSample(out, [&](auto sample, int x, int y, int i) {
      const float expected = part.Includes({x, y, 1, 1}) ? std::nearbyint(Expected(x, y)[i]) : -7;
      EXPECT_EQ(sample, expected) << stages << ": " << x << " " << y << " " << i;
    });
  }
};

TEST_F(AddNoiseTest, ComputesEachStage) {
  Check("luminance");
  for (const float strength : {0.75f, 1.f, 1e9f}) {
    median = {1, strength};
    Check("median alone");
  }
  median.reset();
  // Products now reach about 10^11, so they have to be limited to the range of codes before they
  // become integers.
  luminanceParams.gain = 1e9f;
  Check("noise beyond 32 bits");
  luminanceParams.gain = 1.7f;
  Check("gain");
  chrominanceParams = {0.9f, 0.3f, 0.5f, -0.7f, IsHalfPixelShift::No, IsHalfPixelShift::No};
  Check("chrominance alone");
  chrominanceParams.reset();
  desaturation = ComputeDesaturationLut_throws<2>(5, curve);
  Check("desaturation alone");
  desaturation.reset();
  vignettingParams = {&vignetting, 0.7f, kAll, curve.data()};
  Check("vignetting");  // divided by 0 here and there
  vignettingParams.reset();
  masks = {{MakeMask(Orv::Rect(0, 5, 20, 10), 0.1f, [](int x, int) { return x * 0.04f; }), 2.f}, {MakeMask(0.3f), 0.f}};
  Check("masks");
  for (const int radius : {1, 2}) {
    median = {radius, 0.75f};
    Check("median");
  }
  desaturation = ComputeDesaturationLut_throws<2>(5, curve);
  Check("desaturation");
  // The two bits give the four pairs of shifts. The median of radius 2, the masks and the
  // desaturation are still in force.
  for (const int shifts : {0, 1, 2, 3}) {
    chrominanceParams = {0.9f, 0.3f, 0.5f, -0.7f, IsHalfPixelShift(shifts & 1), IsHalfPixelShift(shifts >> 1)};
    Check("chrominance");
  }
}

// A sensor's curve begins with 0, or with 0 / 0 where black has no noise; pure reds have no green.
TEST_F(AddNoiseTest, FollowsLostLightWithoutGreen) {
  Fill(in, [](int x, int, int i) { return std::array{20000, x & 1, 0}[i]; });
  Fill(luminance, [](int, int, int) { return 100; });
  Fill(vignetting, [](int x, int, int) { return x == 2 ? 0 : 30; });  // 0 where green was below 0
  std::iota(curve.begin(), curve.end(), 0.f);
  luminanceParams.intensity = 1;
  // Holds pointers to the map and the curve of the fixture, so the curve must not be reallocated
  // while this is set.
  vignettingParams = {&vignetting, 10, kAll, curve.data()};
  for (const float first : {0.f, std::nanf("")}) {
    curve[0] = first;
    Run(kAll, nullptr);
    // Expected would give NaN here, so the values are written out. At x = 1 the ratio is 1 / (10 *
    // 1 / 30) = 3, which turns 100 into 300; x = 0 must get the same 3 although its green is 0.
    // Without a map value at x = 2 the noise stays 100.
    for (const int x : {0, 1, 2}) EXPECT_EQ(At<short>(out, x, 5, 0), x == 2 ? 20100 : 20300) << "at " << x;
  }
}

TEST_F(AddNoiseTest, RefusesBeforeItWrites) {
  const auto failure = [&](const ORVImage* map) { return Failure([&] { Run(kAll, map); }); };
  // Faults pile up and are mostly not removed, so each message also shows that the newest fault is
  // reported ahead of the older ones.
  median = {3, 1.f};
  EXPECT_NE(failure(nullptr).find("3 not in range."), std::string::npos);
  desaturation = Orv::Lut(Orv::kSampleType32f, 1024, Orv::Lut::kLutInitZero);
  EXPECT_NE(failure(nullptr).find("too short"), std::string::npos);
  desaturation = Orv::Lut(Orv::kSampleType16s, 32769, Orv::Lut::kLutInitZero);
  EXPECT_EQ(failure(nullptr), "BufferAs called with the wrong sample type");
  vignettingParams = {&vignetting, 1, kAll, nullptr};
  EXPECT_NE(failure(nullptr).find("Missing table."), std::string::npos);
  vignettingParams->map = nullptr;
  EXPECT_NE(failure(nullptr).find("Missing vignetting map."), std::string::npos);
  chrominanceParams.emplace();
  EXPECT_NE(failure(nullptr).find("Missing chrominance noise map."), std::string::npos);
  chrominanceParams.reset();
  EXPECT_NE(failure(&luminance).find("Incompatible sample layout."), std::string::npos);  // used or not
  EXPECT_EQ(At<short>(out, 0, 10), 0);
}

TEST(AddNoise, TellsWhatItReads) {
  using Rect = Orv::Rect;
  EXPECT_EQ(GetInputROI_throws<2>({10, 20, 100, 50}, 1), Rect(9, 19, 102, 52));
  // A narrow area is read as if it were 8 wide: 8 + 2 * 2 = 12, while the height is just 5 + 2 * 2
  // = 9.
  EXPECT_EQ(GetInputROI_throws<2>({10, 20, 3, 5}, 2), Rect(8, 18, 12, 9));
  EXPECT_NE(Failure([] { GetInputROI_throws<2>({0, 0, 9, 9}, 0); }).find("0 not in range."), std::string::npos);

  const Rect bounds(-100, -100, 1000, 1000);
  constexpr auto kNo = IsHalfPixelShift::No, kYes = IsHalfPixelShift::Yes;
  const auto map = GetInputROIForUpscalingChrominanceNoiseMap_throws<2>;
  // Column 0 reads samples -1 and 0, column 99 reads 49 and 50: from -1 to 50 makes 52.
  EXPECT_EQ(map({0, 0, 100, 50}, bounds, kNo, kNo), Rect(-1, -1, 52, 27));
  EXPECT_EQ(map({0, 0, 100, 50}, bounds, kYes, kYes), Rect(0, 0, 51, 26));
  EXPECT_EQ(map({0, 0, 100, 50}, Rect(0, 0, 50, 25), kNo, kNo), Rect(0, 0, 50, 25));
  // Narrow areas count as 32 wide: columns 10 to 41 need samples 4 to 21, which makes 18. In the
  // last case the odd top row 7 is read as if it were 6, so the rows begin at 2.
  EXPECT_EQ(map({10, 10, 4, 4}, bounds, kNo, kNo), Rect(4, 4, 18, 4));
  EXPECT_EQ(map({10, 7, 20, 9}, bounds, kYes, kNo), Rect(5, 2, 17, 7));
}

TEST(AddNoise, DesaturatesWhereTheNoiseIsStrong) {
  const Orv::Lut table = ComputeDesaturationLut_throws<2>(2, std::vector<float>(32769, 100.f));
  const auto* const factors = table.BufferAs<float>();
  // The factor is the code over twice the noise, 50 / 200 = 0.25, and stops at 1.
  for (const auto& [code, factor] : {std::pair(0, 0.f), {50, 0.25f}, {100, 0.5f}, {201, 1.f}, {32768, 1.f}})
    EXPECT_EQ(factors[code], factor) << code;
  EXPECT_EQ(ComputeDesaturationLut_throws<2>(2, std::vector<float>(32769, -0.f)).BufferAs<float>()[50], 1);
  EXPECT_EQ(Failure([] { ComputeDesaturationLut_throws<2>(2, std::vector<float>(32768)); }),
            "noiseCurve.size() == kTCExtensionSize && \"Invalid noise curve size\" ; precondition failed.");
}

const TiledTest tiled("AddNoise", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        const Orv::Rect all = input.GetValidRect(), half(-7, 2, 77, 44);
                        // Static because a second call would draw new random numbers, and tiles of
                        // one picture would no longer match. The size comes from the first call.
                        static const ORVImage grain = Random(MakeGrey(all), -900, 900),
                                              map = Random(MakeColour(half), -900, 900);
                        const std::vector<float> curve(32769, 800.f);
                        ApplyNoiseMapsAndDesaturate_throws<2>(
                            input, MedianFilterParams{2, 0.5f}, grain, {.gain = 2.f, .intensity = 0.5f},
                            VignettingAmplParams{&grain, 2.f, all, curve.data()}, &map,
                            ChrominanceNoiseParams{1, 1, 1, 1, IsHalfPixelShift::Yes, IsHalfPixelShift::No},
                            ComputeDesaturationLut_throws<2>(2, curve), {}, all, half, rect, output);
                      });

}  // namespace
