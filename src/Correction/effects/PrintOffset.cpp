/*
 * Two independent effects on 16-bit pictures. One blends each colour towards its luma; the other
 * shifts and zooms some colour planes while the rest stay in place, like a print whose inks don't
 * meet.
 */
#include "Emendo/PrintOffset.h"

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Resize.h"

namespace Orv::PrintOffset {

template <int Variant>
void ApplyDesaturation_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect,
                              float amount) {
  const auto source = Pix::Planes<const std::int16_t>(in, inRect);
  const auto destination = Pix::Planes<std::int16_t>(out, outRect);
  const auto desaturated = Pix::Kernel<Pix::F16>(source, [amount](const auto& at) {
    const Pix::RGB<Pix::F16> color = at();
    // An amount of 0 keeps the colour, and 1 leaves the luma in all three channels.
    return Lerp(amount, color, Luma(color));
  });
  Pix::ProcessRegion(desaturated, destination);
}

template <int Variant>
void ApplyPrintEffectShiftZoom_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect,
                                      const Palette& palette, InvertPalette invert,
                                      const VecBase2D_T<int, Details::PointTag>& shift, float zoom) {
  const auto inPlace = Pix::EachPlane(Pix::Planes<const std::int16_t>(in, inRect));
  // Read from the whole valid rectangle, not just `inRect`, since a shift reaches outside of it.
  // Beyond the picture the planes are 0.
  const auto moved = Pix::EachPlane(
      Pix::Planes<const std::int16_t>(in, in.GetValidRect(), Pix::Padding::kZero, {.x = shift.x, .y = shift.y}));
  const auto printed = Pix::EachPlane(Pix::Planes<std::int16_t>(out, outRect));
  // For another palette nothing is written, and the output keeps what it held.
  if (palette != Palette::kRed && palette != Palette::kGreen && palette != Palette::kBlue) return;

  const auto enlarge = [zoom](const auto& plane) { return Pix::Toolbox::Resize<float>(plane, zoom, zoom); };
  const std::array enlarged{enlarge(moved[0]), enlarge(moved[1]), enlarge(moved[2])};
  // Those in place come first: they alone can be refused, for want of an edge.
  for (const bool isMoved : {false, true})
    for (int plane = 0; plane < 3; ++plane) {
      // With kNo the palette's own plane moves and the other two stay; otherwise it stays and they
      // move. Each plane thus passes in exactly one of the two rounds. The cast relies on the
      // palette's numbers following the order of the planes.
      if (isMoved != ((palette == Palette(plane)) == (invert == InvertPalette::kNo))) continue;
      if (isMoved && zoom != 1)
        Pix::ProcessRegion(enlarged[plane], printed[plane]);
      else
        Pix::ProcessRegion((isMoved ? moved : inPlace)[plane], printed[plane]);
    }
}

template EMENDO_API decltype(ApplyDesaturation_throws<2>) ApplyDesaturation_throws<2>;
template EMENDO_API decltype(ApplyPrintEffectShiftZoom_throws<2>) ApplyPrintEffectShiftZoom_throws<2>;

}  // namespace Orv::PrintOffset
