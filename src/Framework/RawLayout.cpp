/*
 * Tells which colour lies at a place in a sensor's mosaic. A layout is a block of letters, row by
 * row, that repeats over the picture, and a letter's index in kColors is its channel number.
 */
#include "OrvFramework/RawLayout.h"

#include <ostream>
#include <stdexcept>
#include <string_view>

namespace Orv {
namespace {

constexpr std::string_view kColors = "RGB";
// The layout's value is the index, so the order must follow the enum.
constexpr std::string_view kBayerBlocks[] = {"GBRG", "BGGR", "RGGB", "GRBG"};
constexpr std::string_view kXtransBlock =
    "GRBGBR"
    "BGGRGG"
    "RGGBGG"
    "GBRGRB"
    "RGGBGG"
    "BGGRGG";

std::string_view GetBlock(BayerLayout layout) {
  if (layout < kBayerGBRG || layout > kBayerGRBG) throw std::runtime_error("Unknown Bayer layout");
  return kBayerBlocks[layout];
}
std::string_view GetBlock(XtransLayout layout) {
  if (layout != XtransLayout::k6x6) throw std::runtime_error("Unknown X-Trans layout");
  return kXtransBlock;
}

}  // namespace

// Unknown layouts are printed as numbers here, where GetBlock would throw.
std::ostream& operator<<(std::ostream& stream, BayerLayout layout) {
  if (layout < kBayerGBRG || layout > kBayerGRBG) return stream << "BayerLayout " << static_cast<int>(layout);
  return stream << kBayerBlocks[layout];
}

std::ostream& operator<<(std::ostream& stream, const CFALayout& layout) {
  if (const auto* bayer = std::get_if<BayerLayout>(&layout)) return stream << *bayer;
  return stream << "X-Trans";
}

CFAType GetCFAType(CFALayout layout) {
  return std::holds_alternative<BayerLayout>(layout) ? kCFATypeBayer : kCFATypeXtrans;
}

// Coordinates must not be negative, as the remainder would be too. In the X-Trans block, x = 7, y
// = 8 falls on column 1 of row 2, letter 13, which is G, so channel 1.
RGBChannel LayoutHelpers::GetRGBChannelAtXY_throws(CFALayout layout, int x, int y) {
  const std::string_view block = std::visit([](auto known) { return GetBlock(known); }, layout);
  const int side = block.size() == 4 ? 2 : 6;
  return static_cast<RGBChannel>(kColors.find(block[y % side * side + x % side]));
}

// Sorts the four positions of a block by colour: RGGB gives {0}, {1, 2} and {3}.
void BayerHelper::GetBayerRGBIndexes(BayerLayout layout, std::vector<int>& all,
                                     std::array<std::vector<int>, 3>& byColor) {
  all = {0, 1, 2, 3};
  byColor = {};
  for (const int position : all) byColor[GetBayerPhaseAtPosition(layout, position)].push_back(position);
}

// A position outside 0 to 3 throws std::out_of_range.
BayerHelper::Phase BayerHelper::GetBayerPhaseAtPosition(BayerLayout layout, int position) {
  return static_cast<Phase>(kColors.find(GetBlock(layout).at(position)));
}

std::string BayerHelper::ToString(Phase phase) { return std::string(1, kColors.at(phase)); }

}  // namespace Orv
