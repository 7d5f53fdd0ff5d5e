#pragma once

#include <memory>

#include "Emendo/GainMap.h"
#include "OrvFramework/DngGainMap.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/TileDumper.h"

// The gain maps that a DNG file brings for its camera's lens.

namespace Orv {

namespace GainMapDNG {

// One map of all that a file has: three, of red, green and blue, or four, of the sites of a Bayer mosaic. The gains of
// red and blue are relative to green. A strength of 1 keeps them, 0 makes them all 1. While the host dumps images, it
// gets each of the file's maps.
//
// The map's `coveredArea` is one spacing too wide and too high. `Init` corrects that and keeps the gains: call it with
// the map's own grid and offset, and an area of (columns - 1) / columns of the width and (rows - 1) / rows of the
// height.
//
// Null, and a log record: a file without maps, with another number of them, with maps that don't fit together, or with
// more gains than pixels. Throws std::runtime_error for a mosaic that isn't Bayer's, and for a file with maps but
// without an active area.
EMENDO_API std::shared_ptr<GainMap> FetchAndSaveGainMaps(std::shared_ptr<const CameraBodyInfo> cameraBodyInfo,
                                                         std::shared_ptr<const ImageMetaData> metaDataInfo,
                                                         float strength, TileDumper& tileDumper);

// A file's map as a new grey image of signed 16-bit codes, 4096 for a gain of 1.
EMENDO_API bool GainMapToImage(const DngOpcodes::GainMap& map, ORVImage& image);

}  // namespace GainMapDNG

// The same for a plane of a map. False, and a log record: a map that lacks gains, or a plane that it doesn't have.
EMENDO_API bool GainMapPlaneToImage(const GainMap& map, int plane, ORVImage& image);

}  // namespace Orv
