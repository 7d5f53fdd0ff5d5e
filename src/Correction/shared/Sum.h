#pragma once

#include <cstdint>

namespace Orv {

// Floats added one after the other. A long sum would swallow small numbers, so it is kept in parts. How long these are
// shows in the last bits of the result.
template <int kPart>
class Sum {
 public:
  void Add(float value) {
    part_ += value;
    if (++count_ % kPart != 0) return;
    total_ += part_;
    part_ = 0;
  }
  float Get() const { return float(total_ + part_); }

 private:
  double total_ = 0;
  float part_ = 0;
  std::int64_t count_ = 0;
};

}  // namespace Orv
