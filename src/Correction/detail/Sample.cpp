/*
 * Averages each of three planes over a square of pixels and multiplies the mean by a gain, for
 * bytes or 16-bit codes. The columns are summed first, for several rows at once, and these sums
 * are then added along the row, which takes far fewer additions than the square has pixels. The
 * radius becomes a compile-time constant on the way, so that a radius of 5 can have row sums of
 * its own.
 */
#include "Emendo/Sample.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/BoxSums.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::Sample {

namespace {

using Pix::I16;

// The sum of 121 bytes fits into 16 bits.
using ByteSums = Pix::Batch<std::int16_t, 2, 16>;

// The sums of the columns around some rows: from one row to the next, a value enters and another leaves.
template <int radius, int rows, class At>
auto SumColumns(const At& at) {
  std::array<decltype(at()), rows> sums{Pix::Toolbox::BoxSums<1, 1>(radius, [&](int k) { return at(0, k); })[0]};
  // With radius 2, the step from row 0 to row 1 adds row 3 and takes off row -2. The sums are
  // integers, so nothing is lost to rounding on the way.
  for (int i = 1; i < rows; ++i) sums[i] = sums[i - 1] + (at(0, i + radius) - at(0, i - 1 - radius));
  return sums;
}

template <int radius, class At>
auto SumRow(const At& at) {
  auto sum = at(-radius);
  for (int k = -radius + 1; k <= radius; ++k) sum += at(k);
  return sum;
}

// Eleven columns from sums of two and of four, which spares half of the loads and additions.
template <int radius, class At>
  requires(radius == 5 && std::is_same_v<typename At::Batch, I16>)
auto SumRow(const At& at) {
  const I16 a = at(-5), b = at(-1), c = at(3);
  // The pairs are columns -5 and -4, -1 and 0, 3 and 4. Two columns further, a2 gives -3 and -2,
  // and b2 gives 1 and 2; column 5 is left over and added alone.
  const I16 a2 = a + Further<1>(a, b), b2 = b + Further<1>(b, c), c2 = c + at(4);
  return a2 + Further<2>(a2, b2) + (b2 + Further<2>(b2, c2)) + (c2 + at(5));
}
template <int radius, class At>
  requires(radius == 5 && std::is_same_v<typename At::Batch, ByteSums>)
auto SumRow(const At& at) {
  // Here a batch reaches far enough for two pairs: a2 taken 2, 4 and 6 columns further covers -3
  // to 2, b2 is 3 and 4, and column 5 comes last.
  const ByteSums a2 = at(-5) + at(-4), b2 = at(3) + at(4);
  return a2 + Further<2>(a2, b2) + (Further<4>(a2, b2) + Further<6>(a2, b2)) + (b2 + at(5));
}

// Sums of bytes times a factor, to the nearest. With 0x4b00 above it a sum is the float 2^23 + sum; the product is
// rounded only when these 2^23 are off again.
ByteSums Multiply(const ByteSums& sums, float factor) {
  const __m256 factors = _mm256_set1_ps(factor), excess = _mm256_set1_ps(0x1p23f * factor);
  const __m256i exponent = _mm256_set1_epi16(0x4b00);
  const auto multiply = [&](const __m256i& floats) {
    return _mm256_cvtps_epi32(_mm256_fmsub_ps(__m256(floats), factors, excess));
  };
  return ByteSums::Map([&](int k) {
    const auto v = __m256i(sums.v[k]);
    const __m256i low = _mm256_unpacklo_epi16(v, exponent), high = _mm256_unpackhi_epi16(v, exponent);
    // Unpacking and packing both work within halves of 128 bits, so the values return in their
    // order. The largest sum, 121 * 255 = 30855, times the largest factor of 256 still fits into
    // 32 bits, and packing then saturates it to 16.
    return ByteSums::Vec(_mm256_packs_epi32(multiply(low), multiply(high)));
  });
}

template <class T, int radius, class Source, class Destination>
void Average(const std::shared_ptr<Source>& source, float gain, const std::shared_ptr<Destination>& destination) {
  constexpr bool kHasBytes = std::is_same_v<T, std::uint8_t>;
  constexpr int kRows = kHasBytes ? 4 : 2, kSize = (2 * radius + 1) * (2 * radius + 1);
  using ColumnSums = std::conditional_t<kHasBytes, Pix::Batch<std::int16_t, 1, 16>, I16>;
  using Sums = std::conditional_t<kHasBytes, ByteSums, I16>;
  const auto columns = Pix::Kernel<ColumnSums, {.margin = Pix::MarginV<radius>, .rowsAtOnce = kRows}>(
      source, [](const auto& at) { return SumColumns<radius, kRows>(at); });
  const auto run = [&](auto scale) {
    const auto means = Pix::Kernel<Sums, {.margin = Pix::MarginH<radius>}>(
        columns, [scale](const auto& at) { return scale(SumRow<radius>(at)); });
    Pix::ProcessRegion(means, destination);
  };
  // The division by the number of pixels is part of the factor: with radius 1 and a gain of 1 it
  // is 1 / 9, and nine pixels of 10 give 90 / 9 = 10.
  const float factor = gain / float(kSize);
  if constexpr (kHasBytes) {
    // From 256 on, all sums but 0 become white.
    run([factor = std::min(factor, 256.f)](const ByteSums& sums) { return Multiply(sums, factor); });
  } else {
    run([factor](const I16& sums) { return Pix::Convert<float>(sums) * factor; });
  }
}

template <class Function>
void SwitchOnRadius(int radius, const Function& function) {
  if (radius == 5) return function(std::integral_constant<int, 5>());
  if (radius == 2) return function(std::integral_constant<int, 2>());
  if (radius == 1) return function(std::integral_constant<int, 1>());
  // The checked type leaves only 0 here, for which the square is the pixel itself and just the
  // gain is applied.
  function(std::integral_constant<int, 0>());
}

}  // namespace

template <int Variant>
void ApplyConvolution_throws(const ORVImage& input, ORVImage& output, const Rect& inputRect, const Rect& outputRect,
                             float gain, TypeSafe::CheckedInt<0, 1, 2, 5> radius) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(input.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto source = Pix::EachPlane(Pix::Planes<const T>(input, inputRect));
    const auto destination = Pix::EachPlane(Pix::Planes<T>(output, outputRect));
    SwitchOnRadius(radius, [&](auto constant) {
      for (int plane = 0; plane < 3; ++plane) Average<T, constant>(source[plane], gain, destination[plane]);
    });
  });
}

template <int Variant>
Rect ComputeInputROIForConvolution_throws(const Rect& outputRect, float, TypeSafe::CheckedInt<0, 1, 2, 5> radius) {
  // The radius is added after the widening, so the pixels that this brings in have their
  // neighbours too. The gain doesn't change what is read.
  const auto [left, top, right, bottom] = Pix::Widen(Pix::ToRegion(outputRect), 32);
  return Pix::ToRect({left - radius, top - radius, right + radius, bottom + radius});
}

template EMENDO_API decltype(ApplyConvolution_throws<2>) ApplyConvolution_throws<2>;
template EMENDO_API decltype(ComputeInputROIForConvolution_throws<2>) ComputeInputROIForConvolution_throws<2>;

}  // namespace Orv::Sample
