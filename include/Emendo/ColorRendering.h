#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>
#include <variant>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/Lut3D.h"
#include "OrvFramework/Matrix33.h"

// From the colours of a camera to those of a picture. To develop a raw picture whose white is balanced:
//
//   working colours   ConvertFromSensorColorToWorkingColor_throws
//   tone curve        ComputeTC_Raw_throws, from the curve for the display
//   rendering table   ComputeHSVLUT_Raw_throws, with the same curve as `rendering.tc`
//   display colours   ApplyRenderingLUTAndToneCurves_throws, with both
//
// An exposure of 0.84 keeps the brightness: pass it for curve and table, also as `rendering.renderingExposure`, and add
// the user's stops to it in the first step alone. ComputeRGBLUT_Raw_throws is easier to use and closer in bright strong
// colours, but too dark in shadows: display code 20 of 255 becomes 16. Pictures are linear up to the last step. JPEG
// pictures need that one alone.
//
// A look that is no more than a curve and a matrix after it needs no table: `Develop` in examples/Recipes.h applies
// both to each pixel, which is faster and exact.
//
// Pictures have signed 16-bit RGB planes, whose codes 0 to 32767 stand for 0 to 1. Output and input may be the same
// image. Tone curves are tables of at least 32768 floats in the same codes: entry i is the output for code i.
//
// All functions throw std::runtime_error, before anything is written, for images and tables of another kind, a
// rectangle outside an image, and tables that are too short.

