#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Mask.h"

// The masks of local adjustments. A mask starts with the value of its background. Then the shapes, one after the other,
// move it towards their targets, the further the more they cover a pixel.
//
// All places are in pixels of the mask that is made; the pixel (x, y) lies at x and y themselves. Levels count how
// often a picture was halved.

namespace Orv::LMFv2 {

// To keep what two shapes have in common, add the first, {1, false, 1}, and take away what the second does not cover,
// {0, true, 1}.
namespace Blend {
struct Interpreted {
  float target;   // 1 adds the shape to the mask, 0 takes it away
  bool invert;    // take what the shape does not cover
  float opacity;  // 1 goes all the way to the target
};
}  // namespace Blend

// Keeps a shape to the pixels whose colour is near another.
namespace ColorSelectivity {
struct Interpreted {
  std::array<std::int16_t, 3> reference;  // that colour, in codes of the reference image's planes
  // Of the distances in each plane. Where the weighted distances add up to 100, a quarter is left: 0.01 selects similar
  // colours, 0.02 nearly equal ones. To take colours away from a mask of 1, halve that.
  std::array<float, 3> weights;
};
}  // namespace ColorSelectivity

// All shapes end alike. `referenceLuma` is the brightness that the adjustment means; it is read for `kMaskAndStrength`
// alone. Set `blend` and `rect`, or nothing is painted. Beyond its `rect` a shape covers nothing: only inverted ones
// paint there.

// Rises smoothly from a line at `origin` to another, `width` further on.
namespace AxialGradient {
struct Interpreted {
  std::array<float, 2> origin;     // x, y
  std::array<float, 2> direction;  // across the lines, of length 1
  float width;
  float inverseWidth;  // 1 / width
  std::optional<ColorSelectivity::Interpreted> colorSelectivity{};
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  Rect rect;
};
}  // namespace AxialGradient

namespace Background {
struct Interpreted {
  float value;
};
}  // namespace Background

struct Binary {};
struct Brush {};
struct Polygon {};
struct SemanticMask {};

// Painted by the host, with any tool: `ConvertPathToLabeledMask` of Inpainting.h draws strokes. Beyond the bitmap its
// edge is repeated: end `rect` there, unless the edge is 0.
namespace GeometryFromBitmap {
template <class Tool>
struct Interpreted {
  std::shared_ptr<AbsoluteBitmapMask> mask;
  std::int32_t levelShift;  // the bitmap's level minus that of the mask
  std::optional<ColorSelectivity::Interpreted> colorSelectivity{};
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  Rect rect;
};
}  // namespace GeometryFromBitmap

// The colours of some hues, in degrees: red is 0, green 120, blue 240. The ends ascend and may lie beyond 360: hues
// below `wrapHue` count as 360 more, so reds lie from 340 to 380 with a `wrapHue` of 180. Nearly grey pixels have the
// hue of their noise, so a reference image of half the size gives a calmer mask.
namespace HueMask {
struct Interpreted {
  float rangeStart, plateauStart, plateauEnd, rangeEnd;
  float wrapHue;
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  Rect rect;
};
}  // namespace HueMask

// What lies at some depths, in the units of the depth map.
namespace Depth {
struct Interpreted {
  float rangeStart, plateauStart, plateauEnd, rangeEnd;
  std::shared_ptr<AbsoluteBitmapMask> depthMap;
  std::int32_t levelShift;
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  Rect rect;
};
}  // namespace Depth

// What is as bright as said: the mean of its channels, from 0 to 1.
namespace LuminosityMask {
struct Interpreted {
  float rangeStart, plateauStart, plateauEnd, rangeEnd;
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  Rect rect;
};
}  // namespace LuminosityMask

// 1 at the centre, a half at `radius`, and 0 outside a square of 2 * `extent`, which shows if it is small: at twice the
// radius a ninth is left.
namespace RadialGradient {
struct Interpreted {
  std::array<float, 2> center;  // x, y
  float radius;
  std::optional<float> exponent{};  // the higher, the harder the edge: 1 / (1 + 8^exponent) at twice the radius
  std::optional<ColorSelectivity::Interpreted> colorSelectivity{};
  std::optional<float> referenceLuma{};
  Blend::Interpreted blend;
  std::optional<std::array<float, 4>> transform{};  // makes an ellipse a circle: two rows, for x and y
  float extent;
  Rect rect;
};
}  // namespace RadialGradient

using Geometry =
    std::variant<AxialGradient::Interpreted, Background::Interpreted, GeometryFromBitmap::Interpreted<Binary>,
                 GeometryFromBitmap::Interpreted<Brush>, HueMask::Interpreted, Depth::Interpreted,
                 LuminosityMask::Interpreted, GeometryFromBitmap::Interpreted<Polygon>, RadialGradient::Interpreted,
                 GeometryFromBitmap::Interpreted<SemanticMask>>;

// Fills `rect` of the output with the mask of a background and the shapes that follow it. The output is a float image
// of layout Y, or, with the strength, of the layout YA: the second plane holds the brightness that the shapes mean
// where the mask is 1, and next to nothing where it is less. Hues, brightnesses and selective shapes need the reference
// image, whose planes OrvFramework/Mask.h describes. All of its pixels must be valid. It is brought from its level to
// `outputLevel`, that of the mask, as in Rescale.h: so an output that holds only a part of the mask needs the size of
// the whole.
//
// Throws std::runtime_error or std::bad_variant_access, before anything is written, for a list that doesn't start with
// its one background, images of another kind, and whatever is missing.
template <int Variant>
void Rasterize(const std::vector<Geometry>& geometries, NeedsLumaXStrength needsLumaXStrength,
               std::shared_ptr<const ConvertedImageData> reference, ORVImage& output, std::uint32_t outputLevel,
               const Rect& rect);

extern template EMENDO_API decltype(Rasterize<2>) Rasterize<2>;

}  // namespace Orv::LMFv2
