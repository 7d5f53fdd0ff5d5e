/*
 * Checks the steps of haze removal against slow reference formulas: the air light, the dark
 * channel, the guided filter over several scales, the clearing itself and the luminance decay. A
 * reference is a Field, a function of x and y built by nesting other Fields, and is compared with
 * the image that the library wrote. Many comparisons of floats are exact, so the order of
 * operations in the references is part of what is tested. Refusals are compared as text, and -7
 * marks samples that must stay untouched.
 */
#include "Emendo/HazeRemoval.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Field.h"
#include "Images.h"
#include "OrvFramework/ThreadPool.h"
#include "Tiles.h"
#include "light/HazeRemovalGuidedFilter.h"
#include "pix/Images.h"
#include "pix/PixPlane.h"
#include "pix/Ruler.h"
#include "pix/Run.h"

namespace {

using namespace Orv::HazeRemoval;
using Orv::Rect;

// Full scale is 1: this is 1 / 32767, so code 16384 becomes about 0.5.
constexpr float kPerCode = 3.0518509e-05f;
constexpr Orv::Size kSize(64, 40);

ORVImage Picture(const Orv::Size& size = kSize) {
  return MakeImage(Rect::FromSize(size), Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
}
ORVImage Codes(const Orv::Size& size = kSize) {
  return MakeImage(Rect::FromSize(size), Orv::kSampleType16s, Orv::kSampleLayoutY);
}
ORVImage Floats(const Orv::Size& size = kSize) {
  return MakeImage(Rect::FromSize(size), Orv::kSampleType32f, Orv::kSampleLayoutY);
}

// All codes that can be, some of them negative.
int Noise(int x, int y, int i) { return (x * 7919 + y * 6007 + i * 104729) % 33500 - 700; }

// The samples of a readable part, whose edge is repeated.
template <class T = short>
Field Edged(ORVImage& image, const Rect& part, int channel = 0) {
  // The image is captured by reference and must outlive the Field. With a part of (3, 2, 55, 33),
  // x = 0 reads column 3 and x = 63 reads column 57.
  return Field([&image, part, channel](int x, int y) {
    return float(At<T>(image, std::clamp(x, part.GetLeft(), part.GetRight()),
                       std::clamp(y, part.GetTop(), part.GetBottom()), channel));
  });
}
// The clamp comes first, since a float outside the range of short has no defined conversion.
// Halves go to the even code: 2.5 gives 2.
short ToCode(float value) { return short(std::nearbyint(std::clamp(value, -32768.f, 32767.f))); }

TEST(HazeRemoval, FindsTheColourOfTheHaze) {
  // A scene of dark and bright spots, further away and so with more haze towards the top; lamps and a white wall.
  ORVImage picture = Picture();
  const int air[3] = {24000, 25000, 27000};
  Fill(picture, [&](int x, int y, int i) {
    if (x >= 50 && y >= 30) return 32700;
    if (x % 4 == 0 && y % 4 == 0) return 31000;
    // Row 0 is pure air, row 10 half air and half scene, and from row 20 on there is no haze. The
    // mask keeps the scene between 0 and 16383, darker than the air.
    const float clear = std::min(1.f, float(y) / 20), scene = float(Noise(x / 4, y / 4, i) & 0x3fff);
    return int(float(air[i]) * (1 - clear) + scene * clear);
  });
  const auto found = EstimateAirLight_throws<2>(picture);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[i], float(air[i]) * kPerCode, 0.002f);
}

TEST(HazeRemoval, TakesTheAirLightFromTheMedianBrightness) {
  using Colour = std::array<int, 3>;
  using AirLight = std::array<float, 3>;
  // Builds a single row, count pixels of one colour and then otherCount of another. The dark
  // channel is given instead of computed, so the choice of pixels is tested by itself.
  const auto find = [](int count, Colour colour, int dark, int otherCount = 0, Colour other = {}, int otherDark = 0) {
    ORVImage picture = Picture({count + otherCount, 1}), darkChannel = Codes({count + otherCount, 1});
    Fill(picture, [&](int x, int, int i) { return x < count ? colour[i] : other[i]; });
    Fill(darkChannel, [&](int x, int, int) { return x < count ? dark : otherDark; });
    return Details::GetAirLightWhereDarkChannelIsBright<2>(picture, darkChannel);
  };
  const Colour grey{3000, 6000, 9000}, bright{12000, 12001, 11999};
  const AirLight greyLight{3000 * kPerCode, 6000 * kPerCode, 9000 * kPerCode};
  // Brightness is the mean of the channels, 6000 for grey and 12000 for bright. Of 42 pixels the
  // lower middle one is the 21st, still grey; with 22 bright ones the median of 43 is bright.
  EXPECT_EQ(find(21, grey, 100, 21, bright, 100), greyLight);
  EXPECT_EQ(find(21, grey, 100, 22, bright, 100)[0], 12000 * kPerCode);
  // Up to 20 pixels are too few: brighter ones help, with a weight that ends at white.
  const float weight = (32767.f - 12000) / (32767 - 6000);
  // The median of these 30 pixels is grey. The weight falls from 1 at its brightness to 0 at
  // white, here 20767 / 26767 = 0.776, so ten bright pixels count as 7.76 and red becomes about
  // 5515 codes.
  const auto mixed = find(20, grey, 100, 10, bright, 100);
  EXPECT_FLOAT_EQ(mixed[0], (20 * 3000 + 10 * weight * 12000) / (20 + 10 * weight) * kPerCode);
  EXPECT_FLOAT_EQ(mixed[2], (20 * 9000 + 10 * weight * 11999) / (20 + 10 * weight) * kPerCode);
  // No brighter than it takes.
  ORVImage picture = Picture({39, 1}), darkChannel = Codes({39, 1});
  // The 20th of 39 pixels is still grey, and the bright ones bring the count to 30, so the nine at
  // 20000 are left out.
  Fill(picture, [&](int x, int, int i) { return x < 20 ? grey[i] : x < 30 ? bright[i] : 20000; });
  EXPECT_EQ(Details::GetAirLightWhereDarkChannelIsBright<2>(picture, darkChannel), mixed);
  // Brightness is rounded to a code: 6000.67 counts with 6001.
  EXPECT_EQ(find(30, {6000, 6000, 6002}, 100, 30, {6001, 6001, 6001}, 100)[0], 6000.5f * kPerCode);
  // Only the brightest hundredth of the dark channel counts, with all that is as bright as its last pixel.
  EXPECT_EQ(find(30, grey, 101, 2970, bright, 100), greyLight);
  // A hundredth of 3000 pixels is 30. With 29 at 101 the 30th has 100, which lets in the other
  // 2971 and moves the median.
  EXPECT_EQ(find(29, grey, 101, 2971, bright, 100)[0], 12000 * kPerCode);

  EXPECT_EQ(find(30, {32638, 5, 5}, 1, 30, {32639, 9, 9}, 1), (AirLight{32638 * kPerCode, 5 * kPerCode, 5 * kPerCode}));
  EXPECT_EQ(find(30, {32639, 5, 5}, 1), (AirLight{1, 1, 1}));
  // Black gives one code instead of 0, because the dark channel is divided by the air light.
  EXPECT_EQ(find(30, {0, 0, 0}, 0), (AirLight{kPerCode, kPerCode, kPerCode}));
  // No table holds negative codes. Those of the picture count as black, those of the dark channel not at all.
  EXPECT_EQ(find(30, {-9000, -9000, -9000}, 5), (AirLight{kPerCode, kPerCode, kPerCode}));
  // With no pixel that counts the answer is white, as for a picture without rows.
  EXPECT_EQ(find(30, {-9000, -9000, -9000}, -9000), (AirLight{1, 1, 1}));
  EXPECT_EQ(EstimateAirLight_throws<2>(Picture({64, 0})), (AirLight{1, 1, 1}));
}

TEST(HazeRemoval, DarkChannelLosesWhatIsSmallerThanItsWindow) {
  const std::array<float, 3> air{0.7f, 0.8f, 0.9f};
  // Smaller than the picture on all sides, so reading real samples beyond the repeated edge would
  // show.
  const Rect readable(3, 2, 55, 33);
  ORVImage picture = Picture();
  Fill(picture, Noise);
  const Field r = Edged(picture, readable, 0), g = Edged(picture, readable, 1), b = Edged(picture, readable, 2);
  // The least channel relative to the air light, rounded to a code before the windows are
  // searched. A bright code divided by 0.7 can exceed a short, so the clamp in ToCode matters.
  const Field darkest([&](int x, int y) {
    return ToCode(std::min({r(x, y) * (1 / air[0]), g(x, y) * (1 / air[1]), b(x, y) * (1 / air[2])}));
  });
  const auto extreme = [](const Field& values, int radius, auto better) {
    return Field([=](int x, int y) {
      float best = values(x, y);
      for (int v = y - radius; v <= y + radius; ++v)
        for (int u = x - radius; u <= x + radius; ++u) best = better(best, values(u, v));
      return best;
    });
  };
  for (const int radius : {0, 1, 2}) {
    // The least value of each window and then the greatest of those: a bright spot narrower than
    // the window disappears, while larger areas get their size back. A single bright pixel is gone
    // at radius 1, since each 3 by 3 window around it holds a darker one.
    const Field opened = extreme(extreme(darkest, radius, [](float a, float c) { return std::min(a, c); }), radius,
                                 [](float a, float c) { return std::max(a, c); });
    for (const Rect& part : {Rect(0, 0, 64, 40), Rect(5, 7, 9, 3), Rect(20, 1, 17, 30)}) {
      ORVImage darkChannel = Codes();
      Fill(darkChannel, [](int, int, int) { return -7; });
      ComputeNormalizedDarkChannel_throws<2>(picture, readable, air, radius, darkChannel, part);
      for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 64; ++x)
          ASSERT_EQ(At<short>(darkChannel, x, y), part.Includes({x, y, 1, 1}) ? opened(x, y) : -7)
              << "radius " << radius << " at " << x << ", " << y;
    }
  }
}

