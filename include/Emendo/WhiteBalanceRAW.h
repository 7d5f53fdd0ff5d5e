#pragma once

#include <array>
#include <vector>

#include "Emendo/Export.h"
#include "Emendo/GainMap.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"

// White balance of linear colours. Pictures have three planes of signed 16-bit codes, and may be corrected in place.
// The functions throw std::runtime_error, before they write anything, for images of another kind and for rectangles
// outside them.

namespace Orv::WhiteBalanceRAW {

// Multiplies each channel by its scale. No code gets higher than `clampLevel`.
template <int Variant>
void ApplyScaleAndClamp_throws(const ORVImage& input, const Rect& rect, const std::array<float, 3>& scales,
                               float clampLevel, ORVImage& output);

// For you to fill: the mean colours of square cells that cover the picture from its origin on, without clipped pixels;
// before the origin, no lights are recovered. Where all pixels are clipped, enter the hue of the cells around, or
// white: 32767 * the lowest wbScale / the channel's own, as the gain map corrects these scales there. Raise weak
// channels to a twentieth of the strongest, or the others become far too bright.
struct HueMapParameters {
  int samplingSize;      // pixels along a cell's side, at least 1
  Size size;             // in cells
  Lut lutR, lutG, lutB;  // a float for each cell, row by row, in codes after the input scales
};

// The weight for a value v is entry v * scale, rounded.
struct HlrLUTParameters {
  std::vector<float> table;
  float scale;  // not negative
};

// Multiplies each channel by its scale, above 0, so that highlights keep their hue and run softly into white. Codes
// below 0 become 0, and colours whose three channels all reach `whiteLevel` become 32767. Darker colours are not
// stretched with them, so for raw data of fewer bits pass 32767 as `whiteLevel` and 32767 / white as `inputScales`:
// with `applyInputScales` each channel is multiplied by its input scale first, and rounded.
//
// With `recoverHighlights`, the channels of bright pixels that are clipped, or nearly so, are estimated from the others
// and from the hues around them. Three tables weigh these hues: `distanceLut` by the distance of a cell in cells, of
// which the nearest 3 x 3 count, so it should fall to 0 at 1.5, or the cells show; `agreementLut` by how far the codes
// that a cell's hue predicts are from the pixel's own, with white as 1, and `confidenceLut` by the same for all cells
// together. Beyond its end `distanceLut` gives 0, and the others give 0.0001. `BalanceWhite` in examples/Recipes.h
// makes tables and map.
//
// The picture is 2^scaleLevel times smaller than the frame of the hue map and of the gain map, which corrects the
// scales of red and blue for the lens; it may be missing.
//
// Also throws for a level outside 0 to 30, for a hue map that lacks entries or would be too small for the rectangle at
// level 0, and for a gain map that isn't valid.
template <int Variant>
void RecoverHighlightsAndApplyWBScales_LinearRGB_throws(
    const ORVImage& input, int scaleLevel, const Rect& inOutROI, float wbScaleR, float wbScaleG, float wbScaleB,
    float whiteLevel, bool recoverHighlights, const HueMapParameters& hueMapParams, const HlrLUTParameters& distanceLut,
    const HlrLUTParameters& confidenceLut, const HlrLUTParameters& agreementLut, const GainMap* gainMap,
    bool applyInputScales, const std::array<float, 3>& inputScales, ORVImage& output);

extern template EMENDO_API decltype(ApplyScaleAndClamp_throws<2>) ApplyScaleAndClamp_throws<2>;
extern template EMENDO_API decltype(RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>)
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>;

}  // namespace Orv::WhiteBalanceRAW
