#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut3D.h"
#include "OrvFramework/Matrix33.h"

// The first stage of the DNG colour model.

namespace Orv::AdobeColorPart1 {

// Gains that depend on the place in the picture and on the colour. The table holds (rows + 1) x (columns + 1) x
// (levels + 1) floats, levels running fastest; the last of each axis are only neighbours, but must be finite.
struct GainMapWrapper {
  const std::vector<float>* gains;      // must outlive the call
  float originY, originX;               // of the first gain, in heights and widths of the picture
  float spacingY, spacingX;             // between gains, likewise
  std::uint64_t columns, rows, levels;  // the levels span black to white
  std::array<float, 5> weights;         // of R, G, B, the least and the greatest of them: the sum chooses the level
};

// Applies to signed 16-bit RGB planes, whose linear codes 0 to 32767 stand for 0 to 1: codes are scaled so that
// `inputFullScale` becomes 32767, then come the matrix, a table of 65 x 65 x 65 cells of 4 floats (RGB in codes, red
// running fastest, nodes 0 to 63 from black to white; or an empty one), the output gain, and either a clamp or the gain
// map, whose effect `gainMapStrength` scales. Output and input may be the same image. Throws std::runtime_error, before
// anything is written, for images of another kind, a rectangle outside them, a table of another size and a gain map
// that is too short.
template <int Variant>
void ApplyAdobeColorPart1(const ORVImage& input, const Rect& rect, float inputFullScale, const Matrix33<float>& matrix,
                          float outputGain, const std::vector<float>& hueSatLut,
                          const std::optional<GainMapWrapper>& gainMap, float gainMapStrength, ORVImage& output);

// Passes the colours of a range of cells through the host's hue and saturation map, one after the other; the fourth
// float of a cell becomes 0. `startX` and `stopX` count floats, four a cell; the end is excluded. Both tables may be
// the same. Throws std::runtime_error, before anything is written, for a range that is empty, leaves a table or cuts a
// cell. What the map throws passes to the caller.
template <int Variant>
void ComputeHueSatLUT_throws(const Lut3D::Storage& renderingLUT, std::int64_t startX, std::int64_t stopX,
                             const DNGHSV3DLut& hueSatMap, Lut3D::Storage& outputLUT);

extern template EMENDO_API decltype(ApplyAdobeColorPart1<2>) ApplyAdobeColorPart1<2>;
extern template EMENDO_API decltype(ComputeHueSatLUT_throws<2>) ComputeHueSatLUT_throws<2>;

}  // namespace Orv::AdobeColorPart1
