/*
 * Times tone curves and contrast on 16-bit planar RGB, alone and combined with a mask, an
 * inversion or a histogram. The curves, the mask and the histograms are static objects behind
 * small functions, made in the first run that needs them and shared by the benchmarks after it. A
 * null pointer or empty braces in a call leave out that input, so the rows can be compared to see
 * what each one costs.
 */
#include "Emendo/ToneCurve.h"

#include "Bench.h"
#include "color/Pictures.h"

namespace {

using namespace Orv::ToneCurve;

constexpr auto k16 = Orv::kSampleType16s;
constexpr auto kRGB = Orv::kSampleLayoutRGB_Planar;

template <class T>
Orv::Lut MakeCurve() {
  // The table starts without set values, so the loop has to write each of its 32768 entries, one
  // for each code from 0 to 32767. The cast drops the fraction: entry 16384 becomes 18820. The
  // last entry is 32767, which still fits a short.
  Orv::Lut curve(Orv::SampleTypeFromType_v<T>, 32768, Orv::Lut::kLutInitNone);
  for (int i = 0; i < 32768; ++i) curve.BufferAs<T>()[i] = T(32767 * std::pow(float(i) / 32767, 0.8f));
  return curve;
}
const std::array<Orv::Lut, 3>& Curves() {
  static const std::array curves{MakeCurve<short>(), MakeCurve<short>(), MakeCurve<short>()};
  return curves;
}
// The same curve as in Curves, but with entries of type int.
const Orv::Lut& Master() {
  static const Orv::Lut curve = MakeCurve<int>();
  return curve;
}
const std::vector<Orv::MaskWithParams<LocalContrastParams>>& Masks(const ORVImage& model) {
  // The mask rises from 0 at the left edge to almost 1 at the right, with 0.5 at x = 3000. The
  // divisor is the width of the benchmark picture and has to follow it, or the values could pass
  // 1.
  static const std::vector<Orv::MaskWithParams<LocalContrastParams>> masks{
      {MakeMask(model.GetValidRect(), 0, [](int x, int) { return float(x) / 6000; }), {80}}};
  return masks;
}
Orv::Histogram::Arrays& Histograms() {
  static Orv::Histogram::Arrays histograms;
  // Makes sure of keys 0 to 4 by indexing alone, as Count does for its own keys in
  // ColorManagement.cpp.
  for (unsigned key = 0; key < 5; ++key) histograms.counts[key];
  return histograms;
}

const Bench benches[] = {
    {"InvertImageAndApplyToneCurve", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       InvertImageAndApplyToneCurve<2>(input, rect, InvertImage::kYes, &Curves(), output);
     }},
    {"InvertImageAndApplyToneCurveWithHistogram", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       InvertImageAndApplyToneCurveWithHistogram<2>(input, rect, InvertImage::kYes, &Curves(), nullptr, output,
                                                    Histograms());
     }},
    {"ApplyToneCurveAndContrast_throws, contrast alone", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyToneCurveAndContrast_throws<2>(input, rect, nullptr, nullptr, 50, {}, rect, output);
     }},
    {"ApplyToneCurveAndContrast_throws, curves and a mask", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyToneCurveAndContrast_throws<2>(input, rect, &Curves(), nullptr, 50, Masks(input), rect, output);
     }},
    {"ApplyToneCurveAndContrast_throws, master curve", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyToneCurveAndContrast_throws<2>(input, rect, nullptr, &Master(), 0, {}, rect, output);
     }},
    {"ApplyToneCurveAndContrastWithHistogram_throws, curves and a mask", k16, kRGB,
     [](const ORVImage& input, ORVImage& output) {
       const Orv::Rect all = input.GetValidRect();
       // Needs the whole picture as both rectangles, since this benchmark gets none from Bench.
       ApplyToneCurveAndContrastWithHistogram_throws<2>(input, all, &Curves(), nullptr, nullptr, 50, Masks(input), all,
                                                        output, Histograms());
     }},
};

}  // namespace
