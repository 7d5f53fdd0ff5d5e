#include <algorithm>
#include <array>
#include <cmath>

#include "Emendo/HSL.h"
#include "Emendo/LMFv2.h"
#include "Emendo/ToneCurve.h"
#include "Emendo/UnsharpMask.h"
#include "Pictures.h"

namespace {

// A whole host: takes a photograph as bytes, exposes it half a stop longer, leaves colour to the balloon alone,
// sharpens it, and gives it back as bytes. All of it in tiles, on all cores.
std::vector<std::uint8_t> Develop(const std::vector<std::uint8_t>& photograph, const Orv::Size& size) {
  ORVImage picture = FromBytes(photograph, size), sharpened = MakeColour(picture.GetValidRect());
  const Orv::Rect all = picture.GetValidRect();

  // From the codes of a display to light, and back.
  const Orv::Lut brighter = MakeTable<std::int16_t>(32768, [](int code) {
    const double light = std::pow(code / 32767., 2.2) * std::exp2(0.5);
    return 32767 * std::min(std::pow(light, 1 / 2.2), 1.);
  });
  const std::array curves{brighter, brighter, brighter};

  // 1 everywhere but in an ellipse.
  const auto height = float(size.GetHeight());
  const std::vector<Orv::LMFv2::Geometry> shapes{
      Orv::LMFv2::Background::Interpreted{1},
      Orv::LMFv2::RadialGradient::Interpreted{.center = {0.42f * height, 0.208f * height},
                                              .radius = 0.124f * height,
                                              .exponent = 60.f,
                                              .blend = {.target = 0, .invert = false, .opacity = 1},
                                              .transform = std::array{1.13f, 0.f, 0.f, 1.f},
                                              .extent = height,
                                              .rect = all}};
  const auto surroundings = MakeMask(all, 0, [](int, int) { return 0; });

  // These corrections look at single pixels, so they may follow each other in a tile, in place.
  ForEachTile(all, [&](const Orv::Rect& tile) {
    Orv::ToneCurve::InvertImageAndApplyToneCurve<2>(picture, tile, Orv::ToneCurve::InvertImage::kNo, &curves, picture);
    Orv::LMFv2::Rasterize<2>(shapes, Orv::kMaskOnly, nullptr, surroundings->image, 0, tile);
    const Orv::HSL::HSLLocalParams grey{.hueShift = 0, .saturationShift = -1, .curves = {}, .hasCurves = false};
    Orv::HSL::ApplyHSLInHCYSpace_throws<2>(picture, tile, {}, {}, {{surroundings, grey}}, 0, picture);
  });
  // Sharpening reads beyond its tile: what lies there must be finished, and stay as it is.
  ForEachTile(all, [&](const Orv::Rect& tile) {
    Orv::UnsharpMask::ApplyUnsharpMask<2>(picture, true, 1.5f, 0, 0.8f, 0, 3, {}, all, tile, sharpened);
  });
  return ToBytes(sharpened);
}

const Picture picture("small-host", "HSL.h", "colour in the balloon alone: a whole host, which works in tiles",
                      [](const ORVImage& input, ORVImage& output) {
                        output = FromBytes(Develop(ToBytes(input), input.GetSize()), input.GetSize());
                      });

}  // namespace
