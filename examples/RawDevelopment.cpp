#include <algorithm>
#include <cmath>

#include "Emendo/ColorRendering.h"
#include "Pictures.h"

namespace {

using namespace Orv::ColorRendering;

// What the sensor makes of the picture: its filters let other colours through as well, and it was exposed two stops
// too short.
constexpr float kExposure = 2;
constexpr std::array<std::array<float, 3>, 3> kFilters{
    {{0.7f, 0.25f, 0.05f}, {0.15f, 0.75f, 0.1f}, {0.05f, 0.3f, 0.65f}}};
constexpr Matrix33<float> kToWorkingColor{
    {1.53846f, -0.49573f, -0.04274f, -0.31111f, 1.52137f, -0.21026f, 0.02529f, -0.66405f, 1.63876f}};

void Expose(const ORVImage& input, ORVImage& raw) {
  Fill(raw, [&](int x, int y, int channel) {
    float light = 0;
    for (int i = 0; i < 3; ++i)
      light += kFilters[std::size_t(channel)][std::size_t(i)] * std::pow(At<short>(input, x, y, i) / 32767.f, 2.2f);
    return 32767 * light * std::exp2(-kExposure);
  });
}

void ShowRaw(const ORVImage& input, ORVImage& output) {
  Expose(input, output);
  Fill(output, [&](int x, int y, int channel) {
    return 32767 * std::pow(At<short>(output, x, y, channel) / 32767.f, 1 / 2.2f);
  });
}

void Develop(const ORVImage& input, ORVImage& output) {
  constexpr float kBrighter = kExposure + 0.3f;  // lights roll off towards white
  const Orv::Rect all = input.GetValidRect();
  Expose(input, output);
  ConvertFromSensorColorToWorkingColor_throws<2>(output, all, kBrighter, kToWorkingColor, 0.1f, output);

  // A film's curve: gamma 2.2, with more contrast. Colours become a little stronger.
  const Orv::Lut film = MakeTable<float>(32769, [](int code) {
    const float v = std::pow(float(std::min(code, 32767)) / 32767, 1 / 2.2f);
    return 32767 * (v + 0.8f * v * (1 - v) * (v - 0.4f));
  });
  constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}},
      kStronger{{1.1f, -0.07f, -0.03f, -0.03f, 1.06f, -0.03f, -0.03f, -0.07f, 1.1f}};
  const RenderingData rendering{IsRenderingBW::kNo, kIdentity, 0, {film}, kStronger};

  Orv::Lut3D::Storage table({65, 65, 65}, 4);  // of all colours in codes, each of which becomes what it is rendered to
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i)
    for (std::size_t m = 0; m < 3; ++m)
      table.GetData()[4 * i + m] = 32767 * float(std::array{i % 65, i / 65 % 65, i / 4225}[m]) / 63;
  ComputeRGBLUT_Raw_throws<2>(table, 0, std::int64_t(table.GetData().size()), kIdentity, kBrighter, rendering, table);
  ApplyRenderingLUTAndToneCurves_throws<2>(output, all, ColorModel::RGB, IsRenderingBW::kNo, IsLinear::kYes,
                                           JPEGTC::kNakaRushton, ApplyRenderingLUTData{table, {}, 1}, {}, {}, {},
                                           output);
}

const Picture pictures[] = {{"raw", "", "what a sensor sees, two stops too dark, with no more than a gamma", ShowRaw},
                            {"raw-developed", "ColorRendering.h", "the same, exposed and rendered", Develop}};

}  // namespace
