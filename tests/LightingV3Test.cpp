/*
 * Compares the fast guided filter with a slow model of it, sample for sample, over several radii
 * and output parts. The model is a chain of Field objects: the image is reduced to a small guide,
 * box sums give a slope and an offset for each place, and these are averaged, expanded to full
 * size and applied to the image. Values are computed on demand, so no stage needs bounds or
 * borders of its own. The comparison is exact, so the order of the float operations in the model
 * matters.
 */
#include "Emendo/LightingV3.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <unordered_map>

namespace {

using namespace Orv;

constexpr int kWidth = 64, kHeight = 48;

ORVImage Image(SampleType type, SampleLayout layout, const Rect& validRect = {0, 0, kWidth, kHeight}) {
  ORVImage image;
  EXPECT_TRUE(ORVImage_Create(&image, kWidth, kHeight, type, layout, &validRect));
  return image;
}
ORVImage Grey(const Rect& validRect = {0, 0, kWidth, kHeight}) {
  return Image(kSampleType16s, kSampleLayoutY, validRect);
}

short& At(ORVImage& image, int x, int y, unsigned channel = 0) {
  return static_cast<short*>(image.GetChannelBufferAddress(channel))[y * (image.GetRowByteSize() / 2) + x];
}

template <class F>
std::string Failure(F f) {
  try {
    f();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "none";
}

// A plane without end whose values are computed where they are asked for, and kept.
class Field {
 public:
  // Copies share one State, so the lambdas can capture fields by value and still fill the same
  // cache.
  explicit Field(std::function<float(int, int)> compute) : state_(new State{std::move(compute), {}}) {}
  float operator()(int x, int y) const {
    // The cast to unsigned keeps the sign bits of a negative x out of the upper half, where y is:
    // (-1, 2) has the key 0x2FFFFFFFF.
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

// Rounds down where integer division would round towards zero: pixel -1 belongs to block -1 for q
// = 2, not to block 0.
int Floor(int a, int q) { return int(std::floor(double(a) / q)); }

// The means of blocks of n x n.
Field Reduce(const Field& fine, int n) {
  // Columns are summed first, then rows, each from its first sample on; another order could change
  // the last bits.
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
Field Expand(const Field& coarse, int n) {
  const auto blend = [=](float before, float here, float after, int phase, float scale) {
    // For n = 4 the phases 0 to 3 give -3, -1, 1, 3. Phase 0 thus takes 3 parts of the block
    // before and 5 of its own, 8 = 2n in all. Both passes weigh so, and the second one divides by
    // 4n² for the two.
    const int distance = 2 * phase + 1 - n;  // from the centre of the block, in 2n-ths
    const float other = distance < 0 ? before : after;
    return other * (float(std::abs(distance)) * scale) + here * (float(2 * n - std::abs(distance)) * scale);
  };
  const Field rows([=](int x, int y) {
    const int v = Floor(y, n);
    return blend(coarse(x, v - 1), coarse(x, v), coarse(x, v + 1), y - n * v, 1);
  });
  return Field([=](int x, int y) {
    const int u = Floor(x, n);
    return blend(rows(u - 1, y), rows(u, y), rows(u + 1, y), x - n * u, 1.f / float(4 * n * n));
  });
}

// Plain sums over windows of 2 * radius + 1 squared; the caller applies the weight.
Field BoxSum(const Field& values, int radius) {
  const Field rows([=](int x, int y) {
    float sum = values(x, y - radius);
    for (int k = -radius + 1; k <= radius; ++k) sum += values(x, y + k);
    return sum;
  });
  return Field([=](int x, int y) {
    float sum = rows(x - radius, y);
    for (int k = -radius + 1; k <= radius; ++k) sum += rows(x + k, y);
    return sum;
  });
}

// What the filter computes, sum by sum. The steps down and up are factors of size, the first one at full size.
Field GuidedFilter(const Field& image, const std::vector<int>& steps, int radius) {
  Field guide = image;
  for (const int n : steps) guide = Reduce(guide, n);
  // A radius of 12 gives 0.5 for the centre and 0.125 for each neighbour; a radius of 0 leaves the
  // guide unblurred.
  const float center = 1 - float(radius) * (1.f / 24), side = (1 - center) * 0.25f;
  const Field blurred([=](int x, int y) {
    return center * guide(x, y) + side * (((guide(x - 1, y) + guide(x, y - 1)) + guide(x + 1, y)) + guide(x, y + 1));
  });
  const auto product = [](const Field& a, const Field& b) {
    return Field([=](int x, int y) { return a(x, y) * b(x, y); });
  };
  const float weight = 1.f / float((2 * radius + 1) * (2 * radius + 1));
  const Field g = BoxSum(guide, radius), p = BoxSum(blurred, radius), gg = BoxSum(product(guide, guide), radius),
              gp = BoxSum(product(guide, blurred), radius);
  const Field slope([=](int x, int y) {
    const float meanG = g(x, y) * weight, meanP = p(x, y) * weight;
    // Covariance over variance. The added constant keeps the divisor above zero where the guide is
    // flat; there the slope is 0 and the offset is the mean.
    return (gp(x, y) * weight - meanP * meanG) / (gg(x, y) * weight - meanG * meanG + 966308.5625f);
  });
  const Field offset([=](int x, int y) { return p(x, y) * weight - g(x, y) * weight * slope(x, y); });
  const auto full = [&](const Field& coefficient) {
    const Field sum = BoxSum(coefficient, radius);
    Field mean([=](int x, int y) { return sum(x, y) * weight; });
    // Expands in the reverse order of the reductions, so that each factor meets the scale it came
    // from.
    for (auto n = steps.rbegin(); n != steps.rend(); ++n) mean = Expand(mean, *n);
    return mean;
  };
  const Field a = full(slope), b = full(offset);
  // The coefficients come from the small guide but act on the full-size image, which keeps its
  // detail.
  return Field([=](int x, int y) { return std::clamp(a(x, y) * image(x, y) + b(x, y), 0.f, 32767.f); });
}

// A bright disc before a dark ground, with noise; some codes are negative.
short Backlit(int x, int y) {
  const bool isBright = (x - 30) * (x - 30) + (y - 20) * (y - 20) < 150;
  return short((isBright ? 26000 : 900) + (x * 7919 + y * 6007) % 2500 - 1000);
}

TEST(LightingGuidedFilter, ComputesWhatItsFormulasSay) {
  const Rect readable(2, 1, 59, 45);
  ORVImage input = Grey();
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) At(input, x, y) = Backlit(x, y);
  // Pixels outside the readable rect take the nearest readable value. The input holds other values
  // there, so a filter that read them would differ.
  const Field image([&](int x, int y) { return Backlit(std::clamp(x, 2, 60), std::clamp(y, 1, 45)); });

  struct {
    int radius;
    std::vector<int> steps;
    // The radius over the product of the steps, with halves rounded up and 12 as the most: 13 / 2
    // gives 7, 60 / 8 gives 8, 1000 / 16 gives 12.
    int radiusAtLowScale;
    Rect part;
  } const cases[] = {
      {0, {}, 0, {0, 0, 64, 48}},       {1, {}, 1, {3, 5, 33, 7}},         {3, {}, 3, {20, 10, 17, 9}},
      {4, {}, 4, {20, 10, 16, 9}},      {12, {}, 12, {18, 4, 21, 13}},     {13, {2}, 7, {0, 0, 64, 48}},
      {25, {2}, 12, {21, 7, 5, 3}},     {50, {4}, 12, {0, 0, 64, 48}},     {60, {4, 2}, 8, {1, 3, 50, 20}},
      {192, {4, 4}, 12, {7, 7, 40, 9}}, {1000, {4, 4}, 12, {7, 7, 40, 9}},
  };
  for (const auto& [radius, steps, radiusAtLowScale, part] : cases) {
    ORVImage output = Grey();
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) At(output, x, y) = -7;
    // Filtered values are at least 0, so a -7 that is left over marks a sample that was not
    // written.
    LightingV3::ApplyFastGuidedFilterWithBlur_throws<2>(input, readable, radius, output, part);
    const Field filtered = GuidedFilter(image, steps, radiusAtLowScale);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        ASSERT_EQ(At(output, x, y), part.Includes({x, y, 1, 1}) ? short(std::nearbyint(filtered(x, y))) : -7)
            << "radius " << radius << " at " << x << ", " << y;
  }
}

}  // namespace
