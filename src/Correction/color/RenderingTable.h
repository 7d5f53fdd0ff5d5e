#pragma once

#include <vector>

#include "pix/BatchMath.h"
#include "pix/Check.h"

namespace Orv {

// The table of colours that rendering is computed into: 65 x 65 x 65 cells of 4 floats. It borrows them.
class RenderingTable {
 public:
  static constexpr float kLastNode = 63;  // where an axis reaches full scale; node 64 is only its neighbour
  static constexpr std::size_t kSize = 65 * 65 * 65 * 4;

  explicit RenderingTable(const std::vector<float>& table) : cells_(table.data()) {
    PRECONDITION(table.size() >= kSize && "The table is too short.");
  }
  explicit RenderingTable(const float* table) : cells_(table) { PRECONDITION(table != nullptr && "Missing table."); }

  // The colour at positions between the nodes, from 0 to below 64. Batches of 32 and of 64 are the fastest.
  template <class B>
  Pix::RGB<B> operator()(const Pix::RGB<B>& positions) const {
    return GetComponents<3>(positions);
  }
  // The first N of the four components there.
  template <int N, class B>
  std::array<B, N> GetComponents(const Pix::RGB<B>& positions) const {
    return Pix::TrilinearLookup<N>(positions, cells_, 65, 65);
  }

 private:
  const float* cells_;
};

}  // namespace Orv
