/*
 * Lays processed pictures over an original, as strongly as rasterized masks tell, and writes the
 * result to an output. One entry point takes a single picture with a blending mode and optional
 * alpha, the other a stack of layers with a mask for each. Both first turn the sample type and
 * layout known at run time into template arguments, then build one kernel over the zipped inputs,
 * which ProcessRegion runs over the rectangle.
 */
#include "Emendo/MaskBlend.h"

#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/BlendFormulas.h"
#include "shared/Codes.h"
#include "shared/MaskSampling.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::MaskBlend {

namespace {

using Blending::Color;
using Pix::F16;

// The modes differ in this function alone. The batches are passed in registers.
template <BlendingMode mode, class T>
[[gnu::regcall]] Color BlendBatch(F16 weight, Color original, Color processed) {
  // The formulas work on values where white is 1, so codes are scaled down for them and back up
  // afterwards. The weight then mixes in codes: original 1000, blended 3000 and weight 0.25 give
  // 1500.
  constexpr float scale = 1 / kWhite<T>;
  return Lerp(weight, original, kWhite<T> * Blending::Blend<mode>(scale * original, scale * processed));
}

template <class T, class Original, class Processed, class Destination>
void Blend(const Original& original, const Processed& processed, const std::shared_ptr<const RasterizedMask>& mask,
           BlendingMode mode, const Destination& destination) {
  // The mode is looked up once, before the loop, and becomes a pointer to the matching function.
  // So the kernel below is compiled once for all modes, at the price of a call for each batch.
  const auto blend = Blending::SelectForMode(mode, [](auto constant) { return &BlendBatch<constant, T>; });
  const MaskSampler sampler(mask);
  const auto blended = Pix::Kernel<F16>(Pix::Zip(original, processed), [=](const auto& at) {
    const F16 weight = sampler(at);
    const Color below = Plane<0>(at);
    if (All(weight == 0.f)) return below;  // most of a picture, when a brush paints the mask
    const auto above = Plane<1>(at);
    const Color result = blend(weight, below, {above[0], above[1], above[2]});
    // Alpha comes in codes and scales the effect a second time, so the shares multiply: with
    // weight 0.5 and alpha at half of white, original 1000 and blended 3000 give 2000 and then
    // 1500.
    if constexpr (above.size() == 4)
      return Lerp(above[3] * (1 / kWhite<T>), below, result);
    else
      return result;
  });
  Pix::ProcessRegion(blended, destination);
}

template <class Picture, class Destination>
void BlendLayers(const Picture& original, const std::vector<Picture>& layers, const std::vector<MaskSampler>& masks,
                 const Destination& destination) {
  // Layers are applied in the order of the list, each on the result of those before it. An
  // original of 100 under layers of 200 and 400, both with weight 0.5, becomes 150 and then 275,
  // so swapping layers changes the picture.
  const auto blended = Pix::Kernel<F16>(Pix::Zip(original, Pix::Zip(layers)), [&](const auto& at) {
    auto result = Plane<0>(at);
    const auto layer = Plane<1>(at);
    for (std::size_t i = 0; i < masks.size(); ++i) {
      const F16 weight = masks[i](at);
      // A layer's pixels are fetched only if its mask has an effect somewhere in the batch.
      if (!All(weight == 0.f)) result = Lerp(weight, result, layer(i));
    }
    return result;
  });
  Pix::ProcessRegion(blended, destination);
}

}  // namespace