namespace Orv::ColorRendering {

// One for all channels, or one each for red, green and blue.
template <class T>
struct OneOrThree {
  std::variant<T, std::array<T, 3>> curves;
  bool IsSameForAllChannels() const { return curves.index() == 0; }
};

// How a JPEG picture encodes its colours: with a curve of its own, or with the Naka-Rushton curve 11 x / (10 x + 1) on
// the lowest and the highest channel; the middle one lies between them as the square root of its light between theirs.
// Other numbers make black.
enum class JPEGTC : std::int32_t { kCurve = 0, kNakaRushton = 1 };

// What a rendering table holds in the first three floats of a cell: colours, or for colours given by their hue,
// saturation and value, a shift of the hue in degrees and factors for the other two.
enum class ColorModel : std::int32_t { RGB = 0, HSV = 1 };

enum class IsLinear : std::uint8_t { kNo = 0, kYes = 1 };
enum class IsRenderingBW : std::uint8_t { kNo = 0, kYes = 1 };
enum class IsInputInOrvWideGamut : std::uint8_t { kNo = 0, kYes = 1 };

// ---- Pictures -------------------------------------------------------------------------------------------------------

// Applies a matrix to the codes, and clamps the result to 0 ... 32767. Three equal rows make a picture black and white.
template <int Variant>
void ApplyMatrix_throws(const ORVImage& input, const Rect& rect, const Matrix33<float>& matrix, ORVImage& output);

// The colour matrix of a DNG profile; `inputScale` is the code of white. Colours outside the gamut are drawn towards
// their grey, the strongest inside as well: pure red becomes (27603, 2705, 2705). Softness, up to 1, adds paler ones.
template <int Variant>
void ApplyDCPColorMatrix_throws(const ORVImage& input, const Rect& rect, float inputScale,
                                const Matrix33<float>& matrix, float gamutSoftness, ORVImage& output);

// The same, and then the profile's hue and saturation map: 65 x 65 x 65 cells of 4 floats (RGB in codes, red running
// fastest; the fourth is not used), interpolated linearly. The nodes 0 to 63 of an axis span 0 to 1; node 64 is only a
// neighbour, but must be finite.
template <int Variant>
void ApplyDCPColorMatrixAndHueSatMap_throws(const ORVImage& input, const Rect& rect, float inputScale,
                                            const Matrix33<float>& matrix, float gamutSoftness,
                                            const float* hueSatLutData, ORVImage& output);

// Brightens by `exposure` stops, less 0.84, in a curve that keeps hues and white; then the matrix and the gamut as
// above.
template <int Variant>
void ConvertFromSensorColorToWorkingColor_throws(const ORVImage& input, const Rect& rect, float exposure,
                                                 const Matrix33<float>& matrix, float gamutSoftness, ORVImage& output);

// The Naka-Rushton curve on each channel, and back. The nodes of `Lut3D::kNakaRushton` are evenly spaced in these
// codes, which are neither for a display nor those of `JPEGTC`.
template <int Variant>
void ApplyNakaRushton_throws(const ORVImage& input, const Rect& rect, ORVImage& output);
template <int Variant>
void UnapplyNakaRushton_throws(const ORVImage& input, const Rect& rect, ORVImage& output);

// A rendering table, and how it is applied. The table and the `optional` itself must live until the call returns.
struct ApplyRenderingLUTData {
  // Cells of 4 floats. RGB: 65 x 65 x 65 colours from 0 to 1, red running fastest; the nodes 0 to 63 of an axis span 0
  // to 1. HSV: any shape from 2 nodes an axis on, saturation running fastest, then hue from 0 to 360 degrees, then
  // value; the last node of saturation and of value is only a neighbour.
  const Lut3D::Storage& lut;
  // Follow an HSV table that was made for as many curves: a single one keeps hues, three equal ones don't. A single one
  // may have 256 entries: entry i is the output for i / 254, both from 0 to 1.
  const std::optional<OneOrThree<Lut>>& toneCurves;
  float mix;  // from 0, the colour as it was, to 1
};

// A matrix, and a gamut whose softness `colorFilter` chooses.
struct RenderingScalesAndColorFilterData {
  const Matrix33<float>* scales;
  float colorFilter;
};

// Renders a picture. Its colours are decoded (linear ones are as they are, others follow `jpegTC`), go through the
// scales and the table, each if there is one, may become grey, and are encoded: with `tcJPEG` where `tcJPEGInv` has
// decoded them, otherwise with the Naka-Rushton curve.
//
// An sRGB picture needs `JPEGTC::kCurve`, the curve from linear codes to those of sRGB as `tcJPEG`, and the way back as
// `tcJPEGInv`. Taken for Naka-Rushton codes, its strong colours may come out too pale.
template <int Variant>
void ApplyRenderingLUTAndToneCurves_throws(const ORVImage& input, const Rect& rect, ColorModel colorModel,
                                           IsRenderingBW isRenderingBW, IsLinear isLinear, JPEGTC jpegTC,
                                           const std::optional<ApplyRenderingLUTData>& lutData,
                                           const std::optional<Lut>& tcJPEG, const std::optional<Lut>& tcJPEGInv,
                                           const std::optional<RenderingScalesAndColorFilterData>& scalesAndColorFilter,
                                           ORVImage& output);

// How colourful a picture is in the space of a matrix, from 0 to 1: above 0.1 at least ten pixels leave its gamut. The
// whole image must be valid. The first form reads the codes through a curve. The second one takes linear colours that
// are brightened by some stops. Its first result, with `computeFirst`, is measured more strictly, and so higher. The
// second one, with `secondMatrix`, is for colours that are clipped after the first matrix and then mixed by this one.
template <int Variant>
float EstimateColorIntent_JPEGWithColorFilter_throws(const ORVImage& image, const Lut& lut,
                                                     const Matrix33<float>& matrix);
template <int Variant>
std::tuple<std::optional<float>, std::optional<float>> EstimateColorIntent_Linear_throws(
    const ORVImage& image, float brightness, const Matrix33<float>& matrix, bool computeFirst,
    const std::optional<Matrix33<float>>& secondMatrix);

// ---- Rendering tables -----------------------------------------------------------------------------------------------
//
// These compute what a range of cells becomes. `renderingLUT` holds the colour of each node, `outputLUT` gets the
// results, and both may be the same table. A cell has 4 floats, of which the fourth is not read and becomes 0; `startX`
// and `stopX` count floats, the end is excluded. A range that is empty, leaves a table or cuts a cell is refused.
//
// HSV tables start from hues in degrees, saturations and values, and end with the form that `ColorModel::HSV`
// describes. Cells brighter than 0.95 and those whose colour had to be clipped on the way become -1000, -1, -1, and
// grey and black ones say that nothing changes, so that pale colours and shadows would keep their hues. The host fills
// them, in this order:
//
//   clipped cells   a copy of the next darker cell, from dark to bright. Colours that are clipped even in the layer
//                   above black take, in every layer, a copy of the next paler cell, from pale to strong, with a
//                   saturation factor of 1 / saturation at most
//   grey cells      the hue shift and the saturation factor of the next stronger cell
//   black cells     a copy of the layer above them

// The tables of a DNG profile. Its look table sees RGB in codes. Its tone curve acts on the highest and the lowest
// channel, and the middle one keeps its place between them.
struct DCPRenderingData {
  Lut exposureCompensationLUT;
  std::unique_ptr<DNGHSV3DLut> lookTable;  // may be missing
  Lut toneCurveLUT;
};

// How a picture is to be rendered.
struct RenderingData {
  IsRenderingBW renderingBW;              // of HSV tables alone: greys get a saturation factor of 0, not 1
  Matrix33<float> toneCurveInputMatrix;   // mixes the linear colours before the curves
  float renderingExposure;                // in stops: brightens JPEG pictures, and darkens raw ones
  OneOrThree<Lut> tc;                     // from linear codes to those of the display
  Matrix33<float> toneCurveOutputMatrix;  // mixes the display's codes after them
};

// For raw pictures: colours in codes become colours from 0 to 1, encoded with the inverse of `kNakaRushton`.
// `outputMatrix` mixes the display's colours in linear light, after the curves.
template <int Variant>
void ComputeRGBLUT_Raw_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& outputMatrix, float exposure, const RenderingData& rendering,
                              Lut3D::Storage& outputLUT);
