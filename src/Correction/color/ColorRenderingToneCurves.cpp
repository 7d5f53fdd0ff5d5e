/*
 * Computes one-dimensional tone curve tables by evaluating a chain of formulas and curves at the
 * codes. Two functions create a new table through MakeLut; the others overwrite the entries of a
 * table, or of three, that the caller supplies. For raw and JPEG pictures a code is first exposed,
 * then sent through the tone curve or curves, and finally through an inverse display curve. With
 * three curves, matrices mix the channels in between, so the three tables must be filled together.
 */
#include "Emendo/ColorRendering.h"

#include <cmath>

#include "color/JpegCurves.h"
#include "color/OneOrThreeCurves.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "shared/CodeTable.h"

namespace Orv::ColorRendering {

namespace Details {

// The curve is a line of slope gain up to the knee, then a rational roll-off that starts with the
// same slope and reaches 1 at 1. Brightness 1 gives gain 2, clipX 0.5, clipY 1 and a knee at
// (0.15, 0.3); brightness 0 gives the identity.
BrightnessData::BrightnessData(float brightness) : gain(std::pow(2.f, brightness)), endX(1), endY(1) {
  clipX = std::min(endX, 1 / gain);
  clipY = std::min(endY, gain);
  kneeX = 0.3f * clipX;
  kneeY = 0.3f * clipY;
  // As clipX is at most 1, kneeX is at most 0.3 and the divisor at least 0.7.
  rollOffDenominator = (1 - clipX) / (1 - kneeX);
  rollOffNumerator = (1 - clipY) / (1 - kneeX);
}
BrightnessData& BrightnessData::operator=(const BrightnessData&) = default;
BrightnessData& BrightnessData::operator=(BrightnessData&&) = default;

}  // namespace Details

namespace {

using Details::BrightnessData;
using Pix::F16;
using Color = Pix::RGB<F16>;

// Covers the first kCodes entries as a single row and leaves out the extra one that MakeLut
// appends.
auto Entries(Lut& curve) { return Pix::ToMemory(GetEntries<float>(curve, kCodes), 0, {0, 0, kCodes, 1}); }
auto Entries(std::array<Lut, 3>& curves) {
  return Pix::Zip(Entries(curves[0]), Entries(curves[1]), Entries(curves[2]));
}

// Fills one table or three with a function of the codes, whose values lie from 0 to 1.
template <class Destination, class Curve>
void Fill(const Destination& entries, const Curve& curve) {
  // The x coordinate serves as the code. Results are scaled by kWhite here, so curves must return
  // values from 0 to 1, not codes.
  Pix::ProcessRegion(Pix::Generate<F16>([&](const auto& at) { return kWhite<> * curve(at.x()); }), entries);
}

template <class Curve>
Lut MakeLut(const Curve& curve) {
  Lut lut(kSampleType32f, kCodes + 1, Lut::kLutInitNone);
  Fill(Entries(lut), [&](const F16& code) { return curve(code * kPerCode); });
  float* const entries = lut.BufferAs<float>();
  // Filling stops at kCodes - 1 and the table starts uninitialized, so the extra entry is set by
  // hand. Repeating its neighbour keeps the end of the table flat.
  entries[kCodes] = entries[kCodes - 1];
  return lut;
}

// What the exposure makes of a code, in codes.
auto ExposeRaw(float exposure) {
  // The sign is reversed: more exposure lowers the curve. An exposure of 0.84 changes nothing,
  // while 1.84 gives a gain of 0.5 and takes 0.2 to 0.1.
  return [curve = BrightnessData(kNeutralRawExposure - exposure)](const F16& code) {
    return kWhite<> * ApplyBrightnessCurve(curve, code * kPerCode);
  };
}
auto ExposeJpeg(JPEGTC mode, const Lut& jpegCurve, float exposure) {
  // Here the exposure is a plain factor that grows with it, without a roll-off, so results can
  // exceed kWhite. In the mode kNakaRushton the JPEG curve is read at the code of the Naka-Rushton
  // value, before the gain.
  return [mode, decode = FloatTable(jpegCurve), gain = std::pow(2.f, exposure)](const F16& code) {
    const F16 x = code * kPerCode;
    if (mode == JPEGTC::kCurve) return gain * x * kWhite<>;
    if (mode == JPEGTC::kNakaRushton) return gain * (decode(kWhite<> * NakaRushton(x)) * kPerCode) * kWhite<>;
    return F16(0.f);
  };
}

// The colour that the curves make of a grey, mixed by a matrix before and after it is linear.
template <class Expose>
auto MixCurves(const Expose& expose, const std::array<Lut, 3>& curves, const Matrix33<float>& first,
               const Matrix33<float>& second) {
  // Captures copies, because callers pass a temporary as `expose` and the result outlives it.
  return [=, curves = ReadCurves(curves)](const F16& code) {
    const F16 grey = expose(code);
    const Color toned =
        PerChannel(PerChannel(Color{grey, grey, grey}, curves), [](const F16& v) { return v / kWhite<>; });
    // The first matrix can yield negative channels, for which a power of 2.2 is undefined, and
    // DecodeGamma doesn't guard against them.
    const Color linear = DecodeGamma(Clamp(first * toned, 0.f, 1.f));
    return EncodeGamma(Clamp(second * linear, 0.f, 1.f));
  };
}

}  // namespace

template <int Variant>
Lut ComputeBrightnessCurve_throws(float brightness) {
  const BrightnessData curve(brightness);
  return MakeLut([&](const F16& x) { return ApplyBrightnessCurve(curve, x); });
}

template <int Variant>
Lut ComposeNakaRushtonAndInversionGamma22_throws() {
  // Takes 0.1 to 0.55 and then, by the power of 2.2, to about 0.27.
  return MakeLut([](const F16& x) { return Pow(NakaRushton(x), 2.2f); });
}

template <int Variant>
void ComputeTC_DCP_throws(const Lut& firstCurve, const Lut& secondCurve, Lut& output) {
  const FloatTable second(secondCurve);
  const auto entries = Entries(output);
  // Without a first curve the code goes to the second one unchanged.
  const auto first = ReadIfThere(firstCurve);
  Fill(entries, [&](const F16& code) {
    return InverseNakaRushton(EncodeGamma(second(first ? (*first)(code) : code) * kPerCode));
  });
}

template <int Variant>
void ComputeTC_Raw_throws(float exposure, const Lut& toneCurve, Lut& output) {
  const auto expose = ExposeRaw(exposure);
  const FloatTable tone(toneCurve);
  // Stores the value that NakaRushton would take to the toned one: a tone of 0.55 is stored as
  // 0.1.
  Fill(Entries(output), [&](const F16& code) { return InverseNakaRushton(tone(expose(code)) / kWhite<>); });
}

template <int Variant>
void ComputeTC_JPEG_throws(JPEGTC mode, const Lut& jpegCurve, const Lut& toneCurve, float exposure, Lut& output) {
  const auto expose = ExposeJpeg(mode, jpegCurve, exposure);
  const FloatTable tone(toneCurve);
  // The last step depends on the mode, so it must get the same mode and JPEG curve as the
  // exposure.
  const JpegCurve curve{mode, FloatTable(jpegCurve)};
  Fill(Entries(output), [&](const F16& code) { return curve.TakeBack(tone(expose(code)) / kWhite<>); });
}

template <int Variant>
void Compute3TC_Raw_throws(float exposure, const std::array<Lut, 3>& curves, const Matrix33<float>& firstMatrix,
                           const Matrix33<float>& secondMatrix, std::array<Lut, 3>& output) {
  const auto mix = MixCurves(ExposeRaw(exposure), curves, firstMatrix, secondMatrix);
  // The hue-preserving inverse needs the whole colour, since the middle channel is placed by the
  // other two.
  Fill(Entries(output), [&](const F16& code) { return InverseNakaRushtonHuePreserving(mix(code)); });
}

template <int Variant>
void Compute3TC_JPEG_throws(JPEGTC mode, const Lut& jpegCurve, const std::array<Lut, 3>& curves, float exposure,
                            const Matrix33<float>& firstMatrix, const Matrix33<float>& secondMatrix,
                            std::array<Lut, 3>& output) {
  const auto mix = MixCurves(ExposeJpeg(mode, jpegCurve, exposure), curves, firstMatrix, secondMatrix);
  const JpegCurve curve{mode, FloatTable(jpegCurve)};
  Fill(Entries(output), [&](const F16& code) { return curve.TakeBack(mix(code)); });
}

template EMENDO_API decltype(ComputeBrightnessCurve_throws<2>) ComputeBrightnessCurve_throws<2>;
template EMENDO_API decltype(ComposeNakaRushtonAndInversionGamma22_throws<2>)
    ComposeNakaRushtonAndInversionGamma22_throws<2>;
template EMENDO_API decltype(ComputeTC_DCP_throws<2>) ComputeTC_DCP_throws<2>;
template EMENDO_API decltype(ComputeTC_Raw_throws<2>) ComputeTC_Raw_throws<2>;
template EMENDO_API decltype(ComputeTC_JPEG_throws<2>) ComputeTC_JPEG_throws<2>;
template EMENDO_API decltype(Compute3TC_Raw_throws<2>) Compute3TC_Raw_throws<2>;
template EMENDO_API decltype(Compute3TC_JPEG_throws<2>) Compute3TC_JPEG_throws<2>;

}  // namespace Orv::ColorRendering
