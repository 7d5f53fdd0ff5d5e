#include "Emendo/PrintOffset.h"

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Link.h"
#include "pix/Run.h"
#include "pix/toolbox/Resize.h"

namespace Orv::PrintOffset {

template <int Variant>
void ApplyDesaturation_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect,
                              float amount) {
  const auto source = Pix::Planes<const std::int16_t>(in, inRect);
  const auto destination = Pix::Planes<std::int16_t>(out, outRect);
  const auto desaturated = Pix::Kernel<Pix::F16>(source, [amount](const auto& at) {
    const auto [r, g, b] = at();
    const Pix::F16 grey = 0.3f * r + 0.59f * g + 0.11f * b;
    return std::array{Lerp(amount, r, grey), Lerp(amount, g, grey), Lerp(amount, b, grey)};
  });
  Pix::ProcessRegion(desaturated, destination);
}

template <int Variant>
void ApplyPrintEffectShiftZoom_throws(const ORVImage& in, const Rect& inRect, ORVImage& out, const Rect& outRect,
                                      const Palette& palette, InvertPalette invert,
                                      const VecBase2D_T<int, Details::PointTag>& shift, float zoom) {
  const auto inPlace = Pix::Planes<const std::int16_t>(in, inRect);
  const auto moved =
      Pix::Planes<const std::int16_t>(in, in.GetValidRect(), Pix::Padding::kZero, {.x = shift.x, .y = shift.y});
  const auto destination = Pix::Planes<std::int16_t>(out, outRect);
  if (palette != Palette::kRed && palette != Palette::kGreen && palette != Palette::kBlue) return;

  const auto print = [&]<int plane>(std::integral_constant<int, plane>) {
    const bool isMoved = (palette == Palette(plane)) == (invert == InvertPalette::kNo);
    if (!isMoved) return Pix::MakeLink(Pix::Unzip<plane>(inPlace));
    if (zoom == 1) return Pix::MakeLink(Pix::Unzip<plane>(moved));
    return Pix::MakeLink(Pix::Toolbox::Resize<std::int16_t>(Pix::Unzip<plane>(moved), zoom, zoom));
  };
  const auto red = print(std::integral_constant<int, 0>()), green = print(std::integral_constant<int, 1>()),
             blue = print(std::integral_constant<int, 2>());
  Pix::ProcessRegion(Pix::Zip(red, green, blue), destination);
}

template EMENDO_API decltype(ApplyDesaturation_throws<2>) ApplyDesaturation_throws<2>;
template EMENDO_API decltype(ApplyPrintEffectShiftZoom_throws<2>) ApplyPrintEffectShiftZoom_throws<2>;

}  // namespace Orv::PrintOffset