// Guide, input -> a, b.
using Filter = std::function<std::pair<Field, Field>(const Field&, const Field&)>;

// Gives a and b of one level, for an answer of a * guide + b. The radius of 3 is the same at each
// level, so after two halvings it spans 12 pixels of the picture.
std::pair<Field, Field> FilterLevel(const Field& guide, const Field& input) {
  return GuidedFilterCoefficients(guide, input, 3, 0.00067081006f);
}
// The Fields are copied into the lambda, so the result may outlive the arguments, some of which
// are temporaries in FilterLevels.
Field Apply(const std::pair<Field, Field>& coefficients, const Field& guide) {
  return Field([=, a = coefficients.first, b = coefficients.second](int x, int y) {
    return std::clamp(a(x, y) * guide(x, y) + b(x, y), 0.f, 1.f);
  });
}
// Works from coarse to fine: it recurses on halves of guide and input until scales is 0, where
// coarsest decides. On the way back each level swaps the coarse part of its input for the filtered
// one and filters that. With 2 scales and 64 by 40 pixels, coarsest works at 16 by 10.
std::pair<Field, Field> FilterLevels(int scales, const Field& guide, const Field& input, const Filter& coarsest) {
  if (scales == 0) return coarsest(guide, input);
  const Field halfGuide = Reduce(guide, 2), halfInput = Reduce(input, 2);
  const Field low = Expand(halfInput, 2),
              filteredLow = Expand(Apply(FilterLevels(scales - 1, halfGuide, halfInput, coarsest), halfGuide), 2);
  // Subtracting low leaves the detail that the half size lost, and the filtered low part is added
  // to it. Another order of the two would round differently.
  return FilterLevel(guide, Field([=](int x, int y) { return input(x, y) - low(x, y) + filteredLow(x, y); }));
}

