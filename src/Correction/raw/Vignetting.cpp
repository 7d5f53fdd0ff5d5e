/*
 * Brightens pictures towards their corners to undo the light lost there. A table of gains by
 * distance from the centre is computed once from the attenuation function; the correction then
 * looks up each pixel's gain by its place and limits it by a second table, indexed by the
 * brightest channel. The correction can run on linear codes or between two tone tables. It can
 * also record the gain each pixel really got in a map, which may instead be derived later from two
 * finished pictures.
 */
#include "Emendo/Vignetting.h"

#include <functional>

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"

namespace Orv::Vignetting {

namespace {

using Pix::F64;
using Color = Pix::RGB<F64>;
using Point = VecBase2D_T<float, Orv::Details::PointTag>;

// Indices of the last entries: distances are spread over 0 to 1023 and brightness over 0 to 127.
constexpr int kLastGain = 1023, kLastCeiling = 127;
// Map values are fixed-point numbers: 4096 leaves a pixel as it was, 6144 stands for a gain of
// 1.5. In 16 bits this leaves room for gains just below 8.
constexpr float kMapScale = 4096;  // of gain 1

// The gains of pixels by their place and their brightest channel.
class Gain {
 public:
  Gain(const Lut& amplification, const Lut& ceiling, const Point& centre, float radius)
      : amplification_(amplification, kLastGain), ceiling_(ceiling, kLastCeiling), centre_(centre), radius_(radius) {}

  template <class At>
  F64 operator()(const At& at, const Color& color) const {
    const F64 dx = at.x() - centre_.x, dy = at.y() - centre_.y;
    const F64 distance = Sqrt(dx * dx + dy * dy);
    // The distance is capped, so everything beyond the radius shares the last gain; half the
    // radius reads at 511.5. The lower of the two gains wins, so bright pixels can be held back
    // wherever they are. One gain serves all three channels, which keeps their ratios until one is
    // clamped.
    return Min(amplification_(Min(distance, radius_) / radius_ * float(kLastGain)),
               ceiling_(Highest(color) * float(kLastCeiling)));
  }