template <int Variant>
void BasicBlend(const ORVImage& orig, const ORVImage& processed, const Rect& rect, BlendingMode mode,
                std::shared_ptr<const RasterizedMask> mask, ORVImage& output) {
  constexpr const char* kFunction = "Orv::MaskBlend::BasicBlend";
  LOCATED_CONDITION(kFunction, 220,
                    orig.GetSampleType() == output.GetSampleType() && orig.GetSampleType() == processed.GetSampleType(),
                    "BlendApplier: orig={}, processed={} and output={} images must have the same sample type.",
                    orig.GetSampleType(), processed.GetSampleType(), output.GetSampleType());
  LOCATED_CONDITION(kFunction, 222, orig.GetSampleLayout() == output.GetSampleLayout(),
                    "BlendApplier: orig={} and output={} images must have the same sample layout",
                    orig.GetSampleLayout(), output.GetSampleLayout());
  // With four interleaved channels the processed image must be RGBA and is not compared with the
  // original's layout; otherwise the two must match.
  const bool hasAlpha = processed.GetNbInterlacingChannels() == 4;
  if (hasAlpha)
    LOCATED_CONDITION(kFunction, 231, Orv::kSampleLayoutRGBA_Interlaced == processed.GetSampleLayout(),
                      "BlendApplier: processed image must have RGBA_Interlaced layout, got {}",
                      processed.GetSampleLayout());
  else
    LOCATED_CONDITION(kFunction, 226, orig.GetSampleLayout() == processed.GetSampleLayout(),
                      "BlendApplier: orig={} and processed={} images must have the same sample layout",
                      orig.GetSampleLayout(), processed.GetSampleLayout());

  SwitchOnExplicitType<std::int16_t, std::uint16_t>(orig.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto blend = [&](const auto& images) {
      // The tuples list the processed image first, as it is to be checked first, while Blend takes
      // the original first.
      const auto& [above, below, destination] = images;
      Blend<T>(below, above, mask, mode, destination);
    };
    // Braces keep the order, in which images are checked.
    if (!IsInterlaced(orig.GetSampleLayout()))
      blend(std::tuple{Pix::Planes<const T>(processed, rect), Pix::Planes<const T>(orig, rect),
                       Pix::Planes<T>(output, rect)});
    else if (hasAlpha)
      blend(std::tuple{Pix::Interleaved<const T, 4>(processed, rect), Pix::Interleaved<const T, 3>(orig, rect),
                       Pix::Interleaved<T, 3>(output, rect)});
    else
      blend(std::tuple{Pix::Interleaved<const T, 3>(processed, rect), Pix::Interleaved<const T, 3>(orig, rect),
                       Pix::Interleaved<T, 3>(output, rect)});
  });
}

template <int Variant>
void NormalBlend(const ORVImage& orig, std::vector<const ORVImage*> processed, const Rect& rect,
                 const std::vector<std::pair<std::string, std::shared_ptr<const RasterizedMask>>>& masks,
                 ORVImage& output) {
  // Surplus pictures are dropped, and places without a picture become null, which the check below
  // rejects: three pictures with two masks use the first two, one picture with two masks fails.
  // The list is a copy, so the caller's stays as it is.
  processed.resize(masks.size());  // those without a mask are not looked at
  SwitchOnExplicitType<std::int16_t, std::uint16_t>(orig.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    Pix::SwitchOnLayout<T>(orig.GetSampleLayout(), [&](const auto& open) {
      const auto original = open(orig, rect);
      const auto destination = open(output, rect);
      std::vector<std::decay_t<decltype(original)>> layers(processed.size());
      for (std::size_t i = 0; i < layers.size(); ++i) {
        PRECONDITION(processed[i] != nullptr && "Missing processed image.");
        // Layers are opened with the sample type and layout of the original, which lets them share
        // one vector and one kernel.
        layers[i] = open(*processed[i], rect);
      }
      PRECONDITION(!masks.empty() && "Missing mask.");
      std::vector<MaskSampler> samplers;
      // Sampler i belongs to layer i by position alone; the names play no part.
      for (const auto& [name, mask] : masks) samplers.emplace_back(mask);
      BlendLayers(original, layers, samplers, destination);
    });
  });
}

template EMENDO_API decltype(BasicBlend<2>) BasicBlend<2>;
template EMENDO_API decltype(NormalBlend<2>) NormalBlend<2>;

}  // namespace Orv::MaskBlend
