/*
 * Grades 16-bit planar pictures by sending red, green and blue each through a curve of its own.
 * RunWithTables gets one table function per lut and the grade step, which combines the three into
 * one kernel and runs it over the rectangle.
 */
#include "Emendo/ColorGrading.h"

#include "shared/Codes.h"
#include "shared/FloatTable.h"
#include "shared/Tabulate.h"

namespace Orv::ColorGrading {

using Pix::F16;

template <int Variant>
void ApplyRGBLuts_throws(const ORVImage& input, const Rect& rect, const RGBLUTs& luts, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  const auto curve = [](const Lut& lut) {
    constexpr int kLast = 1023;
    // White lands on position 1023 and half of white on 511.5.
    return [table = FloatTable(lut, kLast)](const F16& code, const auto&) { return table(code / (kWhite<> / kLast)); };
  };
  const auto grade = [&](const auto& red, const auto& green, const auto& blue) {
    const auto graded = Pix::Kernel<F16>(source, [=](const auto& at) {
      const auto [r, g, b] = at();
      return std::array{red(r, at), green(g, at), blue(b, at)};
    });
    Pix::ProcessRegion(graded, destination);
  };
  RunWithTables<8>(rect, {}, grade, curve(luts.red), curve(luts.green), curve(luts.blue));
}

template EMENDO_API decltype(ApplyRGBLuts_throws<2>) ApplyRGBLuts_throws<2>;

}  // namespace Orv::ColorGrading