 private:
  FloatTable amplification_, ceiling_;
  Point centre_;
  float radius_;
};

Color Amplify(const Color& color, const F64& gain) { return Clamp(gain * color, 0.f, 1.f); }

F64 MapValue(const F64& before, const F64& after) {
  // Black stays black under any gain, so it is recorded as gain 1. Select also drops what the
  // division by 0 gave there. Only the ratio counts, so both arguments may be light or codes, as
  // long as they share a unit.
  return Select(before == 0.f, F64(kMapScale), after * kMapScale / before);
}

}  // namespace

template <int Variant>
Lut ComputeAmplificationLUT_throws(const VignettingData& vignettingData, float radius, const Lut& toneTable) {
  PRECONDITION(vignettingData.Attenuation() && "No Attenuation function found in the CAF");
  const auto attenuation = vignettingData.Attenuation();
  // The gains are relative to the centre, after the tone curve. Light above 1 would lead beyond
  // white, so it is capped.
  const float centre = ApplyToneCurveToFloat(toneTable, std::min(attenuation->Evaluate(0, 0), 1.f) * kWhite<>);
  const FloatTable tone(toneTable);

  // One entry more than the indices 0 to kLastGain need; it is filled after the loop. The buffer
  // starts uninitialised, so every entry must be written.
  Lut gains(kSampleType32f, kLastGain + 2, Lut::kLutInitNone);
  float* const gain = gains.BufferAs<float>();
  // Entry i belongs to the distance i * step, which makes the last one fall on the radius. Gain
  // reverses this with distance / radius * kLastGain, so both must be given the same radius.
  const float step = radius / kLastGain;
  for (int i = 0; i <= kLastGain; ++i) {
    const float light = attenuation->Evaluate(float(i) * step, 0);
    // Where the tone curve turns the centre into code 20000 and this distance into 10000, the gain
    // is 2. The table works on batches, so a single value is spread over one and read back from
    // its first place.
    gain[i] = centre / tone(Pix::F8(light) * kWhite<>)[0];
  }
  // Repeats the gain at the radius, so that a lookup which blends two neighbours finds the same
  // value after the last entry.
  gain[kLastGain + 1] = gain[kLastGain];
  return gains;
}

template <int Variant>
void CorrectVignetting_throws(const ORVImage& input, const Lut& amplification, const Lut& ceiling, const Point& centre,
                              float radius, bool linear, const Lut& outputToneTable, const Lut& inputToneTable,
                              const Rect& rect, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  const Gain gain(amplification, ceiling, centre, radius);
  // Shared by both modes: `toLight` turns a pixel into light from 0 to 1, where the gain is
  // applied, and `toCodes` brings the amplified codes into the form of the output.
  const auto correct = [&](const auto& toLight, const auto& toCodes) {
    const auto corrected = Pix::Kernel<F64>(source, [=](const auto& at) {
      const Color light = toLight(at);
      return toCodes(kWhite<> * Amplify(light, gain(at, light)));
    });
    Pix::ProcessRegion(corrected, destination);
  };
  if (linear) return correct([](const auto& at) { return kPerCode * at(); }, std::identity());

  // The input table is applied before the gain and the output table after it, so the gain acts on
  // the values between the two.
  const FloatTable before(inputToneTable), after(outputToneTable);
  correct(
      [before](const auto& at) {
        const auto [r, g, b] = at.template As<F64::Mask>()();
        return kPerCode * Color{before(r), before(g), before(b)};
      },
      [after](const Color& codes) { return PerChannel(codes, after); });
}

template <int Variant>
void CorrectVignettingAndComputeAmpliMap_throws(const ORVImage& input, const Lut& amplification, const Lut& ceiling,
                                                const Point& centre, float radius, const Rect& rect, ORVImage& output,
                                                ORVImage& map) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto picture = Pix::Planes<std::int16_t>(output, rect);
  const auto gains = Pix::Grey<std::int16_t>(map, rect);
  const auto corrected =
      Pix::Kernel<F64>(source, [gain = Gain(amplification, ceiling, centre, radius)](const auto& at) {
        const Color light = kPerCode * at(), amplified = Amplify(light, gain(at, light));
        // The map follows the green channel after clamping, so it holds the gain that was really
        // reached: green 0.8 with gain 1.5 ends at 1, which is recorded as 1.25 * 4096 = 5120.
        return std::tuple(kWhite<> * amplified, MapValue(light[1], amplified[1]));
      });
  // Writes picture and map in one pass, so the gain is computed once per pixel.
  Pix::ProcessRegion(corrected, Pix::Zip(picture, gains));
}

template <int Variant>
void ComputeAmplificationMap(const ORVImage& first, const ORVImage& second, const Rect& rect, ORVImage& map) {
  const auto before = Pix::Planes<const std::int16_t>(first, rect),
             after = Pix::Planes<const std::int16_t>(second, rect);
  const auto destination = Pix::Grey<std::int16_t>(map, rect);
  // Reads only the green planes, like the map made during correction. These are stored codes, so
  // their rounding enters the ratio, most of all in dark pixels.
  const auto gains = Pix::Kernel<F64>(Pix::Zip(Pix::Unzip<1>(before), Pix::Unzip<1>(after)), [](const auto& at) {
    const auto [green, amplified] = at();
    return MapValue(green, amplified);
  });
  Pix::ProcessRegion(gains, destination);
}

template EMENDO_API decltype(ComputeAmplificationLUT_throws<2>) ComputeAmplificationLUT_throws<2>;
template EMENDO_API decltype(CorrectVignetting_throws<2>) CorrectVignetting_throws<2>;
template EMENDO_API decltype(CorrectVignettingAndComputeAmpliMap_throws<2>)
    CorrectVignettingAndComputeAmpliMap_throws<2>;
template EMENDO_API decltype(ComputeAmplificationMap<2>) ComputeAmplificationMap<2>;

}  // namespace Orv::Vignetting
