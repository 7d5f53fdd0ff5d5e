#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "Emendo/ColorSpaceTransform.h"
#include "Emendo/Export.h"
#include "OrvFramework/Histogram.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut3D.h"

// Takes a working picture to the screen, to a file or a printer, and warns of colours that get lost on the way.
//
// Pictures hold signed 16-bit codes: RGB in planes, in interleaved triples (layout 9), or as blue, green, red and a
// fourth component that is not read (layout 13). The host prepares the colours as tables of 65 x 65 x 65 cells of 4
// floats, red running fastest, interpolated linearly: the nodes 0 to 63 of an axis span the codes from 0 to white, and
// negative codes count as 0. Node 64 is only a neighbour, but must be finite. The size of a table can't be checked.
//
// Colours that the screen or the file lacks show fewer bands if the table lets them go beyond black and white. Bytes
// are clipped when they are written. Exported codes and floats are not: clip them before they go into a file, or
// negative codes turn bright there.
//
// Only `rect` of an output is written. All throw std::runtime_error, before anything is written, for images of another
// kind and a rectangle outside them.

namespace Orv::ColorManagement {

// For a screen: interleaved bytes in the order blue, green, red, alpha, whatever the output's layout is called. The
// table holds them as such; without one, codes are scaled and alpha is 255. The picture may have 8-bit samples as well.
template <int Variant>
void Display_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output);

// Does the same for a whole picture (`rect` must be all of it), and adds each of its pixels to four histograms of 128
// codes a bin: red, green, blue and luminance (keys 1 to 4), after `histogramLut` if there is one. Or, with `cmyk`, the
// inks that this table holds (keys 5 to 8). A missing histogram throws std::out_of_range.
template <int Variant>
void DisplayWithHistogram_throws(const ORVImage& input, const Rect& rect, const float* displayLut,
                                 const float* histogramLut, ORVImage& output, Histogram::Arrays& histograms, bool cmyk);

// For a file: RGB planes of signed 16-bit codes, or of floats from 0 to 1. The table holds codes. Without one the
// colours stay as they are.
template <int Variant>
void ExportRGB_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output);
// CMYK planes of signed 16-bit codes. There must be a table.
template <int Variant>
void ExportCMYK_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output);

// A byte of warnings for each pixel, as a grey 8-bit image. Red, green and blue set 0x01, 0x02 and 0x04 where they are
// clipped in the shadows (codes up to 256), and 0x08, 0x10 and 0x20 in the highlights (from 32511 on). Colours that the
// first table moves visibly set 0x80, and those that the second moves after that set 0x40. Each table holds codes,
// leads to another colour space and back, and may be missing. Make it with two transforms and clip the colours between
// them, or they may all come back as they were.
template <int Variant>
void ComputeClippingAndOutOfGamutMap_throws(const ORVImage& input, const Rect& rect, const float* firstLut,
                                            const float* secondLut, ORVImage& map);

enum class ClippingShadowActive : std::uint8_t { kOff, kOn };
enum class ClippingHighlightActive : std::uint8_t { kOff, kOn };

// Paints these warnings onto a picture for the screen: channels that are clipped in the shadows become full, those in
// the highlights 0. Colours that a table has moved get the RGB colour of this table, or a mix of both.
template <int Variant>
void ApplyClippingAndOutOfGamutOnImage_throws(const ORVImage& map, const Rect& rect, ORVImage& display,
                                              ClippingShadowActive shadowActive,
                                              ClippingHighlightActive highlightActive,
                                              std::optional<std::array<unsigned char, 3>> firstColor,
                                              std::optional<std::array<unsigned char, 3>> secondColor);

// Takes a range of cells of a rendering table (RGB in codes, encoded with gamma 2.2) to another colour space:
// `ComputeHomeMadeConversionDataToProfile` makes `transformData` for it. For pictures in sRGB, node k of an axis starts
// as 32767 * pow(Decode(k / 63.f), 1 / 2.2f), with `Decode` from examples/Recipes.h. Strong colours are drawn towards
// their luminance: not at all with a strength of 0, and with 1 until all fit. Those at the edge of the gamut become
// paler, too: pure red in sRGB becomes (249, 32, 32) of 255. The fourth float of a cell stays. `startX` and `stopX`
// count floats, four a cell; the end is excluded. Both tables may be the same. Throws std::runtime_error, before
// anything is written, for a range that is empty, leaves a table or cuts a cell, and for tables of another kind.
template <int Variant>
void ApplyHomeMadeColorSpaceTransform_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                             const ColorSpaceTransform::HomeMadeTransformData& transformData,
                                             float compressionStrength, RenderingLUT& outputLUT);

extern template EMENDO_API decltype(Display_throws<2>) Display_throws<2>;
extern template EMENDO_API decltype(DisplayWithHistogram_throws<2>) DisplayWithHistogram_throws<2>;
extern template EMENDO_API decltype(ExportRGB_throws<2>) ExportRGB_throws<2>;
extern template EMENDO_API decltype(ExportCMYK_throws<2>) ExportCMYK_throws<2>;
extern template EMENDO_API decltype(ComputeClippingAndOutOfGamutMap_throws<2>)
    ComputeClippingAndOutOfGamutMap_throws<2>;
extern template EMENDO_API decltype(ApplyClippingAndOutOfGamutOnImage_throws<2>)
    ApplyClippingAndOutOfGamutOnImage_throws<2>;
extern template EMENDO_API decltype(ApplyHomeMadeColorSpaceTransform_throws<2>)
    ApplyHomeMadeColorSpaceTransform_throws<2>;

}  // namespace Orv::ColorManagement
