/*
 * Enlarges a small mask to the size of a full picture so that its edges follow the picture's
 * colours. FitToColors finds, around each pixel of the small picture, a linear function from red,
 * green and blue to the mask. UpsampleMaskUsingGuidedFilter_throws then enlarges the four
 * coefficients instead of the mask and applies them to the colours of the large picture. Both
 * pictures go through the same kPerCode factor, because slopes fitted in one unit would be wrong
 * in another.
 */
#include "Emendo/SemanticMasks.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/toolbox/BoxSums.h"
#include "pix/toolbox/Resize.h"
#include "shared/Codes.h"

namespace Orv::SemanticMasks {

namespace {

using Pix::F16, Pix::F8;
constexpr int kRadius = 3;
// One over the 49 pixels of a 7 x 7 window, which turns a window's sum into its mean.
constexpr float kWeight = 1.f / ((2 * kRadius + 1) * (2 * kRadius + 1));

// The guided filter with a colour as its guide: in every window, the mask is taken for a * red + b * green + c * blue +
// d. These are the means of a, b, c and d over all windows that a pixel belongs to. Colours that vary by less than the
// root of `epsilon` are smoothed away.
template <class Guide, class Mask>
auto FitToColors(std::shared_ptr<Guide> guide, std::shared_ptr<Mask> mask, float epsilon) {
  using namespace Pix::Toolbox;
  // A window's sum is split in two: this kernel adds up 7 rows in each column, the next one adds
  // up 7 of those columns.
  auto sums = Pix::Kernel<F8, {.margin = Pix::MarginV<kRadius>}>(
      Pix::Zip(std::move(guide), std::move(mask)), [](const auto& at) {
        return BoxSums<1, 1>(kRadius, [&](int k) {
          const auto [color, p] = at(0, k);
          const auto [r, g, b] = kPerCode * color;
          // The order of these 13 values must match the names that the next kernel unpacks them
          // into.
          return std::array{r, g, b, r * r, g * g, b * b, r * g, r * b, g * b, p, r * p, g * p, b * p};
        })[0];
      });
  auto fitted = Pix::Kernel<F16, {.margin = Pix::MarginH<kRadius>}>(std::move(sums), [epsilon](const auto& at) {
    auto means = RowSums(at, kRadius);
    for (F16& mean : means) mean = mean * kWeight;
    const auto& [r, g, b, rr, gg, bb, rg, rb, gb, p, rp, gp, bp] = means;
    // How the mask varies with each channel, and the channels with each other.
    const F16 maskR = rp - r * p, maskG = gp - g * p, maskB = bp - b * p;
    // Epsilon is added to the diagonal only. In a window of one colour everything else here is
    // zero, and without it the determinant would be zero as well. With it the slopes become 0 and
    // the offset becomes the mask's mean.
    const F16 varianceR = (rr - r * r) + epsilon, varianceG = (gg - g * g) + epsilon,
              varianceB = (bb - b * b) + epsilon;
    const F16 redGreen = rg - r * g, redBlue = rb - r * b, greenBlue = gb - g * b;
    // The inverse of that symmetric matrix, by its cofactors.
    const F16 iRR = varianceG * varianceB - greenBlue * greenBlue, iRG = redBlue * greenBlue - redGreen * varianceB;
    const F16 iGG = varianceR * varianceB - redBlue * redBlue, iRB = redGreen * greenBlue - redBlue * varianceG;
    const F16 iBB = varianceR * varianceG - redGreen * redGreen, iGB = redGreen * redBlue - varianceR * greenBlue;
    // One over the determinant, expanded along the matrix's first row with the cofactors from
    // above.
    const F16 scale = 1.f / ((iRR * varianceR + iRG * redGreen) + iRB * redBlue);
    const F16 slopeR = (maskR * (iRR * scale) + maskG * (iRG * scale)) + maskB * (iRB * scale);
    const F16 slopeG = (maskR * (iRG * scale) + maskG * (iGG * scale)) + maskB * (iGB * scale);
    const F16 slopeB = (maskR * (iRB * scale) + maskG * (iGB * scale)) + maskB * (iBB * scale);
    // The offset makes the function return the mean of the mask for the mean colour of the window.
    return std::array{slopeR, slopeG, slopeB, ((p - r * slopeR) - g * slopeG) - b * slopeB};
  });
  // The same two passes again, now over the four coefficients.
  auto fittedSums = Pix::Kernel<F16, {.margin = Pix::MarginV<kRadius>}>(
      std::move(fitted), [](const auto& at) { return BoxSums<1, 1>(kRadius, [&](int k) { return at(0, k); })[0]; });
  return Pix::Kernel<F16, {.margin = Pix::MarginH<kRadius>}>(std::move(fittedSums), [](const auto& at) {
    auto means = RowSums(at, kRadius);
    for (F16& mean : means) mean = mean * kWeight;
    return means;
  });
}

}  // namespace

template <int Variant>
void UpsampleMaskUsingGuidedFilter_throws(const ORVImage& mask, const ORVImage& guideLR, const ORVImage& guideHR,
                                          ORVImage& maskUpscaled) {
  PRECONDITION(CheckPixelDataValidAndSameSizes(*maskUpscaled.GetPixelData(), *guideHR.GetPixelData()));
  PRECONDITION(mask.GetSize().Max() == guideLR.GetSize().Max());
  PRECONDITION(CheckPixelDataTypesLayouts(mask, {kSampleType32f}, {kSampleLayoutY}));
  PRECONDITION(CheckPixelDataTypesLayouts(guideLR, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(guideHR, {kSampleType16s}, {kSampleLayoutRGB_Planar}));
  PRECONDITION(CheckPixelDataTypesLayouts(maskUpscaled, {kSampleType32f}, {kSampleLayoutY}));
  const auto smallMask = Pix::Grey<const float>(mask, Rect::FromSize(mask.GetSize()));
  const auto smallGuide = Pix::Planes<const std::int16_t>(guideLR, Rect::FromSize(guideLR.GetSize()));
  const auto guide = Pix::Planes<const std::int16_t>(guideHR, Rect::FromSize(guideHR.GetSize()));
  const auto destination = Pix::Grey<float>(maskUpscaled, Rect::FromSize(maskUpscaled.GetSize()));
  // One factor serves both axes and comes from the longer sides: from 256 to 1024 it is 4.
  const float scale = float(maskUpscaled.GetSize().Max()) / float(mask.GetSize().Max());

  const auto resized = Pix::Toolbox::Resize<float>(FitToColors(smallGuide, smallMask, 0.0009f), scale, scale);
  // The function can overshoot for colours that its windows did not contain, hence the clamp. It
  // also turns not-a-number into 0.
  const auto upscaled = Pix::Kernel<F16>(Pix::Zip(guide, resized), [](const auto& at) {
    const auto [r, g, b] = kPerCode * Plane<0>(at);
    const auto [slopeR, slopeG, slopeB, offset] = Plane<1>(at);
    return Clamp(((slopeR * r + slopeG * g) + slopeB * b) + offset, 0.f, 1.f);
  });
  Pix::ProcessRegion(upscaled, destination);
}

// The template's body is in a source file, so callers elsewhere link to this instantiation.
template EMENDO_API decltype(UpsampleMaskUsingGuidedFilter_throws<2>) UpsampleMaskUsingGuidedFilter_throws<2>;

}  // namespace Orv::SemanticMasks