// The guide has a vertical edge after column 30 and the input a diagonal one, so the two can't be
// confused without a difference in the coefficients.
struct GuidedFilterTest : testing::Test {
  ORVImage picture = Picture(), input = Codes();
  Field Guide(const Rect& part) {
    return Field([r = Edged(picture, part, 0), g = Edged(picture, part, 1), b = Edged(picture, part, 2)](int x, int y) {
      return (r(x, y) + g(x, y) + b(x, y)) * (1.f / (3 * 32767));
    });
  }
  Field Input(const Rect& part) {
    return Field([codes = Edged(input, part)](int x, int y) { return codes(x, y) * kPerCode; });
  }
  GuidedFilterTest() {
    Fill(picture, [](int x, int y, int i) { return (x > 30 ? 20000 : 4000) + Noise(x, y, i) / 8; });
    Fill(input, [](int x, int y, int) { return (x + y > 50 ? 25000 : 1000) + Noise(x, y, 5) / 5; });
  }
};

TEST_F(GuidedFilterTest, FindsTheCoefficientsOfAllScales) {
  const Rect all = Rect::FromSize(kSize);
  for (const int scales : {0, 2}) {
    ORVImage a = Floats(), b = Floats();
    ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, input, scales, a, b);
    const auto [expectedA, expectedB] = FilterLevels(scales, Guide(all), Input(all), FilterLevel);
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 64; ++x) {
        ASSERT_EQ(At<float>(a, x, y), expectedA(x, y)) << "scales " << scales << " at " << x << ", " << y;
        ASSERT_EQ(At<float>(b, x, y), expectedB(x, y)) << "scales " << scales << " at " << x << ", " << y;
      }
  }
}

