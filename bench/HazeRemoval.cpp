/*
 * Times the steps of haze removal one by one, then the final correction, on 16-bit planar RGB
 * pictures. Several steps need a dark channel as input, which DarkChannel computes once and keeps
 * for them all. The helpers hold their images and thread pools in static objects, so making these
 * falls into the first run and later runs time the step itself. Most results go to such static
 * images, and only the last benchmark writes to the output that Bench provides.
 */
#include "Emendo/HazeRemoval.h"

#include "Bench.h"
#include "OrvFramework/ThreadPool.h"

namespace {

using namespace Orv::HazeRemoval;

constexpr std::array<float, 3> kAirLight{0.8f, 0.85f, 0.9f};

ORVImage Grey(const ORVImage& model, Orv::SampleType type, int halvings = 0) {
  ORVImage image;
  ORVImage_Create(&image, model.GetWidth() >> halvings, model.GetHeight() >> halvings, type, Orv::kSampleLayoutY);
  return image;
}

// The static is computed from the first picture passed in, and later arguments are ignored. That
// holds only while the callers' pictures share one size and content, as they do here: MakePicture
// starts from the same seed, and HazeBench fixes the type and layout.
const ORVImage& DarkChannel(const ORVImage& picture) {
  static const ORVImage darkChannel = [&] {
    ORVImage image = Grey(picture, Orv::kSampleType16s);
    ComputeNormalizedDarkChannel_throws<2>(picture, picture.GetValidRect(), kAirLight, 2, image,
                                           picture.GetValidRect());
    return image;
  }();
  return darkChannel;
}

// All scales from 0 to 6 write to the same two images, which works because they have the full size
// of the picture whatever the scale.
void ApplyPartialFilter(const ORVImage& picture, int scales) {
  static ORVImage a = Grey(picture, Orv::kSampleType32f), b = Grey(picture, Orv::kSampleType32f);
  ApplyPartialMultiscaleGuidedFilter_throws<2>(picture, DarkChannel(picture), scales, a, b);
}

void ApplyApproximateFilter(const ORVImage& picture, int scales) {
  static ORVImage output = Grey(picture, Orv::kSampleType32f);
  static const ORVImage coarse = Grey(picture, Orv::kSampleType32f);
  // The coarse image has full size so that one static serves each number of scales, and only the
  // corner named by this rectangle is meant for the filter. Each scale halves it, rounding down:
  // 6000 x 4000 becomes 750 x 500 for 3 scales and 93 x 62 for 6.
  const Orv::Rect all = picture.GetValidRect(), small(0, 0, all.GetWidth() >> scales, all.GetHeight() >> scales);
  ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, DarkChannel(picture), all, coarse, coarse, small, scales,
                                                   output, all);
}

void EstimateDecay(const ORVImage& picture, int threads) {
  // The index is the number of threads, so nine places take 0 to 8, and a larger number needs a
  // larger array. The pools are static because SetExecutionThreadPool gets a bare pointer, which
  // must stay valid after this function returns.
  static std::array<std::unique_ptr<Orv::ThreadPool>, 9> pools;
  if (!pools[threads]) pools[threads] = std::make_unique<Orv::ThreadPool>(threads);
  Orv::ThreadPool::SetExecutionThreadPool(pools[threads].get());
  EstimateLuminanceDecay_throws<2>(picture, DarkChannel(picture), kAirLight);
}

// Fixes the sample type and layout for the whole list, which the single picture kept by
// DarkChannel relies on.
struct HazeBench : Bench {
  HazeBench(const std::string& name, Correction correction)
      : Bench(name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar, std::move(correction)) {}
};

const HazeBench benches[] = {
    {"EstimateAirLight_throws", [](const ORVImage& picture, ORVImage&) { EstimateAirLight_throws<2>(picture); }},
    {"ComputeNormalizedDarkChannel_throws, radius 0",
     [](const ORVImage& picture, ORVImage&) {
       static ORVImage output = Grey(picture, Orv::kSampleType16s);
       ComputeNormalizedDarkChannel_throws<2>(picture, picture.GetValidRect(), kAirLight, 0, output,
                                              picture.GetValidRect());
     }},
    {"ComputeNormalizedDarkChannel_throws, radius 2",
     [](const ORVImage& picture, ORVImage&) {
       static ORVImage output = Grey(picture, Orv::kSampleType16s);
       ComputeNormalizedDarkChannel_throws<2>(picture, picture.GetValidRect(), kAirLight, 2, output,
                                              picture.GetValidRect());
     }},
    {"ApplyApproximateMultiscaleGuidedFilter_throws, given",
     [](const ORVImage& picture, ORVImage&) {
       static ORVImage output = Grey(picture, Orv::kSampleType32f);
       // One image stands in for both coefficients. It has the size of the picture, so this call
       // passes neither a number of scales nor a smaller rectangle.
       static const ORVImage a = Grey(picture, Orv::kSampleType32f);
       ApplyApproximateMultiscaleGuidedFilter_throws<2>(picture, a, a, picture.GetValidRect(), output,
                                                        picture.GetValidRect());
     }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 0",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 0); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 1",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 1); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 2",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 2); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 3",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 3); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 4",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 4); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 5",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 5); }},
    {"ApplyPartialMultiscaleGuidedFilter_throws, scales 6",
     [](const ORVImage& picture, ORVImage&) { ApplyPartialFilter(picture, 6); }},
    {"ApplyApproximateMultiscaleGuidedFilter_throws, scales 1",
     [](const ORVImage& picture, ORVImage&) { ApplyApproximateFilter(picture, 1); }},
    {"ApplyApproximateMultiscaleGuidedFilter_throws, scales 3",
     [](const ORVImage& picture, ORVImage&) { ApplyApproximateFilter(picture, 3); }},
    {"ApplyApproximateMultiscaleGuidedFilter_throws, scales 6",
     [](const ORVImage& picture, ORVImage&) { ApplyApproximateFilter(picture, 6); }},
    {"EstimateLuminanceDecay_throws, 1 thread",
     [](const ORVImage& picture, ORVImage&) { EstimateDecay(picture, 1); }},
    {"EstimateLuminanceDecay_throws, 2 threads",
     [](const ORVImage& picture, ORVImage&) { EstimateDecay(picture, 2); }},
    {"EstimateLuminanceDecay_throws, 4 threads",
     [](const ORVImage& picture, ORVImage&) { EstimateDecay(picture, 4); }},
    {"EstimateLuminanceDecay_throws, 8 threads",
     [](const ORVImage& picture, ORVImage&) { EstimateDecay(picture, 8); }},
    {"ApplyHazeRemoval_throws",
     [](const ORVImage& picture, ORVImage& output) {
       static const ORVImage haze = [&] {
         ORVImage image = Grey(picture, Orv::kSampleType32f);
         auto* const samples = static_cast<float*>(image.GetChannelBufferAddress(0));
         // A row's bytes divided by 4, the size of a float, give its samples with any padding, so
         // the fill covers the whole buffer and not just the visible width.
         std::fill_n(samples, std::size_t(image.GetRowByteSize()) / 4 * image.GetHeight(), 0.5f);
         return image;
       }();
       ApplyHazeRemoval_throws<2>({}, picture, output, haze, kAirLight, 80, 1.2f, picture.GetValidRect());
     }},
};

}  // namespace
