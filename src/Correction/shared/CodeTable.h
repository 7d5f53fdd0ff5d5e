#pragma once

#include <vector>

#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "pix/TableLookup.h"

// Tables with an entry for each 16-bit code from 0 to 32767.

namespace Orv {

inline constexpr int kCodes = 32768;

// The entries for a batch of codes. Codes outside are those of the table's ends.
template <class T>
Pix::Batch<T, 2, 8> LookUp(const T* table, const Pix::F16& code) {
  return Gather(table, ConvertToInt(Clamp(code, 0.f, float(kCodes - 1))));
}

// Entries of 16 bits are read in pairs.
inline Pix::F16 LookUp(const short* table, const Pix::F16& code) {
  const Pix::I16 i = ConvertToInt(Clamp(code, 0.f, float(kCodes - 1)));
  const Pix::I16 pair = Gather(reinterpret_cast<const int*>(table), i >> 1);
  return Pix::Convert<float>(Select((i & 1) == 0, pair << 16, pair) >> 16);
}

// Runs a graph that needs functions of a code. They get the pixel as well, but don't depend on it. For more pixels than
// there are codes, the graph gets tables of their values instead.
template <class Run, class... Functions>
void RunWithTables(const Rect& rect, const Run& run, const Functions&... functions) {
  if (std::int64_t{rect.GetWidth()} * rect.GetHeight() <= kCodes) return run(functions...);

  const auto tabulate = [](const auto& function) {
    std::vector<float> table(kCodes);
    const Pix::Region codes{0, 0, kCodes, 1};
    Pix::ProcessRegion(Pix::Generate<Pix::F16>([&](const auto& at) { return function(at.x(), at); }),
                       Pix::ToMemory(table.data(), kCodes, codes));
    return table;
  };
  const auto read = [](const std::vector<float>& table) {
    return [values = table.data()](const Pix::F16& code, const auto&) { return LookUp(values, code); };
  };
  [&](const auto&... tables) { run(read(tables)...); }(tabulate(functions)...);
}

}  // namespace Orv