// Many scales are filtered in several runs, with the samples of a single one, and in the memory that the picture takes.
TEST_F(GuidedFilterTest, HasRoomForAnyNumberOfScales) {
  const Rect all = Rect::FromSize(kSize);
  ORVImage a = Floats(), b = Floats(), expectedA = Floats(), expectedB = Floats();
  ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, input, 6, a, b);
  const auto guide = Pix::Kernel<Pix::F16>(Pix::Planes<const short>(picture, all), [](const auto& at) {
    const auto [red, green, blue] = at();
    return (red + green + blue) * (1.f / (3 * 32767));
  });
  const auto codes =
      Pix::Kernel<Pix::F16>(Pix::Grey<const short>(input, all), [](const auto& at) { return at() * kPerCode; });
  // The reference is one run that yields both coefficients at once, with all 6 scales behind it.
  Pix::ProcessRegion(Details::PartialMultiscaleGuidedFilter(6, Pix::MakeLink(guide), Pix::MakeLink(codes)),
                     Pix::Zip(Pix::Grey<float>(expectedA, all), Pix::Grey<float>(expectedB, all)));
  for (int y = 0; y < 40; ++y)
    for (int x = 0; x < 64; ++x) {
      ASSERT_EQ(At<float>(a, x, y), At<float>(expectedA, x, y)) << x << ", " << y;
      ASSERT_EQ(At<float>(b, x, y), At<float>(expectedB, x, y)) << x << ", " << y;
    }
  const auto apply = [&](int scales) {
    return Failure([&] { ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, input, scales, a, b); });
  };
  // Six halvings already bring 64 columns down to 1, so the further scales have nothing left to
  // shrink and must still work; 20000 has to be refused.
  EXPECT_EQ(apply(31), "none");
  EXPECT_NE(apply(20000), "none");
}

TEST_F(GuidedFilterTest, AppliesCoefficientsOfASmallerPicture) {
  const Rect readable(2, 1, 59, 37), coarseRect(1, 1, 14, 8);
  ORVImage a = Floats(), b = Floats();
  Fill(a, [](int x, int y, int) { return float(Noise(x, y, 1)) / 20000; });
  Fill(b, [](int x, int y, int) { return float(Noise(x, y, 2)) / 40000; });
  // Takes the place of the coarsest filter and ignores its arguments, so that FilterLevels
  // computes the finer levels from stored coefficients.
  const auto given = [&](const Field&, const Field&) {
    return std::pair(Edged<float>(a, coarseRect), Edged<float>(b, coarseRect));
  };
  const Field guide = Guide(readable);
  for (const Rect& part : {Rect(0, 0, 64, 40), Rect(7, 9, 5, 4), Rect(30, 3, 33, 1)}) {
    const auto check = [&](ORVImage output, const Field& expected) {
      for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 64; ++x)
          ASSERT_EQ(At<float>(output, x, y), part.Includes({x, y, 1, 1}) ? expected(x, y) : 0) << x << ", " << y;
    };
    for (const int scales : {0, 2}) {
      ORVImage output = Floats();
      ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, input, readable, a, b, coarseRect, scales, output,
                                                       part);
      check(output, Apply(FilterLevels(scales, guide, Input(readable), given), guide));
    }
    ORVImage output = Floats();
    ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, a, b, readable, output, part);
    check(output, Apply({Edged<float>(a, readable), Edged<float>(b, readable)}, guide));
  }
}

TEST_F(GuidedFilterTest, MayWriteToItsCoefficients) {
  const Rect all = Rect::FromSize(kSize), part(5, 3, 33, 9);
  ORVImage a = Floats(), b = Floats(), output = Floats();
  Fill(a, [](int x, int y, int) { return float(Noise(x, y, 1)) / 20000; });
  // The separate output has to come first, because the next call overwrites a, which is also its
  // source.
  ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, a, b, all, output, part);
  ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, a, b, all, a, part);
  for (int y = 3; y < 12; ++y)
    for (int x = 5; x < 38; ++x) ASSERT_EQ(At<float>(a, x, y), At<float>(output, x, y)) << x << ", " << y;
}

