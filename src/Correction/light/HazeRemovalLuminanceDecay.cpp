/*
 * Compares the mean luminance of a picture before and after haze is cleared from it, and returns
 * the ratio of their odds. The picture is cut into full-width bands, one job each, which run on
 * the global thread pool; that pool must exist beforehand. Each job adds to totals of its own, so
 * the threads share nothing that they write. The caller then adds up the totals and divides them
 * by what an all-white picture would give.
 */
#include <algorithm>

#include "Emendo/HazeRemoval.h"
#include "light/HazeModel.h"
#include "light/ThreadPoolJobs.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::HazeRemoval {

namespace {

// Sums in parts of white. Whole numbers have the same sum in any order, so the number of threads does not show.
struct Luminances {
  std::int64_t picture = 0, cleared = 0;
};
// A power of two, so that scaling a float costs no precision. 64 bits then hold the sum of about
// 2^35 white pixels.
constexpr float kPartsOfWhite = 1 << 28;

// Of the pixels of a band before and after clearing, which brightens none of them.
Luminances SumLuminances(const ORVImage& image, const ORVImage& darkChannel, const Rect& band,
                         const std::array<float, 3>& airLight) {
  const auto picture = Pix::Planes<const std::int16_t>(image, band);
  const auto haze = Pix::Grey<const std::int16_t>(darkChannel, band);
  const Color light{airLight[0], airLight[1], airLight[2]};
  const auto luminances = Pix::Kernel<F16>(Pix::Zip(picture, haze), [light](const auto& at) {
    const Color color = kPerCode * Plane<0>(at);
    const F16 luminance = Luminance(color);
    return std::array{luminance, Min(Luminance(Clear(color, Plane<1>(at) * kPerCode, light)), luminance)};
  });

  Luminances sums;
  const Pix::Region region = Pix::ToRegion(band);
  const auto sink = Pix::Sink<float>(region, [&sums](const auto& at) {
    const auto [before, after] = at();
    sums.picture += std::int64_t(before * kPartsOfWhite);
    sums.cleared += std::int64_t(after * kPartsOfWhite);
  });
  Pix::ProcessRegion(luminances, sink);
  return sums;
}

}  // namespace

template <int Variant>
float EstimateLuminanceDecay_throws(const ORVImage& inputImage, const ORVImage& darkChannel,
                                    const std::array<float, 3>& airLight) {
  PRECONDITION(inputImage.GetSampleType() == Orv::kSampleType16s);
  PRECONDITION(darkChannel.GetSampleType() == Orv::kSampleType16s);
  CONDITION(Orv::ThreadPool::ExecutionThreadPool() && "ThreadPool not initialized");
  ThreadPool& pool = *ThreadPool::ExecutionThreadPool();

  const int threads = std::max(1, pool.threadCount), height = inputImage.GetHeight();
  // Rounded up, so that there are no more bands than threads: 10 rows on 4 threads give bands of
  // 3, 3, 3 and 1.
  const int bandHeight = (height + threads - 1) / threads;
  std::vector<std::function<Luminances()>> jobs;
  for (int top = 0; top < height; top += bandHeight) {
    Rect band(0, top, inputImage.GetWidth(), bandHeight);
    if (band.Clip(inputImage.GetValidRect()))
      jobs.push_back([&, band] { return SumLuminances(inputImage, darkChannel, band, airLight); });
  }

  Luminances all;
  for (const Luminances& sums : RunOnThreadPool(pool, jobs)) {
    all.picture += sums.picture;
    all.cleared += sums.cleared;
  }
  // Has to cover the same pixels as the clipped bands, or the means are off.
  const Rect pixels = Rect::FromSize(inputImage.GetSize()).GetIntersection(inputImage.GetValidRect());
  const float white = kPartsOfWhite * float(std::int64_t{pixels.GetWidth()} * pixels.GetHeight());
  const float pictureMean = float(all.picture) / white, clearedMean = float(all.cleared) / white;
  // Without the product, the means leave picture * (1 - cleared) over cleared * (1 - picture): 0.5
  // and 0.25 give 0.375 / 0.125 = 3. The floor of 0.001 keeps the divisor from reaching zero for
  // black or white pictures.
  const float product = clearedMean * pictureMean;
  // Without pixels both are not-a-number, which counts as the least.
  return std::max(0.001f, pictureMean - product) / std::max(0.001f, clearedMean - product);
}

template EMENDO_API decltype(EstimateLuminanceDecay_throws<2>) EstimateLuminanceDecay_throws<2>;

}  // namespace Orv::HazeRemoval
