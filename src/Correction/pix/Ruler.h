#pragma once

#include <memory>

#include "pix/Window.h"

namespace Pix::Detail {

// Takes the place of an input image when a graph is built only to learn how much of it an output needs.
class InputRuler {
 public:
  void PreferredInputRegion(const Region& region) { measured_ = Union(measured_, region); }
  void Init(const Request&) { Refuse(); }
  template <int Before, int After>
  RowWindow<float, 1, 1, 1, Before, After> Rows(const RowRequest&) {
    Refuse();
    return {};
  }
  void Dump(const std::string&, std::ostream&) { Refuse(); }

  // Throws when no request has reached the ruler.
  const Region& GetMeasuredRegion() const {
    if (measured_ == Region()) throw Exception("Cannot return preferred input region for uninitialized ruler.");
    return measured_;
  }

 private:
  static void Refuse() { throw Exception("Ruler was used like an image source"); }
  Region measured_;
};

}  // namespace Pix::Detail
