#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Emendo/BlendingMode.h"
#include "Emendo/Export.h"
#include "OrvFramework/Mask.h"

// Lays processed pictures onto the original through masks: where a mask is 0 the original stays, where it is 1 the
// blend takes its place, and values beyond continue the line. All pictures have 16-bit samples, signed (white is 32767)
// or unsigned (65535), and the masks are floats. Only `rect` of the output is written. The output may be one of the
// inputs.
//
// Throws std::runtime_error, before anything is written, for pictures whose types or layouts don't go together, a
// rectangle outside them, unknown modes, missing pictures and masks that are missing or no floats. Pictures with
// samples of another type are logged and nothing is written.

namespace Orv::MaskBlend {

// Lays one picture, in any mode. The colours are interleaved or in planes, in all pictures alike. An interleaved
// original also takes a processed picture with an alpha channel, which weights the result as the mask does.
template <int Variant>
void BasicBlend(const ORVImage& orig, const ORVImage& processed, const Rect& rect, BlendingMode mode,
                std::shared_ptr<const RasterizedMask> mask, ORVImage& output);

// Lays one picture over the other in the mode Normal, from the first to the last, each through the mask at its own
// place in the list, and rounds at the end only. Grey pictures are taken as well. Pictures beyond the last mask and the
// names of the masks are not looked at.
template <int Variant>
void NormalBlend(const ORVImage& orig, std::vector<const ORVImage*> processed, const Rect& rect,
                 const std::vector<std::pair<std::string, std::shared_ptr<const RasterizedMask>>>& masks,
                 ORVImage& output);

extern template EMENDO_API decltype(BasicBlend<2>) BasicBlend<2>;
extern template EMENDO_API decltype(NormalBlend<2>) NormalBlend<2>;

}  // namespace Orv::MaskBlend
