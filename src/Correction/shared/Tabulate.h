#pragma once

#include <vector>

#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "shared/CodeTable.h"

// Whether a function of a picture's codes is computed for each pixel, or read from a table that is made first.

namespace Orv {

// What 16-bit samples hold, ends included.
struct CodeRange {
  int first = INT16_MIN, last = INT16_MAX;
};

// The samples of a plane. A large one is taken to hold everything: looking takes longer than a table of all codes.
inline CodeRange FindCodes(const Pix::ImagePlane<std::int16_t>& plane) {
  const Pix::Region& region = plane.region;
  if (region.IsEmpty() || region.GetWidth() * region.GetHeight() > 32 * kCodes) return {};
  std::int16_t first = INT16_MAX, last = INT16_MIN;
  for (std::int64_t y = region.y0; y < region.y1; ++y) {
    Pix::PrefetchTile<false>(plane.data, plane.stride, region, y);
    const std::int16_t* const row = plane.data + y * plane.stride;
    for (std::int64_t x = region.x0; x < region.x1; ++x) first = std::min(first, row[x]), last = std::max(last, row[x]);
  }
  return {first, last};
}

// Runs a graph that needs functions of a code. They get the pixel as well, but don't depend on it. For pictures with
// more than `pixelsPerEntry` pixels for each code that there is, the graph gets tables of their values instead. Quick
// functions need many pixels to pay for a table.
template <int pixelsPerEntry = 1, class Run, class... Functions>
void RunWithTables(const Rect& rect, const CodeRange& codes, const Run& run, const Functions&... functions) {
  const Pix::Region entries{std::max(codes.first, 0), 0, std::max(codes.last, 0) + 1, 1};
  if (std::int64_t{rect.GetWidth()} * rect.GetHeight() <= pixelsPerEntry * entries.GetWidth()) return run(functions...);

  const auto tabulate = [&](const auto& function) {
    std::vector<float> table(kCodes);
    Pix::ProcessRegion(Pix::Generate<Pix::F16>([&](const auto& at) { return function(at.x(), at); }),
                       Pix::ToMemory(table.data() + entries.x0, kCodes, entries));
    return table;
  };
  const auto read = [](const std::vector<float>& table) {
    return [values = table.data()](const Pix::F16& code, const auto&) { return LookUp(values, code); };
  };
  [&](const auto&... tables) { run(read(tables)...); }(tabulate(functions)...);
}

}  // namespace Orv
