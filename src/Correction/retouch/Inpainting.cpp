/*
 * Moves patches of a picture into holes of the same picture, and prepares pictures and masks for a
 * network. A Warp leads from each output pixel back to its source. If its matrix only shifts,
 * pixels are copied directly; otherwise they are interpolated in narrow strips. When blending, a
 * mask tells which pixels belong to the hole, and the patch is computed only inside the bounds of
 * these; the background is copied everywhere else.
 */
#include "Emendo/Inpainting.h"

#include <cmath>
#include <optional>

#include "OrvFramework/PixelData.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Interpolate.h"
#include "shared/Bounds.h"
#include "shared/ImageNet.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::Inpainting {

namespace {

using Pix::F16, Pix::F8, Pix::RGB;

// Where an output pixel comes from, in a source of a given size.
class Warp {
 public:
  // `size` bounds the places that count as inside; it need not be the size of the picture that is
  // sampled.
  Warp(const Matrix33<float>& matrix, const Size& size)
      : m_(matrix.m), width_(float(size.GetWidth())), height_(float(size.GetHeight())) {}

  // How far the source has to be moved, where that is all; what is left over of a pixel is dropped.
  std::optional<Pix::Shift> GetShift() const {
    // Keeps the conversion to 64-bit integers far from overflow. NaN fails the comparison too and
    // so never becomes a shift.
    constexpr float kFar = 0x1p31f;
    // Compares exactly: a matrix with the slightest turn or scaling has to be interpolated.
    const bool isShift = m_[0] == 1 && m_[1] == 0 && m_[3] == 0 && m_[4] == 1;
    if (!isShift || !(std::abs(m_[2]) < kFar && std::abs(m_[5]) < kFar)) return {};
    // The matrix leads from output to source, while the shift moves the source, hence the minus.
    // With m_[2] = 5.7 output column 0 shows source column 5, so the source moves by -5. The
    // conversion cuts towards 0, so -5.7 becomes -5.
    return Pix::Shift{-std::int64_t(m_[2]), -std::int64_t(m_[5])};
  }

  template <class At>
  auto IsInside(const At& at) const {
    const auto [x, y] = Position(at);
    // The lower edges belong to the inside, the upper ones do not, as with rows and columns of
    // pixels. Uses & since these are masks for a whole batch.
    return (x >= 0.f) & (x < width_) & (y >= 0.f) & (y < height_);
  }
  // What an interpolated source has there, or at the nearest place inside.
  template <class Source, class At>
  auto Sample(const Source& source, const At& at) const {
    const auto [x, y] = Position(at);
    // Batches are sampled as a whole, so some places may lie outside even if the caller drops them
    // later; these are moved to the edge.
    return source(Clamp(x, 0.f, width_), Clamp(y, 0.f, height_));
  }

 private:
  template <class At>
  auto Position(const At& at) const {
    const auto x = at.x(), y = at.y();
    // Uses the first two rows of the matrix only, as an affine transform needs no division by a
    // third.
    return std::pair((m_[0] * x + m_[1] * y) + m_[2], (m_[3] * x + m_[4] * y) + m_[5]);
  }

  std::array<float, 9> m_;
  float width_, height_;
};

// Rows of a turned source lie across those of the output. While these are short, their samples stay in the cache.
template <class Process>
void InStrips(const Rect& rect, const Process& process) {
  constexpr int kWidth = 512;
  // A width of 1200 gives strips of 512, 512 and 176 columns, each over the full height. An empty
  // width gives no call at all.
  for (int x = 0; x < rect.GetWidth(); x += kWidth)
    process(Rect(rect.GetLeft() + x, rect.GetTop(), std::min(kWidth, rect.GetWidth() - x), rect.GetHeight()));
}

// The part of the output in which there may be a hole.
Rect FindHole(const ORVImage& mask, const Rect& maskRect, const Rect& outputRect) {
  // Output pixels beyond the mask take the label of its edge, which a search over the mask's own
  // pixels could miss. The whole output then counts as a possible hole.
  if (!maskRect.Includes(outputRect)) return outputRect;  // the mask's edge is repeated
  return FindBounds<std::uint8_t>(mask, outputRect, [](std::uint8_t label) { return label != kOutsideHole; });
}

// `read` gives the colours of the patch at a batch of pixels.
template <class B, class Patch, class Background, class Labels, class Read>
auto FillHole(const Patch& patch, const Background& background, const Labels& labels, const Warp& warp,
              const Read& read) {
  return Pix::Kernel<B>(Pix::Zip(patch, background, labels), [warp, read](const auto& at) {
    // Labels below kOutsideHole mark the hole. Pixels whose source lies outside the patch keep the
    // background, even within the hole.
    const auto isHole = (Plane<2>(at) < float(kOutsideHole)) & warp.IsInside(at);
    const RGB<B> color = Plane<1>(at);
    // Reading the patch may mean interpolation, so batches without any hole skip it. Otherwise the
    // whole batch is read, and Select keeps the background outside the hole.
    return Any(isHole) ? Select(isHole, read(at), color) : color;
  });
}

}  // namespace

template <int Variant>
void NormalizeImageByImageNetMeanAndStd(const ORVImage& input, ORVImage& output) {
  // The kernel runs over the input's size for both pictures, so they have to match.
  PRECONDITION(input.GetSize() == output.GetSize());
  PRECONDITION(CheckPixelDataTypesLayouts(input, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}));
  const Rect all = Rect::FromSize(input.GetSize());
  const auto source = Pix::Planes<const std::int16_t>(input, all);
  const auto destination = Pix::Planes<float>(output, all);
  Pix::ProcessRegion(NormalizeLikeImageNet(source), destination);
}

