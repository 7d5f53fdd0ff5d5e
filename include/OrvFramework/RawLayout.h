#pragma once

#include <array>
#include <iosfwd>
#include <string>
#include <variant>
#include <vector>

#include "OrvFramework/Api.h"

// The colour filters before a sensor, one for each site. Their arrangement repeats from the image's origin on.

namespace Orv {

// A block of 2 x 2 sites: its top row, then the bottom row.
enum BayerLayout : int { kBayerGBRG = 0, kBayerBGGR = 1, kBayerRGGB = 2, kBayerGRBG = 3 };
// A block of 6 x 6 sites.
enum class XtransLayout : int { k6x6 = 0 };
using CFALayout = std::variant<BayerLayout, XtransLayout>;
ORV_API std::ostream& operator<<(std::ostream& stream, BayerLayout layout);
ORV_API std::ostream& operator<<(std::ostream& stream, const CFALayout& layout);

enum CFAType : int { kCFATypeBayer = 0, kCFATypeXtrans = 1 };
ORV_API CFAType GetCFAType(CFALayout layout);

enum RGBChannel : int { kRGBChannelR = 0, kRGBChannelG = 1, kRGBChannelB = 2 };
namespace LayoutHelpers {
// The colour of the site at a column and a row that are not negative. Throws std::runtime_error for an unknown layout.
ORV_API RGBChannel GetRGBChannelAtXY_throws(CFALayout layout, int x, int y);
}  // namespace LayoutHelpers

// The sites of a 2 x 2 block by their numbers, 0 to 3, row by row.
class BayerHelper {
 public:
  enum Phase : int { kR = 0, kG = 1, kB = 2 };

  // Sorts them by colour: one red, two green and one blue site.
  ORV_API static void GetBayerRGBIndexes(BayerLayout layout, std::vector<int>& all,
                                         std::array<std::vector<int>, 3>& byColor);
  ORV_API static Phase GetBayerPhaseAtPosition(BayerLayout layout, int position);
  ORV_API static std::string ToString(Phase phase);
};

}  // namespace Orv
