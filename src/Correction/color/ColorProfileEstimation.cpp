/*
 * Measures the mean colour and the standard deviation of a patch that a matrix maps into a
 * picture. For each pixel of the patch rectangle, the kernel finds its place in the picture and
 * interpolates there. The sink adds the samples to running sums, from which both results follow
 * without a second pass.
 */
#include "Emendo/ColorProfileEstimation.h"

#include <algorithm>
#include <cmath>

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Interpolate.h"
#include "pix/Run.h"

namespace Orv::ColorProfileEstimation {

namespace {

// In double precision: with less, a flat patch would seem to be noisy.
struct Statistics {
  double sum = 0, sumOfSquares = 0;

  void Add(float sample) {
    // Samples below zero count as zero.
    const double value = std::max(sample, 0.f);
    sum += value;
    sumOfSquares += value * value;
  }
  float Mean(double count) const { return float(sum / count); }
  float Deviation(double count) const {
    const double mean = sum / count;
    // Samples 1 and 3 give a mean of 2 and a variance of 10 / 2 - 4 = 1. Rounding can push the
    // variance of a flat patch slightly below 0, which must not reach the root.
    return float(std::sqrt(std::max(sumOfSquares / count - mean * mean, 0.0)));
  }
};

}  // namespace

template <int Variant>
std::array<TripletRGB, 2> EstimateMeanRGBAndStDev_throws(const ORVImage& image, const Matrix33<float>& matrix,
                                                         const Rect& patch) {
  using Pix::F8;
  const auto source = Pix::Planes<const std::int16_t>(image, image.GetValidRect());
  const auto samples = Pix::Kernel<F8>(Pix::Interpolate<Pix::Cubic>(source), [&](const auto& at) {
    // The position is homogeneous, so a perspective matrix needs the division by w.
    const auto [u, v, w] = matrix * Pix::RGB<F8>{at.x(), at.y(), 1.f};
    return at()(u / w, v / w);
  });

  std::array<Statistics, 3> channels;
  std::int64_t numPixelsInROI = 0;
  const Pix::Region region = Pix::ToRegion(patch);
  const auto measure = Pix::Sink<float>(region, [&](const auto& at) {
    const auto [r, g, b] = at();
    if (!std::isfinite(r + g + b)) return;  // the matrix sends this pixel to infinity
    channels[0].Add(r), channels[1].Add(g), channels[2].Add(b);
    ++numPixelsInROI;
  });
  Pix::ProcessRegion(samples, measure);
  // Comes before the statistics, which divide by this count.
  CONDITION(numPixelsInROI > 0 && "Patch ROI has no pixels");

  const auto& [r, g, b] = channels;
  const auto n = double(numPixelsInROI);
  return {{{r.Mean(n), g.Mean(n), b.Mean(n)}, {r.Deviation(n), g.Deviation(n), b.Deviation(n)}}};
}

template EMENDO_API decltype(EstimateMeanRGBAndStDev_throws<2>) EstimateMeanRGBAndStDev_throws<2>;

}  // namespace Orv::ColorProfileEstimation
