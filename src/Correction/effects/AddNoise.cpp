/*
 * Adds luminance noise to a colour picture and, where asked for, chrominance noise, with an
 * optional median filter before and an optional desaturation after them. Each step hands its
 * result to a function that it is given, and the innermost one draws the picture, so the steps
 * keep their own types down to the end. The noise is read from maps, of which the chrominance map
 * is first doubled in size. The input rectangles for the median and for the doubling are found by
 * building the same filters, so they follow when the margins change.
 */
#include "Emendo/AddNoise.h"

#include "Emendo/CheckedValue.h"
#include "effects/Median.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Link.h"
#include "pix/Ruler.h"
#include "pix/Run.h"
#include "pix/toolbox/Axis.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"
#include "shared/MaskSampling.h"

namespace Orv::AddNoise {

namespace {

using Pix::F16, Pix::FloatLink, Pix::MakeLink;
using Color = Pix::RGB<F16>;
using Pix::Toolbox::Axis;

template <class Plane>
auto MedianWithRadius(const Plane& plane, TypeSafe::CheckedInt<1, 2> radius) {
  // The two filters differ in type, and a link gives both the same one.
  return radius == 1 ? Pix::MakeLink(MedianFilter<1>(plane)) : Pix::MakeLink(MedianFilter<2>(plane));
}

// Passes on the picture as it is, its median, or what lies between. Each has a type of its own: behind a common one,
// luminance noise alone would take longer.
template <class Picture, class Next>
void ApplyMedianFilter(const Picture& picture, const std::optional<MedianFilterParams>& params, const Next& next) {
  if (!params) return next(picture);
  const auto [r, g, b] = Pix::EachPlane(picture);
  const int radius = params->radius;
  const auto median = Pix::Zip(MedianWithRadius(r, radius), MedianWithRadius(g, radius), MedianWithRadius(b, radius));
  // At full strength the original has no share in the result, so it needn't be mixed in.
  if (params->strength == 1) return next(median);
  next(Pix::Kernel<F16>(Pix::Zip(picture, median), [strength = params->strength](const auto& at) {
    const auto [color, smoothed] = at();
    return Lerp(strength, color, smoothed);
  }));
}

// Twice the size along an axis, linear between the pixels.
template <Axis axis, class Source>
auto Double(std::shared_ptr<Source> source, IsHalfPixelShift shift) {
  const bool isShifted = shift != IsHalfPixelShift::No;
  Pix::Margin margin = Pix::Toolbox::Reach<axis>(1);
  // A shifted pair lies between this pixel and the next, so nothing before it is read.
  if (isShifted) margin.left = margin.top = 0;
  const auto twice = [isShifted](const auto& at) {
    const F16 here = at(), after = Pix::Toolbox::Along<axis>(at, 1);
    // With 0, 100 and 200 around a pixel of 100, the pair is 75 and 125, or 125 and 175 when
    // shifted.
    const F16 between = here * 0.75f + after * 0.25f;
    const auto pair = [](const F16& first, const F16& second) {
      if constexpr (axis == Axis::kVertical)
        return Pix::Group<F16, 1, 2>{{{first}, {second}}};
      else
        return Pix::Group<F16, 2, 1>{{{first, second}}};
    };
    if (isShifted) return pair(between, here * 0.25f + after * 0.75f);
    return pair(Pix::Toolbox::Along<axis>(at, -1) * 0.25f + here * 0.75f, between);
  };
  return Pix::Ungroup(
      Pix::Kernel<F16, {.margin = Pix::Toolbox::Reach<axis>(1)}>(std::move(source), Pix::PerPlane(twice), margin));
}

template <class Source>
auto UpscaleNoiseMap(const Source& map, IsHalfPixelShift horizontalShift, IsHalfPixelShift verticalShift) {
  return Pix::MakeLink(Double<Axis::kHorizontal>(Double<Axis::kVertical>(map, verticalShift), horizontalShift));
}

// How much luminance noise a pixel takes: 0.4 in black, and all from some code on.
F16 WeightInShadows(const Color& color) {
  constexpr float kAll = 500;
  const F16 sum = color[0] + color[1] + color[2];
  // The shortcut needs the whole batch to be bright; it compares the sum and so spares the
  // division.
  if (All(sum >= 3 * kAll)) return 1.f;
  // Negative codes count as black. A mean of 250 gives 250 * 0.6 / 500 + 0.4 = 0.7, and the weight
  // reaches 1 at kAll without a step.
  const F16 mean = Max(sum / 3.f, 0.f);
  return Select(mean < kAll, mean * 0.6f * (1 / kAll) + 0.4f, 1.f);
}

Color AddLuminanceNoise(const Color& color, const F16& noise, const F16& intensity) {
  return Clamp(color + WeightInShadows(color) * intensity * noise, 0.f, kWhite<>);
}

Color AddChrominanceNoise(const Color& color, const Color& noise, const ChrominanceNoiseParams& params) {
  // The middle plane goes into all three channels, each with its own weight. The other two are
  // added to red and blue alone, so green gets only the common part.
  const auto& [red, all, blue] = noise;
  return Pix::Clamp<F16>({color[0] + params.weightR * all + params.chromaWeight * red, color[1] + params.weightG * all,
                          color[2] + params.weightB * all + params.chromaWeight * blue},
                         0.f, kWhite<>);
}

Color Desaturate(const Color& color, const FloatTable& saturation) {
  const auto& [r, g, b] = color;
  // The brightest channel decides. A factor of 1 keeps the colour and 0 leaves the grey of its
  // green: 300, 200, 100 becomes 250, 200, 150 at 0.5.
  const F16 factor = saturation(Highest(color));
  return {Lerp(factor, g, r), g, Lerp(factor, g, b)};
}

}  // namespace

template <int Variant>
void ApplyNoiseMapsAndDesaturate_throws(const ORVImage& in, const std::optional<MedianFilterParams>& medianParams,
                                        const ORVImage& luminanceNoiseMap, const LuminanceNoiseParams& luminanceParams,
                                        const std::optional<VignettingAmplParams>& vignettingParams,
                                        const ORVImage* chrominanceNoiseMap,
                                        const std::optional<ChrominanceNoiseParams>& chrominanceParams,
                                        const std::optional<Lut>& desaturationLut,
                                        const std::vector<MaskWithParams<float>>& masks, const Rect& inRect,
                                        const Rect& chrominanceRect, const Rect& outRect, ORVImage& out) {
  const auto source = Pix::Planes<const std::int16_t>(in, inRect);
  // This map is read at the coordinates of the output and has to cover outRect, while the other
  // two maps come with rectangles of their own.
  const auto luminanceNoise = Pix::Grey<const std::int16_t>(luminanceNoiseMap, outRect);
  std::vector<FloatLink<3>> chrominanceNoise;  // one, or none
  if (chrominanceNoiseMap) {
    const auto map = Pix::Planes<const std::int16_t>(*chrominanceNoiseMap, chrominanceRect);
    if (chrominanceParams)
      chrominanceNoise = {UpscaleNoiseMap(map, chrominanceParams->horizontalShift, chrominanceParams->verticalShift)};
  }
  const auto destination = Pix::Planes<std::int16_t>(out, outRect);
  // Parameters without a map are refused, but a map without parameters is simply not used.
  PRECONDITION((chrominanceNoiseMap || !chrominanceParams) && "Missing chrominance noise map.");
  auto vignetting = luminanceNoise;  // stands in for a map that isn't read
  std::optional<FloatTable> noiseCurve, saturation;
  if (vignettingParams) {
    PRECONDITION(vignettingParams->map != nullptr && "Missing vignetting map.");
    vignetting = Pix::Grey<const std::int16_t>(*vignettingParams->map, vignettingParams->mapRect);
    noiseCurve.emplace(vignettingParams->curve, 32767);
  }
  if (desaturationLut) saturation.emplace(*desaturationLut);
  const auto intensities = SampleMasks(masks);
  // The gain belongs to the map and is applied before the vignetting; the intensity comes after it
  // and can be changed by masks.
  const float gain = luminanceParams.gain.value_or(1.f), intensity = luminanceParams.intensity;

  ApplyMedianFilter(source, medianParams, [&](const auto& original) {
    const auto addLuminanceNoise = [&](const auto& next) {
      if (!vignettingParams && intensities.empty())  // the same everywhere, which is far quicker
        return next(Pix::Kernel<F16>(Pix::Zip(original, luminanceNoise), [=](const auto& at) {
          return AddLuminanceNoise(Plane<0>(at), Plane<1>(at) * gain, intensity);
        }));
      // The intensities can be held by reference, because the picture is drawn inside next, before
      // they go out of scope.
      next(Pix::Kernel<F16>(Pix::Zip(original, luminanceNoise, vignetting), [=, &intensities](const auto& at) {
        const Color color = Plane<0>(at);
        F16 noise = Plane<1>(at) * gain, local = intensity;
        if (vignettingParams) {
          const FloatTable& curve = *noiseCurve;
          const float amplitude = vignettingParams->amplitude;
          // Map over amplitude is the factor by which a pixel was brightened, and dividing green
          // by it gives the code before that. With an amplitude of 4096 and a map of 8192, a green
          // of 600 is looked up at 300.
          const F16 map = Plane<2>(at), before = curve(amplitude * color[1] / map);
          // Without green both are 0 on a sensor's curve, and their ratio is that of all dark codes. The map is 0 where
          // green was below 0.
          const F16 inBlack = noise * Select(map > 0.f, map / amplitude, 1.f);
          // The noise grows as the curve does between the two codes: from 20 at 300 to 30 at 600
          // makes it 1.5 times as strong.
          noise = Select(before > 0.f, noise * curve(color[1]) / before, inBlack);
        }
        // The order of the masks counts, as each one moves the result of those before towards its
        // own value. From 1, a mask of 0.5 with a value of 3 gives 2, and a full mask after it
        // would replace that.
        for (const auto& [mask, own] : intensities) local = Lerp(mask(at), local, own);
        return AddLuminanceNoise(color, noise, local);
      }));
    };
    addLuminanceNoise([&](const auto& noisy) {
      // With nothing left to do, the noisy picture is drawn directly, without a link in between.
      if (!chrominanceParams && !saturation) return Pix::ProcessRegion(noisy, destination);
      const auto inputs = Pix::Zip(MakeLink(noisy), Pix::Zip(chrominanceNoise));
      const auto finished = Pix::Kernel<F16>(inputs, [=](const auto& at) {
        Color color = Plane<0>(at);
        // The list of chrominance noise is empty without these parameters, so its first entry may
        // be read only here.
        if (chrominanceParams) color = AddChrominanceNoise(color, Plane<1>(at)(0), *chrominanceParams);
        // Desaturation comes last and so weakens the colour of the noise as well.
        return saturation ? Desaturate(color, *saturation) : color;
      });
      Pix::ProcessRegion(finished, destination);
    });
  });
}

// Builds the table that Desaturate reads: the ratio of a code to its noise, over the amount, up to
// 1. With an amount of 4 and a noise of 50, code 100 gets 100 / 50 / 4 = 0.5, and code 200 would
// get 1.
template <int Variant>
Lut ComputeDesaturationLut_throws(float amount, const std::vector<float>& noiseCurve) {
  constexpr std::size_t kTCExtensionSize = 32769;  // one entry for each code, and the last once more
  PRECONDITION(noiseCurve.size() == kTCExtensionSize && "Invalid noise curve size");
  Lut table(kSampleType32f, kTCExtensionSize, Lut::kLutInitNone);
  auto* const saturation = table.BufferAs<float>();
  const float scale = 1 / amount;
  for (std::size_t code = 0; code + 1 < kTCExtensionSize; ++code) {
    const float ratio = float(code) / (noiseCurve[code] + 0.f) * scale;  // + 0 makes -0 a 0, which keeps colours
    // Not a number compares as false and becomes 1. This covers code 0 without noise, which is 0 /
    // 0, and code 0 with an amount of 0.
    saturation[code] = ratio < 1 ? ratio : 1;
  }
  saturation[kTCExtensionSize - 1] = saturation[kTCExtensionSize - 2];
  return table;
}

template <int Variant>
Rect GetInputROI_throws(const Rect& outputRect, int radius) {
  return Pix::InputFor(outputRect, [&](const auto& input) { return MedianWithRadius(input, radius); });
}

template <int Variant>
Rect GetInputROIForUpscalingChrominanceNoiseMap_throws(const Rect& outputRect, const Rect& boundsRect,
                                                       IsHalfPixelShift horizontalShift,
                                                       IsHalfPixelShift verticalShift) {
  // The shifts have to be those used for drawing, since they decide whether pixels before the
  // first one are needed.
  Rect rect = Pix::InputFor(outputRect,
                            [&](const auto& input) { return UpscaleNoiseMap(input, horizontalShift, verticalShift); });
  // The doubling also asks for neighbours past the edge of the map, which are cut off here.
  rect.Clip(boundsRect);
  return rect;
}

// The type is taken from the template itself, so these lines follow when its parameters change.
template EMENDO_API decltype(ApplyNoiseMapsAndDesaturate_throws<2>) ApplyNoiseMapsAndDesaturate_throws<2>;
template EMENDO_API decltype(ComputeDesaturationLut_throws<2>) ComputeDesaturationLut_throws<2>;
template EMENDO_API decltype(GetInputROI_throws<2>) GetInputROI_throws<2>;
template EMENDO_API decltype(GetInputROIForUpscalingChrominanceNoiseMap_throws<2>)
    GetInputROIForUpscalingChrominanceNoiseMap_throws<2>;

}  // namespace Orv::AddNoise
