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

using Pix::F16;
using Color = Pix::RGB<F16>;
using Pix::Toolbox::Axis;

template <class Plane>
auto MedianWithRadius(const Plane& plane, TypeSafe::CheckedInt<1, 2> radius) {
  return radius == 1 ? Pix::MakeLink(MedianFilter<1>(plane)) : Pix::MakeLink(MedianFilter<2>(plane));
}

template <class Picture>
auto ApplyMedianFilter(const Picture& picture, int radius) {
  const auto median = [&](const auto& plane) { return MedianWithRadius(plane, radius); };
  return Pix::MakeLink(
      Pix::Zip(median(Pix::Unzip<0>(picture)), median(Pix::Unzip<1>(picture)), median(Pix::Unzip<2>(picture))));
}

// Twice the size along an axis, linear between the pixels.
template <Axis axis, class Source>
auto Double(std::shared_ptr<Source> source, IsHalfPixelShift shift) {
  const bool isShifted = shift != IsHalfPixelShift::No;
  Pix::Margin margin = Pix::Toolbox::Reach<axis>(1);
  if (isShifted) margin.left = margin.top = 0;
  const auto twice = [isShifted](const auto& at) {
    const F16 here = at(), after = Pix::Toolbox::Along<axis>(at, 1);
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

Color AddToAll(const Color& color, const F16& noise) { return Clamp(color + noise, 0.f, kWhite<>); }

// The same as whole numbers, which takes less time. Storing them limits them to white.
Pix::RGB<Pix::I16> AddToCodes(const Color& color, const F16& noise) {
  const F16 limited = Min(F16(65536.f), noise);  // the sum must fit into 32 bits
  const auto add = [&](const F16& value) { return Max(ConvertToInt(value + limited), 0); };
  return {add(color[0]), add(color[1]), add(color[2])};
}

// How much luminance noise a pixel takes: all from a code of 500 on, and 0.4 in black.
F16 WeightInShadows(const Color& color) {
  const F16 sum = color[0] + color[1] + color[2];
  if (All(sum >= 1500.f)) return 1.f;
  const F16 mean = Max(sum / 3.f, 0.f);
  return Select(mean < 500.f, mean * 0.6f * 0.002f + 0.4f, 1.f);
}

Color AddChrominanceNoise(const Color& color, const Color& noise, const ChrominanceNoiseParams& params) {
  const auto& [red, all, blue] = noise;
  return Pix::Clamp<F16>({color[0] + params.weightR * all + params.chromaWeight * red, color[1] + params.weightG * all,
                          color[2] + params.weightB * all + params.chromaWeight * blue},
                         0.f, kWhite<>);
}

Color Desaturate(const Color& color, const FloatTable& saturation) {
  const auto& [r, g, b] = color;
  const F16 factor = saturation(Highest(color));
  return {(r - g) * factor + g, g, (b - g) * factor + g};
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
  const auto luminanceNoise = Pix::Grey<const std::int16_t>(luminanceNoiseMap, outRect);
  // What is not asked for is an empty list.
  std::vector<Pix::FloatLink<3>> chrominanceNoise;
  if (chrominanceNoiseMap) {
    const auto map = Pix::Planes<const std::int16_t>(*chrominanceNoiseMap, chrominanceRect);
    if (chrominanceParams)
      chrominanceNoise.push_back(
          UpscaleNoiseMap(map, chrominanceParams->horizontalShift, chrominanceParams->verticalShift));
  }
  const auto destination = Pix::Planes<std::int16_t>(out, outRect);
  PRECONDITION((chrominanceNoiseMap || !chrominanceParams) && "Missing chrominance noise map.");
  std::vector<std::decay_t<decltype(luminanceNoise)>> vignetting;
  std::optional<FloatTable> noiseCurve, saturation;
  if (vignettingParams) {
    PRECONDITION(vignettingParams->map != nullptr && "Missing vignetting map.");
    vignetting.push_back(Pix::Grey<const std::int16_t>(*vignettingParams->map, vignettingParams->mapRect));
    noiseCurve.emplace(vignettingParams->curve, 32767);
  }
  if (desaturationLut) saturation.emplace(*desaturationLut);
  std::vector<decltype(ApplyMedianFilter(source, 1))> medians;
  if (medianParams) medians.push_back(ApplyMedianFilter(source, medianParams->radius));
  const auto intensities = SampleMasks(masks);

  const float gain = luminanceParams.gain.value_or(1.f);
  // A strength beyond its range may give colours that no code can hold.
  const bool hasCodes = !medianParams || (medianParams->strength >= 0 && medianParams->strength <= 1);
  // Luminance noise alone, the same everywhere: among the other stages it would take half as long again.
  if (hasCodes && intensities.empty() && !vignettingParams && !chrominanceParams && !saturation) {
    const auto layOver = [&](const auto& picture, const auto& smoothen) {
      const auto addNoise = [=, intensity = luminanceParams.intensity](const auto& at) {
        const Color original = smoothen(Plane<0>(at));
        return AddToCodes(original, WeightInShadows(original) * intensity * (Plane<1>(at) * gain));
      };
      Pix::ProcessRegion(Pix::Kernel<F16>(Pix::Zip(picture, luminanceNoise), addNoise), destination);
    };
    if (!medianParams) return layOver(source, [](const Color& color) { return color; });
    // Reading the picture fetches its next rows, which the median will need: also at full strength.
    const auto both = Pix::Zip(source, medians[0]);
    if (medianParams->strength == 1) return layOver(both, [](const auto& colors) { return colors[1]; });
    return layOver(
        both, [strength = medianParams->strength](const auto& colors) { return Lerp(strength, colors[0], colors[1]); });
  }

  enum { kPicture, kMedian, kLuminanceNoise, kVignetting, kChrominanceNoise };
  const auto input =
      Pix::Zip(source, Pix::Zip(medians), luminanceNoise, Pix::Zip(vignetting), Pix::Zip(chrominanceNoise));
  // Inlined: called for each batch, it would take a sixth longer.
  const auto addNoise = [=, &intensities](const auto& at) __attribute__((always_inline)) {
    Color original = Plane<kPicture>(at);
    if (medianParams) original = Lerp(medianParams->strength, original, Plane<kMedian>(at)(0));
    F16 intensity = luminanceParams.intensity;
    for (const auto& [mask, ownIntensity] : intensities) intensity = Lerp(mask(at), intensity, ownIntensity);
    F16 noise = Plane<kLuminanceNoise>(at) * gain;
    if (vignettingParams) {
      const FloatTable& curve = *noiseCurve;
      const F16& green = original[1];
      noise = noise * curve(green) / curve(vignettingParams->amplitude * green / Plane<kVignetting>(at)(0));
    }
    Color color = AddToAll(original, WeightInShadows(original) * intensity * noise);
    if (chrominanceParams) color = AddChrominanceNoise(color, Plane<kChrominanceNoise>(at)(0), *chrominanceParams);
    return saturation ? Desaturate(color, *saturation) : color;
  };
  Pix::ProcessRegion(Pix::Kernel<F16>(input, addNoise), destination);
}

template <int Variant>
Lut ComputeDesaturationLut_throws(float amount, const std::vector<float>& noiseCurve) {
  constexpr std::size_t kTCExtensionSize = 32769;  // one entry for each code, and the last once more
  PRECONDITION(noiseCurve.size() == kTCExtensionSize && "Invalid noise curve size");
  Lut table(kSampleType32f, kTCExtensionSize, Lut::kLutInitNone);
  auto* const saturation = table.BufferAs<float>();
  const float scale = 1 / amount;
  for (std::size_t code = 0; code + 1 < kTCExtensionSize; ++code) {
    const float ratio = float(code) / noiseCurve[code] * scale;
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
  Rect rect = Pix::InputFor(outputRect,
                            [&](const auto& input) { return UpscaleNoiseMap(input, horizontalShift, verticalShift); });
  rect.Clip(boundsRect);
  return rect;
}

template EMENDO_API decltype(ApplyNoiseMapsAndDesaturate_throws<2>) ApplyNoiseMapsAndDesaturate_throws<2>;
template EMENDO_API decltype(ComputeDesaturationLut_throws<2>) ComputeDesaturationLut_throws<2>;
template EMENDO_API decltype(GetInputROI_throws<2>) GetInputROI_throws<2>;
template EMENDO_API decltype(GetInputROIForUpscalingChrominanceNoiseMap_throws<2>)
    GetInputROIForUpscalingChrominanceNoiseMap_throws<2>;

}  // namespace Orv::AddNoise
