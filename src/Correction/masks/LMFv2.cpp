#include "Emendo/LMFv2.h"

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
  std::size_t bitmap = 0;         // its place in the painting's list
  std::optional<HueCover> hue{};  // of a hue mask
};

// The shapes and what they read.
struct Painting {
  std::vector<Shape> shapes;
  std::vector<FloatLink<>> bitmaps;
  FloatLink<3> colors;                                  // of the reference image, if something reads them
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
    if constexpr (std::is_same_v<G, HueMask::Interpreted>) shape.hue.emplace(geometry);
    if (isHere) {
      if constexpr (requires { geometry.mask; }) readBitmap(geometry.mask.get(), geometry.levelShift, shape);
      if constexpr (requires { geometry.depthMap; }) readBitmap(geometry.depthMap.get(), geometry.levelShift, shape);
      if (shape.colorSelectivity || kIsAnyOf<G, HueMask::Interpreted, LuminosityMask::Interpreted>) {
        PRECONDITION(reference != nullptr && "Missing reference image.");
        painting.colors = reference;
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

// A row of all that shapes read. Samples are found by their column.
struct InputRow {
  std::array<const float*, 3> colors{};
  std::vector<const float*> bitmaps;
};

// Shapes are painted on so many pixels at a time, which stay in the processor's first cache until all are done.
constexpr int kStripWidth = 256;
using Values = std::array<float, kStripWidth>;
constexpr Values kNothing{};

// A part of a row: the mask, and the brightness that it means.
struct alignas(64) Strip {
  Values mask, luma;
  std::optional<float> commonLuma;  // where all pixels mean the same
  std::int64_t x, y;
  int width;           // whole batches
  std::int64_t ahead;  // from a sample to that of the strip after the next
};

int RoundUp(std::int64_t width) { return int(Pix::Detail::CeilDivide(width, F32::kPixels)) * F32::kPixels; }

template <class T>
F32 Load(const T* values) {
  return Pix::LoadBatch<F32>(values);
}

// Fetches what the strip after the next will need in the place of a batch.
template <class T>
void Fetch(const T* samples, const Strip& strip) {
  if (strip.ahead != 0) Pix::PrefetchOnce<F32::kPixels>(samples + strip.ahead);  // a tile has one strip
}
template <class T>
F32 LoadOnce(const T* samples, const Strip& strip) {
  Fetch(samples, strip);
  return Load(samples);
}

// Calls a function with the column of each batch. It comes as a copy, whose constants no stored value can change.
template <class Function>
const float* Fill(Values& values, const Strip& strip, Function f) {
  constexpr int kStep = decltype(f(strip.x))::kPixels;
  for (int i = 0; i < strip.width; i += kStep) Pix::StoreBatch(&values[i], f(strip.x + i));
  return values.data();
}

// The same with a function of the colours of a batch.
template <class Function>
const float* FillFromColors(Values& values, const Strip& strip, const InputRow& input, Function f) {
  return Fill(values, strip, [f, planes = input.colors](std::int64_t x) {
    return f(Pix::RGB<F32>{Load(planes[0] + x), Load(planes[1] + x), Load(planes[2] + x)});
  });
}

// What a shape covers of a strip: bitmaps say it themselves, the others write it to `values`.
const float* FindCoverage(const Shape& shape, const InputRow& input, const Strip& strip, Values& values) {
  return std::visit(
      [&]<class G>(const G& geometry) {
        if constexpr (kIsAnyOf<G, AxialGradient::Interpreted, RadialGradient::Interpreted>)
          return Fill(values, strip, [geometry, y = float(strip.y)](std::int64_t x) {
            return Cover(geometry, Pix::Columns<F32>(x), F32(y));
          });
        else if constexpr (std::is_same_v<G, HueMask::Interpreted>)
          return FillFromColors(values, strip, input, *shape.hue);
        else if constexpr (std::is_same_v<G, LuminosityMask::Interpreted>)
          return FillFromColors(values, strip, input, [cover = RangeCover(geometry)](const auto& planes) {
            return cover(planes[0] * kPerCode);
          });
        else if constexpr (std::is_same_v<G, Depth::Interpreted>)
          return Fill(values, strip,
                      [cover = RangeCover(geometry), depth = input.bitmaps[shape.bitmap], &strip](std::int64_t x) {
                        return cover(LoadOnce(depth + x, strip));
                      });
        else
          return input.bitmaps[shape.bitmap] + strip.x;
      },
      *shape.geometry);
}

// How well a strip matches the colour of a selective shape.
const float* FindMatch(const Shape& shape, const InputRow& input, const Strip& strip, Values& values) {
  if (!shape.colorSelectivity) return nullptr;
  return FillFromColors(values, strip, input, [selectivity = *shape.colorSelectivity](const auto& planes) {
    return MatchColor(selectivity, planes);
  });
}

// 1 where the mask is 1, and next to nothing where it is not.
F32 FindOdds(const F32& mask) { return mask / (1.f - mask + 1e-6f) * 1e-6f; }

// Moves a mask towards a target. The higher it is, the more exactly colours must match to change it.
F32 BlendColors(const F32& mask, float target, const F32& weight, const F32& weightOfOdds) {
  const F32 odds = FindOdds(mask);
  return (1e-6f * target * weight + (odds - weight * odds) + target * odds * weightOfOdds) /
         (1e-6f + odds - weight * odds + weightOfOdds * odds);
}

// Moves a strip towards a shape that covers the pixels so far, and matches their colour so well.
template <bool changesLuma>
void Blend(const Shape& shape, const float* coverages, const float* matches, Strip& strip) {
  const auto [target, invert, opacity] = shape.blend;
  const bool isSelective = shape.colorSelectivity;
  const float shapeLuma = shape.luma;
  if (changesLuma) strip.commonLuma = shapeLuma;
  for (int i = 0; i < strip.width; i += F32::kPixels) {
    const auto weigh = [&](const F32& value) { return opacity * (invert ? 1.f - value : value); };
    const F32 mask = Load(&strip.mask[i]), coverage = LoadOnce(coverages + i, strip);
    F32 weight, blended;
    if (isSelective) {
      const F32 match = Load(matches + i), match2 = match * match, match4 = match2 * match2, match8 = match4 * match4;
      weight = weigh(coverage * match);
      blended = BlendColors(mask, target, weight, weigh(coverage * (match8 * match8)));
    } else {
      weight = weigh(coverage);
      blended = Lerp(weight, mask, target);
    }
    Pix::StoreBatch(&strip.mask[i], blended);
    if constexpr (changesLuma) {
      F32 luma = Load(&strip.luma[i]);
      if (All((mask == 0.f) | (luma == shapeLuma))) {
        luma = shapeLuma;  // as the formula has it
      } else {
        luma = Lerp(weight, Lerp(Sqrt(Sqrt(Max(mask, 0.f))), F32(shapeLuma), luma), shapeLuma);
        strip.commonLuma.reset();
      }
      Pix::StoreBatch(&strip.luma[i], luma);
    }
  }
}

template <bool hasStrength>
void Add(const Shape& shape, const InputRow& input, Strip& strip) {
  const auto& [x0, y0, x1, y1] = shape.bounds;
  const auto first = std::max<std::int64_t>(x0 - strip.x, 0), end = std::min<std::int64_t>(x1 - strip.x, strip.width);
  const bool isHere = y0 <= strip.y && strip.y < y1 && first < end;
  if (!isHere && !shape.blend.invert) return;

  const auto blend = [&](const float* coverage, const float* match, Strip& to) {
    if (hasStrength && to.commonLuma != shape.luma)
      Blend<true>(shape, coverage, match, to);
    else
      Blend<false>(shape, coverage, match, to);
  };
  const auto blendInside = [&] {
    alignas(64) Values coverage, match;
    blend(FindCoverage(shape, input, strip, coverage), FindMatch(shape, input, strip, match), strip);
  };
  if (isHere && end - first == strip.width) return blendInside();

  // Beyond its bounds a shape covers nothing: pixels stay as they are, unless it is inverted.
  Strip beyond = strip;
  if (shape.blend.invert) blend(kNothing.data(), kNothing.data(), beyond);
  if (isHere) {
    blendInside();
    std::copy_n(&strip.mask[first], end - first, &beyond.mask[first]);
    std::copy_n(&strip.luma[first], end - first, &beyond.luma[first]);
    if (strip.commonLuma != beyond.commonLuma) beyond.commonLuma.reset();
  }
  strip = beyond;
}

// Paints the rows of a mask, as the last node of a graph (Node.h). A kernel would be 110 lines shorter, and take up to
// twice as long.
template <bool hasStrength>
class PaintedMaskExpr {
 public:
  using Result = std::conditional_t<hasStrength, std::array<F32, 2>, F32>;

  PaintedMaskExpr(float background, const Painting& painting) : painting_(painting), background_(background) {}

  void InitInput(const Pix::Region& wanted, const std::shared_ptr<Pix::Detail::Run>& run) {
    const auto strip = std::min<std::int64_t>(wanted.GetWidth(), kStripWidth);
    const Pix::Detail::Request request{wanted, Pix::Widen(wanted, RoundUp(strip)), run, this};
    if (painting_.colors) painting_.colors->Init(request);
    for (const FloatLink<>& bitmap : painting_.bitmaps) bitmap->Init(request);
  }

  template <class Target>
  void ProcessRow(std::int64_t x0, std::int64_t x1, std::int64_t y, const Target& target) const {
    const std::vector<Shape>& shapes = painting_.shapes;
    const InputRow input = ReadInput(y);
    // Where nothing is masked, any brightness will do: that of the first shape needs no blending.
    const float luma = background_ == 0 && !shapes.empty() ? shapes[0].luma : 0.5f;
    Strip strip;
    strip.y = y;
    strip.ahead = x1 - x0 > kStripWidth ? 2 * kStripWidth : 0;
    for (std::int64_t x = x0; x < x1; x += kStripWidth) {
      const std::int64_t end = std::min(x + kStripWidth, x1);
      strip.width = RoundUp(end - x);
      strip.x = std::max(x0, end - strip.width);
      strip.mask.fill(background_);
      if (hasStrength) strip.luma.fill(luma);
      strip.commonLuma = luma;
      const auto fetch = [&](const auto&... planes) {
        for (std::int64_t i = x; i < end; i += F32::kPixels) (Fetch(planes.rows[0] + i, strip), ...);
      };
      if constexpr (hasStrength)
        std::apply(fetch, target);
      else
        fetch(target);
      for (const Shape& shape : shapes) Add<hasStrength>(shape, input, strip);
      Pix::Detail::ProcessPixels<F32::kPixels>(
          x, end, [&](std::int64_t column) { return Finish(strip, column - strip.x); }, target);
    }
  }

 private:
  InputRow ReadInput(std::int64_t y) const {
    const Pix::Detail::RowRequest request{y, 0, 0, this};
    InputRow input;
    if (painting_.colors) {
      const auto planes = painting_.colors->Rows<0, 0>(request);
      input.colors = {planes.Row(0, 0), planes.Row(1, 0), planes.Row(2, 0)};
    }
    for (const FloatLink<>& bitmap : painting_.bitmaps) input.bitmaps.push_back(bitmap->Rows<0, 0>(request).Row(0, 0));
    return input;
  }
  static Result Finish(const Strip& strip, std::int64_t i) {
    const F32 mask = Load(&strip.mask[i]);
    if constexpr (hasStrength)
      return {mask, FindOdds(mask) * Load(&strip.luma[i])};
    else
      return mask;
  }

  const Painting& painting_;
  float background_;
};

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
    const auto codes = Pix::Planes<const std::int16_t>(image, all);
    colors =
        ChangeSize(image.GetSize(), output.GetSize(), int(reference->level - outputLevel), codes, Pix::ToRegion(all));
  }
  const float background = std::get<Background::Interpreted>(geometries[0]).value;
  const Painting painting = Prepare(std::span(geometries).subspan(1), needsLumaXStrength, colors, rect);
  if (needsLumaXStrength)
    Pix::ProcessRegion(std::make_shared<PaintedMaskExpr<true>>(background, painting),
                       Pix::Planes<float, kSampleLayoutYA_Planar>(output, rect));
  else
    Pix::ProcessRegion(std::make_shared<PaintedMaskExpr<false>>(background, painting), Pix::Grey<float>(output, rect));
}

template EMENDO_API decltype(Rasterize<2>) Rasterize<2>;

}  // namespace Orv::LMFv2
