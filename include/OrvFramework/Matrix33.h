#pragma once

#include <array>

// Row by row. A colour is a column: out_r = m[3r] * R + m[3r + 1] * G + m[3r + 2] * B.
template <class T>
struct Matrix33 {
  std::array<T, 9> m{};
};
