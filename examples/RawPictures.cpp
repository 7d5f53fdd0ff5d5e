#include <algorithm>
#include <cmath>

#include "Emendo/DiagnosticViews.h"
#include "Emendo/Vignetting.h"
#include "Emendo/WhiteBalanceRAW.h"
#include "Pictures.h"
#include "TestPicture.h"

namespace {

// The lens lets through a third of the light in the corners.
struct Lens : AttenuationFunction {
  explicit Lens(float radius) : radius_(radius) {}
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
  const Orv::Lut tone = MakeTable<float>(32769, [](int code) { return code; }),
                 ceiling = MakeTable<float>(129, [](int) { return 4; });
  const Orv::Lut gains =
      ComputeAmplificationLUT_throws<2>(VignettingData(std::make_shared<Lens>(radius)), radius, tone);
  CorrectVignetting_throws<2>(dark, gains, ceiling, centre, radius, true, {}, {}, all, output);
}

// A sensor sees more green than red and blue, and white balance multiplies these. The evening is exposed so long that
// the green of the sun is clipped. Balanced and darkened, the sun is pink; recovered, it stays white.
constexpr std::array<float, 3> kScales{1.9f, 1, 1.6f};
constexpr float kExposure = 1.5f, kDarker = 1 / 1.9f;
constexpr std::array<float, 3> kDarkerScales{kDarker * kScales[0], kDarker, kDarker* kScales[2]};

ORVImage Expose(const ORVImage& input) {
  ORVImage raw = MakeColour(input.GetValidRect());
  Fill(raw, [&](int x, int y, int channel) {
    const float light = std::pow(At<short>(input, x, y, channel) / 32767.f, 2.2f);
    return std::min(kExposure * light / kScales[channel], 1.f) * 32767;
  });
  return raw;
}
void Develop(ORVImage& picture) {
  Fill(picture, [&](int x, int y, int channel) {
    return std::pow(At<short>(picture, x, y, channel) / 32767.f, 1 / 2.2f) * 32767;
  });
}

void BalanceClippedSun(const ORVImage& input, ORVImage& output) {
  Orv::WhiteBalanceRAW::ApplyScaleAndClamp_throws<2>(Expose(input), input.GetValidRect(), kDarkerScales, 32767, output);
  Develop(output);
}

// The mean colours of cells of 16 x 16 pixels, as far as these are not clipped. Where all are, the light was white.
Orv::WhiteBalanceRAW::HueMapParameters FindHues(const ORVImage& raw) {
  constexpr int kCell = 16;
  const Orv::Size size((raw.GetWidth() + kCell - 1) / kCell, (raw.GetHeight() + kCell - 1) / kCell);
  std::array<Orv::Lut, 3> planes;
  for (Orv::Lut& plane : planes)
    plane.SetTo(Orv::kSampleType32f, size.GetWidth() * size.GetHeight(), Orv::Lut::kLutInitZero);
  std::vector<int> counts(planes[0].Size());
  ForEachSample(raw, [&](auto code, int x, int y, int channel) {
    if (At<short>(raw, x, y, 1) == 32767) return;
    const int cell = y / kCell * size.GetWidth() + x / kCell;
    planes[channel].BufferAs<float>()[cell] += float(code);
    counts[cell] += channel == 0;
  });
  for (int channel = 0; channel < 3; ++channel)
    for (std::size_t cell = 0; cell < counts.size(); ++cell) {
      float& value = planes[channel].BufferAs<float>()[cell];
      value = counts[cell] > 0 ? value / float(counts[cell]) : 32767 / kScales[channel];
    }
  return {kCell, size, planes[0], planes[1], planes[2]};
}

void RecoverSun(const ORVImage& input, ORVImage& output) {
  using namespace Orv::WhiteBalanceRAW;
  const ORVImage raw = Expose(input);
  const auto falling = [](float width) {
    HlrLUTParameters weights{{}, 100};
    for (int i = 0; i < 200; ++i) weights.table.push_back(std::exp(-float(i) / (100 * width)));
    return weights;
  };
  RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>(
      raw, 0, input.GetValidRect(), kDarkerScales[0], kDarkerScales[1], kDarkerScales[2], 32767, true, FindHues(raw),
      falling(1), falling(0.5f), falling(0.2f), nullptr, false, {}, output);
  Develop(output);
}

void ShowViews(const ORVImage& input, ORVImage& output) {
  const Orv::Size size(input.GetWidth() / 3, input.GetHeight() / 3);
  const Orv::Rect all = Orv::Rect::FromSize(size);
  ORVImage picture = MakeTestPicture(size), pixels = MakeImage(all, Orv::kSampleType8u, kInterleavedRGB),
           mask = MakeGrey(all, Orv::kSampleType32f), grey = MakeGrey(all, Orv::kSampleType8u);
  Fill(pixels, [&](int x, int y, int channel) { return At<short>(picture, x, y, channel) / 128; });
  Fill(mask, [&](int x, int y, int) { return std::max(0.f, 1 - std::hypot(float(x - 200), float(y - 130)) / 130); });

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
