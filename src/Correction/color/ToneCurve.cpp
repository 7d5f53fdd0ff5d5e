/*
 * Applies contrast, channel curves and a master curve to planes of 16-bit codes, or inverts a
 * picture before its channel curves. The steps are small function objects that are prepared once
 * per call and chained inside kernels; a step without a curve passes its codes on. Two of the
 * functions also fill histograms in the same run that writes the picture: a counter collects the
 * bins, and its counts reach the shared histograms only through AddToHistograms, which has to
 * follow the run. The function for the picker writes bytes for display instead of codes.
 */
#include "Emendo/ToneCurve.h"

#include "color/HistogramCounter.h"
#include "pix/BatchMath.h"
#include "pix/Run.h"
#include "shared/CodeTable.h"
#include "shared/Codes.h"
#include "shared/Log.h"
#include "shared/MaskSampling.h"
#include "shared/TableEntries.h"

namespace Orv::ToneCurve {

namespace {

using Pix::F32;
using Code = std::int16_t;
using Codes = CodeBatch<2>;
using ColorCodes = Pix::RGB<Codes>;
using Color = Pix::RGB<F32>;

// Takes codes to the 0 ... 255 of display bytes and histogram bins.
constexpr float kToByte = 255 / kWhite<>;

F32 GetMean(const Color& color) { return (color[0] + color[1] + color[2]) * (1 / 3.f); }
// The weights add up to 1, so a grey has its own code as luminance. GetMean shares this signature
// because the picker passes either of them as a function pointer.
F32 GetLuminance(const Color& color) { return 0.299f * color[0] + 0.587f * color[1] + 0.114f * color[2]; }

ColorCodes Invert(InvertImage invert, const ColorCodes& codes) {
  if (invert == InvertImage::kNo) return codes;
  // Codes below 0 count as black. Subtracted as they are, they would end up above white.
  return PerChannel(codes, [](const Codes& code) { return Code(kWhite<>) - Max(code, Codes(0)); });
}

// A curve for each channel, or none.
class ChannelCurves {
 public:
  explicit ChannelCurves(const std::array<Lut, 3>* curves) {
    // A null pointer ends the loop before anything is read, and a Lut that is not initialized
    // leaves its entry null. Either way the channel passes unchanged.
    for (std::size_t i = 0; curves != nullptr && i < 3; ++i)
      if ((*curves)[i].IsInitialized()) tables_[i] = GetEntries<Code>((*curves)[i], kCodes);
  }
  ColorCodes operator()(const ColorCodes& codes) const {
    const auto apply = [&](int i) { return tables_[i] == nullptr ? codes[i] : LookUp(tables_[i], codes[i]); };
    return {apply(0), apply(1), apply(2)};
  }

 private:
  // Plain pointers without ownership: the entries have to outlive the run.
  std::array<const Code*, 3> tables_{};
};

// Changes the luminance, and keeps what the colour has beside it.
class MasterCurve {
 public:
  explicit MasterCurve(const Lut* curve)
      : table_(curve == nullptr ? nullptr : GetEntries<std::int32_t>(*curve, kCodes)) {}
  // Splits the colour into luminance and two differences, u and v, looks up a new luminance and
  // puts the three together again. The factors of u and of v add up to about 0, so a grey has no
  // differences and stays grey.
  ColorCodes operator()(const ColorCodes& codes) const {
    if (table_ == nullptr) return codes;
    const Color color = ToNumbers(codes);
    const auto& [r, g, b] = color;
    const F32 u = -0.14713f * r - 0.28886f * g + 0.436f * b;
    const F32 v = 0.615f * r - 0.51499f * g - 0.10001f * b;
    const F32 y = Pix::Convert<float>(LookUp(table_, GetLuminance(color)));
    // Even if the new luminance is within range, adding the differences can take a channel below
    // black or above white, hence the clamp before the conversion to codes.
    return ToCodes(Clamp(Color{y + 1.13983f * v, y - 0.39465f * u - 0.5806f * v, y + 2.03211f * u}, 0.f, kWhite<>));
  }

