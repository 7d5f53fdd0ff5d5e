/*
 * Rasterizes mask shapes for a picture of 6000 x 4000: a gradient alone, an ellipse alone, and
 * nine kinds of shape over one background. Paint draws a single shape into the bench's own grey
 * output. PaintAllKinds also needs a reference picture and an output with two planes, which it
 * makes once for each bitmap size.
 */
#include "Emendo/LMFv2.h"

#include "Bench.h"
#include "Images.h"

namespace {

using namespace Orv::LMFv2;

constexpr Orv::Rect kAll(0, 0, 6000, 4000);
constexpr Blend::Interpreted kAdd{1, false, 0.8f}, kIntersect{0, true, 0.9f};
constexpr float kLuma = 0.4f;

// The direction has length 1, as 0.64 and 0.36 add up to 1. The reciprocal 1 / 3000 belongs to the
// length of 3000 before it, so change both together.
const Geometry kLinear = AxialGradient::Interpreted{{900, 800}, {0.8f, 0.6f}, 3000, 1 / 3000.f, {}, kLuma, kAdd, kAll};
const Geometry kRound =
    RadialGradient::Interpreted{{3000, 2000}, 900, {}, {}, kLuma, kAdd, std::array{1.f, 0.2f, -0.2f, 0.7f}, 2500, kAll};

// Halved so many times. Each shape has its own, as in a host.
std::shared_ptr<Orv::AbsoluteBitmapMask> MakeBitmap(int levels) {
  const auto bitmap = std::make_shared<ORVImage>(MakeGrey({0, 0, 6000 >> levels, 4000 >> levels}, Orv::kSampleType32f));
  // A chequerboard of zeros and ones. The squares shrink with the bitmap, so they cover the same
  // part of the picture: at one halving, 100 bitmap pixels stand for 200.
  Fill(*bitmap, [square = 200 >> levels](int x, int y, int) { return (x / square + y / square) % 2; });
  return std::make_shared<Orv::AbsoluteBitmapMask>(bitmap);
}
// Blue above, greens and reds below.
std::shared_ptr<ConvertedImageData> MakeReference() {
  const auto image = std::make_shared<ORVImage>(MakeColour(kAll));
  Fill(*image, [](int x, int y, int channel) {
    const int noise = (x * 7919 + y * 6007) % 300;
    // The first channel rises with x to at most 30294 and so fits 16 bits. The others depend on
    // the height: above row 1500 they are about 3000 and -1500, below it both run from -3000 to
    // -702 in bands 2000 pixels wide.
    return channel == 0 ? x * 5 + noise : y < 1500 ? (channel == 1 ? 3000 : -1500) + noise : x % 2000 - 3000 + noise;
  });
  return std::make_shared<ConvertedImageData>(image, 0);
}

Bench::Correction Paint(const Geometry& shape) {
  return [=](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
    // A single shape gets no reference picture here, hence the null pointer.
    Rasterize<2>({Background::Interpreted{0}, shape}, Orv::kMaskOnly, nullptr, output, 0, rect);
  };
}

template <int levels>
void PaintAllKinds(const ORVImage&, const Orv::Rect& rect, ORVImage&) {
  // Statics of a template belong to one instantiation, so each number of levels has its own
  // reference, output and shapes.
  static const auto reference = MakeReference();
  // Mask and strength take a plane each, which the bench's RGB output does not offer.
  static ORVImage output = MakeImage(kAll, Orv::kSampleType32f, Orv::kSampleLayoutYA_Planar);
  // The background comes first and is not among the nine. The levels given beside a bitmap must be
  // those it was made with, as they tell how far it is halved. The luminosity mask alone uses the
  // other blend, kIntersect.
  static const std::vector<Geometry> geometries{
      Background::Interpreted{0},
      kLinear,
      GeometryFromBitmap::Interpreted<Binary>{MakeBitmap(levels), levels, {}, kLuma, kAdd, kAll},
      GeometryFromBitmap::Interpreted<Brush>{MakeBitmap(levels), levels, {}, kLuma, kAdd, kAll},
      HueMask::Interpreted{180, 200, 250, 280, 0, kLuma, kAdd, kAll},
      Depth::Interpreted{0.1f, 0.3f, 0.6f, 0.9f, MakeBitmap(levels), levels, kLuma, kAdd, kAll},
      LuminosityMask::Interpreted{0.1f, 0.3f, 0.6f, 0.9f, kLuma, kIntersect, kAll},
      GeometryFromBitmap::Interpreted<Polygon>{MakeBitmap(levels), levels, {}, kLuma, kAdd, kAll},
      kRound,
      GeometryFromBitmap::Interpreted<SemanticMask>{MakeBitmap(levels), levels, {}, kLuma, kAdd, kAll},
  };
  Rasterize<2>(geometries, Orv::kMaskAndStrength, reference, output, 0, rect);
}

const Bench benches[] = {
    {"Rasterize, a gradient", Orv::kSampleType32f, Orv::kSampleLayoutY, Paint(kLinear)},
    {"Rasterize, an ellipse", Orv::kSampleType32f, Orv::kSampleLayoutY, Paint(kRound)},
    {"Rasterize, nine shapes and the strength", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, PaintAllKinds<0>},
    {"Rasterize, nine shapes and the strength, bitmaps of half the size", Orv::kSampleType16s,
     Orv::kSampleLayoutRGB_Planar, PaintAllKinds<1>},
};

}  // namespace
