#pragma once

#include <cmath>
#include <stdexcept>

#include "OrvFramework/Matrix33.h"

// 3 x 3 matrices, row by row. The order of the operations decides the last bits.

inline Matrix33<float> operator*(const Matrix33<float>& a, const Matrix33<float>& b) {
  Matrix33<float> product;
  for (std::size_t row = 0; row < 9; row += 3)
    for (std::size_t i = 0; i < 3; ++i)
      product.m[row + i] = a.m[row] * b.m[i] + a.m[row + 1] * b.m[i + 3] + a.m[row + 2] * b.m[i + 6];
  return product;
}

inline float Determinant(const Matrix33<float>& matrix) {
  const auto& m = matrix.m;
  return m[1] * m[5] * m[6] - m[2] * m[4] * m[6] + m[3] * m[2] * m[7] - m[0] * m[5] * m[7] - m[3] * m[1] * m[8] +
         m[0] * m[4] * m[8];
}

inline Matrix33<float> Inverse(const Matrix33<float>& matrix, float leastDeterminant) {
  const float determinant = Determinant(matrix);
  if (leastDeterminant > std::fabs(determinant)) throw std::runtime_error("Ill conditionned matrix");
  const float factor = 1 / determinant;
  Matrix33<float> inverse;
  for (std::size_t row = 0; row < 3; ++row)
    for (std::size_t column = 0; column < 3; ++column) {
      // The four elements outside a row and a column, taken cyclically, have their cofactor's sign.
      const auto element = [&](std::size_t i, std::size_t j) { return matrix.m[(row + i) % 3 * 3 + (column + j) % 3]; };
      inverse.m[3 * column + row] = (element(1, 1) * element(2, 2) - element(1, 2) * element(2, 1)) * factor;
    }
  return inverse;
}