 private:
  const std::int32_t* table_;
};

// An S through black, middle grey and white, for a strength above 0; below, its mirror image.
ColorCodes ApplyContrastCurve(const F32& strength, const ColorCodes& codes) {
  // In the middle, `fromEnd * slope` is half the strength, which makes the factor 1, so both
  // halves meet there. At a strength of 1, a quarter of white becomes (0.25 + 0.5) * 0.25 = 0.1875
  // of white; at -1 it becomes 0.3125.
  const F32 slope = strength * kPerCode, offset = 1.f - strength * 0.5f;
  return ToCodes(PerChannel(ToNumbers(codes), [&](const F32& code) {
    const auto isDark = code < 16383.5f;
    // The light half is computed from white downwards with the same formula, which makes the curve
    // symmetric about the middle.
    const F32 fromEnd = Select(isDark, code, kWhite<> - code);
    const F32 value = (fromEnd * slope + offset) * fromEnd;
    return Select(isDark, value, kWhite<> - value);
  }));
}

// The same contrast everywhere, or another one for each pixel.
class Contrast {
 public:
  Contrast(int contrast, const std::vector<MaskWithParams<LocalContrastParams>>& masks)
      : contrast_(float(contrast)), masks_(SampleMasks(masks)) {}
  // Flat, since calls would pass whole batches through memory.
  template <class At>
  [[gnu::flatten]] ColorCodes operator()(const At& at) const {
    // Without masks, a contrast of 0 returns the codes untouched and saves the way through
    // floating point.
    if (masks_.empty()) return contrast_ == 0 ? at() : ApplyContrastCurve(contrast_ * 0.01f, at());
    F32 sum = contrast_;
    // Masks add to the global contrast by their weight: 50 with a mask of 80 at half weight gives
    // 90, a strength of 0.9.
    for (const auto& [mask, local] : masks_) sum += mask(at.template As<F32>()) * float(local.contrast);
    // The curve rises throughout for strengths from -2 to 2. Beyond 2, dark codes would fall below
    // black; below -2, the curve would turn back before the middle. Overlapping masks can add up
    // to more, so the sum is clamped.
    return ApplyContrastCurve(Clamp(sum, -200.f, 200.f) * 0.01f, at());
  }

