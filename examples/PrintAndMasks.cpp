/*
 * Paints two pictures: an unsharp mask beside the unsharpened picture, and four masks as grey
 * tiles. Both work at half size; the first is doubled again when drawn, the second fills the
 * output with two rows of two. The table at the end ties each function to its picture's name.
 */
#include "Emendo/LMFv2.h"
#include "Emendo/Rescale.h"
#include "Emendo/UnsharpMask.h"
#include "Pictures.h"

namespace {

// Half the size. Planes are rescaled one by one, as floats.
ORVImage Reduce(const ORVImage& picture) {
  const Orv::Rect all = picture.GetValidRect(), half(0, 0, all.GetWidth() / 2, all.GetHeight() / 2);
  ORVImage reduced = MakeColour(half);
  for (int i = 0; i < 3; ++i) {
    ORVImage plane = MakeGrey(all, Orv::kSampleType32f), small = MakeGrey(half, Orv::kSampleType32f);
    // Each pass visits all three channels but keeps only channel i.
    ForEachSample(picture, [&](int code, int x, int y, int channel) {
      if (channel == i) At<float>(plane, x, y) = float(code);
    });
    Orv::Rescale::Rescale<2>(plane, small, 0, 1, all, half);
    ForEachSample(small, [&](float value, int x, int y, int) { At<short>(reduced, x, y, i) = short(value); });
  }
  return reduced;
}

void SharpenForPrint(const ORVImage& input, ORVImage& output) {
  const ORVImage reduced = Reduce(input);
  const Orv::Rect all = reduced.GetValidRect();
  ORVImage sharpened = MakeColour(all);
  Orv::UnsharpMask::ApplyUnsharpMask<2>(reduced, true, 0.8f, 0, 1.2f, 0, 2, {}, all, all, sharpened);
  // Both halves show the same middle part, each reduced pixel as a square of 2 by 2. For an output
  // 960 wide, reduced is 480 and left 120: x = 0 and x = 480 both read column 120, x = 479 and x =
  // 959 column 359.
  const int middle = output.GetWidth() / 2, left = all.GetWidth() / 4;
  Fill(output, [&](int x, int y, int channel) {
    return At<short>(x < middle ? reduced : sharpened, left + x % middle / 2, y / 2, channel);
  });
}

void PaintMasks(const ORVImage& input, ORVImage& output) {
  using namespace Orv::LMFv2;
  constexpr Blend::Interpreted add{.target = 1, .invert = false, .opacity = 1};
  const int width = input.GetWidth() / 2, height = input.GetHeight() / 2;
  const Orv::Rect all(0, 0, width, height);
  const auto size = float(height);
  // Sizes follow the tile's height, and inverseWidth has to stay 1 / width: at a height of 320,
  // 160 and 2 / 320. The order decides which tile a shape gets.
  const Geometry shapes[] = {
      AxialGradient::Interpreted{.origin = {0, size / 2},
                                 .direction = {0, -1},
                                 .width = size / 2,
                                 .inverseWidth = 2 / size,
                                 .blend = add,
                                 .rect = all},
      RadialGradient::Interpreted{.center = {size * 0.42f, size * 0.21f},
                                  .radius = size * 0.15f,
                                  .exponent = 4.f,
                                  .blend = add,
                                  .transform = {{1, 0, 0, 0.85f}},
                                  .extent = size,
                                  .rect = all},
      HueMask::Interpreted{190, 205, 235, 250, 0, {}, add, all},
      LuminosityMask::Interpreted{0.55f, 0.75f, 1, 1, {}, add, all},
  };
  const auto reference = MakeReference(input);
  for (int i = 0; i < 4; ++i) {
    ORVImage mask = MakeGrey(all, Orv::kSampleType32f);
    Rasterize<2>({Background::Interpreted{0}, shapes[i]}, Orv::kMaskOnly, reference, mask, 1, all);
    // A value of 1 becomes code 32767, the same in all channels for grey. Mask 2 goes to the
    // bottom left: 2 % 2 is 0, 2 / 2 is 1.
    ForEachSample(mask, [&](float value, int x, int y, int) {
      for (int channel = 0; channel < 3; ++channel)
        At<short>(output, x + i % 2 * width, y + i / 2 * height, channel) = short(32767 * value);
    });
  }
}

const Picture pictures[] = {
    {"print-sharpened", "UnsharpMask.h", "a reduced picture, enlarged: left as it is, right sharpened",
     SharpenForPrint},
    {"masks", "LMFv2.h", "a gradient, an ellipse around the balloon, the blue of the sky, the lights", PaintMasks}};

}  // namespace
