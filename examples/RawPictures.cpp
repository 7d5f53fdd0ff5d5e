/*
 * Paints pairs of pictures that spoil the input and then mend it, once with dark corners and once
 * with clipped lights, and a sheet of diagnostic views. Each mending function makes its own spoilt
 * copy first, so it doesn't need the other of its pair. The clipped pair stays in linear light
 * until ShowLinear encodes it at the end.
 */
#include <algorithm>
#include <cmath>

#include "Emendo/DiagnosticViews.h"
#include "Emendo/Vignetting.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Pictures.h"
#include "Recipes.h"
#include "TestPicture.h"

namespace {

// The lens lets through a third of the light in the corners.
struct Lens : AttenuationFunction {
  explicit Lens(float radius) : radius_(radius) {}
  // At the full radius 0.33 of the light is left; at half of it, 1 - 0.67 * 0.177 leaves 0.88. The
  // second argument has no effect.
  float Evaluate(float distance, float) const override { return 1 - 0.67f * std::pow(distance / radius_, 2.5f); }
  float radius_;
};

void DarkenCorners(const ORVImage& input, ORVImage& output) {
  const auto centre = input.GetValidRect().GetCenterPoint();
  const Lens lens(std::hypot(centre.x, centre.y));
  Fill(output, [&](int x, int y, int channel) {
    const float light = lens.Evaluate(std::hypot(float(x) - centre.x, float(y) - centre.y), 0);
    return At<short>(input, x, y, channel) * light;
  });
}

void BrightenCorners(const ORVImage& input, ORVImage& output) {
  using namespace Orv::Vignetting;
  const Orv::Rect all = input.GetValidRect();
  ORVImage dark = MakeColour(all);
  DarkenCorners(input, dark);

  const auto centre = all.GetCenterPoint();
  const float radius = std::hypot(centre.x, centre.y);
  // Tone maps codes to themselves. The ceiling falls as 127 / i, and entry 0 is set like entry 1
  // to avoid a division by zero.
  const Orv::Lut tone = MakeTable<float>(32769, [](int code) { return code; }),
                 ceiling = MakeTable<float>(129, [](int i) { return i == 0 ? 127 : 127.f / float(i); });
  // The gains need the same lens and radius that darkened the picture, and the correction the same
  // radius and centre.
  const Orv::Lut gains =
      ComputeAmplificationLUT_throws<2>(VignettingData(std::make_shared<Lens>(radius)), radius, tone);
  CorrectVignetting_throws<2>(dark, gains, ceiling, centre, radius, true, {}, {}, all, output);
}

// A sensor sees more green than red and blue, and white balance multiplies these. The evening is exposed so long that
// the green of the sun is clipped. Balanced and darkened, the sun is pink; recovered, it stays white.
constexpr std::array<float, 3> kScales{1.9f, 1, 1.6f};
constexpr float kExposure = 1.9f, kDarker = 1 / 1.9f;
// These are 1, 0.53 and 0.84, and undo kExposure as well. A white of 1 fills all three raw
// channels, so it ends as just these numbers: pink.
constexpr std::array<float, 3> kDarkerScales{kDarker * kScales[0], kDarker, kDarker* kScales[2]};

ORVImage Expose(const ORVImage& input) {
  ORVImage raw = MakeColour(input.GetValidRect());
  Fill(raw, [&](int x, int y, int channel) {
    const float light = kExposure * Decode(At<short>(input, x, y, channel) / 32767.f);
    return 32767 * std::min(light / kScales[channel], 1.f);
  });
  return raw;
}
void ShowLinear(ORVImage& picture) {
  Fill(picture, [&](int x, int y, int channel) { return 32767 * Encode(At<short>(picture, x, y, channel) / 32767.f); });
}

void BalanceClippedSun(const ORVImage& input, ORVImage& output) {
  Orv::WhiteBalanceRAW::ApplyScaleAndClamp_throws<2>(Expose(input), input.GetValidRect(), kDarkerScales, 32767, output);
  ShowLinear(output);
}

void RecoverSun(const ORVImage& input, ORVImage& output) {
  // Expose clips at 32767. BalanceWhite divides the scales by the highest, 1.9, which also cancels
  // kExposure, so the stops it returns aren't needed here.
  BalanceWhite(Expose(input), 32767, kScales, output);
  ShowLinear(output);
}

void ShowViews(const ORVImage& input, ORVImage& output) {
  const Orv::Size size(input.GetWidth() / 3, input.GetHeight() / 3);
  const Orv::Rect all = Orv::Rect::FromSize(size);
  ORVImage picture = MakeTestPicture(size), pixels = MakeImage(all, Orv::kSampleType8u, kInterleavedRGB),
           mask = MakeGrey(all, Orv::kSampleType32f), grey = MakeGrey(all, Orv::kSampleType8u);
  // Codes up to 32767 become bytes up to 255; on the way back, 255 * 128 = 32640 still fits a
  // short.
  Fill(pixels, [&](int x, int y, int channel) { return At<short>(picture, x, y, channel) / 128; });
  // A cone: 1 at (200, 130), 0.5 at a distance of 65, and 0 from 130 on.
  Fill(mask, [&](int x, int y, int) { return std::max(0.f, 1 - std::hypot(float(x - 200), float(y - 130)) / 130); });

  // The order of calls places the views: the sixth, at count 5, goes to column 2 of row 1. Nine
  // fill the sheet; a tenth would land below it.
  int count = 0;
  const auto show = [&](const auto& paint) {
    ORVImage view = MakeImage(all, Orv::kSampleType8u, kInterleavedRGB);
    paint(view);
    const int left = count % 3 * size.GetWidth(), top = count / 3 * size.GetHeight();
    ForEachSample(view, [&](auto value, int x, int y, int channel) {
      At<short>(output, left + x, top + y, channel) = short(value * 128);
    });
    ++count;
  };
  for (const auto view : {Orv::GetR<2>, Orv::GetG<2>, Orv::GetB<2>, Orv::GetLuminance<2>, Orv::GetChrominance<2>})
    show([&](ORVImage& to) { view(pixels, to); });
  show([&](ORVImage& to) {
    Orv::ComputeGrayScale<2>(picture, grey);
    Fill(to, [&](int x, int y, int) { return At<std::uint8_t>(grey, x, y); });
  });
  show([&](ORVImage& to) { Orv::GetEffectMask<2>(mask, to); });
  show([&](ORVImage& to) { Orv::GetEffectOverlay<2>(pixels, mask, to); });
  show([&](ORVImage& to) { Orv::SetConstantColorMask<2>(128, to); });
}

const Picture pictures[] = {
    {"dark-corners", "", "taken with a lens that darkens the corners", DarkenCorners},
    {"dark-corners-corrected", "Vignetting.h", "the same with even light", BrightenCorners},
    {"clipped-sun", "WhiteBalanceRAW.h", "exposed too long: white balance turns the sun pink", BalanceClippedSun},
    {"clipped-sun-recovered", "WhiteBalanceRAW.h", "the same with a white sun", RecoverSun},
    {"diagnostic-views", "DiagnosticViews.h", "red, green, blue, luminance, chrominance, greys, and three of a mask",
     ShowViews}};

}  // namespace
