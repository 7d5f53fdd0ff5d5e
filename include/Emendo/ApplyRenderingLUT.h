#pragma once

#include <vector>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut3D.h"

// Carries a whole picture through a rendering table: 65 x 65 x 65 cells of 4 floats, red running fastest, then green,
// then blue, interpolated linearly between its nodes. The nodes 0 to 63 of an axis span the input's codes, of which
// negative ones count as 0; node 64 is only a neighbour, but must be finite. The 4 floats are the output's channels, in
// the output's codes.
//
// Pictures have 8-bit or signed 16-bit samples; the output may also be float. Colours are taken from RGB planes or
// interleaved triples (layout 9) and go into RGB planes, CMYK planes or four interleaved components (layout 13, not
// `kSampleLayoutRGBA_Interlaced`); RGBA planes go into RGBA planes, with their alpha passed on. Float output in RGB
// planes is divided by the input's full scale. A table that is uniform in Naka-Rushton space takes signed 16-bit RGB
// planes alone, in and out. Both images have one size, and may be the same one.
//
// Throws std::runtime_error, before anything is written, for other sizes, layouts and shorter tables, and for an image
// that is not valid as a whole. Other sample types are logged and nothing is written.
template <int Variant>
void ApplyRenderingLUT_throws(Orv::Lut3D::Sampling sampling, const std::vector<float>& lut, const ORVImage& input,
                              ORVImage& output);

extern template EMENDO_API decltype(ApplyRenderingLUT_throws<2>) ApplyRenderingLUT_throws<2>;
