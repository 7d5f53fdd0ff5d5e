#pragma once

#include "Emendo/CheckedValue.h"
#include "OrvFramework/FeatureToggles.h"
#include "OrvFramework/Lut3D.h"
#include "pix/BatchMath.h"
#include "pix/Check.h"

namespace Orv {

// A table of colours that covers a box of its own. Colours outside the box are taken to its surface; results lie
// between 0 and 1. It borrows the table.
class DomainTable {
  using F16 = Pix::F16;
  using I16 = Pix::I16;
  using Color = Pix::RGB<F16>;
  static constexpr FeatureToggles::Key kReadsTetrahedra{26};

 public:
  // Throws std::runtime_error for cells of 2 or more than 4 floats, and for a table with less data than its shape says.
  explicit DomainTable(const Lut3D::StorageWithInputDomain& table)
      : components_(TypeSafe::CheckedInt<1, 3, 4>(int(table.GetComponentsPerCell()))), data_(table.GetData().data()) {
    std::uint64_t size = std::uint64_t(components_);
    for (std::size_t i = 0; i < 3; ++i) {
      const std::uint64_t nodes = table.GetShape()[i];
      PRECONDITION(nodes > 0 && nodes <= Pix::kMostNodes && "Invalid shape of the colour table.");
      const float low = table.GetLowerBounds()[i], high = table.GetUpperBounds()[i];
      axes_[i] = {low, high, low == high ? 0 : float(nodes - 1) / (high - low), int(nodes - 1), int(size)};
      size *= nodes;
      PRECONDITION(size <= std::min<std::uint64_t>(table.GetData().size(), INT32_MAX) &&
                   "The colour table is too short.");
    }
  }

  Color operator()(const Color& color) const {
    const std::array<Position, 3> at{axes_[0](color[0]), axes_[1](color[1]), axes_[2](color[2])};
    const I16 cell = at[0].node + at[1].node + at[2].node;
    const bool isTetrahedral = FeatureToggles::IsEnabled(kReadsTetrahedra);
    Color result;
    for (int m = 0; m < 3; ++m) {
      const auto read = [&, values = data_ + (components_ == 1 ? 0 : m)](const I16& i) {
        return Pix::Gather(values, cell + i);
      };
      result[std::size_t(m)] = isTetrahedral ? Tetrahedral(at, read) : Trilinear(at, read);
    }
    return Clamp(result, 0.f, 1.f);
  }

 private:
  // Between two nodes. Steps count floats of the table; at the last node there is none.
  struct Position {
    I16 node, step;
    F16 f;
  };
  struct Axis {
    float low, high, scale;
    int last, stride;

    Position operator()(const F16& value) const {
      const F16 x = Clamp((Clamp(value, low, high) - low) * scale, 0.f, float(last));
      const I16 node = Pix::Convert<std::int32_t>(x);
      return {node * stride, Select(node < last, I16(stride), I16(0)), x - Floor(x)};
    }
  };

  template <class Read>
  static F16 Trilinear(const std::array<Position, 3>& at, const Read& read) {
    const auto& [r, g, b] = at;
    const auto blend = [](const F16& f, const F16& here, const F16& next) { return (1.f - f) * here + f * next; };
    const auto alongBlue = [&](const I16& i) { return blend(b.f, read(i), read(i + b.step)); };
    const auto alongGreen = [&](const I16& i) { return blend(g.f, alongBlue(i), alongBlue(i + g.step)); };
    return blend(r.f, alongGreen(0), alongGreen(r.step));
  }

  // Between the four corners of the tetrahedron that holds the colour.
  template <class Read>
  F16 Tetrahedral(const std::array<Position, 3>& at, const Read& read) const {
    const auto& [r, g, b] = at;
    const Color f{r.f, g.f, b.f};
    const F16 most = Highest(f), least = Lowest(f);
    const F16 middle = r.f + g.f + b.f - most - least;
    const I16 first = Select(r.f == most, r.step, Select(g.f == most, g.step, b.step));
    // Which axis counts as the last of equal ones decides the last bits.
    const auto &one = components_ == 4 ? r : b, &other = components_ == 4 ? b : r;
    const I16 last = Select(one.f == least, one.step, Select(g.f == least, g.step, other.step));
    const I16 all = r.step + g.step + b.step;
    return (1.f - most) * read(0) + (most - middle) * read(first) + (middle - least) * read(all - last) +
           least * read(all);
  }

  int components_;
  const float* data_;
  std::array<Axis, 3> axes_;
};

}  // namespace Orv
