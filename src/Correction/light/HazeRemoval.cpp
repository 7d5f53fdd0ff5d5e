/*
 * Takes haze out of 16-bit pictures in three passes that build on each other. The first estimates
 * the air light from the whole picture, the second divides the channels by it and keeps the
 * smallest quotient as the share of haze, and the third uses both to restore the scene and blends
 * it in. The second writes 16-bit codes while the third reads floating-point shares, so a
 * conversion such as the guided filter's has to come between them.
 */
#include "Emendo/HazeRemoval.h"

#include "light/HazeModel.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Extremes.h"
#include "shared/Codes.h"
#include "shared/MaskSampling.h"

namespace Orv::HazeRemoval {

namespace {

// The smallest values around each pixel, then the largest of these: what is brighter than its surroundings and smaller
// than the window disappears.
template <int radius, class Source>
auto Open(std::shared_ptr<Source> source) {
  // The order matters: the minimum also widens dark spots, and the maximum then brings them back
  // to their size. Together they read twice the radius around each pixel.
  return Pix::Toolbox::Max2D<radius>(Pix::Toolbox::Min2D<radius>(std::move(source)));
}

// The air light of one channel. Above the knee it rises, to reach white together with the picture: the brightest light
// is no haze.
struct AirLight {
  // For a light of 0.8 the knee is at 0.76, the constant 0.0576 and the slope 0.96. A value of 1
  // then adds 0.24 * 0.24 / (0.96 * 0.24 + 0.0576) = 0.2 and gives exactly 1. The curve leaves the
  // knee level, without a kink.
  explicit AirLight(float light) : level(light) {
    const float below = 1 - light;
    knee = light - below * 0.2f;
    const float range = 1 - knee, square = below * below;
    // A light of 1, which the estimate returns when it finds no usable pixel, would divide by 0.
    // The defaults stay, and with the knee at 1 the level holds for all values up to white.
    if (square == 0) return;
    constant = range * range * (range - below) / square;
    slope = (below + below - range) * range / square;
  }
  F16 operator()(const F16& value) const {
    const auto isBelow = value <= knee;
    if (All(isBelow)) return level;
    const F16 above = value - knee;
    // Both branches are computed for the whole batch, and the rise is dropped where a value is
    // below the knee.
    return Select(isBelow, F16(level), above * above / (slope * above + constant) + level);
  }