// Batches are part of the answer: no step asks for fewer than 8 or 16 columns.
TEST_F(GuidedFilterTest, SaysWhatItReads) {
  const auto needed = GetInputROIForApproximateMultiscaleGuidedFilter_throws<2>;
  // 8 more on each side: 100 + 2 * 8 = 116. The single pixel below shows the batches, with 34
  // columns against 18 rows.
  EXPECT_EQ(needed(1, {0, 0, 100, 100}), Rect(-8, -8, 116, 116));
  EXPECT_EQ(needed(1, {5, 5, 1, 1}), Rect(-4, -4, 34, 18));
  EXPECT_EQ(needed(3, {13, 7, 9, 3}), Rect(-48, -56, 136, 128));
  // The answers fall on the grid of the coarsest scale: after 6 halvings one sample covers 64
  // pixels, and all four numbers are multiples of 64, as 1088 = 17 * 64.
  EXPECT_EQ(needed(6, {-40, 17, 33, 20}), Rect(-576, -512, 1088, 1088));
  EXPECT_EQ(Failure([&] { needed(0, {0, 0, 9, 9}); }), "scales > 0 ; precondition failed.");
  for (const int scales : {27, 63, 14000}) EXPECT_NE(Failure([&] { needed(scales, {0, 0, 9, 9}); }), "none");

  // From here the claim is put to the test: what lies outside read is overwritten, and the output
  // has to stay the same.
  const Rect all = Rect::FromSize(kSize), part(30, 18, 16, 4), read = needed(1, part);
  ORVImage coefficients = Floats(), full = Floats(), masked = Floats();
  const auto apply = [&](ORVImage& output) {
    ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, input, all, coefficients, coefficients, {0, 0, 32, 20}, 1,
                                                     output, part);
  };
  apply(full);
  for (int y = 0; y < 40; ++y)
    for (int x = 0; x < 64; ++x)
      if (!read.Includes({x, y, 1, 1})) At<short>(input, x, y) = 32000;
  apply(masked);
  for (int x = 30; x < 46; ++x) EXPECT_EQ(At<float>(full, x, 20), At<float>(masked, x, 20));
}

TEST_F(GuidedFilterTest, TakesAnySources) {
  // With 0 scales the constants 2 and 3 come out as a and b, so guide and input need no samples
  // behind them.
  const Details::Link unread = Pix::MakeLink(std::make_shared<Pix::InputRuler>());
  const auto constant = [](float value) {
    return Pix::MakeLink(Pix::Generate<Pix::F16>([value](const auto&) { return Pix::F16(value); }));
  };
  const auto given = Details::ApproximateMultiscaleGuidedFilter(0, unread, unread, constant(2), constant(3));
  Plane<float> a({0, 0, 1, 1}), b(a.region);
  Pix::ProcessRegion(given, Pix::Zip(a.Destination(), b.Destination()));
  EXPECT_EQ(a(0, 0), 2);
  EXPECT_EQ(b(0, 0), 3);
  EXPECT_EQ(Failure([&] { Details::PartialMultiscaleGuidedFilter(-1, unread, unread); }),
            "scales >= 0 ; condition failed.");
}

using Colour = std::array<float, 3>;
float Luminance(const Colour& c) { return 0.3f * c[0] + 0.6f * c[1] + 0.1f * c[2]; }

// A pixel in full-scale units, and what clearing leaves of it.
Colour Clear(const Colour& pixel, float haze, const Colour& airLight, float strength, float decay) {
  // The loop moves each channel away from the air light. The rest mixes that with a version that
  // keeps the hue, bends the mixture by decay and blends it with the pixel by strength.
  Colour visible, clear, result;
  for (int i = 0; i < 3; ++i) {
    visible[i] = std::max(pixel[i], 0.f);  // or noise around black would become as bright as can be
    // Above the knee the air light rises with the pixel, so that white stays white. For light 0.7:
    // d = 0.3, knee = 0.64, e = 0.36, c0 = 0.0864 and c1 = 0.96; a pixel of 1 has u = 0.36 and air
    // = 0.7 + 0.1296 / 0.432 = 1.
    const float light = airLight[i], d = 1 - light, knee = light - d * 0.2f, e = 1 - knee, u = pixel[i] - knee;
    // A light of 1 makes d and e 0; the fixed values avoid 0 / 0.
    const float c0 = d * d == 0 ? 1 : (e * e) * (e - d) / (d * d), c1 = d * d == 0 ? 0 : ((d + d) - e) * e / (d * d);
    const float air = pixel[i] <= knee ? light : light + (u * u) / (c1 * u + c0);
    // Full haze stretches the distance to the air tenfold, 1 / (1 - 0.9); the factor 0.9 keeps the
    // divisor above 0.
    clear[i] = std::clamp((pixel[i] - air) * (1 / (1 - 0.9f * haze)) + air, 0.f, 1.f);
  }
  float ratio = Luminance(clear) / std::max(Luminance(visible), kPerCode);
  const float h = 4 * std::max({pixel[0], pixel[1], pixel[2]});
  // From a channel of 0.75 on, the change of luminance is faded out: at 0.875 h is 3.5 and three
  // quarters remain, at 1 nothing does.
  if (h > 3) ratio = (1 - (h - 3) * (h - 3)) * (ratio - 1) + 1;
  for (int i = 0; i < 3; ++i) {
    // y averages the pixel scaled to its new luminance, which keeps the hue, and the channels
    // cleared one by one. z multiplies the odds y / (1 - y) by decay: 0.5 with decay 2 becomes 2 /
    // 3.
    const float y = (ratio * pixel[i] + clear[i]) * 0.5f, z = (decay * y) / ((decay - 1) * y + 1);
    result[i] = (z - pixel[i]) * strength + pixel[i];
  }
  return result;
}

