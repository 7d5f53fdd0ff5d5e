/*
 * Blends a picture with processed versions of it through masks, in several modes and layouts, then
 * with three layers at once, and lastly blends masks with each other. Pictures and masks come from
 * two caches that fill on demand. Their numbers tell apart entries that are otherwise alike, so
 * the layers do not share memory.
 */
#include "Emendo/MaskBlend.h"

#include <map>

#include "Bench.h"
#include "Emendo/MaskRasterization.h"
#include "Images.h"

namespace {

using Mask = std::shared_ptr<const Orv::RasterizedMask>;
using enum Orv::BlendingMode;

constexpr auto kPlanar = Orv::kSampleLayoutRGB_Planar;
constexpr Orv::Rect kEverywhere(0, 0, 6000, 4000), kBrushStroke(2000, 1500, 600, 600);

// Pictures and masks are made once, each in memory of its own.
const ORVImage& Processed(const ORVImage& input, int number = 0) {
  static std::map<std::pair<Orv::SampleLayout, int>, ORVImage> pictures;
  // The layout is part of the key because the interleaved bench needs a picture of its own. A map
  // does not move its entries when it grows, so the references handed out stay valid while a
  // caller collects several.
  const auto [entry, isNew] = pictures.try_emplace({input.GetSampleLayout(), number});
  ORVImage& picture = entry->second;
  if (isNew) {
    picture = MakeImage(input.GetValidRect(), Orv::kSampleType16s, input.GetSampleLayout());
    // Row 3999 gives 31992, so a picture of 4000 rows stays within signed 16 bits.
    Fill(picture, [](int, int y, int) { return y * 8; });
  }
  return picture;
}
const Mask& GetMask(const Orv::Rect& rect, int number = 0) {
  static std::map<std::pair<int, int>, Mask> masks;
  // Indexing adds a null pointer for a new key, and the next line replaces it. Width stands for
  // the whole rectangle, which works as the two in use are 6000 and 600 wide; another one needs a
  // width of its own.
  Mask& mask = masks[{rect.GetWidth(), number}];
  if (!mask) mask = MakeMask(rect, 0, [](int, int) { return 0.5f; });
  return mask;
}

Bench Blend(const std::string& name, Orv::BlendingMode mode, Orv::SampleLayout layout = kPlanar,
            const Orv::Rect& maskRect = kEverywhere) {
  return {"MaskBlend::BasicBlend " + name, Orv::kSampleType16s, layout,
          [=](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            // The default mask covers the picture of 6000 x 4000; the brush stroke covers 360000
            // of its 24 million pixels, or 1.5 percent.
            Orv::MaskBlend::BasicBlend<2>(input, Processed(input), rect, mode, GetMask(maskRect), output);
          }};
}

const Bench benches[] = {
    Blend("Normal", kNormal),
    Blend("Multiply", kMultiply),
    Blend("SoftLight", kSoftLight),
    Blend("Luminosity", kLuminosity),
    Blend("Hue", kHue),
    Blend("Relighten", kRelighten),
    Blend("SoftLight, interleaved", kSoftLight, kInterleavedRGB),
    Blend("SoftLight, brush stroke", kSoftLight, kPlanar, kBrushStroke),
    {"MaskBlend::NormalBlend 3 layers", Orv::kSampleType16s, kPlanar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       // Layer and mask of the same number go together, so both lists must have the same order and
       // length.
       Orv::MaskBlend::NormalBlend<2>(
           input, {&Processed(input, 0), &Processed(input, 1), &Processed(input, 2)}, rect,
           {{"", GetMask(kEverywhere, 0)}, {"", GetMask(kEverywhere, 1)}, {"", GetMask(kEverywhere, 2)}}, output);
     }},
    {"MaskRasterization::BlendMasks 3 masks", Orv::kSampleType32f, Orv::kSampleLayoutY,
     [](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
       Orv::MaskRasterization::BlendMasks<2>(
           {GetMask(kEverywhere, 0), GetMask(kEverywhere, 1), GetMask(kEverywhere, 2)}, output, rect);
     }},
};

}  // namespace
