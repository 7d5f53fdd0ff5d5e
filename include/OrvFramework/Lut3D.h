#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

namespace Orv {
namespace Lut3D {

// Where a table's nodes lie: uniform in code value, or for every other number uniform in Naka-Rushton space. There node
// k of 0 to 63 stands for y / (11 - 10 y) of white, with y = k / 63.
enum Sampling : int { kUniform = 0, kNakaRushton = 1 };

// A lattice of cells with some floats each, 0 at first. Cell (i, j, k) starts at float
//   componentsPerCell * ((k * shape[1] + j) * shape[0] + i)
// so for colours red runs fastest, then green, then blue.
class Storage {
 public:
  Storage(const std::array<std::uint64_t, 3>& shape, std::uint64_t componentsPerCell)
      : shape_(shape),
        componentsPerCell_(componentsPerCell),
        data_(componentsPerCell * shape[0] * shape[1] * shape[2]) {}

  const std::vector<float>& GetData() const { return data_; }
  std::vector<float>& GetData() { return data_; }
  std::uint64_t GetComponentsPerCell() const { return componentsPerCell_; }
  std::array<std::uint64_t, 3> GetShape() const { return shape_; }

 private:
  std::array<std::uint64_t, 3> shape_;
  std::uint64_t componentsPerCell_;
  std::vector<float> data_;
};

// The bounds are the colours of the first and the last node on each axis.
class StorageWithInputDomain : public Storage {
 public:
  StorageWithInputDomain(const std::array<std::uint64_t, 3>& shape, std::uint64_t componentsPerCell,
                         const std::array<float, 3>& lower, const std::array<float, 3>& upper)
      : Storage(shape, componentsPerCell), lower_(lower), upper_(upper) {}

  std::array<float, 3> GetLowerBounds() const { return lower_; }
  std::array<float, 3> GetUpperBounds() const { return upper_; }

 private:
  std::array<float, 3> lower_;
  std::array<float, 3> upper_;
};

}  // namespace Lut3D

// The caller's mapping from one colour to another, three floats each.
class DNGHSV3DLut {
 public:
  explicit DNGHSV3DLut(std::function<void(const float* in, float* out)> map) : map_(std::move(map)) {}
  void Execute(const float* in, float* out) const { map_(in, out); }

 private:
  std::function<void(const float*, float*)> map_;
};

}  // namespace Orv

using RenderingLUT = Orv::Lut3D::Storage;
