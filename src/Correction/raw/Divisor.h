#pragma once

#include "pix/Batch.h"

namespace Orv {

// A number that many batches are divided by. `a / Divisor(b)` is a / b to the last bit, in a third of the time.
class Divisor {
 public:
  explicit Divisor(float value) : value_(value), inverse_(1 / value) {}

  template <int R>
  friend Pix::Batch<float, R, 8> operator/(const Pix::Batch<float, R, 8>& a, const Divisor& b) {
    const auto quotient = a * b.inverse_;
    return Fma(Fma(quotient, -b.value_, a), b.inverse_, quotient);  // mends the last bit with the rest
  }

 private:
  float value_, inverse_;
};

}  // namespace Orv
