#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/VignettingData.h"

// Brightens the corners that a lens has darkened. Pictures have three planes of signed 16-bit codes, 0 to 32767, and
// may be corrected in place. Maps are grey images of the same type, with 4096 for a gain of 1. Tables hold floats. The
// functions throw std::runtime_error, before they write anything, for images of another kind, rectangles outside them,
// and tables of another type or too short.
//
// Balance the white of raw pictures first, or their green reaches the ceiling too early, and bright corners stay dark.

namespace Orv::Vignetting {

// The gain at each distance from the centre, from 0 to `radius`, as a rule that of the corners, in 1023 steps, and the
// last one again. The light that the lens lets through, from 0 to 1, goes through the tone table first: 32769 entries,
// of which entry i is i for gains of linear codes.
template <int Variant>
Lut ComputeAmplificationLUT_throws(const VignettingData& vignettingData, float radius, const Lut& toneTable);

// Multiplies each pixel by the gain at its distance from the centre, with `radius` in pixels, but by no more than the
// ceiling for its brightest channel. Entry i of 129 ceilings is for i / 127 of white, in linear light: 127 / i, and 127
// for entry 0, keeps hues, since no channel passes white. Unless the picture is `linear`, two tables of 32769
// entries are read: `outputToneTable` leads from linear codes to those of the picture, and `inputToneTable` back.
template <int Variant>
void CorrectVignetting_throws(const ORVImage& input, const Lut& amplification, const Lut& ceiling,
                              const VecBase2D_T<float, Orv::Details::PointTag>& centre, float radius, bool linear,
                              const Lut& outputToneTable, const Lut& inputToneTable, const Rect& rect,
                              ORVImage& output);

// The same for a linear picture, with a map of the gains that green has got.
template <int Variant>
void CorrectVignettingAndComputeAmpliMap_throws(const ORVImage& input, const Lut& amplification, const Lut& ceiling,
                                                const VecBase2D_T<float, Orv::Details::PointTag>& centre, float radius,
                                                const Rect& rect, ORVImage& output, ORVImage& map);

// A map of the gains that lead from the green of one picture to that of another.
template <int Variant>
void ComputeAmplificationMap(const ORVImage& first, const ORVImage& second, const Rect& rect, ORVImage& map);

extern template EMENDO_API decltype(ComputeAmplificationLUT_throws<2>) ComputeAmplificationLUT_throws<2>;
extern template EMENDO_API decltype(CorrectVignetting_throws<2>) CorrectVignetting_throws<2>;
extern template EMENDO_API decltype(CorrectVignettingAndComputeAmpliMap_throws<2>)
    CorrectVignettingAndComputeAmpliMap_throws<2>;
extern template EMENDO_API decltype(ComputeAmplificationMap<2>) ComputeAmplificationMap<2>;

}  // namespace Orv::Vignetting
