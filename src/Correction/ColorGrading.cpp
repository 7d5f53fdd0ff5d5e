/*
 * Grades the 16-bit pixels of a rect by looking up red, green and blue separately, each in its own
 * table.
 */
#include "Emendo/ColorGrading.h"

#include "FloatTable.h"
#include "pix/ImageNodes.h"
#include "pix/Run.h"

namespace Orv::ColorGrading {

template <int Variant>
void ApplyRGBLuts_throws(const ORVImage& input, const Rect& rect, const RGBLUTs& luts, ORVImage& output) {
  constexpr int kLast = 1023;
  const auto source = Pix::MakeZip<const std::int16_t>(input, rect);
  const auto destination = Pix::MakeZip<std::int16_t>(output, rect);
  const FloatTable red(luts.red, kLast), green(luts.green, kLast), blue(luts.blue, kLast);

  const auto graded = Pix::Kernel<Pix::F16>("?", source, [=](const auto& at) {
    // Spreads codes 0 to 32767 over positions 0 to 1023: code 16384 lands at about 511.5. What the
    // tables return is not scaled back here.
    constexpr float kCodesPerEntry = 32767.f / kLast;
    const auto [r, g, b] = at();
    return std::array{red(r / kCodesPerEntry), green(g / kCodesPerEntry), blue(b / kCodesPerEntry)};
  });
  Pix::ProcessRegion(graded, destination);
}

// The template's body is visible only here, so another variant needs its own instantiation to
// link.
template EMENDO_API void ApplyRGBLuts_throws<2>(const ORVImage&, const Rect&, const RGBLUTs&, ORVImage&);

}  // namespace Orv::ColorGrading
