#pragma once

#include <cmath>
#include <cstdint>
#include <functional>
#include <memory>
#include <unordered_map>
#include <utility>

// References for pyramids and guided filters, written like their formulas and rounded like the filters.

// A plane without end whose values are computed where they are asked for, and kept.
class Field {
 public:
  explicit Field(std::function<float(int, int)> compute) : state_(new State{std::move(compute), {}}) {}
  float operator()(int x, int y) const {
    const auto [value, isNew] = state_->values.try_emplace(std::int64_t(y) << 32 | std::uint32_t(x));
    return isNew ? state_->values[value->first] = state_->compute(x, y) : value->second;
  }

 private:
  struct State {
    std::function<float(int, int)> compute;
    std::unordered_map<std::int64_t, float> values;
  };
  std::shared_ptr<State> state_;
};

inline Field operator*(const Field& a, const Field& b) {
  return Field([=](int x, int y) { return a(x, y) * b(x, y); });
}

// The means of blocks of n x n.
inline Field Reduce(const Field& fine, int n) {
  const Field rows([=](int x, int y) {
    float sum = fine(x, n * y);
    for (int i = 1; i < n; ++i) sum += fine(x, n * y + i);
    return sum;
  });
  return Field([=](int x, int y) {
    float sum = rows(n * x, y);
    for (int i = 1; i < n; ++i) sum += rows(n * x + i, y);
    return sum * (1.f / float(n * n));
  });
}

// Linear between the centres of the blocks that pixels were reduced from; sums of products with weights of 2n.
inline Field Expand(const Field& coarse, int n) {
  const auto blend = [=](float before, float here, float after, int phase, float scale) {
    const int distance = 2 * phase + 1 - n;  // from the centre of the block, in 2n-ths
    const float other = distance < 0 ? before : after;
    return other * (float(std::abs(distance)) * scale) + here * (float(2 * n - std::abs(distance)) * scale);
  };
  const auto floor = [n](int a) { return int(std::floor(double(a) / n)); };
  const Field rows([=](int x, int y) {
    const int v = floor(y);
    return blend(coarse(x, v - 1), coarse(x, v), coarse(x, v + 1), y - n * v, 1);
  });
  return Field([=](int x, int y) {
    const int u = floor(x);
    return blend(rows(u - 1, y), rows(u, y), rows(u + 1, y), x - n * u, 1.f / float(4 * n * n));
  });
}

// The means of the 2 * radius + 1 pixels around each, down and across.
inline Field BoxMean(const Field& values, int radius) {
  const int size = 2 * radius + 1;
  const Field rows([=](int x, int y) {
    float sum = values(x, y - radius);
    for (int k = -radius + 1; k <= radius; ++k) sum += values(x, y + k);
    return sum;
  });
  return Field([=](int x, int y) {
    float sum = rows(x - radius, y);
    for (int k = -radius + 1; k <= radius; ++k) sum += rows(x + k, y);
    return sum * (1.f / float(size * size));
  });
}

// The coefficients a and b of the guided filter: a * guide + b is the filtered input.
inline std::pair<Field, Field> GuidedFilterCoefficients(const Field& guide, const Field& input, int radius,
                                                        float epsilon) {
  const Field g = BoxMean(guide, radius), p = BoxMean(input, radius), gg = BoxMean(guide * guide, radius),
              gp = BoxMean(guide * input, radius);
  const Field a(
      [=](int x, int y) { return (gp(x, y) - p(x, y) * g(x, y)) / (gg(x, y) - g(x, y) * g(x, y) + epsilon); });
  const Field b([=](int x, int y) { return p(x, y) - g(x, y) * a(x, y); });
  return {BoxMean(a, radius), BoxMean(b, radius)};
}
