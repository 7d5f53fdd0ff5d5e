#pragma once

#include <vector>

#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "pix/TableLookup.h"

// Tables with an entry for each 16-bit code from 0 to 32767.

namespace Orv {

inline constexpr int kCodes = 32768;

// Codes as a picture holds them, and as numbers. What is no code becomes the nearest one.
using CodeBatch = Pix::Batch<std::int16_t, 1, 16>;

inline CodeBatch ToCodes(const Pix::F16& values) {
  CodeBatch codes;
  codes.v[0] = Pix::Detail::ToSamples<std::int16_t>(values);
  return codes;
}
inline Pix::F16 ToNumbers(const CodeBatch& codes) {
  std::int16_t samples[CodeBatch::kPixels];
  std::memcpy(samples, &codes, sizeof samples);
  return Pix::LoadBatch<Pix::F16>(samples);
}

// The entries for a batch of codes. Codes outside are those of the table's ends.
template <class T>
Pix::Batch<T, 2, 8> LookUp(const T* table, const Pix::F16& code) {
  return Gather(table, ConvertToInt(Clamp(code, 0.f, float(kCodes - 1))));
}

// Entries of 16 bits are read one by one, which is faster than gathering: four codes lie in a register.
inline CodeBatch LookUp(const std::int16_t* table, const CodeBatch& codes) {
  const CodeBatch inside = Max(codes, CodeBatch(0));
  std::uint64_t fours[4];
  std::memcpy(fours, &inside, sizeof fours);
  CodeBatch entries;
  entries.v[0] = [&]<int... i>(std::integer_sequence<int, i...>) {
    return CodeBatch::Vec{table[fours[i / 4] >> i % 4 * 16 & 0xffff]...};
  }(std::make_integer_sequence<int, CodeBatch::kPixels>());
  return entries;
}
inline Pix::F16 LookUp(const std::int16_t* table, const Pix::F16& code) {
  return ToNumbers(LookUp(table, ToCodes(code)));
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
