#include "OrvFramework/RawLayout.h"

#include <ostream>

namespace Orv {

std::ostream& operator<<(std::ostream& stream, BayerLayout layout) {
  switch (layout) {
    case kBayerGBRG:
      return stream << "GBRG";
    case kBayerBGGR:
      return stream << "BGGR";
    case kBayerRGGB:
      return stream << "RGGB";
    case kBayerGRBG:
      return stream << "GRBG";
  }
  return stream << "BayerLayout " << static_cast<int>(layout);
}

}  // namespace Orv
