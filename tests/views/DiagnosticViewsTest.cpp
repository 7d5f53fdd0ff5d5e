/*
 * Checks views that turn a picture, a mask or a constant into 8-bit pixels, comparing the bytes
 * with worked-out numbers. One-pixel images carry the arithmetic: a helper builds the input, the
 * view writes into an output that starts black, and the three channels are read back together.
 * Larger images then cover what depends on position, namely edges and row widths. The last test
 * passes arguments that must be refused and looks at the message as well as at an output painted
 * beforehand.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "Emendo/DiagnosticViews.h"
#include "Images.h"

namespace {

using Colour = std::array<int, 3>;
using View = void (*)(const ORVImage&, ORVImage&);

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

ORVImage Pixel(const Colour& colour, Orv::SampleLayout layout = kInterleavedRGB) {
  ORVImage image = MakeImage({0, 0, 1, 1}, Orv::kSampleType8u, layout);
  Fill(image, [&](int, int, int channel) { return colour[channel]; });
  return image;
}
// The value is stored as a float, so masks below 0, above 1, infinite or NaN reach the view
// unchanged.
ORVImage MaskPixel(float value) {
  ORVImage image = MakeGrey({0, 0, 1, 1}, Orv::kSampleType32f);
  At<float>(image, 0, 0) = value;
  return image;
}
// Reads 8-bit samples only; the image needs three channels and must contain x, y.
Colour ColourOf(ORVImage& image, int x = 0, int y = 0) {
  return {At<std::uint8_t>(image, x, y, 0), At<std::uint8_t>(image, x, y, 1), At<std::uint8_t>(image, x, y, 2)};
}

TEST(DiagnosticViews, ShowOneNumberOfEachPixel) {
  struct Case {
    View view;
    Colour colour;
    int grey;
    // Most rows leave this out; the noise views need a planar input and refuse the interleaved
    // one, as the refusal test shows.
    Orv::SampleLayout layout = kInterleavedRGB;
  };
  // The luminance rows fit R/3 + G/2 + B/6: red 255 gives 85, blue 255 gives 42.5 and so 42, green
  // 3 gives 1.5 and so 2. Chrominance does not start at zero: equal channels give 30, and strong
  // colours stop at 255.
  const Case cases[] = {
      {Orv::GetR<2>, {10, 200, 30}, 10},
      {Orv::GetG<2>, {10, 200, 30}, 200},
      {Orv::GetB<2>, {10, 200, 30}, 30, Orv::SampleLayout(10)},
      {Orv::GetContrastNoise<2>, {10, 200, 30}, 10, Orv::kSampleLayoutRGB_Planar},
      {Orv::GetColorNoiseMask<2>, {10, 200, 30}, 200, Orv::kSampleLayoutRGB_Planar},
      {Orv::GetLuminance<2>, {77, 77, 77}, 77},
      {Orv::GetLuminance<2>, {255, 0, 0}, 85},
      {Orv::GetLuminance<2>, {0, 0, 3}, 0},  // halves go to the even number
      {Orv::GetLuminance<2>, {0, 3, 0}, 2},
      {Orv::GetLuminance<2>, {0, 255, 0}, 128},
      {Orv::GetLuminance<2>, {0, 0, 255}, 42},
      {Orv::GetChrominance<2>, {77, 77, 77}, 30},
      {Orv::GetChrominance<2>, {100, 90, 80}, 50},
      {Orv::GetChrominance<2>, {101, 90, 80}, 51},
      {Orv::GetChrominance<2>, {10, 0, 0}, 42},
      {Orv::GetChrominance<2>, {0, 255, 0}, 255},
  };
  for (const auto& [view, colour, grey, layout] : cases) {
    ORVImage output = Pixel({});
    view(Pixel(colour, layout), output);
    EXPECT_EQ(ColourOf(output), (Colour{grey, grey, grey})) << testing::PrintToString(colour);
  }
}

TEST(DiagnosticViews, ShowMasks) {
  // These pairs follow value * 255 + 0.5, rounded with halves to even and then held within 0 to
  // 255. So 0.001 gives 0.755 and shows as 1, while 1/255 gives 1.5 and 2/255 gives 2.5, which
  // both become 2. NaN must come out black.
  const std::pair<float, int> greys[] = {{0, 0},           {0.25f, 64},     {0.5f, 128},    {1, 255},
                                         {0.001f, 1},      {1 / 255.f, 2},  {2 / 255.f, 2}, {7, 255},
                                         {kInfinity, 255}, {-kInfinity, 0}, {-0.5f, 0},     {kNaN, 0}};
  for (const auto& [value, grey] : greys) {
    ORVImage output = Pixel({});
    Orv::GetEffectMask<2>(MaskPixel(value), output);
    EXPECT_EQ(ColourOf(output), (Colour{grey, grey, grey})) << value;
  }

  struct Case {
    float mask;
    Colour colour, painted;
  };
  // Half the mask is the weight of the paint {250, 35, 20}, so 2 covers the picture completely.
  // Only the result is clamped, not the weight: mask 3 on 100 gives 100 + 1.5 * (250 - 100) = 325,
  // held at 255, and mask -1 moves 128 away from 35 to 174.5, which rounds to 174.
  const Case overlays[] = {{0, {12, 34, 56}, {12, 34, 56}},       {2, {12, 34, 56}, {250, 35, 20}},
                           {1, {255, 255, 255}, {252, 145, 138}}, {1, {0, 0, 0}, {125, 18, 10}},
                           {-1, {0, 128, 255}, {0, 174, 255}},    {3, {100, 100, 100}, {255, 2, 0}},
                           {kNaN, {100, 100, 100}, {0, 0, 0}}};
  for (const auto& [mask, colour, painted] : overlays) {
    ORVImage output = Pixel({});
    Orv::GetEffectOverlay<2>(Pixel(colour), MaskPixel(mask), output);
    EXPECT_EQ(ColourOf(output), painted) << mask;
  }
}

// The output decides what is painted; beyond the input its edge goes on.
TEST(DiagnosticViews, PaintTheWholeOutput) {
  const Orv::Rect inside(3, -2, 40, 6);
  ORVImage input = MakeImage(inside, Orv::kSampleType8u, kInterleavedRGB), mask = MakeGrey(inside, Orv::kSampleType32f);
  // Inside the rectangle this runs from 21 to 251, so no sample wraps or saturates, and neighbours
  // differ, which exposes a shift by one pixel.
  Fill(input, [](int x, int y, int channel) { return channel == 1 ? 5 * x + 7 * y + 20 : 0; });
  Fill(mask, [](int x, int, int) { return float(x) / 50; });
  // Width 1 lies wholly left of the input and 50 runs past its right edge. The others sit at or
  // beside multiples of 16, where code that works in blocks has a remainder or none.
  for (const int width : {1, 15, 16, 17, 31, 33, 50}) {
    const Orv::Rect rect(0, -4, width, 10);
    ORVImage green = MakeImage(rect, Orv::kSampleType8u, kInterleavedRGB),
             grey = MakeImage(rect, Orv::kSampleType8u, kInterleavedRGB);
    Orv::GetG<2>(input, green);
    Orv::GetEffectMask<2>(mask, grey);
    for (int y = -4; y < 6; ++y)
      for (int x = 0; x < width; ++x) {
        const int column = std::clamp(x, 3, 42), row = std::clamp(y, -2, 3);
        // Channel 2 is zero in the input, so finding the green value there proves it was copied
        // across channels.
        ASSERT_EQ(At<std::uint8_t>(green, x, y, 2), 5 * column + 7 * row + 20) << x << " " << y;
        ASSERT_EQ(At<std::uint8_t>(grey, x, y), std::nearbyint(float(column) / 50 * 255 + 0.5f)) << x << " " << y;
      }
  }
  for (const int width : {8, 20, 40}) {
    ORVImage constant = MakeImage({0, 0, width, 3}, Orv::kSampleType8u, kInterleavedRGB);
    Orv::SetConstantColorMask<2>(128, constant);
    for (int x = 0; x < width; ++x) ASSERT_EQ(ColourOf(constant, x, 2), (Colour{128, 128, 128}));
  }
}

TEST(ComputeGrayScale, BrightensGreenForDisplays) {
  const std::pair<int, int> greys[] = {{0, 0},       {1, 3},       {100, 19}, {1000, 53}, {8192, 136},
                                       {16384, 187}, {32767, 255}, {-1, 0},   {-32768, 0}};
  // The output is two columns wider and one row taller than the picture, so row 1 and columns 9
  // and 10 must repeat the nearest input pixel.
  ORVImage picture = MakeColour({0, 0, 9, 1}), output = MakeGrey({0, 0, 11, 2}, Orv::kSampleType8u);
  // Red and blue stay at full scale, so a result that used them would not match. The expected
  // greys fit 255 * (green / 32767)^(1/2.2) + 0.5, rounded: 16384 gives about 186.6, hence 187.
  // Negative green gives 0.
  Fill(picture, [&](int x, int, int channel) { return channel == 1 ? greys[x].first : 32767; });
  Orv::ComputeGrayScale<2>(picture, output);
  for (int x = 0; x < 11; ++x) EXPECT_EQ(At<std::uint8_t>(output, x, 1), greys[std::min(x, 8)].second) << x;
}

TEST(DiagnosticViews, RefuseBeforeTheyPaint) {
  const Orv::Rect all(0, 0, 4, 4);
  const auto make = [&](Orv::SampleType type, int layout) { return MakeImage(all, type, Orv::SampleLayout(layout)); };
  const ORVImage picture = make(Orv::kSampleType8u, 9), mask = make(Orv::kSampleType32f, 1);
  ORVImage output = make(Orv::kSampleType8u, 9), planar = make(Orv::kSampleType8u, 3);
  // Fills the output with a known value before the refused calls, so that the final check can tell
  // whether one of them wrote to it.
  Orv::SetConstantColorMask<2>(7, output);

  // Matches part of the message, so text around it may change; the number ending some of them
  // tells one check from another.
  const auto contains = [](const std::string& text, const std::string& part) {
    EXPECT_NE(text.find(part), std::string::npos) << text;
  };
  contains(Failure([&] { Orv::GetR<2>(make(Orv::kSampleType16s, 3), output); }), "Pix::Detail::MakeGroup::384");
  contains(Failure([&] { Orv::GetLuminance<2>(planar, output); }), "Pix::Detail::MakeGroup::387");
  contains(Failure([&] { Orv::GetR<2>(make(Orv::kSampleType8u, 11), output); }), "Pix::Detail::MakeGroup::390");
  contains(Failure([&] { Orv::GetR<2>(picture, planar); }), "Pix::Detail::MakeGroup::387");
  contains(Failure([&] { Orv::GetContrastNoise<2>(picture, output); }), "Incompatible sample layout.");
  contains(Failure([&] { Orv::GetEffectMask<2>(make(Orv::kSampleType16s, 1), output); }),
           "Incompatible sample type for input.");
  // Picture and mask are both unsuitable here; the expected message is the one a planar picture
  // alone gives above.
  contains(Failure([&] { Orv::GetEffectOverlay<2>(planar, planar, output); }), "Pix::Detail::MakeGroup::387");
  contains(Failure([&] { Orv::GetEffectOverlay<2>(picture, planar, planar); }), "Incompatible sample layout.");
  contains(Failure([&] { Orv::ComputeGrayScale<2>(planar, output); }), "Incompatible sample type when making zip.");
  // For an empty input only the refusal itself is pinned down, not its wording.
  EXPECT_NE(Failure([&] { Orv::GetR<2>(MakeImage({}, Orv::kSampleType8u, kInterleavedRGB), output); }), "none");
  ORVImage part = MakeImage({1, 1, 2, 2}, Orv::kSampleType8u, kInterleavedRGB);
  contains(Failure([&] { Orv::SetConstantColorMask<2>(1, part); }), "Pix::Detail::MakeGroup::393");
  EXPECT_EQ(ColourOf(output), (Colour{7, 7, 7}));
}

}  // namespace