  float level, knee, constant = 1, slope = 0;
};

}  // namespace

template <int Variant>
std::array<float, 3> EstimateAirLight_throws(const ORVImage& inputImage) {
  const Rect all = Rect::FromSize(inputImage.GetSize());
  const auto picture = Pix::Planes<const std::int16_t>(inputImage, all);
  ORVImage darkChannel;
  CONDITION(ORVImage_Create(&darkChannel, inputImage.GetSize(), kSampleType16s, kSampleLayoutY));

  const auto darkest =
      Pix::Kernel<Pix::Batch<std::int16_t, 2, 16>>(picture, [](const auto& at) { return Lowest(at()); });
  // A window of 3 x 3 removes single bright pixels, which would otherwise pass for haze. The
  // channels are not divided by the air light here, as it is only about to be found.
  Pix::ProcessRegion(Open<1>(darkest), Pix::Grey<std::int16_t>(darkChannel, all));
  return Details::GetAirLightWhereDarkChannelIsBright<Variant>(inputImage, darkChannel);
}

template <int Variant>
void ComputeNormalizedDarkChannel_throws(const ORVImage& inputImage, const Rect& rect,
                                         const std::array<float, 3>& airLight,
                                         TypeSafe::CheckedInt<0, 1, 2> windowRadius, ORVImage& darkChannel,
                                         const Rect& outputRect) {
  PRECONDITION(darkChannel.GetSize() == inputImage.GetSize() && " bad dark channel size");
  const auto picture = Pix::Planes<const std::int16_t>(inputImage, rect);
  const auto destination = Pix::Grey<std::int16_t>(darkChannel, outputRect);

  // No channel of the air light may be 0. The estimate ensures this with its minimum of one code.
  const std::array factors{1 / airLight[0], 1 / airLight[1], 1 / airLight[2]};
  const auto darkest = Pix::Kernel<Pix::F32, {}, std::int16_t>(picture, [factors](const auto& at) {
    // The division has to come before the minimum, as it can change which channel is lowest: 0.4,
    // 0.6 and 0.7 under an air light of 0.5, 1 and 1 become 0.8, 0.6 and 0.7.
    return Lowest(at() * Pix::RGB<Pix::F32>{factors[0], factors[1], factors[2]});
  });
  switch (windowRadius) {
    case 0:
      return Pix::ProcessRegion(darkest, destination);
    case 1:
      return Pix::ProcessRegion(Open<1>(darkest), destination);
    default:
      // The checked type admits only 0, 1 and 2, so this is a radius of 2.
      return Pix::ProcessRegion(Open<2>(darkest), destination);
  }
}

template <int Variant>
void ApplyHazeRemoval_throws(const std::vector<MaskWithParams<float>>& masks, const ORVImage& inputImage,
                             ORVImage& outputImage, const ORVImage& darkChannel, const std::array<float, 3>& airLight,
                             float dehazingSlider, float luminanceDecay, const Rect& rect) {
  PRECONDITION((0.f <= dehazingSlider && dehazingSlider <= 100.f) && "Out of range correction parameters");
  const auto localChanges = SampleMasks(masks);
  const auto haze = Pix::Grey<const float>(darkChannel, rect);
  const auto picture = Pix::Planes<const std::int16_t>(inputImage, rect);
  const auto destination = Pix::Planes<std::int16_t>(outputImage, rect);

  const std::array lights{AirLight(airLight[0]), AirLight(airLight[1]), AirLight(airLight[2])};
  const auto cleared = Pix::Kernel<F16>(Pix::Zip(picture, haze), [=, &localChanges](const auto& at) {
    const Color color = kPerCode * Plane<0>(at);
    // With a haze of 0.5 and an air light of 0.8, a channel at 0.7 is moved away from the air
    // light by 1 / 0.55 and becomes about 0.62.
    const Color clear = Clear(color, Plane<1>(at), {lights[0](color[0]), lights[1](color[1]), lights[2](color[2])});

    // The change of luminance, which fades out in the brightest quarter. Noise below black has none that could change.
    const F16 luminance = Luminance(PerChannel(color, [](const F16& light) { return Max(light, 0.f); }));
    // One code as the least divisor keeps black from dividing by 0. The highlight runs from 0 at
    // three quarters of white to 1 at white.
    const F16 ratio = Luminance(clear) / Max(luminance, kPerCode), highlight = Highest(color) * 4.f - 3.f;
    // A highlight of 0.5 leaves three quarters of the change: a ratio of 0.6 becomes 0.7.
    const F16 change = Select(highlight > 0.f, (1.f - highlight * highlight) * (ratio - 1.f) + 1.f, ratio);

    // Half of the result keeps the picture's colours.
    const Color bright = PerChannel(0.5f * (change * color + clear), [luminanceDecay](const F16& mean) {
      // Keeps 0 and 1 in place and bends what lies between: a decay of 1 changes nothing, and 2
      // lifts 0.5 to about 0.67.
      return luminanceDecay * mean / ((luminanceDecay - 1.f) * mean + 1.f);
    });
    // Clamped only after the local changes have come in, so that no mask can drive the blend
    // beyond the picture or the cleared result.
    const F16 strength = Clamp(AddLocal(dehazingSlider, localChanges, at), 0.f, 100.f) / 100.f;
    return kWhite<> * Lerp(strength, color, bright);
  });
  Pix::ProcessRegion(cleared, destination);
}

template EMENDO_API decltype(EstimateAirLight_throws<2>) EstimateAirLight_throws<2>;
template EMENDO_API decltype(ComputeNormalizedDarkChannel_throws<2>) ComputeNormalizedDarkChannel_throws<2>;
template EMENDO_API decltype(ApplyHazeRemoval_throws<2>) ApplyHazeRemoval_throws<2>;

}  // namespace Orv::HazeRemoval
