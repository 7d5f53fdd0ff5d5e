#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

// A picture as from a press whose colours don't lie on each other. All images hold signed 16-bit codes in three planes.
// Beyond `inRect` its edge is repeated; only `outRect` of the output is written. Both functions throw
// std::runtime_error, before anything is written, for images of another kind and rectangles outside them.

namespace Orv::PrintOffset {

// From 0, the picture, to 1, its brightness alone; beyond that colours turn into their opposites. The output may be the
// input if `inRect` includes `outRect`.
template <int Variant>
void ApplyDesaturation_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect, float amount);

// The plane that is moved, or the two others.
enum class Palette : int { kRed, kGreen, kBlue };
enum class InvertPalette : unsigned char { kNo, kYes };

// Moves one plane or two by whole pixels and then enlarges them, with the frame's origin in its place. The whole
// picture is moved, whatever `inRect`, and is black beyond. The output must be another image. Throws for a zoom that is
// no positive number as well; writes nothing for an unknown palette.
template <int Variant>
void ApplyPrintEffectShiftZoom_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect,
                                      const Palette& palette, InvertPalette invert,
                                      const VecBase2D_T<int, Details::PointTag>& shift, float zoom);

extern template EMENDO_API decltype(ApplyDesaturation_throws<2>) ApplyDesaturation_throws<2>;
extern template EMENDO_API decltype(ApplyPrintEffectShiftZoom_throws<2>) ApplyPrintEffectShiftZoom_throws<2>;

}  // namespace Orv::PrintOffset
