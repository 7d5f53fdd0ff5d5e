#pragma once

#include <list>
#include <memory>

#include "Emendo/Export.h"
#include "OrvFramework/Mask.h"

namespace Orv::MaskRasterization {

// Unites masks into one: what each leaves uncovered, the next may cover, 1 - (1 - a) * (1 - b) * ... The output is a
// grey image of 8 bits (full scale 255), signed 16 bits (32767) or floats (1), and may be the image of one of the
// masks; other sample types are logged and nothing is written. Throws std::runtime_error, before anything is written,
// for another layout, a rectangle outside the output and masks that are missing or no floats.
template <int Variant>
void BlendMasks(const std::list<std::shared_ptr<const RasterizedMask>>& masks, ORVImage& output,
                const Rect& outputRect);

extern template EMENDO_API decltype(BlendMasks<2>) BlendMasks<2>;

}  // namespace Orv::MaskRasterization
