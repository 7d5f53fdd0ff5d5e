#pragma once

#include <cstdint>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Matrix33.h"
#include "OrvFramework/Stroke.h"

// Replaces what should not be in a picture. Brush strokes mark a hole, which is filled with a patch: another place of
// the picture, which the host chooses, turned and scaled. Its brightness stays, so choose one that matches, and hide
// the seam: fill all that the blurred hole covers, and lay the result over the picture through it (MaskBlend.h). A mask
// is a grey image of 8 bits that holds 0 in the hole and kOutsideHole around it: fill a new one with kOutsideHole
// first.
//
// Where a rectangle says what is read of an image, its edge is repeated beyond. A matrix leads from a pixel (x, y) of
// the output to the position (m[0] * x + m[1] * y + m[2], m[3] * x + m[4] * y + m[5]) in the source; its third row is
// not used. `patchSize` is the size of the whole source, which begins at the origin. All functions throw
// std::runtime_error, before anything is written, for images of another kind and rectangles outside them.

namespace Orv::Inpainting {

inline constexpr std::uint8_t kOutsideHole = 255;

// Draws strokes, each a `BrushStroke`, into a mask, the later over the earlier ones: they add to the hole or take away
// from it. Writes inside `rect` alone. `reductionFactor` is 1 for a mask of the picture's size, and 0.5 for one of half
// that. A thickness that is negative or no number throws, and so does a stroke that meets a part of `rect` beyond the
// mask; the strokes before it are drawn by then.
template <int Variant, class Stroke>
void ConvertPathToLabeledMask(const std::vector<Stroke>& strokes, ORVImage& mask, const Rect& rect,
                              float reductionFactor);

// The part of a picture of this size in which the hole lies; an empty rectangle if there is none. It reaches over the
// picture's edge where strokes do. If any stroke takes away, all are measured at half the resolution: inflate the
// rectangle by 2 pixels then. What is narrower than 3 pixels may still be missed.
template <int Variant>
Rect ComputeMaskBoundingBox(const std::vector<RawStroke>& strokes, const Size& size);

// Prepares a picture of three planes, signed 16 bits, for a network: floats around 0, in an image of the same size.
template <int Variant>
void NormalizeImageByImageNetMeanAndStd(const ORVImage& input, ORVImage& output);

// Warps a picture of three planes, 8 bits or signed 16 bits, into floats, 1 for white. A matrix that only moves the
// picture does so by whole pixels, without what is left over; otherwise values between pixels are cubic and may
// overshoot. A source of another type is logged and nothing is written.
template <int Variant>
void ApplyAffineTransformAndConvertInFloat_throws(const ORVImage& source, const Rect& sourceRect, ORVImage& output,
                                                  const Rect& outputRect, const Matrix33<float>& matrix);

// Copies a mask, without the parts of the hole for which the matrix leads out of a source of `patchSize`. The output
// may be the mask.
template <int Variant>
void ApplyClipMaskOnAffineTransform_throws(const ORVImage& mask, const Rect& maskRect, ORVImage& output,
                                           const Rect& outputRect, const Matrix33<float>& matrix,
                                           const Size& patchSize);

// Copies a picture of three planes, 8 bits or signed 16 bits, and fills the hole of the mask with what the matrix leads
// to in the same picture, unless it leads out of `patchSize`. Where a matrix only moves the patch, nothing outside
// `patchRect` and `backgroundRect` is read; they don't count otherwise. The output must be another image. A source of
// another type is logged and nothing is written.
template <int Variant>
void ApplyTransformAndBlend_throws(const ORVImage& source, const Rect& patchRect, const Rect& backgroundRect,
                                   ORVImage& output, const Rect& outputRect, const ORVImage& mask, const Rect& maskRect,
                                   const Matrix33<float>& matrix, const Size& patchSize);

extern template EMENDO_API void ConvertPathToLabeledMask<2, BrushStroke>(const std::vector<BrushStroke>& strokes,
                                                                         ORVImage& mask, const Rect& rect,
                                                                         float reductionFactor);
extern template EMENDO_API decltype(ComputeMaskBoundingBox<2>) ComputeMaskBoundingBox<2>;
extern template EMENDO_API decltype(NormalizeImageByImageNetMeanAndStd<2>) NormalizeImageByImageNetMeanAndStd<2>;
extern template EMENDO_API decltype(ApplyAffineTransformAndConvertInFloat_throws<2>)
    ApplyAffineTransformAndConvertInFloat_throws<2>;
extern template EMENDO_API decltype(ApplyClipMaskOnAffineTransform_throws<2>) ApplyClipMaskOnAffineTransform_throws<2>;
extern template EMENDO_API decltype(ApplyTransformAndBlend_throws<2>) ApplyTransformAndBlend_throws<2>;

}  // namespace Orv::Inpainting