// For JPEG pictures: linear colours in codes become linear colours from 0 to 1. `inputCurve` leads from linear codes to
// those of the picture, `outputCurve` back, also for `kNakaRushton`. With `kCurve` they are the `tcJPEG` and the
// `tcJPEGInv` with which the table will be applied. `inputMatrix` mixes the linear colours first, then
// `inputGammaMatrix` the picture's codes.
template <int Variant>
void ComputeRGBLUT_JPEG_throws(JPEGTC jpegTC, const Lut3D::Storage& renderingLUT, std::int64_t startX,
                               std::int64_t stopX, const Matrix33<float>& inputMatrix,
                               const Matrix33<float>& outputMatrix, const Lut& inputCurve, const Lut& outputCurve,
                               const Matrix33<float>& inputGammaMatrix, const RenderingData& rendering,
                               Lut3D::Storage& outputLUT);

// The same as HSV tables. Tone curves follow when these are applied: what `ComputeTC_Raw_throws` or
// `ComputeTC_JPEG_throws`, or the functions for three curves, make of `rendering.tc`. `tcComposedInv` is the inverse of
// that, so that the table holds only what else is to be done. Looks that tint greys need three curves, even if these
// are equal: with a single one, greys stay grey.
template <int Variant>
void ComputeHSVLUT_Raw_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& outputMatrix, float exposure, const RenderingData& rendering,
                              const OneOrThree<Lut>& tcComposedInv, Lut3D::Storage& outputLUT);
template <int Variant>
void ComputeHSVLUT_JPEG_throws(JPEGTC jpegTC, const Lut3D::Storage& renderingLUT, std::int64_t startX,
                               std::int64_t stopX, const Matrix33<float>& inputMatrix,
                               const Matrix33<float>& outputMatrix, const Lut& inputCurve, const Lut& outputCurve,
                               const Matrix33<float>& inputGammaMatrix, const RenderingData& rendering,
                               const OneOrThree<Lut>& tcComposedInv, Lut3D::Storage& outputLUT);

// As a DNG profile has it: linear colours in codes become colours in codes, encoded with gamma 2.2. `lookAndToneAmount`
// says how much of the profile's look and tone curve they get, from 0 to 1. `matrixIn` is for wide-gamut input alone.
// The gamut is that of `ApplyDCPColorMatrix_throws`. Shadows need nodes that lie close together: those of
// `Lut3D::kNakaRushton`, with which ApplyRenderingLUT.h applies the table.
template <int Variant>
void ComputeDCPRenderingLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                   const std::optional<RenderingScalesAndColorFilterData>& scalesAndColorFilter,
                                   IsInputInOrvWideGamut isInputInOrvWideGamut, const Matrix33<float>& matrixIn,
                                   const Matrix33<float>& matrixOut, const DCPRenderingData& dcpRenderingData,
                                   float lookAndToneAmount, float gamutSoftness, Lut3D::Storage& outputLUT);
// The same as an HSV table, with what the profile has of its maps and curves. The record must be there. `toneCurves`
// are the inverse of what `ComputeTC_DCP_throws` makes of the record's curves, which follows when the table is applied.
template <int Variant>
void ComputeHSVLUT_DCP_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                              const Matrix33<float>& matrixIn, const std::unique_ptr<DNGHSV3DLut>& hueSatMap,
                              const std::unique_ptr<DCPRenderingData>& dcpRenderingData,
                              const Matrix33<float>& matrixOut, const std::optional<OneOrThree<Lut>>& toneCurves,
                              Lut3D::Storage& outputLUT);

// Passes the colours through the host's map, one after the other. What the map throws passes to the caller.
template <int Variant>
void ComputeHueSatLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const DNGHSV3DLut& hsvTable, Lut3D::Storage& outputLUT);

// ---- Tone curves ----------------------------------------------------------------------------------------------------
//
// Curves that are passed in to be filled must have their size already, and be others than those that are read.

namespace Details {

// A curve that brightens by some stops: a line from 0 to the knee, from where it rolls off and ends in (1, 1).
struct BrightnessData {
  float gain, kneeX, kneeY;
  float clipX, clipY;  // where the line would leave the square from 0 to 1
  float endX, endY;
  float rollOffDenominator, rollOffNumerator;

  EMENDO_API explicit BrightnessData(float brightness);
  BrightnessData(const BrightnessData&) = default;
  EMENDO_API BrightnessData& operator=(const BrightnessData& other);
  EMENDO_API BrightnessData& operator=(BrightnessData&& other);
};

}  // namespace Details

template <int Variant>
Lut ComputeBrightnessCurve_throws(float brightness);

