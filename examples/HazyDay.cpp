/*
 * Draws a hazy scene and takes the haze away again, knowing only the hazy picture. Each step feeds
 * the next: the colour of the haze, the dark channel, its refinement to an amount of haze per
 * pixel, the decay, and at last the removal.
 */
#include <array>

#include "Emendo/HazeRemoval.h"
#include "OrvFramework/PixelData.h"
#include "Pictures.h"
#include "TestPicture.h"

namespace {

constexpr std::array kAirLight{0.86f, 0.89f, 0.93f};

// The scene without the chart below it, whose white patches would pass for haze.
ORVImage MakeHazyScene(const Orv::Size& size) {
  ORVImage picture = MakeTestPicture(size);
  AddHaze(picture, kAirLight);
  // Keeps the upper 7/8: of 4000 rows, 3500 remain.
  return Orv::WrapPixelDataInORVImage(*picture.GetSubPixelData({0, 0, size.GetWidth(), size.GetHeight() * 7 / 8}));
}

void MakeHazy(const ORVImage& picture, ORVImage& hazy) {
  // Only the picture's size counts, not what it shows. The scene is drawn in the first call and
  // reused, so all calls must ask for the same size.
  static const ORVImage scene = MakeHazyScene(picture.GetSize());
  hazy = scene;
}

void ClearHaze(const ORVImage& picture, ORVImage& clear) {
  using namespace Orv::HazeRemoval;
  ORVImage hazy;
  MakeHazy(picture, hazy);
  const Orv::Rect all = hazy.GetValidRect();

  // Estimated from the pixels, without a look at kAirLight.
  const std::array<float, 3> airLight = EstimateAirLight_throws<2>(hazy);
  ORVImage darkChannel = MakeGrey(all);
  ComputeNormalizedDarkChannel_throws<2>(hazy, all, airLight, 2, darkChannel, all);
  ORVImage a = MakeGrey(all, Orv::kSampleType32f), b = MakeGrey(all, Orv::kSampleType32f),
           haze = MakeGrey(all, Orv::kSampleType32f);
  // The first filter fills both float images, and the second reads them to make the haze.
  ApplyPartialMultiscaleGuidedFilter_throws<2>(hazy, darkChannel, 3, a, b);
  ApplyApproximateMultiscaleGuidedFilter_throws<2>(hazy, a, b, all, haze, all);

  const float decay = EstimateLuminanceDecay_throws<2>(hazy, darkChannel, airLight);
  // Made anew because the scene is lower than the picture that was passed in.
  clear = MakeColour(all);
  ApplyHazeRemoval_throws<2>({}, hazy, clear, haze, airLight, 100, decay, all);
}

const Picture pictures[] = {{"hazy", "", "what can be seen of the lake on a hazy day", MakeHazy},
                            {"hazy-cleared", "HazeRemoval.h", "the same with the haze taken away", ClearHaze}};

}  // namespace
