/*
 * Applies four simple corrections to a picture. Sharpening runs on one plane at a time through
 * grey images that share the picture's memory. Blending first prepares two whole pictures and then
 * lays them over the input through round masks. The last two put a look into tables, one for whole
 * colours and one for each channel alone, and leave the pixels to the library.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "Emendo/ApplyRenderingLUT.h"
#include "Emendo/BlurCorAPI.h"
#include "Emendo/ColorGrading.h"
#include "Emendo/MaskBlend.h"
#include "OrvFramework/PixelData.h"
#include "Pictures.h"

namespace {

// One plane as a grey image of the same samples.
ORVImage Plane(ORVImage image, int index) {
  // The new image points to these samples and doesn't own them. Sharpen relies on this to write
  // into its output, and the full image must outlive the plane.
  void* samples = image.GetChannelBufferAddress(index);
  Orv::PixelData plane(Orv::NoOwnerShipTag(), &samples, 1, image.GetSampleType(), Orv::kSampleLayoutY, image.GetWidth(),
                       image.GetHeight(), image.GetRowByteSize());
  return Orv::WrapPixelDataInORVImage(plane);
}

void Sharpen(const ORVImage& input, ORVImage& output) {
  for (int i = 0; i < 3; ++i) {
    // Needs a name because the call writes to it; what it writes lands in plane i of the output.
    ORVImage sharpened = Plane(output, i);
    Orv::BlurCorAPI::ApplySharpen_throws<2>(Plane(input, i), input.GetValidRect(), {.radius = 2, .amount = 1.5f},
                                            input.GetValidRect(), sharpened);
  }
}

// 1 in the middle of a circle, and softly down to 0 at its edge.
std::shared_ptr<Orv::RasterizedMask> RoundMask(int centreX, int centreY, int radius) {
  // The mask has memory only for the square around the circle and counts as 0 outside it.
  const Orv::Rect square(centreX - radius, centreY - radius, 2 * radius, 2 * radius);
  return MakeMask(square, 0, [=](int x, int y) {
    // 1 up to half the radius, 0.5 at three quarters of it, and 0 at the edge. The corners of the
    // square would fall below 0 and are clamped.
    return std::clamp(2 - 2 * std::hypot(x - centreX, y - centreY) / radius, 0.0, 1.0);
  });
}

void LayThroughMasks(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  ORVImage black = MakeColour(all), brighter = MakeColour(all), grey = MakeColour(all);
  const auto everywhere = MakeMask(1);
  // Screen blending of a picture with itself brightens it: 0.5 becomes 1 - 0.5 * 0.5 = 0.75.
  Orv::MaskBlend::BasicBlend<2>(input, input, all, Orv::BlendingMode::kScreen, everywhere, brighter);
  Orv::MaskBlend::BasicBlend<2>(input, black, all, Orv::BlendingMode::kSaturation, everywhere, grey);

  const int height = input.GetHeight();
  // Pictures and masks belong together by their order. With a height of 4000 the circles have a
  // radius of 1600 around x = 2000 and x = 4000, so they overlap from 2400 to 3600.
  Orv::MaskBlend::NormalBlend<2>(input, {&brighter, &grey}, all,
                                 {{"brighter", RoundMask(height / 2, height / 2, height * 2 / 5)},
                                  {"black and white", RoundMask(height, height / 2, height * 2 / 5)}},
                                 output);
}

void Render(const ORVImage& input, ORVImage& output) {
  constexpr int kNodes = 65;
  std::vector<float> table;
  for (int b = 0; b < kNodes; ++b)
    for (int g = 0; g < kNodes; ++g)
      for (int r = 0; r < kNodes; ++r) {
        // Node 63 is white and node 64 lies a little beyond, so values pass 1 here and are clamped
        // below. The loops let red change fastest, and the order of the table depends on it.
        const std::array<float, 3> color{r / 63.f, g / 63.f, b / 63.f};
        const float light = 0.3f * color[0] + 0.59f * color[1] + 0.11f * color[2];
        // Black gets -0.05, 0.02 and 0.05, which leans to green-blue; white gets 0.11, 0.02 and
        // -0.11, which is warm.
        const std::array<float, 3> tint{0.16f * light - 0.05f, 0.02f, 0.05f - 0.16f * light};
        for (std::size_t i = 0; i < 3; ++i) {
          const float v = std::clamp(light + 0.85f * (color[i] - light) + tint[i], 0.f, 1.f);
          // An S-curve that keeps 0, 0.5 and 1: 0.25 falls to 0.19, and 0.75 rises to 0.81.
          table.push_back(32767 * (v + 0.6f * v * (1 - v) * (2 * v - 1)));
        }
        // Each node takes four floats, of which the last is left at 0.
        table.push_back(0);
      }
  ApplyRenderingLUT_throws<2>(Orv::Lut3D::kUniform, table, input, output);
}

void Grade(const ORVImage& input, ORVImage& output) {
  // Entry 0 is `black` and entry 1023 is `white`, so the first channel never gets darker than 0.1
  // * 32767, about code 3277.
  const auto curve = [](float black, float white, float gamma) {
    return MakeTable<float>(
        1024, [=](int k) { return 32767 * (black + (white - black) * std::pow(float(k) / 1023, gamma)); });
  };
  Orv::ColorGrading::ApplyRGBLuts_throws<2>(
      input, input.GetValidRect(), {curve(0.1f, 1, 0.85f), curve(0.07f, 0.95f, 1), curve(0.16f, 0.8f, 1.1f)}, output);
}

const Picture pictures[] = {
    {"sharpened", "BlurCorAPI.h", "crisper detail", Sharpen},
    {"blended", "MaskBlend.h", "brighter in one circle, black and white in the other", LayThroughMasks},
    {"rendered", "ApplyRenderingLUT.h", "a look from the cinema: green-blue shadows and warm lights", Render},
    {"graded", "ColorGrading.h", "faded like an old print: a curve of its own for each channel", Grade},
};

}  // namespace
