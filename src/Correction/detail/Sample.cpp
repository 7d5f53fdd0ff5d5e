#include "Emendo/Sample.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/BoxSums.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::Sample {

namespace {

using Pix::F16;
using Pix::I16;

// The sum of 121 bytes fits into 16 bits.
using S16 = Pix::Batch<std::int16_t, 1, 16>;
template <class T>
using Sums = std::conditional_t<std::is_same_v<T, std::uint8_t>, S16, I16>;

F16 AsFloats(const I16& sums) { return Pix::Convert<float>(sums); }
F16 AsFloats(const S16& sums) { return Pix::LoadBatch<F16>(reinterpret_cast<const std::int16_t*>(&sums)); }

template <int radius, class At>
auto SumOfRow(const At& at) {
  auto sum = at(-radius);
  for (int k = -radius + 1; k <= radius; ++k) sum += at(k);
  return sum;
}

// `values` n columns further; `next` lies four columns after them.
template <int n>
I16 Further(const I16& values, const I16& next) {
  return I16::Map([&](int k) {
    return I16::Vec(_mm256_alignr_epi8(__m256i(next.v[k]), __m256i(values.v[k]), n * sizeof(std::int32_t)));
  });
}

// Eleven columns from sums of two and of four, which spares half of the loads and additions.
template <int radius, class At>
  requires(radius == 5 && std::is_same_v<typename At::Batch, I16>)
auto SumOfRow(const At& at) {
  const I16 a = at(-5), b = at(-1), c = at(3);
  const I16 a2 = a + Further<1>(a, b), b2 = b + Further<1>(b, c), c2 = c + at(4);
  return a2 + Further<2>(a2, b2) + (b2 + Further<2>(b2, c2)) + (c2 + at(5));
}

template <class T, int radius, class Source>
auto BoxMean(const std::shared_ptr<Source>& source, float gain) {
  const auto columns = Pix::Kernel<Sums<T>, {.margin = Pix::MarginV<radius>, .rowsAtOnce = 2}>(
      source, [](const auto& at) { return Pix::Toolbox::BoxSums<2, 1>(radius, [&](int k) { return at(0, k); }); });
  constexpr int size = 2 * radius + 1;
  const float factor = gain / float(size * size);
  return Pix::Kernel<Sums<T>, {.margin = Pix::MarginH<radius>}>(
      columns, Pix::PerPlane([factor](const auto& at) { return AsFloats(SumOfRow<radius>(at)) * factor; }));
}

template <class Function>
void SwitchOnRadius(int radius, const Function& function) {
  if (radius == 5) return function(std::integral_constant<int, 5>());
  if (radius == 2) return function(std::integral_constant<int, 2>());
  if (radius == 1) return function(std::integral_constant<int, 1>());
  function(std::integral_constant<int, 0>());
}

}  // namespace

template <int Variant>
void ApplyConvolution_throws(const ORVImage& input, ORVImage& output, const Rect& inputRect, const Rect& outputRect,
                             float gain, TypeSafe::CheckedInt<0, 1, 2, 5> radius) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(input.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto source = Pix::Planes<const T>(input, inputRect);
    const auto destination = Pix::Planes<T>(output, outputRect);
    SwitchOnRadius(radius, [&](auto constant) { Pix::ProcessRegion(BoxMean<T, constant>(source, gain), destination); });
  });
}

template <int Variant>
Rect ComputeInputROIForConvolution_throws(const Rect& outputRect, float, TypeSafe::CheckedInt<0, 1, 2, 5> radius) {
  const auto [left, top, right, bottom] = Pix::Widen(Pix::ToRegion(outputRect), 32);
  return Pix::ToRect({left - radius, top - radius, right + radius, bottom + radius});
}

template EMENDO_API decltype(ApplyConvolution_throws<2>) ApplyConvolution_throws<2>;
template EMENDO_API decltype(ComputeInputROIForConvolution_throws<2>) ComputeInputROIForConvolution_throws<2>;

}  // namespace Orv::Sample