 private:
  float contrast_;
  std::vector<SampledMask<LocalContrastParams>> masks_;
};

}  // namespace

template <int Variant>
void InvertImageAndApplyToneCurve(const ORVImage& image, const Rect& rect, InvertImage invert,
                                  const std::array<Lut, 3>* curves, ORVImage& output) {
  const auto source = Pix::Planes<const Code>(image, rect);
  const auto destination = Pix::Planes<Code>(output, rect);
  // The curves are read at codes that are already inverted.
  const auto toned = Pix::Kernel<Codes>(
      source, [invert, apply = ChannelCurves(curves)](const auto& at) { return apply(Invert(invert, at())); });
  Pix::ProcessRegion(toned, destination);
}

template <int Variant>
void InvertImageAndApplyToneCurveWithHistogram(const ORVImage& image, const Rect& rect, InvertImage invert,
                                               const std::array<Lut, 3>* curves,
                                               const std::array<Lut, 3>* histogramCurves, ORVImage& output,
                                               Histogram::Arrays& histograms) {
  using namespace Histogram;
  const auto source = Pix::Planes<const Code>(image, rect);
  const auto destination = Pix::Planes<Code>(output, rect);
  // The order of the keys has to match the order of the values that the kernel of the bins
  // returns. A missing histogram throws here, before the run starts.
  const auto counter = CountInto(histograms, rect, kMaster, kRed, kGreen, kBlue);
  // The counter uses the bins as indices into 256 counts, which is why this kernel gives bytes.
  const auto bins =
      Pix::Kernel<Codes, {}, std::uint8_t>(source, [invert, apply = ChannelCurves(histogramCurves)](const auto& at) {
        const ColorCodes codes = Invert(invert, at());
        const auto [r, g, b] = kToByte * ToNumbers(codes);
        // Just the master bin sees the histogram curves. Red, green and blue are counted after the
        // inversion but before any curve.
        return std::array{GetMean(ToNumbers(apply(codes))) * kToByte, r, g, b};
      });
  const auto toned = Pix::Kernel<Codes>(
      source, [invert, apply = ChannelCurves(curves)](const auto& at) { return apply(Invert(invert, at())); });
  // Zipping lets one run write the picture and feed the counter.
  Pix::ProcessRegion(Pix::Zip(toned, bins), Pix::Zip(destination, counter));
  counter->AddToHistograms();
}

template <int Variant>
void ApplyToneCurveAndContrast_throws(const ORVImage& image, const Rect& rect, const std::array<Lut, 3>* curves,
                                      const Lut* masterCurve, int contrast,
                                      const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                      const Rect& outputRect, ORVImage& output) {
  const auto source = Pix::Planes<const Code>(image, rect);
  const auto destination = Pix::Planes<Code>(output, outputRect);
  // Contrast comes first and gets `at` itself, since it samples the masks at the pixel's position;
  // the curves need no more than codes.
  const auto toned = Pix::Kernel<Codes>(
      source, [first = Contrast(contrast, masks), second = ChannelCurves(curves),
               third = MasterCurve(masterCurve)](const auto& at) { return third(second(first(at))); });
  Pix::ProcessRegion(toned, destination);
}

template <int Variant>
void ApplyToneCurveAndContrastWithHistogram_throws(const ORVImage& image, const Rect& rect,
                                                   const std::array<Lut, 3>* curves,
                                                   const std::array<Lut, 3>* histogramCurves, const Lut* masterCurve,
                                                   int contrast,
                                                   const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                                   const Rect& outputRect, ORVImage& output,
                                                   Histogram::Arrays& histograms) {
  using namespace Histogram;
  const auto source = Pix::Planes<const Code>(image, rect);
  const auto destination = Pix::Planes<Code>(output, outputRect);
  const auto counter = CountInto(histograms, image.GetValidRect(), kMaster, kRed, kGreen, kBlue, kLuminance);
  // The steps are separate kernels here, unlike in ApplyToneCurveAndContrast_throws, because the
  // bins need the results in between.
  const auto contrasted = Pix::Kernel<Codes>(source, Contrast(contrast, masks));
  const auto curved =
      Pix::Kernel<Codes>(contrasted, [apply = ChannelCurves(curves)](const auto& at) { return apply(at()); });
  const auto toned =
      Pix::Kernel<Codes>(curved, [apply = MasterCurve(masterCurve)](const auto& at) { return apply(at()); });
  const auto bins = Pix::Kernel<Codes, {}, std::uint8_t>(
      Pix::Zip(contrasted, curved), [apply = ChannelCurves(histogramCurves)](const auto& at) {
        // `before` has the contrast alone, `after` the channel curves too. So the luminance is
        // counted after the channel curves but before the master curve, and the other four bins do
        // not depend on `curves`.
        const auto [before, after] = at();
        const auto [r, g, b] = kToByte * ToNumbers(before);
        return std::array{GetMean(ToNumbers(apply(before))) * kToByte, r, g, b,
                          GetLuminance(ToNumbers(after)) * kToByte};
      });
  Pix::ProcessRegion(Pix::Zip(toned, bins), Pix::Zip(destination, counter));
  counter->AddToHistograms();
}

template <int Variant>
void ApplyToneCurveAndContrastForPicker_throws(const ORVImage& image, const Rect& rect,
                                               const std::array<Lut, 3>* curves, int contrast, ToneCurveMode mode,
                                               const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                               const Rect& outputRect, ORVImage& output) {
  const auto source = Pix::Planes<const Code>(image, rect);
  const Contrast apply(contrast, masks);
  const auto showAsGrey = [&](F32 (*measure)(const Color&)) {
    const auto destination = Pix::Grey<std::uint8_t>(output, outputRect);
    // The contrast is held by reference, which spares a copy of its masks; it outlives the run,
    // which ends inside this function.
    const auto view = Pix::Kernel<Codes>(source, [=, &apply, finish = ChannelCurves(curves)](const auto& at) {
      return measure(ToNumbers(finish(apply(at)))) * kToByte;
    });
    Pix::ProcessRegion(view, destination);
  };
  // The RGB view shows the contrast without the curves, in three planes; the grey views measure
  // the colour after the curves, in one. Modes 0 and 4, unless handled before, are logged, and the
  // output stays as it is.
  if (mode == ToneCurveMode::kRGB)
    Pix::ProcessRegion(Pix::Kernel<Codes>(source, [&](const auto& at) { return kToByte * ToNumbers(apply(at)); }),
                       Pix::Planes<std::uint8_t>(output, outputRect));
  else if (mode == ToneCurveMode::kMaster)
    showAsGrey(GetMean);
  else if (mode == ToneCurveMode::kLuminance)
    showAsGrey(GetLuminance);
  else if (mode == ToneCurveMode{0} || mode == ToneCurveMode{4})
    LogFormatted("{} unexpected ToneCurveMode: {} ", "Orv::ToneCurve::ApplyToneCurveAndContrastForPicker_throws",
                 int(mode));
}

// decltype repeats the signature of each template, so a changed parameter list needs no change
// here.
template EMENDO_API decltype(InvertImageAndApplyToneCurve<2>) InvertImageAndApplyToneCurve<2>;
template EMENDO_API decltype(InvertImageAndApplyToneCurveWithHistogram<2>) InvertImageAndApplyToneCurveWithHistogram<2>;
template EMENDO_API decltype(ApplyToneCurveAndContrast_throws<2>) ApplyToneCurveAndContrast_throws<2>;
template EMENDO_API decltype(ApplyToneCurveAndContrastWithHistogram_throws<2>)
    ApplyToneCurveAndContrastWithHistogram_throws<2>;
template EMENDO_API decltype(ApplyToneCurveAndContrastForPicker_throws<2>) ApplyToneCurveAndContrastForPicker_throws<2>;

}  // namespace Orv::ToneCurve
