/*
 * Makes a picture look as if seen through patterned glass. A grey pattern is tiled over the whole
 * plane, blurred into a thickness map, and its slope decides how far and in which direction each
 * output pixel reads the source. These stages are composed first, and the run at the end writes
 * the result. A separate function writes the negative of a pattern, which turns thick glass into
 * thin.
 */
#include "Emendo/GlassPattern.h"

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Interpolate.h"
#include "pix/Run.h"
#include "pix/toolbox/MultiscaleBlur.h"
#include "shared/Codes.h"

namespace Orv::GlassPattern {

namespace {

using Pix::F64;

// Floor rather than truncation also brings negative positions into the tile: with a size of 100,
// -30 becomes -30 + 100 = 70. The size must not be 0.
F64 Wrap(const F64& position, float size) { return position - Floor(position / size) * size; }

template <class Pattern>
auto LayTiles(const Pattern& pattern, const GlassPatternImageData& data) {
  // Maps a picture position to a pattern position. Only the first six coefficients are used, so
  // the mapping is affine and g, h and i have no effect.
  const auto& [a, b, c, d, e, f, g, h, i] = data.transform;
  // `data` is captured by reference, so it must live until the run has ended.
  return Pix::Kernel<F64>(Pix::Interpolate<Pix::Linear>(pattern), [=, &data](const auto& at) {
    const F64 x = at.x(), y = at.y();
    const F64 u = b * y + a * x + c, v = d * x + e * y + f;
    return at()(Wrap(u, data.tileWidth), Wrap(v, data.tileHeight));
  });
}

}  // namespace

template <int Variant>
void ApplyGlassPattern_throws(const ORVImage& in, const Rect& inputRect, const GlassPatternImageData& patternData,
                              const GlassPatternParams& params, int maxDisplacement, const Rect& outputRect,
                              ORVImage& out) {
  const auto source = Pix::Planes<const std::int16_t>(in, inputRect);
  PRECONDITION(patternData.image != nullptr && "Missing pattern.");
  const ORVImage& image = *patternData.image;
  const auto pattern = Pix::Grey<const std::uint8_t>(image, Rect::FromSize(image.GetSize()));
  const auto destination = Pix::Planes<std::int16_t>(out, outputRect);
  // The pattern has no end: what a blur reads around the picture grows with its square.
  PRECONDITION(std::abs(params.blur) <= 200 && "Invalid blur.");

  const auto thickness = Pix::Toolbox::BlurWithSigma<Pix::Toolbox::AntiAliasing::kOn>(
      LayTiles(pattern, patternData), Pix::kEverywhere, 10 * params.blur);
  // The small addend keeps the root above 0, so flat glass with a softness of 0 gives a shift of 0
  // instead of 0 / 0.
  const float gentlest = 127.5f * params.softness + 0.0001f;  // the slope that still counts
  // The thickness goes up to 255, so with a displacement of 20 and a strength of 0.5, white glass
  // shifts by less than 10 pixels and black glass by none.
  const float scale = float(maxDisplacement) * params.strength / 255;
  // The margin covers the neighbours to the right and below, which the forward differences read.
  const auto displaced = Pix::Kernel<F64, {.margin = {0, 0, 1, 1}}>(
      Pix::Zip(thickness, Pix::Interpolate<Pix::Linear>(source)), [=](const auto& at) {
        const auto glass = at.template OfPlane<0>();
        const F64 here = glass(), dx = glass(1) - here, dy = glass(0, 1) - here;
        const F64 slope = Sqrt(dy * dy + dx * dx + gentlest * gentlest);
        const auto read = Plane<1>(at);
        return Pix::Clamp(read(at.x() + dx / slope * here * scale, at.y() + dy / slope * here * scale), 0.f, kWhite<>);
      });
  Pix::ProcessRegion(displaced, destination);
}

template <int Variant>
void InvertPatternImage_throws(const ORVImage& in, ORVImage& out) {
  const auto source = Pix::Grey<const std::uint8_t>(in, Rect::FromSize(in.GetSize()));
  const auto destination = Pix::Grey<std::uint8_t>(out, Rect::FromSize(out.GetSize()));
  using Bytes = Pix::Batch<std::uint8_t, 1, 32>;
  // 255 minus a byte can't wrap around: 200 becomes 55.
  Pix::ProcessRegion(Pix::Kernel<Bytes>(source, [](const auto& at) { return Bytes(255) - at(); }), destination);
}

template EMENDO_API decltype(ApplyGlassPattern_throws<2>) ApplyGlassPattern_throws<2>;
template EMENDO_API decltype(InvertPatternImage_throws<2>) InvertPatternImage_throws<2>;

}  // namespace Orv::GlassPattern
