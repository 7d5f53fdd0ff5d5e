#pragma once

#include <iosfwd>

#include "OrvFramework/Api.h"

namespace Orv {

// The 2 x 2 block of colours from the image's origin: top row, then bottom row.
enum BayerLayout : int { kBayerGBRG = 0, kBayerBGGR = 1, kBayerRGGB = 2, kBayerGRBG = 3 };
ORV_API std::ostream& operator<<(std::ostream& stream, BayerLayout layout);

}  // namespace Orv
