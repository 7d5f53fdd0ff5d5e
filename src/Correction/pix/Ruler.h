#pragma once

#include <memory>

#include "pix/Images.h"

namespace Pix {

// Takes the place of an input image when a graph is built only to learn how much of it an output needs.
class InputRuler {
 public:
  void PreferredInputRegion(const Region& region) { measured_ = Union(measured_, region); }
  void Init(const Detail::Request&) { Refuse(); }
  template <int Before, int After>
  Detail::RowWindow<float, 1, 1, 1, Before, After> Rows(const Detail::RowRequest&) {
    Refuse();
    return {};
  }
  void Dump(const std::string&, std::ostream&) { Refuse(); }

  // Throws when no request has reached the ruler.
  const Region& GetMeasuredRegion() const {
    if (measured_ == Region()) throw Detail::Exception("Cannot return preferred input region for uninitialized ruler.");
    return measured_;
  }

 private:
  static void Refuse() { throw Detail::Exception("Ruler was used like an image source"); }
  Region measured_;
};

// Which part of its input a correction needs for an output:
//
//   return InputFor(outputRect, [&](auto input) { return BlurWithRadius(input, radius); });
template <class BuildGraph>
Orv::Rect InputFor(const Orv::Rect& outputRect, const BuildGraph& buildGraph) {
  const auto input = std::make_shared<InputRuler>();
  buildGraph(input)->PreferredInputRegion(ToRegion(outputRect));
  return ToRect(input->GetMeasuredRegion());
}

}  // namespace Pix
