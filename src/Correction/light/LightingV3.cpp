/*
 * Relights a picture in three steps: it computes a tone-mapped luminance, smooths that with an
 * edge-keeping filter, and multiplies each pixel's colour by a gain found from the smoothed value.
 * The steps run in this order because each reads the result of the one before. Two entry points
 * share this sequence and differ in the first and last step: one reads ready-made tables, the
 * other works out the exposure with its masks. Copies of both luminance images go to the caller's
 * lighting mask before the output is written.
 */
#include "Emendo/LightingV3.h"

#include <cmath>

#include "light/LightingV3Exposure.h"
#include "light/LightingV3Gain.h"
#include "shared/Tabulate.h"

namespace Orv::LightingV3 {

namespace {

using RGB = Pix::RGB<F16>;

RGB LookUpChannels(const short* table, const RGB& color) {
  return PerChannel(color, [=](const F16& code) { return LookUp(table, code); });
}

F16 WeightedSum(const std::array<float, 3>& weights, const RGB& color) {
  return weights[0] * color[0] + weights[1] * color[1] + weights[2] * color[2];
}

// What the weighted sums of a picture's channels can be.
template <class Picture>
CodeRange FindSums(const std::array<float, 3>& weights, const Picture& picture) {
  const CodeRange channels[] = {FindCodes(picture.template Part<0>()->GetPlane()),
                                FindCodes(picture.template Part<1>()->GetPlane()),
                                FindCodes(picture.template Part<2>()->GetPlane())};
  // Each channel adds its smallest and largest product. A negative weight swaps the two ends,
  // hence the minimum and maximum: weights 0.5, 0.5 and -0.1 on channels of 0 to 1000 give -100 to
  // 1000. Channels are treated as independent, so the range may be wider than the sums that really
  // occur, but not narrower.
  float low = 0, high = 0;
  for (int i = 0; i < 3; ++i) {
    const float a = weights[i] * float(channels[i].first), b = weights[i] * float(channels[i].last);
    low += std::min(a, b), high += std::max(a, b);
  }
  // One test covers both ends, since the difference is infinite or not-a-number as soon as either
  // of them is.
  if (!std::isfinite(high - low)) return {};
  return {Pix::ToSample<std::int16_t>(low), Pix::ToSample<std::int16_t>(high)};
}

// Where masks add nothing, a function of the exposure depends on the code alone, so that a table can take its place.
template <class Function, class Run>
void RunWithTable(const Exposure& exposure, const Rect& rect, const CodeRange& codes, const Function& function,
                  const Run& run) {
  const auto findGlobal = [&, global = exposure.WithoutMasks()](const F16& code, const auto& at) {
    return function(global, code, at);
  };
  // The choice is made per batch of pixels: a single pixel that a mask changes sends its whole
  // batch through the full function. Both ways agree where the masks add nothing, so no seam shows
  // at a mask's edge.
  const auto runWithGlobal = [&](const auto& readGlobal) {
    run([&](const F16& code, const auto& at) {
      return exposure.IsGlobal(at) ? readGlobal(code, at) : function(exposure, code, at);
    });
  };
  RunWithTables(rect, codes, runWithGlobal, findGlobal);
}

}  // namespace

template <int Variant>
void ComputeLuminanceAndApplyTC_throws(const ORVImage& input, const Rect& rect,
                                       const std::array<float, 3>& luminanceWeights, const int* composedLuminanceLUT,
                                       ORVImage& output) {
  PRECONDITION(composedLuminanceLUT != nullptr && "LUT pointer must not be NULL");
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Grey<std::int16_t>(output, rect);
  // Weighting and tone curve share one pass, so the sum reaches the table without being stored as
  // a whole code first.
  const auto graph = Pix::Kernel<F16>(
      source, [=](const auto& at) { return LookUp(composedLuminanceLUT, WeightedSum(luminanceWeights, at())); });
  Pix::ProcessRegion(graph, destination);
}

template <int Variant>
void ComputeLuminanceWithoutLocalSelectiveTone_throws(const ORVImage& input, const Rect& rect, float exposure,
                                                      const Lut& forwardOutputLUT,
                                                      const std::vector<MaskWithParams<float>>& masks,
                                                      const ApplyData_Pix& applyData, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Grey<std::int16_t>(output, rect);
  const int* const codes = GetEntries<int>(applyData.composedLuminanceLUT, kCodes);
  const Exposure withMasks(exposure, masks, applyData);
  const FloatTable forwardOutput(forwardOutputLUT);

  // Takes the exposure as an argument because it is called both with the masks and with the copy
  // that has none. In the second case the whole chain, from the composed table through the
  // exposure to the output curve, depends on the luminance code alone and can be tabulated.
  const auto expose = [&](const Exposure& exposed, const F16& luminance, const auto& at) {
    return forwardOutput(exposed.Apply(Pix::Convert<float>(LookUp(codes, luminance)), at));
  };
  // Taken from the pixels of this rectangle, so that the range spans the sums looked up below.
  const CodeRange sums = FindSums(applyData.luminanceWeights, *source);
  RunWithTable(withMasks, rect, sums, expose, [&](const auto& exposedLuminance) {
    const auto graph =
        Pix::Kernel<F16>(source, [exposedLuminance, weights = applyData.luminanceWeights](const auto& at) {
          return exposedLuminance(WeightedSum(weights, at()), at);
        });
    Pix::ProcessRegion(graph, destination);
  });
}

template <int Variant>
void ApplyGain_throws(const ORVImage& input, const ORVImage& filtered, const Rect& rect, const float* gainLUT,
                      const short* preGainLUT, const short* postGainLUT, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto smoothed = Pix::Grey<const std::int16_t>(filtered, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  PRECONDITION(gainLUT != nullptr && "LUT pointer must not be NULL");
  const auto graph = Pix::Kernel<F16>(Pix::Zip(source, smoothed), [=](const auto& at) {
    auto [color, luminance] = at();
    // Both channel tables are optional, and a null pointer leaves the colour as it is. The gain
    // table is not, and is checked above.
    if (preGainLUT) color = LookUpChannels(preGainLUT, color);
    // The gain comes from the smoothed luminance, so neighbouring pixels get similar gains and
    // fine detail keeps its contrast. With a gain of 2, a grey of 8192 is simply doubled to 16384,
    // but a grey of 16384 would pass the knee at three quarters of white and ends near 29130
    // instead of clipping.
    color = ApplyGainWithHighlightCompression(color, LookUp(gainLUT, luminance));
    return postGainLUT ? LookUpChannels(postGainLUT, color) : color;
  });
  Pix::ProcessRegion(graph, destination);
}

template <int Variant>
void ComputeGainAndApplyToImage_throws(const ORVImage& input, const ORVImage& filtered, const Rect& rect,
                                       float exposure, const std::vector<MaskWithParams<float>>& masks,
                                       const ApplyData_Pix& applyData, const Lut& backwardInputLUT,
                                       const Lut& inverseAutoLightingLUT, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto smoothed = Pix::Grey<const std::int16_t>(filtered, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);

  const Exposure withMasks(exposure, masks, applyData);
  const FloatTable backwardInput(backwardInputLUT), inverseAutoLighting(inverseAutoLightingLUT),
      inverseBody(applyData.inverseBodyTCLUT);
  const auto inverseFakeISOGain = ReadIfThere(applyData.inverseFakeISOGainLUT);
  const auto contrast = ContrastTables::Of(applyData);

  const auto findGain = [&](const Exposure& exposed, const F16& luminance, const auto& at) {
    // Walks back from the smoothed, exposed luminance to the one before lighting, undoing the last
    // forward step first. Both arguments of FindGain have been through the inverse body curve, so
    // they are on the same scale: from 8192 to 16384 the gain is 2. Near white it inverts the
    // highlight curve that the gain is later applied with, so the two have to change together.
    F16 original = inverseBody(inverseAutoLighting(exposed.Remove(backwardInput(luminance), at)));
    if (inverseFakeISOGain) original = (*inverseFakeISOGain)(original);
    return FindGain(original, inverseBody(luminance));
  };
  // The gain is looked up by smoothed luminance, so the range comes from that image and not from
  // the source.
  RunWithTable(withMasks, rect, FindCodes(smoothed->GetPlane()), findGain, [&](const auto& gainAt) {
    const auto graph = Pix::Kernel<F16>(Pix::Zip(source, smoothed), [gainAt, contrast](const auto& at) {
      const auto [color, luminance] = at();
      const F16 gain = gainAt(luminance, at);
      // Without contrast tables, which is the case for a photographic exposure, the gain acts on
      // the codes directly. Otherwise contrast is taken out first and put back afterwards, so that
      // the gain does not multiply it.
      if (!contrast) return ApplyGainWithHighlightCompression(color, gain);
      return PerChannel(ApplyGainWithHighlightCompression(PerChannel(color, contrast->remove), gain), contrast->apply);
    });
    Pix::ProcessRegion(graph, destination);
  });
}

namespace {

// What the filter reads for a tile: hosts may pass the whole picture with each. What the steps refuse stays as it is.
Rect CutToNeeded(const Rect& inROI, const ORVImage& input, const Rect& outROI, int radius) {
  const bool isTile = outROI.GetWidth() > 0 && outROI.GetHeight() > 0 && inROI.Includes(outROI);
  // Returns the rectangle uncut for arguments that a later step may reject, so that the step
  // itself reports them; a negative radius, for one, fails in the filter.
  if (!isTile || radius < 0 || !input.GetValidRect().Includes(inROI)) return inROI;
  // The filter's reach can cross the edge of the given rectangle, and the caller has offered
  // nothing beyond it.
  return GetInputROIForFastGuidedFilter_throws<2>(outROI, radius).GetIntersection(inROI);
}

// The three steps, and the copies that the host keeps of what passes between them.
template <class ComputeLuminance, class ApplyGain>
void ApplyLighting(const ORVImage& input, const Rect& given, const Rect& outROI, int radius,
                   LightingV3Mask& lightingMask, ORVImage& output, ComputeLuminance computeLuminance,
                   ApplyGain applyGain) {
  const Rect inROI = CutToNeeded(given, input, outROI, radius);
  ORVImageLocal luminance, filtered;
  // Has the size of the whole input, so that one rectangle means the same pixels in each image,
  // though only the cut part is computed.
  PRECONDITION(ORVImage_Create(&luminance, input.GetSize(), Orv::kSampleType16s, Orv::kSampleLayoutY, &inROI));
  computeLuminance(inROI, luminance);
  PRECONDITION(ORVImage_Create(&filtered, output.GetSize(), Orv::kSampleType16s, Orv::kSampleLayoutY, &outROI));
  ApplyFastGuidedFilterWithBlur_throws<2>(luminance, inROI, radius, filtered, outROI);
  // A missing tile image fails like one that can't take the paste.
  if (lightingMask.GetLuminanceImage() == nullptr)
    Pix::FailPrecondition(
        "lightingMask.GetLuminanceImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, luminance)");
  // Both images are checked before the first paste, so a missing one leaves the other unchanged.
  if (lightingMask.GetFilteredImage() == nullptr)
    Pix::FailPrecondition(
        "lightingMask.GetFilteredImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, filtered)");
  PRECONDITION(lightingMask.GetLuminanceImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, luminance));
  PRECONDITION(lightingMask.GetFilteredImage()->PasteSubImageSync(GetImageToolsInstance(), outROI, filtered));
  // Comes last, so that a failure in an earlier step leaves the output unwritten.
  applyGain(filtered);
}

}  // namespace

template <int Variant>
void ApplyGlobalLightingV3_throws(const ORVImage& input, const Rect& inROI, const Rect& outROI,
                                  const std::array<float, 3>& luminanceWeights, const int* composedLuminanceLUT,
                                  int radius, const float* gainLUT, const short* preGainLUT, const short* postGainLUT,
                                  LightingV3Mask& lightingMask, ORVImage& output) {
  // The rectangle passed in is the cut one and may be smaller than inROI.
  const auto computeLuminance = [&](const Rect& rect, ORVImage& luminance) {
    ComputeLuminanceAndApplyTC_throws<Variant>(input, rect, luminanceWeights, composedLuminanceLUT, luminance);
  };
  const auto applyGain = [&](const ORVImage& filtered) {
    ApplyGain_throws<Variant>(input, filtered, outROI, gainLUT, preGainLUT, postGainLUT, output);
  };
  ApplyLighting(input, inROI, outROI, radius, lightingMask, output, computeLuminance, applyGain);
}

template <int Variant>
void ApplyExposureAndGlobalSelectiveTone_throws(const ORVImage& input, const Rect& inROI, const Rect& outROI,
                                                const std::vector<MaskWithParams<float>>& masks,
                                                const ApplyData_Pix& applyData, float exposure,
                                                const Lut& forwardOutputLUT, const Lut& backwardInputLUT, int radius,
                                                const Lut& inverseAutoLightingLUT, LightingV3Mask& lightingMask,
                                                ORVImage& output) {
  // This step and the gain step must get the same exposure, masks and data: the second removes
  // from the smoothed luminance what the first applied, and any difference would show up as a
  // false gain.
  const auto computeLuminance = [&](const Rect& rect, ORVImage& luminance) {
    ComputeLuminanceWithoutLocalSelectiveTone_throws<Variant>(input, rect, exposure, forwardOutputLUT, masks, applyData,
                                                              luminance);
  };
  const auto applyGain = [&](const ORVImage& filtered) {
    ComputeGainAndApplyToImage_throws<Variant>(input, filtered, outROI, exposure, masks, applyData, backwardInputLUT,
                                               inverseAutoLightingLUT, output);
  };
  ApplyLighting(input, inROI, outROI, radius, lightingMask, output, computeLuminance, applyGain);
}

// The template bodies are in this file alone, so other files can link only to the variant
// instantiated here.
template EMENDO_API decltype(ApplyGlobalLightingV3_throws<2>) ApplyGlobalLightingV3_throws<2>;
template EMENDO_API decltype(ApplyExposureAndGlobalSelectiveTone_throws<2>)
    ApplyExposureAndGlobalSelectiveTone_throws<2>;
template EMENDO_API decltype(ComputeLuminanceAndApplyTC_throws<2>) ComputeLuminanceAndApplyTC_throws<2>;
template EMENDO_API decltype(ComputeLuminanceWithoutLocalSelectiveTone_throws<2>)
    ComputeLuminanceWithoutLocalSelectiveTone_throws<2>;
template EMENDO_API decltype(ApplyGain_throws<2>) ApplyGain_throws<2>;
template EMENDO_API decltype(ComputeGainAndApplyToImage_throws<2>) ComputeGainAndApplyToImage_throws<2>;

}  // namespace Orv::LightingV3
