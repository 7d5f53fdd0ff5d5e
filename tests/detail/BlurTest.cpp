/*
 * Checks sharpening of 16-bit grey pictures and a blur of float pictures for a wide range of
 * sigmas. Sharpening is compared with a kernel written out by hand; the blur is compared with
 * itself, on inputs that are spoilt, extended or cut into tiles, and measured by its spread. Both
 * take samples beyond the readable area from its nearest edge. The blur has no rectangle as an
 * argument: the valid rectangle of the output says what is computed.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Emendo/BlurCorAPI.h"
#include "Emendo/BlurMultiscale.h"
#include "Images.h"
#include "Tiles.h"

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

ORVImage Grey(Orv::SampleType type, const Orv::Rect& validRect, Orv::SampleLayout layout = Orv::kSampleLayoutY) {
  return MakeImage(validRect, type, layout);
}

TEST(Sharpen, PushesSamplesAwayFromTheBlur) {
  // The readable area is columns 2 to 51 and rows 1 to 40, and two of the parts reach beyond it,
  // so the repeated edge is tested as well.
  const Orv::Rect all(0, 0, 64, 48), readable(2, 1, 50, 40);
  for (const Orv::Rect part : {Orv::Rect(0, 0, 64, 48), Orv::Rect(5, 7, 9, 3), Orv::Rect(1, 0, 17, 48)}) {
    ORVImage in = Grey(Orv::kSampleType16s, all), out = Grey(Orv::kSampleType16s, all);
    for (int y = 0; y < 48; ++y)
      for (int x = 0; x < 64; ++x)
        At<short>(in, x, y) = short((x * 7919 + y * 6007) % 30000 - 200), At<short>(out, x, y) = -7;
    Orv::BlurCorAPI::ApplySharpen_throws<2>(in, readable, {1.f, 1.5f}, part, out);
    // Clamping the place repeats the edge of the readable area, although the picture has other
    // samples there.
    const auto value = [&](int x, int y) { return float(At<short>(in, std::clamp(x, 2, 51), std::clamp(y, 1, 40))); };
    const auto vertical = [&](int x, int y) {
      return value(x, y) * 0.5f + (value(x, y - 1) + value(x, y + 1)) * 0.25f;
    };
    for (int y = 0; y < 48; ++y)
      for (int x = 0; x < 64; ++x) {
        // At radius 1 the blur weighs samples 1, 2, 1 over 4 in each direction. With an amount of
        // 1.5, a code of 1000 over a blur of 800 becomes 200 * 1.5 + 1000 = 1300.
        const float blur = vertical(x, y) * 0.5f + (vertical(x - 1, y) + vertical(x + 1, y)) * 0.25f;
        const float sharp = (value(x, y) - blur) * 1.5f + value(x, y);
        const bool inside = part.Includes(Orv::Rect(x, y, 1, 1));
        // Sharpened codes are clamped to 0 to 32767, and samples outside the part keep the -7 they
        // were filled with.
        ASSERT_EQ(At<short>(out, x, y), inside ? short(std::nearbyint(std::clamp(sharp, 0.f, 32767.f))) : -7)
            << x << " " << y;
      }
    Orv::BlurCorAPI::ApplySharpen_throws<2>(in, all, {9.f, 0.f}, all, out);  // an amount of 0 keeps negative codes too
    EXPECT_EQ(At<short>(out, 0, 0), -200);
  }
}

TEST(Sharpen, RefusesBeforeItWrites) {
  const Orv::Rect all(0, 0, 64, 48);
  ORVImage in = Grey(Orv::kSampleType16s, all), out = Grey(Orv::kSampleType16s, Orv::Rect(0, 0, 32, 48)),
           colour = Grey(Orv::kSampleType16s, all, Orv::kSampleLayoutRGB_Planar),
           floats = Grey(Orv::kSampleType32f, all);
  // A sample other than 0 in the input lets the last check notice a write to the output, which
  // must still hold 0 there.
  At<short>(in, 3, 3) = 999;
  const auto sharpen = [&](const ORVImage& from, float radius, const Orv::Rect& part, ORVImage& to) {
    return Failure([&] { Orv::BlurCorAPI::ApplySharpen_throws<2>(from, all, {radius, 1.f}, part, to); });
  };
  // The output is half as wide as the input, so this part fits both, while the whole input's
  // rectangle is refused.
  const Orv::Rect part(0, 0, 32, 48);
  EXPECT_EQ(sharpen(colour, 1, part, out),
            "image.GetSampleLayout() == Orv::kSampleLayoutY && \"Incompatible sample layout.\" ; precondition failed.");
  EXPECT_EQ(sharpen(floats, 1, part, out),
            "image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && \"Incompatible sample type for input.\" ; "
            "precondition failed.");
  EXPECT_EQ(sharpen(in, 1, part, floats),
            "image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && \"Incompatible sample type for output.\" ; "
            "precondition failed.");
  EXPECT_EQ(sharpen(in, 1, all, out),
            "image.GetValidRect().Includes(outputRect) && \"outputRect is not included in valid rect.\" ; precondition "
            "failed.");
  // A radius of -0.5 is refused for being negative, whereas -2 and the values below give the
  // message about the range.
  EXPECT_EQ(sharpen(in, -0.5f, part, out), "radius >= 0 ; precondition failed.");
  for (const float radius : {9.5f, -2.f, kNaN, kInfinity, -kInfinity, 1e30f})
    EXPECT_TRUE(sharpen(in, radius, part, out).ends_with(" not in range.")) << radius;
  EXPECT_EQ(At<short>(out, 3, 3), 0);
}

// The part of the input that is asked for is the part that matters, at any scale.
TEST(BlurMultiscale, ReadsWhatItSays) {
  // A sigma of 3 needs 11 more samples on each side: 100 + 2 * 11 = 122. A sigma of 0 needs none.
  EXPECT_EQ(Orv::BlurMultiscale::InflateROIForBlurMultiscale<2>({0, 0, 100, 100}, 3.f), Orv::Rect(-11, -11, 122, 122));
  EXPECT_EQ(Orv::BlurMultiscale::InflateROIForBlurMultiscale<2>({5, 5, 10, 10}, 0.f), Orv::Rect(5, 5, 10, 10));
  for (const float sigma : {1.f, 2.f, 2.5f, -3.f}) {
    const Orv::Rect part(28, 20, 4, 5), needed = Orv::BlurMultiscale::InflateROIForBlurMultiscale<2>(part, sigma);
    ORVImage in = Grey(Orv::kSampleType32f, Orv::Rect(0, 0, 64, 48)), full, masked = Grey(Orv::kSampleType32f, part);
    ASSERT_TRUE(ORVImage_Create(&full, in.GetSize(), Orv::kSampleType32f, Orv::kSampleLayoutY, &part));
    for (int y = 0; y < 48; ++y)
      for (int x = 0; x < 64; ++x) At<float>(in, x, y) = float((x * 31 + y * 57) % 100);
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, full);
    // Everything beyond the area said to be needed becomes huge, so a single read from there would
    // change the second result. The first result was made before this.
    for (int y = 0; y < 48; ++y)
      for (int x = 0; x < 64; ++x)
        if (!needed.Includes(Orv::Rect(x, y, 1, 1))) At<float>(in, x, y) = 1e6f;
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, masked);
    for (int x = 28; x < 32; ++x) EXPECT_EQ(At<float>(full, x, 24), At<float>(masked, x, 24)) << sigma;
    // Column 27 lies just left of the part and must stay unwritten.
    EXPECT_EQ(At<float>(full, 27, 20), 0);
  }
}

// However far the blur reaches, the edge goes on as if the picture did.
TEST(BlurMultiscale, RepeatsTheEdge) {
  // The large picture continues the edge samples of the small one by hand. It goes on for almost
  // 600 samples, about ten times the largest sigma compared, so that its own edge hardly matters.
  const Orv::Rect small(-3, 2, 21, 13), large(-600, -600, 1200, 1200);
  ORVImage in = Grey(Orv::kSampleType32f, small), wide = Grey(Orv::kSampleType32f, large),
           out = Grey(Orv::kSampleType32f, small), wanted = Grey(Orv::kSampleType32f, small);
  for (int y = -600; y < 600; ++y)
    for (int x = -600; x < 600; ++x) {
      const int column = std::clamp(x, -3, 17), row = std::clamp(y, 2, 14);
      // The 1000 keeps the sum positive for negative columns, so the remainder stays between 0 and
      // 99.
      At<float>(wide, x, y) = At<float>(in, column, row) = float((column * 31 + row * 57 + 1000) % 100);
    }
  Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, 9e7f, out);  // as quickly as any other
  for (const float sigma : {5.f, 60.f}) {
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, out);
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(wide, sigma, wanted);
    for (int y = 2; y < 15; ++y)
      for (int x = -3; x < 18; ++x) ASSERT_EQ(At<float>(out, x, y), At<float>(wanted, x, y)) << sigma;
  }
}

TEST(BlurMultiscale, MakesTilesLikeTheWhole) {
  const Orv::Rect all(-40, 30, 1000, 900);
  ORVImage in = Grey(Orv::kSampleType32f, all), whole = Grey(Orv::kSampleType32f, all);
  for (int y = 30; y < 930; ++y)
    for (int x = -40; x < 960; ++x) At<float>(in, x, y) = float((x * x + 31 * x + y * 57) % 1000);
  for (const float sigma : {12.f, 40.f}) {
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, whole);
    // One tile lies inside, one at the bottom left and one at the top right. The comparison is
    // exact, so a sample may not depend on where the output begins or how large it is.
    for (const Orv::Rect& part : {Orv::Rect(457, 471, 9, 5), Orv::Rect(-40, 925, 20, 5), Orv::Rect(951, 30, 9, 1)}) {
      ORVImage tile = Grey(Orv::kSampleType32f, part);
      Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, tile);
      for (int y = part.GetTop(); y < part.GetTop() + part.GetHeight(); ++y)
        for (int x = part.GetLeft(); x < part.GetLeft() + part.GetWidth(); ++x)
          ASSERT_EQ(At<float>(tile, x, y), At<float>(whole, x, y)) << sigma << " " << x << " " << y;
    }
  }
}

// Blurs a single 1 in the middle. The sum must stay 1, so brightness is kept, and the square root
// of the horizontal variance must match sigma within 3 percent: 9.7 to 10.3 for 10. For a sigma of
// 0 almost no tolerance is left, so the sample must stay where it is.
TEST(BlurMultiscale, HasTheWidthOfItsSigma) {
  ORVImage in, out;
  ASSERT_TRUE(ORVImage_Create(&in, 401, 401, Orv::kSampleType32f, Orv::kSampleLayoutY) && ORVImage_Create(&out, &in));
  for (const float sigma : {0.f, 1.5f, 4.f, 10.f, 25.f}) {
    At<float>(in, 200, 200) = 1;
    Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, out);
    double sum = 0, variance = 0;
    for (int y = 0; y < 401; ++y)
      for (int x = 0; x < 401; ++x)
        sum += At<float>(out, x, y), variance += At<float>(out, x, y) * double(x - 200) * (x - 200);
    EXPECT_NEAR(sum, 1, 1e-3);
    EXPECT_NEAR(std::sqrt(variance), sigma, 0.03 * sigma + 1e-6);
  }
  // The blur and the calculation of its input area must both refuse these, as neither can give a
  // usable size for them.
  for (const float sigma : {kNaN, kInfinity, 1e30f}) {
    EXPECT_NE(Failure([&] { Orv::BlurMultiscale::ApplyBlurMultiscale<2>(in, sigma, out); }), "none");
    EXPECT_NE(Failure([&] { Orv::BlurMultiscale::InflateROIForBlurMultiscale<2>({0, 0, 9, 9}, sigma); }), "none");
  }
}

const TiledTest tiled[] = {
    {"Sharpen", Orv::kSampleType16s, Orv::kSampleLayoutY,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       Orv::BlurCorAPI::ApplySharpen_throws<2>(input, input.GetValidRect(), {3.5f, 1.5f}, rect, output);
     }},
    {"BlurMultiscale", Orv::kSampleType32f, Orv::kSampleLayoutY,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       // The blur fills the whole valid rectangle of its output, so it gets a picture of just the
       // tile, which is then copied into the shared output.
       ORVImage tile = MakeGrey(rect, Orv::kSampleType32f);
       Orv::BlurMultiscale::ApplyBlurMultiscale<2>(input, 20, tile);
       ForEachSample(tile, [&](auto& sample, int x, int y, int) { At<float>(output, x, y) = sample; });
     }},
};

}  // namespace
