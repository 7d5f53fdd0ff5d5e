#pragma once

#include <vector>

#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "pix/TableLookup.h"

// Tables with an entry for each 16-bit code from 0 to 32767.

namespace Orv {

inline constexpr int kCodes = 32768;

// Codes as a picture holds them. What is no code becomes the nearest one.
template <int R>
using CodeBatch = Pix::Batch<std::int16_t, R, 16>;

template <int R>
CodeBatch<R / 2> ToCodes(const Pix::Batch<float, R, 8>& values) {
  const auto samples = Pix::ToSamples<std::int16_t>(values);
  CodeBatch<R / 2> codes;
  std::memcpy(&codes, &samples, sizeof codes);
  return codes;
}
template <int R>
Pix::Batch<float, 2 * R, 8> ToNumbers(const CodeBatch<R>& codes) {
  std::int16_t samples[16 * R];
  std::memcpy(samples, &codes, sizeof samples);
  return Pix::LoadBatch<Pix::Batch<float, 2 * R, 8>>(samples);
}

// The entries for a batch of codes. Codes outside are those of the table's ends.
template <class T, int R>
Pix::Batch<T, R, 8> LookUp(const T* table, const Pix::Batch<float, R, 8>& code) {
  return Gather(table, ConvertToInt(Clamp(code, 0.f, float(kCodes - 1))));
}

// Entries of 16 bits are read one by one, which is faster than gathering: four codes lie in a register.
template <int R>
CodeBatch<R> LookUp(const std::int16_t* table, const CodeBatch<R>& codes) {
  const CodeBatch<R> inside = Max(codes, std::int16_t(0));
  return CodeBatch<R>::Map([&](int k) {
    std::uint64_t fours[4];
    std::memcpy(fours, &inside.v[k], sizeof fours);
    return [&]<int... i>(std::integer_sequence<int, i...>) {
      return Pix::Vector<std::int16_t, 16>{table[fours[i / 4] >> i % 4 * 16 & 0xffff]...};
    }(std::make_integer_sequence<int, 16>());
  });
}
template <int R>
Pix::Batch<float, R, 8> LookUp(const std::int16_t* table, const Pix::Batch<float, R, 8>& code) {
  return ToNumbers(LookUp(table, ToCodes(code)));
}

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
