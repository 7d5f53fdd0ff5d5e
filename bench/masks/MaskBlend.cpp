#include "Emendo/MaskBlend.h"

#include <algorithm>
#include <cstdint>
#include <map>

#include "Bench.h"
#include "Emendo/MaskRasterization.h"

namespace {

using Mask = std::shared_ptr<const Orv::RasterizedMask>;
using enum Orv::BlendingMode;

constexpr auto kPlanar = Orv::kSampleLayoutRGB_Planar, kInterleaved = Orv::SampleLayout(9);
constexpr Orv::Rect kEverywhere(0, 0, 6000, 4000), kBrushStroke(2000, 1500, 600, 600);

template <class T>
void FillRow(ORVImage& image, unsigned plane, int y, int begin, int count, T value) {
  auto* const row =
      static_cast<std::byte*>(image.GetChannelBufferAddress(plane)) + std::ptrdiff_t{y} * image.GetRowByteSize();
  std::fill_n(reinterpret_cast<T*>(row) + begin, count, value);
}

// Pictures and masks are made once, each in memory of its own.
const ORVImage& Processed(const ORVImage& input, int number = 0) {
  static std::map<std::pair<Orv::SampleLayout, int>, ORVImage> pictures;
  const auto [entry, isNew] = pictures.try_emplace({input.GetSampleLayout(), number});
  ORVImage& picture = entry->second;
  if (isNew && ORVImage_Create(&picture, &input))
    for (unsigned plane = 0; plane < picture.GetNbChannels(); ++plane)
      for (int y = 0; y < picture.GetHeight(); ++y)
        FillRow(picture, plane, y, 0, picture.GetWidth() * picture.GetNbInterlacingChannels(), std::int16_t(y * 8));
  return picture;
}
const Mask& GetMask(const Orv::Rect& rect, int number = 0) {
  static std::map<std::pair<int, int>, Mask> masks;
  Mask& mask = masks[{rect.GetWidth(), number}];
  if (!mask) {
    Orv::RasterizedMask half;
    if (ORVImage_Create(&half.image, 0, 0, Orv::kSampleType32f, Orv::kSampleLayoutY, &rect))
      for (int y = rect.GetTop(); y <= rect.GetBottom(); ++y)
        FillRow(half.image, 0, y, rect.GetLeft(), rect.GetWidth(), 0.5f);
    mask = std::make_shared<Orv::RasterizedMask>(half);
  }
  return mask;
}

Bench Blend(const std::string& name, Orv::BlendingMode mode, Orv::SampleLayout layout = kPlanar,
            const Orv::Rect& maskRect = kEverywhere) {
  return {"MaskBlend::BasicBlend " + name, Orv::kSampleType16s, layout, [=](const ORVImage& input, ORVImage& output) {
            Orv::MaskBlend::BasicBlend<2>(input, Processed(input), input.GetValidRect(), mode, GetMask(maskRect),
                                          output);
          }};
}

const Bench benches[] = {
    Blend("Normal", kNormal),
    Blend("Multiply", kMultiply),
    Blend("SoftLight", kSoftLight),
    Blend("Luminosity", kLuminosity),
    Blend("Hue", kHue),
    Blend("Relighten", kRelighten),
    Blend("SoftLight, interleaved", kSoftLight, kInterleaved),
    Blend("SoftLight, brush stroke", kSoftLight, kPlanar, kBrushStroke),
    {"MaskBlend::NormalBlend 3 layers", Orv::kSampleType16s, kPlanar,
     [](const ORVImage& input, ORVImage& output) {
       Orv::MaskBlend::NormalBlend<2>(
           input, {&Processed(input, 0), &Processed(input, 1), &Processed(input, 2)}, input.GetValidRect(),
           {{"", GetMask(kEverywhere, 0)}, {"", GetMask(kEverywhere, 1)}, {"", GetMask(kEverywhere, 2)}}, output);
     }},
    {"MaskRasterization::BlendMasks 3 masks", Orv::kSampleType32f, Orv::kSampleLayoutY,
     [](const ORVImage& input, ORVImage& output) {
       Orv::MaskRasterization::BlendMasks<2>(
           {GetMask(kEverywhere, 0), GetMask(kEverywhere, 1), GetMask(kEverywhere, 2)}, output, input.GetValidRect());
     }},
};

}  // namespace