// The Naka-Rushton curve to the power 2.2.
template <int Variant>
Lut ComposeNakaRushtonAndInversionGamma22_throws();

// For a table of a DNG profile: its curves in a row, without the first one if it is empty; then the inverse of the
// curve above.
template <int Variant>
void ComputeTC_DCP_throws(const Lut& firstCurve, const Lut& secondCurve, Lut& output);

// A tone curve for HSV tables of raw and of JPEG pictures: `exposure` is their `renderingExposure`, `jpegCurve` their
// `outputCurve`.
template <int Variant>
void ComputeTC_Raw_throws(float exposure, const Lut& toneCurve, Lut& output);
template <int Variant>
void ComputeTC_JPEG_throws(JPEGTC mode, const Lut& jpegCurve, const Lut& toneCurve, float exposure, Lut& output);

// The same for a curve of each channel. The matrices are the table's `toneCurveOutputMatrix` and its `outputMatrix`.
template <int Variant>
void Compute3TC_Raw_throws(float exposure, const std::array<Lut, 3>& curves, const Matrix33<float>& firstMatrix,
                           const Matrix33<float>& secondMatrix, std::array<Lut, 3>& output);
template <int Variant>
void Compute3TC_JPEG_throws(JPEGTC mode, const Lut& jpegCurve, const std::array<Lut, 3>& curves, float exposure,
                            const Matrix33<float>& firstMatrix, const Matrix33<float>& secondMatrix,
                            std::array<Lut, 3>& output);

extern template EMENDO_API decltype(ApplyMatrix_throws<2>) ApplyMatrix_throws<2>;
extern template EMENDO_API decltype(ApplyDCPColorMatrix_throws<2>) ApplyDCPColorMatrix_throws<2>;
extern template EMENDO_API decltype(ApplyDCPColorMatrixAndHueSatMap_throws<2>)
    ApplyDCPColorMatrixAndHueSatMap_throws<2>;
extern template EMENDO_API decltype(ConvertFromSensorColorToWorkingColor_throws<2>)
    ConvertFromSensorColorToWorkingColor_throws<2>;
extern template EMENDO_API decltype(ApplyNakaRushton_throws<2>) ApplyNakaRushton_throws<2>;
extern template EMENDO_API decltype(UnapplyNakaRushton_throws<2>) UnapplyNakaRushton_throws<2>;
extern template EMENDO_API decltype(ApplyRenderingLUTAndToneCurves_throws<2>) ApplyRenderingLUTAndToneCurves_throws<2>;
extern template EMENDO_API decltype(EstimateColorIntent_JPEGWithColorFilter_throws<2>)
    EstimateColorIntent_JPEGWithColorFilter_throws<2>;
extern template EMENDO_API decltype(EstimateColorIntent_Linear_throws<2>) EstimateColorIntent_Linear_throws<2>;

extern template EMENDO_API decltype(ComputeRGBLUT_Raw_throws<2>) ComputeRGBLUT_Raw_throws<2>;
extern template EMENDO_API decltype(ComputeRGBLUT_JPEG_throws<2>) ComputeRGBLUT_JPEG_throws<2>;
extern template EMENDO_API decltype(ComputeHSVLUT_Raw_throws<2>) ComputeHSVLUT_Raw_throws<2>;
extern template EMENDO_API decltype(ComputeHSVLUT_JPEG_throws<2>) ComputeHSVLUT_JPEG_throws<2>;
extern template EMENDO_API decltype(ComputeDCPRenderingLUT_throws<2>) ComputeDCPRenderingLUT_throws<2>;
extern template EMENDO_API decltype(ComputeHSVLUT_DCP_throws<2>) ComputeHSVLUT_DCP_throws<2>;
extern template EMENDO_API decltype(ComputeHueSatLUT_throws<2>) ComputeHueSatLUT_throws<2>;

extern template EMENDO_API decltype(ComputeBrightnessCurve_throws<2>) ComputeBrightnessCurve_throws<2>;
extern template EMENDO_API decltype(ComposeNakaRushtonAndInversionGamma22_throws<2>)
    ComposeNakaRushtonAndInversionGamma22_throws<2>;
extern template EMENDO_API decltype(ComputeTC_DCP_throws<2>) ComputeTC_DCP_throws<2>;
extern template EMENDO_API decltype(ComputeTC_Raw_throws<2>) ComputeTC_Raw_throws<2>;
extern template EMENDO_API decltype(ComputeTC_JPEG_throws<2>) ComputeTC_JPEG_throws<2>;
extern template EMENDO_API decltype(Compute3TC_Raw_throws<2>) Compute3TC_Raw_throws<2>;
extern template EMENDO_API decltype(Compute3TC_JPEG_throws<2>) Compute3TC_JPEG_throws<2>;

}  // namespace Orv::ColorRendering
