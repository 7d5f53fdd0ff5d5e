/*
 * Paints brush strokes into a label mask and finds the rectangle that the added strokes cover.
 * Strokes are drawn in list order as chains of round-ended lines, each overwriting the labels
 * beneath it, so a later stroke wins over an earlier one. If every stroke adds, the rectangle
 * follows from the path points alone. Otherwise the strokes are painted at half size into a
 * temporary mask, which is searched for label 0, and the result is doubled.
 */
#include <algorithm>
#include <cmath>

#include "Emendo/Inpainting.h"
#include "OrvFramework/PixelData.h"
#include "pix/Run.h"
#include "shared/Bounds.h"

namespace Orv::Inpainting {

namespace {

using Point = VecBase2D_T<float, Orv::Details::PointTag>;

// Strokes may lie anywhere. Those beyond all pictures come nearer, so that an integer holds their place.
int ClampToInt(float pixels) {
  // A power of two is exact as a float, and the sums and widths made of such places still fit an
  // int. Not-a-number ends up at -kFar, since fmax prefers the number.
  constexpr float kFar = 1 << 29;
  return int(std::fmin(std::fmax(pixels, -kFar), kFar));
}

// Draws the line from a to b with a round brush.
void DrawLine(const Point& a, const Point& b, float thickness, std::uint8_t label, const Rect& rect, ORVImage& mask) {
  const float reach = std::ceil(thickness / 2);
  const auto low = [=](float p, float q) { return ClampToInt(std::floor(std::min(p, q) - reach)); };
  const auto high = [=](float p, float q) { return ClampToInt(std::ceil(std::max(p, q) + reach)); };
  Rect box = Rect::FromPoints({low(a.x, b.x), low(a.y, b.y)}, {high(a.x, b.x), high(a.y, b.y)});
  if (!box.Clip(rect)) return;

  const float dx = b.x - a.x, dy = b.y - a.y, squaredLength = dx * dx + dy * dy;
  // With 0 here, t is 0 for all pixels, so a dot measures its distances from a.
  const float perSquaredLength =
      squaredLength > std::numeric_limits<float>::epsilon() ? 1 / squaredLength : 0;  // a dot
  const float squaredRadius = thickness * thickness * 0.25f;
  // Reads the labels it is about to overwrite, because pixels beyond the brush must keep theirs.
  const auto drawn = Pix::Kernel<Pix::F16>(Pix::Grey<const std::uint8_t>(mask, box), [=](const auto& at) {
    const Pix::F16 labels = at();
    if (All(labels == float(label))) return labels;  // most of the box, if the path has many points
    const Pix::F16 x = at.x() - a.x, y = at.y() - a.y;
    // From (0, 0) to (10, 0), the pixel (13, 4) gives 1.3, clamped to 1. Its distance to b is (3,
    // 4), so a thickness of 10 just reaches it: 25 <= 25.
    const Pix::F16 t = Clamp((x * dx + y * dy) * perSquaredLength, 0.f, 1.f);  // the nearest place between a and b
    const Pix::F16 distanceX = x - t * dx, distanceY = y - t * dy;
    return Select(distanceX * distanceX + distanceY * distanceY <= squaredRadius, float(label), labels);
  });
  Pix::ProcessRegion(drawn, Pix::Grey<std::uint8_t>(mask, box));
}

// Around all that is added, in a picture of this size.
Rect GetBoundsOfAdded(const std::vector<RawStroke>& strokes, const Size& size) {
  Rect all;
  for (const RawStroke& stroke : strokes) {
    if (stroke.type != RawStroke::kAdd) continue;
    std::vector<Point> path = stroke.path;
    // A single not-a-number would make the comparisons of minmax meaningless.
    std::erase_if(path, [](const Point& point) { return !std::isfinite(point.x) || !std::isfinite(point.y); });
    if (path.empty()) continue;
    const auto [left, right] = std::ranges::minmax(path, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(path, {}, &Point::y);
    const auto measure = [](int side, float low, float high) {
      const float begin = side * low;
      return std::pair(ClampToInt(std::floor(begin)), ClampToInt(std::ceil(begin + side * (high - low))));
    };
    const auto [x0, x1] = measure(size.GetWidth(), left.x, right.x);
    const auto [y0, y1] = measure(size.GetHeight(), top.y, bottom.y);
    // Both ends count as covered, hence the 1: from 10.1 to 25.5 the columns 10 to 26 are 17.
    Rect bounds(x0, y0, x1 - x0 + 1, y1 - y0 + 1);
    // Half the thickness, rounded up: 5 gives 3. It isn't reduced for a half-size picture, so
    // there the box is merely roomier than the strokes.
    bounds.Inflate((ClampToInt(std::ceil(stroke.thickness)) + 1) / 2);
    all = all.GetBoundingRectWith(bounds);
  }
  return all;
}

}  // namespace

template <int Variant, class Stroke>
void ConvertPathToLabeledMask(const std::vector<Stroke>& strokes, ORVImage& mask, const Rect& rect,
                              float reductionFactor) {
  for (const Stroke& stroke : strokes) {
    if (stroke.thickness == 0) continue;
    const std::vector<Point> pathScaled = GetPathUnnormalized<float>(stroke.path, mask.GetSize());
    std::vector<Point> stamps;
    float residualDistance = 0;
    CONDITION(
        GetBrushSamplingPoints(pathScaled, stroke.thickness / 2.f * reductionFactor, 0.f, residualDistance, stamps));
    const std::uint8_t label = stroke.type == RawStroke::kAdd ? 0 : kOutsideHole;
    if (stamps.size() == 1) stamps.push_back(stamps[0]);  // a dot
    for (std::size_t i = 1; i < stamps.size(); ++i)
      DrawLine(stamps[i - 1], stamps[i], reductionFactor * stroke.thickness, label, rect, mask);
  }
}

template <int Variant>
Rect ComputeMaskBoundingBox(const std::vector<RawStroke>& strokes, const Size& size) {
  // Nothing is taken away, so no painting is needed. An empty list also ends here.
  if (std::ranges::all_of(strokes, [](const RawStroke& stroke) { return stroke.type == RawStroke::kAdd; }))
    return GetBoundsOfAdded(strokes, size);

  const int width = size.GetWidth(), height = size.GetHeight();
  const Size half(width / 2, height / 2);
  Rect box = GetBoundsOfAdded(strokes, half);
  if (!box.Clip({-width, -height, 3 * width, 3 * height})) return {};  // the mask must not grow with stray strokes
  const Rect shiftedBB = Rect::FromSize(box.GetSize());
  std::vector<RawStroke> shifted = strokes;
  for (RawStroke& stroke : shifted)
    for (auto& [x, y] : stroke.path) {
      // From fractions of the half-size picture to fractions of the box. With a half width of 500
      // and a box 200 wide at 100, 0.3 is pixel 150 and becomes 0.25, which is pixel 50 of the
      // mask.
      x = (half.GetWidth() * x - box.GetLeft()) / box.GetWidth();
      y = (half.GetHeight() * y - box.GetTop()) / box.GetHeight();
    }

  ORVImageLocal labeledMask;
  CONDITION(
      ORVImage_Create(&labeledMask, shiftedBB.GetSize(), SampleType::kSampleType8u, SampleLayout::kSampleLayoutY));
  CONDITION(FillPixelData(*labeledMask.GetPixelData(), static_cast<float>(kOutsideHole)));
  ConvertPathToLabeledMask<Variant>(shifted, labeledMask, shiftedBB, 0.5f);
  const Rect hole = FindBounds<std::uint8_t>(labeledMask, shiftedBB, [](std::uint8_t label) { return label == 0; });
  // The other strokes may have covered all that was added.
  if (hole.GetWidth() == 0) return {};
  return {2 * (box.GetLeft() + hole.GetLeft()), 2 * (box.GetTop() + hole.GetTop()), 2 * hole.GetWidth(),
          2 * hole.GetHeight()};
}

// The templates are defined in this source file, so code elsewhere can link only to instances made
// here.
template EMENDO_API void ConvertPathToLabeledMask<2, BrushStroke>(const std::vector<BrushStroke>& strokes,
                                                                  ORVImage& mask, const Rect& rect,
                                                                  float reductionFactor);
template EMENDO_API decltype(ComputeMaskBoundingBox<2>) ComputeMaskBoundingBox<2>;

}  // namespace Orv::Inpainting