template <int Variant>
void ApplyAffineTransformAndConvertInFloat_throws(const ORVImage& source, const Rect& sourceRect, ORVImage& output,
                                                  const Rect& outputRect, const Matrix33<float>& matrix) {
  // Runs the body once, with T as the type of the source's samples. White differs between the two
  // types, and dividing by it brings both to the same range of floats.
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(source.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    constexpr float scale = 1 / kWhite<T>;
    const Warp warp(matrix, source.GetSize());
    const auto shift = warp.GetShift();
    // The shift is built into the source, so the kernel for it needs no coordinates. For other
    // matrices the shift is zero, and Warp finds the place of each pixel instead.
    const auto picture =
        Pix::Planes<const T>(source, sourceRect, Pix::Padding::kRepeatEdge, shift.value_or(Pix::Shift()));
    const auto destination = Pix::Planes<float>(output, outputRect);
    if (shift) {
      // A plain shift needs no neighbours, so it runs over the whole rectangle at once.
      Pix::ProcessRegion(Pix::Kernel<F16>(picture, [](const auto& at) { return scale * at(); }), destination);
      return;
    }
    const auto warped = Pix::Kernel<F8>(Pix::Interpolate<Pix::Cubic>(picture),
                                        [warp](const auto& at) { return scale * warp.Sample(at(), at); });
    // Only the destination is cut up. The kernel works in coordinates of the output, so the strips
    // join without seams.
    InStrips(outputRect, [&](const Rect& strip) { Pix::ProcessRegion(warped, Pix::Planes<float>(output, strip)); });
  });
}

template <int Variant>
void ApplyClipMaskOnAffineTransform_throws(const ORVImage& mask, const Rect& maskRect, ORVImage& output,
                                           const Rect& outputRect, const Matrix33<float>& matrix,
                                           const Size& patchSize) {
  const auto source = Pix::Grey<const std::uint8_t>(mask, maskRect);
  const auto destination = Pix::Grey<std::uint8_t>(output, outputRect);
  // Pixels that the patch cannot fill, because their source lies outside patchSize, are marked as
  // outside the hole. This is the same test that FillHole applies, so mask and blending agree.
  // Labels inside are copied unchanged.
  const auto clipped = Pix::Kernel<F16>(source, [warp = Warp(matrix, patchSize)](const auto& at) {
    return Select(warp.IsInside(at), at(), float(kOutsideHole));
  });
  Pix::ProcessRegion(clipped, destination);
}

template <int Variant>
void ApplyTransformAndBlend_throws(const ORVImage& source, const Rect& patchRect, const Rect& backgroundRect,
                                   ORVImage& output, const Rect& outputRect, const ORVImage& mask, const Rect& maskRect,
                                   const Matrix33<float>& matrix, const Size& patchSize) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(source.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const Warp warp(matrix, patchSize);
    const auto shift = warp.GetShift();
    const Rect all = source.GetValidRect();
    // A shift reads just the given patch rectangle and repeats its edge. With interpolation the
    // whole valid picture serves as the source, so neighbours beyond the patch are real pixels.
    const auto patch =
        Pix::Planes<const T>(source, shift ? patchRect : all, Pix::Padding::kRepeatEdge, shift.value_or(Pix::Shift()));
    const auto background = Pix::Planes<const T>(source, shift ? backgroundRect : all);
    const auto labels = Pix::Grey<const std::uint8_t>(mask, maskRect);
    Pix::Planes<T>(output, outputRect);  // checks it, before anything is written

    const auto write = [&](const auto& picture, const Rect& rect) {
      // The hole can be empty, when no label marks any pixel; there is nothing to process then.
      if (rect.GetWidth() > 0) Pix::ProcessRegion(picture, Pix::Planes<T>(output, rect));
    };
    const Rect hole = FindHole(mask, maskRect, outputRect);
    if (shift) {
      // The shift already sits in `patch`, so the pixel at the same place is the right one. The
      // warp is still needed to test whether it lies inside.
      write(FillHole<F16>(patch, background, labels, warp, [](const auto& at) { return Plane<0>(at); }), hole);
    } else {
      const auto between = Pix::Interpolate<Pix::Cubic>(patch);
      const auto filled = FillHole<F8>(between, background, labels, warp, [warp](const auto& at) {
        // Cubic interpolation can overshoot next to strong edges and give values below 0, which
        // are cut off here.
        return PerChannel(warp.Sample(Plane<0>(at), at), [](const F8& value) { return Max(value, 0.f); });
      });
      // Strips cover only the bounds of the hole, so the cost of interpolation depends on these
      // and not on the size of the output.
      InStrips(hole, [&](const Rect& strip) { write(filled, strip); });
    }
    // Fills what the hole's bounds leave of the output, so that both steps together cover it.
    // These parts are plain copies of the background, without a look at mask or patch.
    for (const Rect& rect : GetSurroundings(outputRect, hole)) write(background, rect);  // most of a picture
  });
}

template EMENDO_API decltype(NormalizeImageByImageNetMeanAndStd<2>) NormalizeImageByImageNetMeanAndStd<2>;
template EMENDO_API decltype(ApplyAffineTransformAndConvertInFloat_throws<2>)
    ApplyAffineTransformAndConvertInFloat_throws<2>;
template EMENDO_API decltype(ApplyClipMaskOnAffineTransform_throws<2>) ApplyClipMaskOnAffineTransform_throws<2>;
template EMENDO_API decltype(ApplyTransformAndBlend_throws<2>) ApplyTransformAndBlend_throws<2>;

}  // namespace Orv::Inpainting
