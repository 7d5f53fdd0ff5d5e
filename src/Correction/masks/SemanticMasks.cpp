/*
 * Prepares pictures for a segmentation model and turns its heat maps into masks. On the way in,
 * pictures are stretched, normalized and, where they don't fill the model's square, padded with
 * zeros. On the way out, heat above zero means inside, and several maps are either summed or
 * merged into one binary mask. Other functions rescale, clamp or invert a mask, find its bounds,
 * or use it to clear parts of a matte. They share no state; apart from the search for bounds, each
 * describes its result as a Pix source, which ProcessRegion then writes to the destination.
 */
#include "Emendo/SemanticMasks.h"

#include "pix/Run.h"
#include "pix/toolbox/Extremes.h"
#include "pix/toolbox/Pyramid.h"
#include "pix/toolbox/Resize.h"
#include "shared/Bounds.h"
#include "shared/ImageNet.h"
#include "shared/Stretch.h"

namespace Orv::SemanticMasks {

namespace {

using Pix::F16, Pix::F8;

// What the model sees, and its answer.
constexpr int kSAMEncoderDim = 1024, kSAMMaskDim = 256;
constexpr Size kSAMInputSize(kSAMEncoderDim, kSAMEncoderDim), kSAMMaskSize(kSAMMaskDim, kSAMMaskDim);

auto OpenHeatMap(const PixelData& heatMap) {
  return Pix::Grey<const float>(WrapPixelDataInORVImage(heatMap), Rect::FromSize(heatMap.Size()));
}

template <class Source>
auto Binarize(std::shared_ptr<Source> source) {
  // Exactly 0 is outside, and so is not-a-number, for which the comparison doesn't hold.
  return Pix::Kernel<F16>(std::move(source), [](const auto& at) { return Select(at() > 0.f, 1.f, 0.f); });
}

}  // namespace

template <int Variant>
void ResizeImage_throws(const ORVImage& input, ORVImage& output) {
  PRECONDITION(CheckPixelDataTypesLayouts(input, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(output, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  const auto source = Pix::Planes<const std::int16_t>(input, Rect::FromSize(input.GetSize()));
  const auto destination = Pix::Planes<std::int16_t>(output, Rect::FromSize(output.GetSize()));
  // Each axis has its own factor, so the shape may change: from 2048 x 1024 to 1024 x 1024 the
  // factors are 0.5 and 1.
  Pix::ProcessRegion(Stretch<std::int16_t>(source, input.GetSize(), output.GetSize()), destination);
}

template <int Variant>
void NormalizeAndPadZero_throws(const ORVImage& input, ORVImage& output) {
  PRECONDITION(CheckPixelDataTypesLayouts(input, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(output.GetSize() == kSAMInputSize);
  PRECONDITION(input.GetSize().Max() == kSAMEncoderDim);
  const Rect validROI = input.GetValidRect();
  // The valid part must also span the model's input along its longer side, not just the image that
  // holds it.
  CONDITION(validROI.GetSize().Max() == kSAMEncoderDim);
  const auto source = Pix::Planes<const std::int16_t>(input, validROI);
  // The input's valid rectangle is used for the output too, so the picture keeps its position in
  // the square.
  const auto destination = Pix::Planes<float>(output, validROI);
  Pix::ProcessRegion(NormalizeLikeImageNet(source), destination);

  // The padding is cleared directly and not normalized, so it holds 0 itself and not what a black
  // pixel would become. A valid part of 1024 x 768 leaves 256 rows to clear; strips without width
  // or height are skipped.
  for (const Rect& paddingROI : GetSurroundings(Rect::FromSize(kSAMInputSize), validROI))
    if (paddingROI.GetWidth() > 0 && paddingROI.GetHeight() > 0)
      CONDITION(Orv::ClearPixelData(*output.GetSubPixelData(paddingROI)));
}

template <int Variant>
void NormalizeImage(const ORVImage& input, ORVImage& output) {
  PRECONDITION(CheckPixelDataValidAndSameSizes(*input.GetPixelData(), *output.GetPixelData()));
  PRECONDITION(CheckPixelDataTypesLayouts(input, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}));
  // As both sizes are equal, this also fixes the input at 1024 x 1024. The whole square is taken
  // as picture, with no regard to a valid rectangle.
  PRECONDITION((output.GetSize() == kSAMInputSize));
  const auto source = Pix::Planes<const std::int16_t>(input, Rect::FromSize(kSAMInputSize));
  const auto destination = Pix::Planes<float>(output, Rect::FromSize(kSAMInputSize));
  Pix::ProcessRegion(NormalizeLikeImageNet(source), destination);
}

template <int Variant>
void AccumulateSAMHeatMapsForMatting(const std::vector<std::reference_wrapper<const PixelData>>& samHeatMaps,
                                     PixelData& out) {
  // The list must not be empty, as its first map is read right below and also starts the sum in
  // the kernel.
  PRECONDITION(!samHeatMaps.empty());
  CONDITION(samHeatMaps[0].get().Size() == kSAMMaskSize);
  ORVImage output = WrapPixelDataInORVImage(out);
  const auto destination = Pix::Grey<float>(output, Rect::FromSize(out.Size()));
  std::vector<decltype(OpenHeatMap(samHeatMaps[0]))> sources;
  for (const PixelData& heatMap : samHeatMaps) sources.push_back(OpenHeatMap(heatMap));
  const auto sum = Pix::Kernel<F16>(Pix::Zip(sources), [count = sources.size()](const auto& at) {
    const auto heat = at();
    // Negative heat counts as 0, so one map can't cancel another: 3 and -2 give 3, while 3 and 2
    // give 5. The sum is not limited to 1.
    F16 above = Max(heat(0), 0.f);
    for (std::size_t i = 1; i < count; ++i) above += Max(heat(i), 0.f);
    return above;
  });
  Pix::ProcessRegion(sum, destination);
}

template <int Variant>
void ApproximatelyAccumulateSAMHeatMaps(const std::vector<std::reference_wrapper<const PixelData>>& samHeatMaps,
                                        bool invert, ORVImage& output) {
  PRECONDITION(!samHeatMaps.empty());
  CONDITION(samHeatMaps[0].get().Size() == kSAMMaskSize);
  // The maps are enlarged before they are compared with zero, so the edge is placed on the
  // enlarged values and not on the blocks of the small map.
  std::vector<decltype(Pix::Toolbox::Up2(OpenHeatMap(samHeatMaps[0])))> sources;
  for (const PixelData& heatMap : samHeatMaps) sources.push_back(Pix::Toolbox::Up2(OpenHeatMap(heatMap)));
  const auto mask = Pix::Kernel<F16>(Pix::Zip(sources), [count = sources.size(), invert](const auto& at) {
    const auto heat = at();
    // A pixel is inside as soon as one map is above zero there. Comparisons set all bits of a
    // lane, so they can be joined with a bitwise or.
    auto isInside = heat(0) > 0.f;
    for (std::size_t i = 1; i < count; ++i) isInside = isInside | (heat(i) > 0.f);
    return Select(isInside, invert ? 0.f : 1.f, invert ? 1.f : 0.f);
  });
  ORVImage outMask;  // not yet the output, which stays as it was if the run refuses a heat map
  CONDITION(ORVImage_Create(&outMask, kSAMInputSize, kSampleType32f, kSampleLayoutY));
  Pix::ProcessRegion(mask, Pix::Grey<float>(outMask, Rect::FromSize(kSAMInputSize)));
  output = outMask;
}

template <int Variant>
void RescaleAndMaybeBinarizeMask(const ORVImage& mask, DoBinarization doBinarization, ORVImage& outMask) {
  const auto source = Pix::Grey<const float>(mask, Rect::FromSize(mask.GetSize()));
  const auto destination = Pix::Grey<float>(outMask, Rect::FromSize(outMask.GetSize()));
  const float scale = float(outMask.GetSize().Max()) / float(mask.GetSize().Max());
  const auto resized = Pix::Toolbox::Resize<float>(source, scale, scale);
  // The threshold comes after the resizing, so an interpolated 0.25 becomes 1 and the result has
  // no values in between.
  if (doBinarization != DoBinarization::No)
    Pix::ProcessRegion(Binarize(resized), destination);
  else
    Pix::ProcessRegion(resized, destination);
}

template <int Variant>
void ClampAndMaybeInvertMask(const ORVImage& mask, bool invert, ORVImage& outMask) {
  const ORVImage kept = mask;  // the same samples, should the output take its place
  const auto source = Pix::Grey<const float>(kept, Rect::FromSize(kept.GetSize()));
  // If both parameters name the same image, `mask` is the new output after this call, so the
  // kernel must read from `kept`.
  CONDITION(ORVImage_Create(&outMask, mask.GetSize(), kSampleType32f, kSampleLayoutY));
  const auto clamped = Pix::Kernel<F16>(source, [invert](const auto& at) {
    // Clamping comes before inverting, which keeps both results within 0 to 1: a value of 1.3
    // becomes 1, or 0 when inverted. Not-a-number becomes 0, or 1 when inverted.
    const F16 value = Clamp(at(), 0.f, 1.f);
    return invert ? 1.f - value : value;
  });
  Pix::ProcessRegion(clamped, Pix::Grey<float>(outMask, Rect::FromSize(outMask.GetSize())));
}

template <int Variant>
Rect ComputeForegroundBoundingBox(const ORVImage& mask, const Rect& validRect) {
  PRECONDITION(mask.GetSize().Max() == validRect.GetSize().Max());
  // Written as a negation, the test counts not-a-number as foreground, unlike Binarize.
  return FindBounds<float>(mask, validRect, [](float value) { return !(value <= 0); });
}

template <int Variant>
void FilterAlphaMatte(const ORVImage& samMask, const Rect& validRectSAMMask, const Rect& validRectMattingMask,
                      int dilationRadius, ORVImage& mattingMask) {
  PRECONDITION(samMask.GetSize().Max() == kSAMMaskDim);
  PRECONDITION(validRectSAMMask.GetSize().Max() == kSAMMaskDim);
  // The longer sides of 256 and 1024 give the factor of 4 that the grouping below depends on.
  PRECONDITION(validRectMattingMask.GetSize().Max() == kSAMEncoderDim);
  const auto mask = Pix::Grey<const float>(samMask, validRectSAMMask);
  const auto matte = Pix::Grey<const float>(mattingMask, validRectMattingMask);
  // The matte is both read and written. Each new alpha depends on its own old value and the mask,
  // not on neighbours that may already be overwritten.
  const auto destination = Pix::Grey<float>(mattingMask, validRectMattingMask);

  // MakeLink gives sources of different types one that this variable can hold, so the loop can put
  // each new step on top of the last.
  auto isInside = Pix::MakeLink(Binarize(mask));
  // The radius counts pixels of the small mask and is used in steps of 2, up to 24. A radius of 5
  // runs for 2 and 4, a radius of 1 leaves the mask as it is, and 30 gives the same twelve steps
  // as 24.
  for (int radius = 2; radius <= std::min(dilationRadius, 24); radius += 2)
    isInside = Pix::MakeLink(Pix::Toolbox::Max2D<2>(isInside));
  // A pixel of the mask covers 4 x 4 of the matte.
  const auto cleared = Pix::Kernel<F8>(Pix::Zip(Pix::MakeGroup<4, 4>(matte), isInside), [](const auto& at) {
    auto [alphas, inside] = at();
    for (auto& row : alphas.v)
      for (F8& alpha : row) alpha = alpha * inside;
    return alphas;
  });
  Pix::ProcessRegion(Pix::Ungroup(cleared), destination);
}

// The templates above are defined in this source file, so a new one needs a line here before other
// files can link to it.
template EMENDO_API decltype(ResizeImage_throws<2>) ResizeImage_throws<2>;
template EMENDO_API decltype(NormalizeAndPadZero_throws<2>) NormalizeAndPadZero_throws<2>;
template EMENDO_API decltype(NormalizeImage<2>) NormalizeImage<2>;
template EMENDO_API decltype(AccumulateSAMHeatMapsForMatting<2>) AccumulateSAMHeatMapsForMatting<2>;
template EMENDO_API decltype(ApproximatelyAccumulateSAMHeatMaps<2>) ApproximatelyAccumulateSAMHeatMaps<2>;
template EMENDO_API decltype(RescaleAndMaybeBinarizeMask<2>) RescaleAndMaybeBinarizeMask<2>;
template EMENDO_API decltype(ClampAndMaybeInvertMask<2>) ClampAndMaybeInvertMask<2>;
template EMENDO_API decltype(ComputeForegroundBoundingBox<2>) ComputeForegroundBoundingBox<2>;
template EMENDO_API decltype(FilterAlphaMatte<2>) FilterAlphaMatte<2>;

}  // namespace Orv::SemanticMasks
