#pragma once

#include <Eigen/Core>
#include <array>
#include <cstdint>
#include <memory>
#include <tuple>
#include <variant>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/RawLayout.h"

// The steps of measuring how soft a lens draws, on the green of a raw picture of black and white areas: make their
// light even, find threshold and modes in the histogram, and make the picture pseudo-binary. The lens is as soft as the
// blur that then brings it nearest to the picture. All images are grey, most of signed 16-bit codes, and are read
// whole. The functions throw std::runtime_error for images of another kind.

namespace Orv::LensSoftness {

// The green at each site of a part of a mosaic, less the black level, but at least 0. Where a site has another colour,
// it is estimated from the green around it, along edges and not across. At the edges of the part, red and blue may pass
// for green: one site deep, and two in X-Trans mosaics. Parts of X-Trans mosaics must start at columns and rows that
// are multiples of 3. Also throws for a part whose corner lies outside the image.
template <int Variant>
std::shared_ptr<const ORVImageLocal> ExtractGreenChannel(const ORVImage& inputImage, const Rect& imageROI,
                                                         short blackLevel,
                                                         std::variant<BayerLayout, XtransLayout> layout);

// The plane a * (x - centre.x) + b * (y - centre.y) + c that fits best to all codes above a threshold, as (a, b, c),
// and the picture's centre. It is 0 everywhere where these pixels are fewer than three or lie on one line. Throws when
// their number is another than the caller's.
template <int Variant>
std::tuple<Eigen::Matrix<float, 3, 1>, VecBase2D_T<float, Orv::Details::PointTag>> FitPlaneToImage(
    const ORVImage& image, int threshold, int numValidPixels);
// Divides the picture by that plane, so that the light is as even as at its centre. Unless the plane is above 0
// there, the picture stays as it is.
template <int Variant>
std::shared_ptr<const ORVImage> CompensateIllumination(const ORVImage& image, int threshold, int numValidPixels);

// Counts the codes inside a rectangle: entry i of the integer table gets the number of pixels with code i. The float
// table gets the means of seven neighbouring counts. The caller makes both tables, of 32768 entries.
template <int Variant>
void ComputeHistograms(const ORVImage& image, const Rect& rect, Lut& histogram, Lut& histogramSmooth);

struct ThresholdAndModes {
  std::int16_t threshold;
  std::int16_t unused;
  std::int16_t lowMode;   // for codes up to the threshold
  std::int16_t highMode;  // for those above
};
// A float picture of two values. Areas of the lower value into which no square of 5 x 5 pixels fits get the higher one.
template <int Variant>
std::shared_ptr<ORVImage> ComputePseudoBinary(const ORVImage& grayImage, ThresholdAndModes thresholdAndModes);

// Blurs a float picture down and across with the weights of a pixel and of each of its two neighbours.
template <int Variant>
std::shared_ptr<const ORVImage> BlurImage(const ORVImage& image, const std::array<float, 2>& weights);

// The sum of the squared differences between a picture of codes and the floats that a filter has made.
template <int Variant>
float ComputeImageL2Diff(const ORVImage& originalImage, const ORVImage& imageAfterConv);

extern template EMENDO_API decltype(ExtractGreenChannel<2>) ExtractGreenChannel<2>;
extern template EMENDO_API decltype(FitPlaneToImage<2>) FitPlaneToImage<2>;
extern template EMENDO_API decltype(CompensateIllumination<2>) CompensateIllumination<2>;
extern template EMENDO_API decltype(ComputeHistograms<2>) ComputeHistograms<2>;
extern template EMENDO_API decltype(ComputePseudoBinary<2>) ComputePseudoBinary<2>;
extern template EMENDO_API decltype(BlurImage<2>) BlurImage<2>;
extern template EMENDO_API decltype(ComputeImageL2Diff<2>) ComputeImageL2Diff<2>;

}  // namespace Orv::LensSoftness
