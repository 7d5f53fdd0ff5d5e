#pragma once

#include <array>
#include <cstdint>

#include "Emendo/ColorSpaceTransform.h"
#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut3D.h"

namespace Orv::ColorLookup {

// Carries signed 16-bit RGB planes through a table of 65 x 65 x 65 cells of 4 floats (RGB in codes, red running
// fastest; the fourth is not used), interpolated linearly. The nodes 0 to 63 of an axis span the codes from 0 to 32767,
// and negative codes count as 0; node 64 is only a neighbour, but must be finite. Output and input may be the same
// image. Throws std::runtime_error, before anything is written, for images of another kind, a rectangle outside them
// and a missing table.
template <int Variant>
void Apply3DLUT_throws(const ORVImage& input, const Rect& rect, const float* table, ORVImage& output);

// Passes a range of cells of a rendering table (RGB in codes, encoded with gamma 2.2) through a table of colours in a
// space of its own: `first` takes colours there, `second` back (ColorSpaceTransform.h makes both). The table has 1 (a
// grey), 3 or 4 floats a cell, from 0 to 1, interpolated linearly along its axes or, with FeatureToggles::Key(26)
// switched on, within tetrahedra. `amount` blends from the old colour at 0 to the new one at 1. The fourth float of a
// cell stays. `shape` is the table's own. `startX` and `stopX` count floats, four a cell; the end is excluded. Both
// rendering tables may be the same. Throws std::runtime_error, before anything is written, for a range that is empty,
// leaves a table or cuts a cell, and for tables of another kind.
template <int Variant>
void ApplyColorLookup_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const ColorSpaceTransform::HomeMadeTransformData& first,
                             const ColorSpaceTransform::HomeMadeTransformData& second,
                             const Lut3D::StorageWithInputDomain& table, const std::array<std::uint64_t, 3>& shape,
                             float amount, RenderingLUT& outputLUT);

extern template EMENDO_API decltype(Apply3DLUT_throws<2>) Apply3DLUT_throws<2>;
extern template EMENDO_API decltype(ApplyColorLookup_throws<2>) ApplyColorLookup_throws<2>;

}  // namespace Orv::ColorLookup
