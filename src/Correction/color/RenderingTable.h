#pragma once

#include <vector>

#include "pix/BatchMath.h"
#include "pix/Check.h"
#include "shared/Codes.h"

namespace Orv {

// The table of colours that rendering is computed into: 65 x 65 x 65 cells of 4 floats. It borrows them.
class RenderingTable {
 public:
  static constexpr std::size_t kSize = 65 * 65 * 65 * 4;

  explicit RenderingTable(const std::vector<float>& table) : cells_(table.data()) {
    PRECONDITION(table.size() >= kSize && "The table is too short.");
  }
  explicit RenderingTable(const float* table) : cells_(table) { PRECONDITION(table != nullptr && "Missing table."); }

  // What the table holds for a colour, or the first N of the four floats there. The channels go up to `white`; below 0
  // they count as 0. Batches of 32 and of 64 are the fastest.
  template <int N = 3, class B>
  std::array<B, N> Read(const Pix::RGB<B>& color, float white = kWhite<>) const {
    constexpr float kLastNode = 63;  // where an axis reaches white; node 64 is only its neighbour
    return ReadAt<N>(
        PerChannel(color, [scale = kLastNode / white](const B& value) { return Max(value, 0.f) * scale; }));
  }
  // The same at positions between the nodes, from 0 to below 64.
  template <int N, class B>
  std::array<B, N> ReadAt(const Pix::RGB<B>& positions) const {
    return Pix::TrilinearLookup<N>(positions, cells_, 65, 65);
  }

 private:
  const float* cells_;
};

}  // namespace Orv
