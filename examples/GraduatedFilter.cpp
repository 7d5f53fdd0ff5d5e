/*
 * Holds back the sky in linear light, where a stop is a factor of two. The picture is decoded into
 * the output, corrected there in place, and encoded again, so these three steps must keep their
 * order. The curves are plain functions from 0 to 1, which Curve turns into tables of codes.
 */
#include <algorithm>
#include <cmath>

#include "Emendo/LightingV3.h"
#include "Pictures.h"

namespace {

// A function of values from 0 to 1 as a table of codes.
template <class T>
Orv::Lut Curve(float (*function)(float)) {
  // Entry 16384 of Encode, for example, is about 0.73 * 32767, or 23,900.
  return MakeTable<T>(32768, [=](int code) { return 32767 * function(float(code) / 32767); });
}

float Encode(float light) { return std::pow(light, 1 / 2.2f); }
float Decode(float value) { return std::pow(value, 2.2f); }
float OpenShadows(float value) { return 2 * value / (1 + value); }
// Undoes OpenShadows: 0.2 becomes 0.33 there and 0.2 again here. The two are handed over as a pair
// and must be changed together.
float CloseShadows(float value) { return value / (2 - value); }
float Keep(float value) { return value; }

void HoldSky(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  // Each sample depends on itself alone, so `from` may be the output.
  const auto convert = [&](const ORVImage& from, float (*function)(float)) {
    Fill(output, [&](int x, int y, int i) { return 32767 * function(float(At<short>(from, x, y, i)) / 32767); });
  };
  convert(input, Decode);

  const auto sky = MakeMask(all, 0, [&](int, int y) { return std::clamp(4 - 7. * y / all.GetHeight(), 0., 1.); });
  const Orv::LightingV3::ApplyData_Pix toneChain{.photographicExposure = true,
                                                 .luminanceWeights = {0.3f, 0.59f, 0.11f},
                                                 .composedLuminanceLUT = Curve<int>(Encode),
                                                 .bodyTCLUT = Curve<float>(Encode),
                                                 .inverseBodyTCLUT = Curve<float>(Decode)};
  Orv::LightingV3Mask luminances(std::make_shared<ORVTileImage>(MakeGrey(all)),
                                 std::make_shared<ORVTileImage>(MakeGrey(all)));
  // Reads and writes the output, which holds linear light by now. At -2 stops the sky keeps a
  // quarter of its light.
  Orv::LightingV3::ApplyExposureAndGlobalSelectiveTone_throws<2>(
      output, all, all, {{sky, -2.f}}, toneChain, 0, Curve<float>(OpenShadows), Curve<float>(CloseShadows),
      all.GetWidth() / 50, Curve<float>(Keep), luminances, output);
  convert(output, Encode);
}

const Picture picture("sky-held", "LightingV3.h",
                      "opened shadows, and the sky held back by two stops as with a graduated filter", HoldSky);

}  // namespace
