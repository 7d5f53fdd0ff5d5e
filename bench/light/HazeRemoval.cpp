/*
 * Measures the steps of haze removal one by one: air light, dark channel, guided filters,
 * luminance decay and the final correction. Several steps need a dark channel as input; they take
 * it from a cache that the first of them fills, so that later calls measure their own step alone.
 * Results that do not fit the bench's RGB output go into static images or are dropped.
 */
#include "Emendo/HazeRemoval.h"

#include <memory>

#include "Bench.h"
#include "Images.h"
#include "OrvFramework/ThreadPool.h"

namespace {

using namespace Orv::HazeRemoval;

constexpr std::array<float, 3> kAirLight{0.8f, 0.85f, 0.9f};

ORVImage Grey(const ORVImage& model, Orv::SampleType type) { return MakeGrey(model.GetValidRect(), type); }

void FindDarkChannel(const ORVImage& picture, int radius, const Orv::Rect& rect, ORVImage& darkChannel) {
  ComputeNormalizedDarkChannel_throws<2>(picture, picture.GetValidRect(), kAirLight, radius, darkChannel, rect);
}
// Holds the dark channel of the first picture asked for, at radius 2. A width of 0 marks it as not
// made yet; later calls return it whatever picture they pass.
const ORVImage& GetDarkChannel(const ORVImage& picture) {
  static ORVImage darkChannel;
  // The assignment yields the static image itself, so it gets its size first and is then filled in
  // place.
  if (darkChannel.GetWidth() == 0)
    FindDarkChannel(picture, 2, picture.GetValidRect(), darkChannel = Grey(picture, Orv::kSampleType16s));
  return darkChannel;
}

void EstimateAirLight(const ORVImage& picture, ORVImage&) { EstimateAirLight_throws<2>(picture); }

Bench::Correction DarkChannel(int radius) {
  return [radius](const ORVImage& picture, const Orv::Rect& rect, ORVImage&) {
    // The result is a single grey plane, so it does not go into the bench's three-plane output.
    static ORVImage output = Grey(picture, Orv::kSampleType16s);
    FindDarkChannel(picture, radius, rect, output);
  };
}

Bench::WholeCorrection PartialFilter(int scales) {
  return [scales](const ORVImage& picture, ORVImage&) {
    // Shared by the benches of all three scales, since their callables have one body. Both keep
    // the full size of the picture at any scale.
    static ORVImage a = Grey(picture, Orv::kSampleType32f), b = Grey(picture, Orv::kSampleType32f);
    ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, GetDarkChannel(picture), scales, a, b);
  };
}

Bench::Correction ApproximateFilter(int scales) {
  return [scales](const ORVImage& picture, const Orv::Rect& rect, ORVImage&) {
    static ORVImage output = Grey(picture, Orv::kSampleType32f);
    static const ORVImage coarse = Grey(picture, Orv::kSampleType32f);
    // Each scale halves the sides: at 3, a picture of 6000 x 4000 has coarse maps of 750 x 500.
    // The image passed for both maps is larger, and this rectangle marks the part that counts.
    const Orv::Rect all = picture.GetValidRect(), small(0, 0, all.GetWidth() >> scales, all.GetHeight() >> scales);
    ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, GetDarkChannel(picture), all, coarse, coarse, small,
                                                     scales, output, rect);
  };
}

Bench::WholeCorrection LuminanceDecay(int threads) {
  // The pool is made along with the bench, so starting its threads is no part of a call. A shared
  // pointer lets the callable be copied while all copies use one pool.
  return [pool = std::make_shared<Orv::ThreadPool>(threads)](const ORVImage& picture, ORVImage&) {
    // Set in each call, as the benches with other thread counts set their own. Only a raw pointer
    // is handed over; the callable keeps the pool alive.
    Orv::ThreadPool::SetExecutionThreadPool(pool.get());
    EstimateLuminanceDecay_throws<2>(picture, GetDarkChannel(picture), kAirLight);
  };
}

void RemoveHaze(const ORVImage& picture, const Orv::Rect& rect, ORVImage& output) {
  static ORVImage haze;
  // Filled once, with the same haze everywhere, so that the correction can run without the steps
  // before it.
  if (haze.GetWidth() == 0) {
    haze = Grey(picture, Orv::kSampleType32f);
    Fill(haze, [](int, int, int) { return 0.5f; });
  }
  ApplyHazeRemoval_throws<2>({}, picture, output, haze, kAirLight, 80, 1.2f, rect);
}

// Adds the common prefix, sample type and layout, which leaves name and callable to the table. The
// constructor is a template so that callables with and without a rectangle reach the base as they
// are.
struct HazeBench : Bench {
  template <class Correction>
  HazeBench(const std::string& name, Correction correction)
      : Bench("HazeRemoval::" + name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, std::move(correction)) {}
};

const HazeBench benches[] = {
    {"EstimateAirLight_throws", EstimateAirLight},
    {"ComputeNormalizedDarkChannel_throws, radius 2", DarkChannel(2)},
    {"Apply...GuidedFilter_throws, partial, scales 0", PartialFilter(0)},
    {"Apply...GuidedFilter_throws, partial, scales 3", PartialFilter(3)},
    {"Apply...GuidedFilter_throws, partial, scales 6", PartialFilter(6)},
    {"Apply...GuidedFilter_throws, approximate, scales 3", ApproximateFilter(3)},
    {"EstimateLuminanceDecay_throws, 1 thread", LuminanceDecay(1)},
    {"EstimateLuminanceDecay_throws, 2 threads", LuminanceDecay(2)},
    {"EstimateLuminanceDecay_throws, 4 threads", LuminanceDecay(4)},
    {"EstimateLuminanceDecay_throws, 8 threads", LuminanceDecay(8)},
    {"ApplyHazeRemoval_throws", RemoveHaze},
};

}  // namespace
