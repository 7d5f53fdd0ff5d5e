#include "Emendo/LMFv2.h"

#include <bit>
#include <span>
#include <stdexcept>

#include "masks/Coverage.h"
#include "shared/Levels.h"

namespace Orv::LMFv2 {

namespace {

using Pix::F32, Pix::FloatLink;

template <class T, class... Others>
inline constexpr bool kIsAnyOf = (std::is_same_v<T, Others> || ...);

constexpr Pix::Region kNowhere{0, 0, 0, 0};

// A shape that leaves its mark on the output.
struct Shape {
  const Geometry* geometry;
  Blend::Interpreted blend;
  Pix::Region bounds;  // it covers nothing beyond
  const ColorSelectivity::Interpreted* colorSelectivity = nullptr;
  float luma = 0;
  std::size_t bitmap = 0;  // its place in the painting's list
};

// The shapes and what they read.
struct Painting {
  std::vector<Shape> shapes;
  std::vector<FloatLink<>> bitmaps;
  std::vector<FloatLink<3>> references;                 // none or one
  std::vector<std::shared_ptr<const ORVImage>> images;  // keep the samples of the bitmaps
};

Painting Prepare(std::span<const Geometry> geometries, bool hasStrength, const FloatLink<3>& reference,
                 const Rect& rect) {
  Painting painting;
  const auto readBitmap = [&](const AbsoluteBitmapMask* mask, int levelShift, Shape& shape) {
    const auto image = painting.images.emplace_back(mask ? mask->GetBitmap() : nullptr);
    PRECONDITION(image != nullptr && "Missing bitmap.");
    const Pix::Region picture = Pix::ToRegion(image->GetValidRect());
    const auto source = Pix::Grey<const float>(*image, image->GetValidRect());
    shape.bitmap = painting.bitmaps.size();
    if (picture.IsEmpty())
      shape.bounds = kNowhere;
    else
      painting.bitmaps.push_back(ChangeLevel(levelShift, source, picture));
  };
  const auto add = [&]<class G>(const G& geometry, Shape shape) {
    const bool isHere = !shape.bounds.IsEmpty();
    if (!isHere && !shape.blend.invert) return;
    if constexpr (requires { geometry.colorSelectivity; })
      if (geometry.colorSelectivity) shape.colorSelectivity = &*geometry.colorSelectivity;
    if (isHere) {
      if constexpr (requires { geometry.mask; }) readBitmap(geometry.mask.get(), geometry.levelShift, shape);
      if constexpr (requires { geometry.depthMap; }) readBitmap(geometry.depthMap.get(), geometry.levelShift, shape);
      if (shape.colorSelectivity || kIsAnyOf<G, HueMask::Interpreted, LuminosityMask::Interpreted>) {
        PRECONDITION(reference != nullptr && "Missing reference image.");
        painting.references = {reference};
      }
    }
    if (hasStrength) {
      if (!geometry.referenceLuma) throw std::runtime_error("LumaXStrength requires reference color");
      shape.luma = *geometry.referenceLuma;
    }
    painting.shapes.push_back(shape);
  };
  for (const Geometry& geometry : geometries)
    std::visit(
        [&]<class G>(const G& g) {
          if constexpr (std::is_same_v<G, Background::Interpreted>)
            throw std::runtime_error("Not Implemented");
          else
            add(g, {&geometry, g.blend, g.rect.TestIntersection(rect) ? Pix::ToRegion(g.rect) : kNowhere});
        },
        geometry);
  return painting;
}

// What a shape covers of the pixels of a kernel over the references and bitmaps.
template <class G, class At>
F32 FindCoverage(const G& geometry, const Shape& shape, const At& at) {
  if constexpr (kIsAnyOf<G, AxialGradient::Interpreted, RadialGradient::Interpreted>)
    return Cover(geometry, at.x(), at.y());
  else if constexpr (std::is_same_v<G, HueMask::Interpreted>)
    return Cover(geometry, Plane<0>(at)(0));
  else if constexpr (std::is_same_v<G, LuminosityMask::Interpreted>)
    return CoverRange(geometry, Plane<0>(at)(0)[0] * kPerCode);
  else if constexpr (std::is_same_v<G, Depth::Interpreted>)
    return CoverRange(geometry, Plane<1>(at)(shape.bitmap));
  else
    return Plane<1>(at)(shape.bitmap);
}

// 1 where the mask is 1, and next to nothing where it is not.
F32 FindOdds(const F32& mask) { return mask / (1.f - mask + 1e-6f) * 1e-6f; }

// Moves a mask towards a target. The higher it is, the more exactly colours must match to change it.
F32 BlendColors(const F32& mask, float target, const F32& weight, const F32& weightOfOdds) {
  const F32 odds = FindOdds(mask);
  return (1e-6f * target * weight + (odds - weight * odds) + target * odds * weightOfOdds) /
         (1e-6f + odds - weight * odds + weightOfOdds * odds);
}

// The mask of some pixels, and the brightness that it means.
struct Painted {
  F32 mask, luma;
};

// Moves both towards those of a shape that covers the pixels so far, and matches their colour so well.
template <bool hasStrength>
[[gnu::always_inline]] inline Painted Blend(const Shape& shape, const Painted& before, const F32& coverage,
                                            const F32& match) {
  const auto& [target, invert, opacity] = shape.blend;
  const auto weigh = [&](const F32& value) { return opacity * (invert ? 1.f - value : value); };
  const auto& [mask, luma] = before;
  F32 weight;
  Painted after = before;
  if (shape.colorSelectivity) {
    const F32 match2 = match * match, match4 = match2 * match2, match8 = match4 * match4;
    weight = weigh(coverage * match);
    after.mask = BlendColors(mask, target, weight, weigh(coverage * (match8 * match8)));
  } else {
    weight = weigh(coverage);
    after.mask = Lerp(weight, mask, target);
  }
  if constexpr (hasStrength) {
    if (All((mask == 0.f) | (luma == shape.luma)))
      after.luma = shape.luma;  // as the formula has it
    else
      after.luma = Lerp(weight, Lerp(Sqrt(Sqrt(Max(mask, 0.f))), F32(shape.luma), luma), shape.luma);
  }
  return after;
}

// Shapes are visited for 64 pixels at a time: a visit takes as long as a gradient.
using Strip = Pix::Batch<float, 8, 8>;
using PaintedStrip = std::array<Painted, Strip::kPixels / F32::kPixels>;

template <bool hasStrength, class At>
void Add(const Shape& shape, const At& at, PaintedStrip& strip) {
  std::visit(
      [&](const auto& geometry) {
        auto part = at.template As<F32>();
        for (Painted& painted : strip) {
          const F32 match = shape.colorSelectivity ? MatchColor(*shape.colorSelectivity, Plane<0>(part)(0)) : F32(0.f);
          painted = Blend<hasStrength>(shape, painted, FindCoverage(geometry, shape, part), match);
          part.column += F32::kPixels;
        }
      },
      *shape.geometry);
}

// Where a shape covers nothing, pixels stay as they are, unless it is inverted.
template <bool hasStrength, class At>
void AddWithinBounds(const Shape& shape, const At& at, PaintedStrip& strip) {
  const auto& [x0, y0, x1, y1] = shape.bounds;
  const std::int64_t first = x0 - at.column, end = x1 - at.column;
  const bool isHere = y0 <= at.row && at.row < y1 && first < Strip::kPixels && end > 0;
  if (isHere && first <= 0 && end >= Strip::kPixels) return Add<hasStrength>(shape, at, strip);
  PaintedStrip beyond = strip;
  if (shape.blend.invert)
    for (Painted& painted : beyond) painted = Blend<hasStrength>(shape, painted, 0.f, 0.f);
  if (!isHere) {
    strip = beyond;
    return;
  }
  Add<hasStrength>(shape, at, strip);
  for (std::size_t i = 0; i < strip.size(); ++i) {
    const F32 pixel = Pix::Columns<F32>(i * F32::kPixels);
    const auto isInside = (pixel >= float(first)) & (pixel < float(end));
    strip[i] = {Select(isInside, strip[i].mask, beyond[i].mask), Select(isInside, strip[i].luma, beyond[i].luma)};
  }
}

template <bool hasStrength>
auto Paint(float background, const Painting& painting) {
  const auto inputs = Pix::Zip(Pix::Zip(painting.references), Pix::Zip(painting.bitmaps));
  return Pix::Kernel<Strip>(inputs, [background, &shapes = painting.shapes](const auto& at) {
    PaintedStrip strip;
    strip.fill({background, 0.5f});
    for (const Shape& shape : shapes) AddWithinBounds<hasStrength>(shape, at, strip);
    const auto join = [&](const auto& value) {
      return std::bit_cast<Strip>(std::array{value(strip[0]), value(strip[1])});
    };
    const Strip mask = join([](const Painted& painted) { return painted.mask; });
    if constexpr (hasStrength)
      return std::array{mask, join([](const Painted& painted) { return FindOdds(painted.mask) * painted.luma; })};
    else
      return mask;
  });
}

}  // namespace

template <int Variant>
void Rasterize(const std::vector<Geometry>& geometries, NeedsLumaXStrength needsLumaXStrength,
               std::shared_ptr<const ConvertedImageData> reference, ORVImage& output, std::uint32_t outputLevel,
               const Rect& rect) {
  if (geometries.empty())
    throw std::runtime_error("Orv::LMFv2::Rasterize: An empty sequence of geometry can't be processed");
  FloatLink<3> colors;
  if (reference) {
    PRECONDITION(reference->image != nullptr && "Missing reference image.");
    const ORVImage& image = *reference->image;
    const Rect all = Rect::FromSize(image.GetSize());
    colors = ChangeSize(image.GetSize(), output.GetSize(), int(reference->level - outputLevel),
                        Pix::Planes<const std::int16_t>(image, all), Pix::ToRegion(all));
  }
  const float background = std::get<Background::Interpreted>(geometries[0]).value;
  const Painting painting = Prepare(std::span(geometries).subspan(1), needsLumaXStrength, colors, rect);
  if (needsLumaXStrength)
    Pix::ProcessRegion(Paint<true>(background, painting), Pix::Planes<float, kSampleLayoutYA_Planar>(output, rect));
  else
    Pix::ProcessRegion(Paint<false>(background, painting), Pix::Grey<float>(output, rect));
}

template EMENDO_API decltype(Rasterize<2>) Rasterize<2>;

}  // namespace Orv::LMFv2
