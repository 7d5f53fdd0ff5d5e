#pragma once

#include <array>
#include <memory>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

// A picture as seen through patterned glass.

namespace Orv::GlassPattern {

// How thick the glass is, as a grey image of bytes, and how it lies over the picture. Behind the tile, the image should
// hold its first column and row once more, or an enlarged pattern tears the picture where tiles meet.
struct GlassPatternImageData {
  std::shared_ptr<ORVImage> image;
  float tileWidth, tileHeight;         // the pattern is repeated after that many of its pixels
  std::array<float, 4> patternExtent;  // not read: the image's own size counts
  // Takes the picture's pixel (X, Y) to the pattern's (a X + b Y + c, d X + e Y + f); the last three are not read.
  std::array<float, 9> transform;
};

// A pixel shows what lies up the slope of the glass: the thicker the glass and the steeper the slope, the further.
// Without softness all slopes count as steep, which tears the picture at each crest. A preview of half the size takes
// twice the softness.
struct GlassPatternParams {
  float blur;      // of the pattern, in tens of pixels of the picture; up to 200
  float softness;  // a slope of 127.5 times that, in codes a pixel of the picture, displaces by 0.7 of the whole
  float reserved;
  float strength;  // 1 displaces by up to `maxDisplacement` pixels
};

// Writes `outputRect` of the output, which must be another image. Pictures hold signed 16-bit codes in three planes.
// Beyond `inputRect` its edge is repeated. Throws std::runtime_error, before anything is written, for images of another
// kind, rectangles outside them and a blur out of range.
template <int Variant>
void ApplyGlassPattern_throws(const ORVImage& in, const Rect& inputRect, const GlassPatternImageData& patternData,
                              const GlassPatternParams& params, int maxDisplacement, const Rect& outputRect,
                              ORVImage& out);

// Makes what is thick thin. Both are grey images of bytes; a larger output repeats the edge of the input, and the
// output may be the input. Throws as above.
template <int Variant>
void InvertPatternImage_throws(const ORVImage& in, ORVImage& out);

extern template EMENDO_API decltype(ApplyGlassPattern_throws<2>) ApplyGlassPattern_throws<2>;
extern template EMENDO_API decltype(InvertPatternImage_throws<2>) InvertPatternImage_throws<2>;

}  // namespace Orv::GlassPattern
