/*
 * Shows three ways to work on colours: turning one range of hues, a tone curve with local
 * contrast, and a warning where a printer can't follow. Each function fills the output from the
 * input. The histograms are counted from the finished picture before the bars are drawn into it,
 * and the warnings are painted on a screen image that is then turned back into codes.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "Emendo/ColorManagement.h"
#include "Emendo/HSL.h"
#include "Emendo/ToneCurve.h"
#include "Pictures.h"

namespace {

void TurnSky(const ORVImage& input, ORVImage& output) {
  // Starts at zero, which leaves a hue alone. There are 361 entries because 0 and 360 degrees both
  // have one.
  std::array<std::array<float, 361>, 3> curves{};
  for (std::size_t hue = 0; hue <= 360; ++hue) {
    // 1 from 185 to 245 degrees, and down to 0 at 155 and 275. A hue of 260 gets 0.5 and so turns
    // by 22.5 degrees.
    const float blue = std::clamp(2 - std::abs(float(hue) - 215) / 30, 0.f, 1.f);
    curves[0][hue] = 45 * blue;
    curves[1][hue] = 0.3f * blue;
    curves[2][hue] = -0.2f * blue;
  }
  Orv::HSL::ApplyHSLInHCYSpace_throws<2>(input, input.GetValidRect(), {0, 0}, curves, {}, 2, output);
}

ORVImage MakeScreen(const ORVImage& picture) {
  return MakeImage(picture.GetValidRect(), Orv::kSampleType8u, Orv::kSampleLayoutRGBA_Interlaced);
}

// Draws the histograms of red, green and blue into a corner of the picture.
void DrawHistogram(ORVImage& picture) {
  Orv::Histogram::Arrays histograms;
  // Creates the entries before the call; those of 1 to 3 are read below as red, green and blue.
  for (unsigned key = 1; key <= 4; ++key) histograms.counts[key];
  ORVImage screen = MakeScreen(picture);
  Orv::ColorManagement::DisplayWithHistogram_throws<2>(picture, picture.GetValidRect(), nullptr, nullptr, screen,
                                                       histograms, false);
  constexpr int kHeight = 150;
  // One column for each of the 256 bins, 20 pixels from the right and upper edges. The picture
  // must be at least 276 pixels wide and 171 high.
  const int left = picture.GetWidth() - 256 - 20, bottom = 20 + kHeight;
  // A bin with 1.5 percent of the pixels fills all 150 rows, and fuller ones are cut off there.
  const double most = 0.015 * picture.GetWidth() * picture.GetHeight();  // of a bin that reaches the top
  for (int x = 0; x < 256; ++x)
    for (int y = 0; y < kHeight; ++y)
      for (int channel = 0; channel < 3; ++channel) {
        const double count = histograms.counts.at(unsigned(channel) + 1)[std::size_t(x)];
        short& code = At<short>(picture, left + x, bottom - y, channel);
        // Channels are drawn one by one, so bars that overlap mix their colours, and a quarter of
        // the picture's light stays behind them. An empty bin draws nothing, since 0 < 0 is false.
        code = short(y < count / most * kHeight ? 30000 : code / 4);
      }
}

void RaiseLocalContrast(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  // 1 down to 4/9 of the height, 0.5 in the middle, and 0 from 5/9 on.
  const auto sky = MakeMask(all, 0, [&](int, int y) { return std::clamp(5 - 9. * y / all.GetHeight(), 0., 1.); });
  // Lifts the shadows and keeps both ends: 0.2 becomes 0.32, while 0 and 1 stay.
  const Orv::Lut master = MakeTable<int>(32768, [](int code) {
    const double value = code / 32767.;
    return 32767 * (value + 1.5 * value * std::pow(1 - value, 4));
  });
  Orv::ToneCurve::ApplyToneCurveAndContrast_throws<2>(input, all, nullptr, &master, 0, {{sky, {160}}}, all, output);
  DrawHistogram(output);
}

// A printer whose strongest colours are paler than those of a screen.
std::vector<float> MakePrinterTable() {
  std::vector<float> table;
  for (int i = 0; i < 65 * 65 * 65; ++i) {
    // Red changes fastest. Node 63 is white, and node 64 lies just beyond it.
    const std::array color{float(i % 65) / 63, float(i / 65 % 65) / 63, float(i / 4225) / 63};
    const float low = std::ranges::min(color), range = std::ranges::max(color) - low;
    // Limits the distance between the strongest and the weakest channel to 0.65: pure red becomes
    // 0.65, 0, 0. The lower bound of 0.01 avoids a division by zero for greys, which keep their
    // values.
    const float share = std::min(1.f, 0.65f / std::max(range, 0.01f));
    for (const float value : color) table.push_back(32767 * (low + (value - low) * share));
    table.push_back(0);
  }
  return table;
}

void WarnOfLostColours(const ORVImage& input, ORVImage& output) {
  using namespace Orv::ColorManagement;
  const Orv::Rect all = input.GetValidRect();
  ORVImage warnings = MakeGrey(all, Orv::kSampleType8u), screen = MakeScreen(input);
  Display_throws<2>(input, all, nullptr, screen);
  // The table is a temporary that lives until the end of this statement, long enough for the call.
  ComputeClippingAndOutOfGamutMap_throws<2>(input, all, MakePrinterTable().data(), nullptr, warnings);
  // Must come after Display_throws, which fills the screen that is painted on here.
  ApplyClippingAndOutOfGamutOnImage_throws<2>(warnings, all, screen, ClippingShadowActive::kOn,
                                              ClippingHighlightActive::kOn, {{255, 0, 255}}, {});
  // The screen image holds blue first, hence 2 - channel. A byte of 255 becomes 32767.
  Fill(output, [&](int x, int y, int channel) { return At<std::uint8_t>(screen, x, y, 2 - channel) * 32767 / 255; });
}

const Picture pictures[] = {
    {"sky-turned", "HSL.h", "the blue of the sky turned to violet; skin, wood and grass keep their hues", TurnSky},
    {"local-contrast", "ToneCurve.h", "a dramatic sky over an opened landscape, with histograms", RaiseLocalContrast},
    {"lost-colours", "ColorManagement.h", "clipped shadows shine, clipped lights are dark, magenta can't be printed",
     WarnOfLostColours}};

}  // namespace