TEST(HazeRemoval, ClearsByItsFormula) {
  const Colour airLight{0.7f, 0.85f, 1};
  ORVImage picture = Picture(), haze = Floats();
  Fill(picture, Noise);
  for (int i = 0; i < 3; ++i) At<short>(picture, 40, 20, i) = 0;
  // 31 is odd, so the 64 columns of a row take 64 different values, from no haze at 0 to full haze
  // at 1.
  Fill(haze, [](int x, int y, int) { return float((x * 31 + y * 17) % 64) / 63; });
  const auto halfMask = MakeMask({10, 5, 20, 20}, 0.25f, [](int x, int) { return float(x) / 30; });
  const std::vector<Orv::MaskWithParams<float>> masks{{halfMask, -90.f}, {MakeMask(0.5f), 70.f}};

  struct {
    Rect part;
    float slider, decay;
    bool hasMasks;
  } const cases[] = {{{0, 0, 64, 40}, 80, 1.3f, false}, {{0, 0, 64, 40}, 30, 0.8f, true},
                     {{3, 5, 1, 9}, 100, 1, true},      {{5, 1, 15, 7}, 55, 1, false},
                     {{9, 4, 17, 7}, 55, 2, true},      {{31, 7, 33, 9}, 0, 5, false}};
  // A slider of 0 without masks gives strength 0 and has to return the picture's own codes, even
  // with decay 5.
  for (const auto& [part, slider, decay, hasMasks] : cases) {
    ORVImage output = Picture(), inPlace = Picture();
    Fill(output, [](int, int, int) { return -7; });
    Fill(inPlace, Noise);
    for (int i = 0; i < 3; ++i) At<short>(inPlace, 40, 20, i) = 0;
    const auto& changes = hasMasks ? masks : decltype(masks){};
    ApplyHazeRemoval_throws<2>(changes, picture, output, haze, airLight, slider, decay, part);
    ApplyHazeRemoval_throws<2>(changes, inPlace, inPlace, haze, airLight, slider, decay, part);
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 64; ++x) {
        const bool inMask = x >= 10 && x < 30 && y >= 5 && y < 25;
        // Slider and masks add up before the limit to 0..100. In column 15 of the mask with slider
        // 30: 35 - 45 + 30 = 20. In column 3 with slider 100: 35 - 22.5 + 100 = 112.5, which
        // counts as 100.
        const float sum = hasMasks ? 0.5f * 70 + ((inMask ? float(x) / 30 : 0.25f) * -90 + slider) : slider;
        Colour pixel;
        for (int i = 0; i < 3; ++i) pixel[i] = float(At<short>(picture, x, y, i)) * kPerCode;
        const Colour clear = Clear(pixel, At<float>(haze, x, y), airLight, std::clamp(sum, 0.f, 100.f) / 100, decay);
        for (int i = 0; i < 3; ++i) {
          const bool isInside = part.Includes({x, y, 1, 1});
          ASSERT_EQ(At<short>(output, x, y, i), isInside ? ToCode(clear[i] * 32767) : -7)
              << x << ", " << y << ", " << i;
          ASSERT_EQ(At<short>(inPlace, x, y, i), isInside ? At<short>(output, x, y, i) : At<short>(picture, x, y, i));
        }
      }
  }
}

// The process's pool, for one test.
class ScopedPool {
 public:
  explicit ScopedPool(Orv::ThreadPool* pool) { Orv::ThreadPool::SetExecutionThreadPool(pool); }
  ~ScopedPool() { Orv::ThreadPool::SetExecutionThreadPool(former_); }

 private:
  // Initialised before the constructor's body runs, so it holds the pool that was set before this
  // one.
  Orv::ThreadPool* former_ = Orv::ThreadPool::ExecutionThreadPool();
};

float EstimateDecay(int threads, const ORVImage& picture, const ORVImage& darkChannel, const Colour& airLight) {
  Orv::ThreadPool pool(threads);
  pool.threadCount = threads;  // a host's pool may tell 0
  // Declared after pool and so destroyed first: the former pool is back before this one is gone.
  const ScopedPool scope(&pool);
  return EstimateLuminanceDecay_throws<2>(picture, darkChannel, airLight);
}

