#include "Pictures.h"
#include "Recipes.h"

namespace {

// What the sensor makes of the picture: its filters let other colours through as well, and it was exposed two stops
// too short.
constexpr float kMissingStops = 2;
constexpr std::array<std::array<float, 3>, 3> kFilters{
    {{0.7f, 0.25f, 0.05f}, {0.15f, 0.75f, 0.1f}, {0.05f, 0.3f, 0.65f}}};
constexpr Matrix33<float> kFromSensor{
    {1.53846f, -0.49573f, -0.04274f, -0.31111f, 1.52137f, -0.21026f, 0.02529f, -0.66405f, 1.63876f}};

ORVImage MakeRaw(const ORVImage& picture) {
  ORVImage raw = MakeColour(picture.GetValidRect());
  Fill(raw, [&](int x, int y, int channel) {
    float light = 0;
    for (int i = 0; i < 3; ++i)
      light += kFilters[std::size_t(channel)][std::size_t(i)] * Decode(At<short>(picture, x, y, i) / 32767.f);
    return 32767 * light * std::exp2(-kMissingStops);
  });
  return raw;
}

void ShowRaw(const ORVImage& input, ORVImage& output) {
  const ORVImage raw = MakeRaw(input);
  Fill(output, [&](int x, int y, int channel) { return 32767 * Encode(At<short>(raw, x, y, channel) / 32767.f); });
}

// A film's curve has more contrast.
float Film(float light) {
  const float v = Encode(light);
  return v + 0.8f * v * (1 - v) * (v - 0.4f);
}

void DevelopRaw(const ORVImage& input, ORVImage& output) {
  const Matrix33<float> stronger{{1.1f, -0.07f, -0.03f, -0.03f, 1.06f, -0.03f, -0.03f, -0.07f, 1.1f}};
  const float stops = kMissingStops + 0.3f;  // lights roll off towards white
  Develop(MakeRaw(input), kFromSensor, {.stops = stops, .curve = Film, .colours = stronger}, output);
}

const Picture pictures[] = {
    {"raw", "", "what a sensor sees, two stops too dark, with no more than the display's curve", ShowRaw},
    {"raw-developed", "ColorRendering.h", "the same, exposed and rendered", DevelopRaw}};

}  // namespace
