#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Histogram.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/Mask.h"

// Contrast and tone curves for RGB planes of signed 16-bit codes.
//
// A channel's curve is a table of at least 32768 signed 16-bit codes, one for each code; an empty one leaves its
// channel alone, and so does a missing set of curves. Codes outside are those of the table's ends. `rect` is what is
// read, and `outputRect` what is written; without one, `rect` is both. The output may be the input where both are the
// same.
//
// All throw std::runtime_error, before anything is written, for images of another kind, rectangles outside them, tables
// of another type or too short, and masks that are missing or no floats. Those with histograms add every pixel to them,
// and throw std::out_of_range for one that the host has not made.

namespace Orv::ToneCurve {

enum class InvertImage : std::uint8_t { kNo, kYes };

// Applies the curves, to the negative if that is asked for. Codes below black are white in the negative.
template <int Variant>
void InvertImageAndApplyToneCurve(const ORVImage& image, const Rect& rect, InvertImage invert,
                                  const std::array<Lut, 3>* curves, ORVImage& output);
// Counts the channels before the curves (keys 1 to 3), and their mean after the other set of curves (key 0), as bytes:
// 255 stands for code 32767.
template <int Variant>
void InvertImageAndApplyToneCurveWithHistogram(const ORVImage& image, const Rect& rect, InvertImage invert,
                                               const std::array<Lut, 3>* curves,
                                               const std::array<Lut, 3>* histogramCurves, ORVImage& output,
                                               Histogram::Arrays& histograms);

// What a mask adds to the contrast where it is 1.
struct LocalContrastParams {
  std::int32_t contrast;
};

// First the contrast: 100 makes the middle tones 1.5 times as steep, -100 half as steep, and black, middle grey and
// white stay. With masks, the sum is limited to 200 either way. Then the curves, and then the master curve, which
// changes the luminance alone: a table of at least 32768 32-bit codes, or null.
template <int Variant>
void ApplyToneCurveAndContrast_throws(const ORVImage& image, const Rect& rect, const std::array<Lut, 3>* curves,
                                      const Lut* masterCurve, int contrast,
                                      const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                      const Rect& outputRect, ORVImage& output);
// Counts the channels after the contrast (keys 1 to 3), their mean after the other set of curves (key 0), and the
// luminance before the master curve (key 4). Not for tiles: both rectangles must be the valid one of `image`.
template <int Variant>
void ApplyToneCurveAndContrastWithHistogram_throws(const ORVImage& image, const Rect& rect,
                                                   const std::array<Lut, 3>* curves,
                                                   const std::array<Lut, 3>* histogramCurves, const Lut* masterCurve,
                                                   int contrast,
                                                   const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                                   const Rect& outputRect, ORVImage& output,
                                                   Histogram::Arrays& histograms);

enum class ToneCurveMode : int { kRGB = 1, kMaster = 2, kLuminance = 3 };

// What a curve's colour picker shows, in 8 bits: the colours that reach the curves, or as a grey image the mean of the
// channels or the luminance after them. For other modes nothing is written; 0 and 4 are logged.
template <int Variant>
void ApplyToneCurveAndContrastForPicker_throws(const ORVImage& image, const Rect& rect,
                                               const std::array<Lut, 3>* curves, int contrast, ToneCurveMode mode,
                                               const std::vector<MaskWithParams<LocalContrastParams>>& masks,
                                               const Rect& outputRect, ORVImage& output);

extern template EMENDO_API decltype(InvertImageAndApplyToneCurve<2>) InvertImageAndApplyToneCurve<2>;
extern template EMENDO_API decltype(InvertImageAndApplyToneCurveWithHistogram<2>)
    InvertImageAndApplyToneCurveWithHistogram<2>;
extern template EMENDO_API decltype(ApplyToneCurveAndContrast_throws<2>) ApplyToneCurveAndContrast_throws<2>;
extern template EMENDO_API decltype(ApplyToneCurveAndContrastWithHistogram_throws<2>)
    ApplyToneCurveAndContrastWithHistogram_throws<2>;
extern template EMENDO_API decltype(ApplyToneCurveAndContrastForPicker_throws<2>)
    ApplyToneCurveAndContrastForPicker_throws<2>;

}  // namespace Orv::ToneCurve