TEST(LuminanceDecay, ComparesTheMeansOfAllPixels) {
  const Colour airLight{0.7f, 0.8f, 0.9f};
  for (const int height : {1, 7, 10, 40}) {
    ORVImage picture = Picture({33, height}), darkChannel = Codes({33, height});
    Fill(picture, Noise);
    Fill(darkChannel, [](int x, int y, int) { return std::abs(Noise(x, y, 7)); });
    double before = 0, after = 0;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < 33; ++x) {
        Colour pixel, clear;
        for (int i = 0; i < 3; ++i) {
          pixel[i] = float(At<short>(picture, x, y, i)) * kPerCode;
          const float gain = 1 / (1 - 0.9f * float(At<short>(darkChannel, x, y)) * kPerCode);
          clear[i] = std::clamp((pixel[i] - airLight[i]) * gain + airLight[i], 0.f, 1.f);
        }
        before += Luminance(pixel) / float(33 * height);
        // Clearing doesn't count as brightening: where a pixel would get lighter, its old
        // luminance is used.
        after += std::min(Luminance(clear), Luminance(pixel)) / float(33 * height);
      }
    // The decay is the factor between the odds of both means, which the curve in Clear applies.
    // Means of 0.5 and 0.4 give 1 / (0.4 / 0.6) = 1.5.
    const double odds = before / (1 - before) / (after / (1 - after));
    const float decay = EstimateDecay(1, picture, darkChannel, airLight);
    EXPECT_NEAR(decay, odds, 1e-4 * odds) << height;
    // The answer has to be the same to the last bit, so the grouping of the sums may not depend on
    // the number of threads.
    for (const int threads : {0, 4, 16})
      EXPECT_EQ(EstimateDecay(threads, picture, darkChannel, airLight), decay) << height << " " << threads;
  }
}

// With its sum in a single float, a picture of this size would be a tenth off.
TEST(LuminanceDecay, IsTheSameForLargePictures) {
  const auto estimate = [](const Orv::Size& size) {
    ORVImage picture = Picture(size), darkChannel = Codes(size);
    Fill(picture, [](int, int, int) { return 30000; });
    Fill(darkChannel, [](int, int, int) { return 8000; });
    return EstimateDecay(1, picture, darkChannel, {1, 1, 1});
  };
  // All pixels are equal, so a single one already tells the answer, which is about 1.32.
  EXPECT_NEAR(estimate({1024, 512}), estimate({1, 1}), 2e-3);
}

TEST(LuminanceDecay, HasAnAnswerWithoutPixels) {
  const Rect valid(0, 0, 64, 9);
  ORVImage none = Picture({64, 0}), noDark = Codes({64, 0}), cut, dark = Codes();
  // Without pixels there are no means to compare; 1 is the decay that leaves the curve in Clear
  // straight.
  EXPECT_EQ(EstimateDecay(4, none, noDark, {1, 1, 1}), 1);
  // Only the rows of the valid rectangle count; the last bands have none.
  ASSERT_TRUE(ORVImage_Create(&cut, kSize, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, &valid));
  EXPECT_EQ(EstimateDecay(4, cut, dark, {1, 1, 1}), 1);
}

TEST(LuminanceDecay, FailsOnTheCallersThread) {
  const ORVImage picture = Picture(), dark = Codes();
  EXPECT_EQ(Failure([&] { EstimateDecay(4, picture, picture, {1, 1, 1}); }),
            "image.GetSampleLayout() == Orv::kSampleLayoutY && \"Incompatible sample layout.\" ; precondition failed.");
  EXPECT_EQ(Failure([&] { EstimateDecay(4, Floats(), dark, {1, 1, 1}); }),
            "inputImage.GetSampleType() == Orv::kSampleType16s ; precondition failed.");
  EXPECT_EQ(Failure([&] { EstimateDecay(4, picture, Floats(), {1, 1, 1}); }),
            "darkChannel.GetSampleType() == Orv::kSampleType16s ; precondition failed.");
  // With no pool set the call is refused instead of running on the caller's thread.
  const ScopedPool none(nullptr);
  EXPECT_EQ(Failure([&] { EstimateLuminanceDecay_throws<2>(picture, dark, {1, 1, 1}); }),
            "Orv::ThreadPool::ExecutionThreadPool() && \"ThreadPool not initialized\" ; condition failed.");
}

// In the order of the checks: the first that fails is reported, and nothing is written.
TEST(HazeRemoval, RefusesBeforeItWrites) {
  const Rect all = Rect::FromSize(kSize), tooLarge(0, 0, 65, 40);
  const ORVImage picture = Picture(), codes = Codes(), floats = Floats();
  ORVImage output = Picture(), dark = Codes(), a = Floats(), small = Floats({63, 40});
  Fill(output, [](int, int, int) { return -7; });
  const std::string notPlanar =
      "image.GetSampleLayout() == Orv::kSampleLayoutRGB_Planar && \"Incompatible sample layout.\" ; precondition "
      "failed.";
  const std::string notGrey =
      "image.GetSampleLayout() == Orv::kSampleLayoutY && \"Incompatible sample layout.\" ; precondition failed.";
  const std::string notInside =
      "image.GetValidRect().Includes(validRect) && \"validRect is not included in valid rect.\" ; precondition failed.";

  const auto apply = [&](const ORVImage& input, ORVImage& to, const ORVImage& haze, float slider, const Rect& rect) {
    return Failure([&] { ApplyHazeRemoval_throws<2>({}, input, to, haze, {1, 1, 1}, slider, 1, rect); });
  };
  // The layouts and the rectangle are wrong as well, but the slider is checked first. NaN fails
  // both comparisons and is refused like the others.
  for (const float slider : {-0.5f, 100.5f, std::nanf("")})
    EXPECT_EQ(apply(codes, output, codes, slider, tooLarge),
              "(0.f <= dehazingSlider && dehazingSlider <= 100.f) && \"Out of range correction parameters\" ; "
              "precondition failed.");
  // From here each line has one fault less: the haze's layout, the rectangle, the picture's
  // layout, then the output's.
  EXPECT_EQ(apply(codes, output, picture, 50, tooLarge), notGrey);
  EXPECT_EQ(apply(codes, output, floats, 50, tooLarge), notInside);
  EXPECT_EQ(apply(codes, output, floats, 50, all), notPlanar);
  EXPECT_EQ(apply(picture, dark, floats, 50, all), notPlanar);
  EXPECT_EQ(At<short>(output, 3, 3), -7);

  EXPECT_EQ(Failure([&] { ComputeNormalizedDarkChannel_throws<2>(codes, all, {1, 1, 1}, 1, small, all); }),
            "darkChannel.GetSize() == inputImage.GetSize() && \" bad dark channel size\" ; precondition failed.");
  EXPECT_EQ(Failure([&] { ComputeNormalizedDarkChannel_throws<2>(codes, all, {1, 1, 1}, 1, output, all); }), notPlanar);
  EXPECT_EQ(Failure([&] { ComputeNormalizedDarkChannel_throws<2>(picture, all, {1, 1, 1}, 1, output, all); }), notGrey);
  // There is no edge to repeat.
  EXPECT_NE(Failure([&] { ComputeNormalizedDarkChannel_throws<2>(picture, {3, 3, 0, 9}, {1, 1, 1}, 1, dark, all); }),
            "none");
  EXPECT_EQ(Failure([&] { ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, codes, 1, small, a); }),
            "Output regions differ.");
  EXPECT_EQ(Failure([&] { ApplyPartialMultiscaleGuidedFilter_throws<2>(codes, codes, 1, a, small); }), notPlanar);
  EXPECT_NE(Failure([&] { ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, codes, 1, small, small); }), "none");
  EXPECT_NE(Failure([&] { Details::GetAirLightWhereDarkChannelIsBright<2>(picture, Codes({63, 40})); }), "none");
  EXPECT_EQ(Failure([&] { Details::GetAirLightWhereDarkChannelIsBright<2>(codes, Codes({63, 40})); }), notPlanar);
  EXPECT_EQ(Failure([&] { EstimateAirLight_throws<2>(codes); }), notPlanar);
}

const TiledTest tiled[] = {
    {"DarkChannel", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, Orv::kSampleType16s, Orv::kSampleLayoutY,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       // The whole valid rectangle stays readable, so a window at the border of rect sees the true
       // neighbours.
       ComputeNormalizedDarkChannel_throws<2>(input, input.GetValidRect(), {0.8f, 0.9f, 1}, 2, output, rect);
     }},
    {"HazeRemoval", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, const Rect& rect, ORVImage& output) {
       // Filled by position for the whole picture, so that a part finds the same haze as the
       // picture in one go.
       ORVImage haze = MakeGrey(input.GetValidRect(), Orv::kSampleType32f);
       Fill(haze, [](int x, int y, int) { return float((x * 31 + y * 17) & 63) / 63; });
       const auto mask = MakeMask({10, 10, 70, 60}, 0, [](int x, int y) { return (x + y) % 20 / 20.f; });
       ApplyHazeRemoval_throws<2>({{mask, 30}}, input, output, haze, {0.8f, 0.9f, 1}, 60, 1.2f, rect);
     }},
};

}  // namespace
