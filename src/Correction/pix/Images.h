#pragma once

#include "OrvFramework/Image.h"
#include "pix/Check.h"
#include "pix/Combinators.h"
#include "pix/Destination.h"
#include "pix/ImageSource.h"

// Sources and destinations over the host's images. The sample type says which is meant, as with a span:
//
//   const auto source = Planes<const std::int16_t>(input, rect);
//   const auto destination = Planes<std::int16_t>(output, rect);
//
// A source reads nothing outside its rectangle, even where the image has pixels: it repeats the rectangle's edge, or
// gives 0 with `Padding::kZero`. It can be moved in the frame, to lie where another picture does.

namespace Pix {

inline Region ToRegion(const Orv::Rect& rect) {
  const std::int64_t left = rect.GetLeft(), top = rect.GetTop();
  return {left, top, left + rect.GetWidth(), top + rect.GetHeight()};
}
inline Orv::Rect ToRect(const Region& r) {
  const auto fits = [](std::int64_t a, std::int64_t b) {
    return a >= INT32_MIN && b <= INT32_MAX && b - a <= INT32_MAX;
  };
  PRECONDITION(fits(r.x0, r.x1) && fits(r.y0, r.y1) && "No rectangle is that large.");
  return {int(r.x0), int(r.y0), int(r.GetWidth()), int(r.GetHeight())};
}

// Moves a picture in the frame: its pixel (x, y) is read at (x + shift.x, y + shift.y).
struct Shift {
  std::int64_t x = 0, y = 0;
};

namespace Detail {

template <class T>
using ImageOf = std::conditional_t<std::is_const_v<T>, const ORVImage, ORVImage>;

// One plane of an image, or all samples of interleaved components. For a source `padding` says what lies beyond.
template <class T>
auto MakePlane(ImageOf<T>& image, unsigned channel, const Orv::Rect& rect, int components,
               Padding padding = Padding::kRepeatEdge, Shift shift = {}) {
  using SampleT = std::remove_const_t<T>;
  constexpr std::int64_t kFarthest = 1 << 24;  // beyond any picture, and floats still tell pixels apart
  shift = {std::clamp(shift.x, -kFarthest, kFarthest), std::clamp(shift.y, -kFarthest, kFarthest)};
  if (!ToRegion(rect).IsEmpty()) {
    PRECONDITION(image.GetChannelBufferAddress(channel) != nullptr && "Missing samples of image.");
    PRECONDITION(image.GetRowByteSize() % int(sizeof(T)) == 0 && "Rows of an image must start at a sample.");
  }
  const std::int64_t stride = image.GetRowByteSize() / std::int64_t(sizeof(T));
  T* const data = static_cast<T*>(image.GetChannelBufferAddress(channel)) - shift.y * stride - shift.x * components;
  const Region region = ScaleUpRegion(MoveRegion(ToRegion(rect), shift.x, shift.y), components, 1);
  if constexpr (std::is_const_v<T>)
    return std::make_shared<ImageSourceExpr<SampleT>>(ImagePlane<SampleT>{data, stride, region, components, padding});
  else
    return std::make_shared<ImageDestinationExpr<SampleT>>(data, stride, region);
}

// A PRECONDITION whose text names the layout.
inline void CheckLayout(const ORVImageInfo& image, Orv::SampleLayout layout) {
  if (image.GetSampleLayout() == layout) return;
  FailPrecondition(
      fmt::format("image.GetSampleLayout() == Orv::{} && \"Incompatible sample layout.\"", layout).c_str());
}

// `line` is that of the first of four checks, `rectName` what the last one calls the rectangle.
template <class SampleT>
void CheckInterleaved(const char* function, int line, const ORVImageInfo& image, int components, const Orv::Rect& rect,
                      const char* rectName = "rect") {
  LOCATED_CONDITION(function, line, image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT>,
                    "Incompatible sample type when making group, got {} expect {}.", image.GetSampleType(),
                    Orv::SampleTypeFromType_v<SampleT>);
  LOCATED_CONDITION(function, line + 3, Orv::IsInterlaced(image.GetSampleLayout()),
                    "The components of {} are not interleaved.", image.GetSampleLayout());
  LOCATED_CONDITION(function, line + 6, Orv::GetNumChannelsForSampleLayout(image.GetSampleLayout()) == components,
                    "Incompatible sample layouts, got {} expecting {}.", image.GetSampleLayout(), components);
  if (!image.GetValidRect().Includes(rect))
    FailLocatedCondition(
        function, line + 9, fmt::format("image.GetValidRect().Includes({})", rectName).c_str(),
        fmt::format("Given rect={} is not included in image valid rect={}.", rect, image.GetValidRect()));
}

}  // namespace Detail

// The one plane of a grey image.
template <class T>
auto Grey(Detail::ImageOf<T>& image, const Orv::Rect& rect, Padding padding = Padding::kRepeatEdge,
          const Shift& shift = {}) {
  using SampleT = std::remove_const_t<T>;
  PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutY && "Incompatible sample layout.");
  if constexpr (std::is_const_v<T>) {
    const Orv::Rect& validRect = rect;
    PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && "Incompatible sample type for input.");
    PRECONDITION(image.GetValidRect().Includes(validRect) && "validRect is not included in valid rect.");
  } else {
    const Orv::Rect& outputRect = rect;
    PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && "Incompatible sample type for output.");
    PRECONDITION(image.GetValidRect().Includes(outputRect) && "outputRect is not included in valid rect.");
  }
  return Detail::MakePlane<T>(image, 0, rect, 1, padding, shift);
}

// The planes of an image side by side.
template <class T, Orv::SampleLayout layout = Orv::kSampleLayoutRGB_Planar>
auto Planes(Detail::ImageOf<T>& image, const Orv::Rect& rect, Padding padding = Padding::kRepeatEdge,
            const Shift& shift = {}) {
  using SampleT = std::remove_const_t<T>;
  Detail::CheckLayout(image, layout);
  PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> &&
               "Incompatible sample type when making zip.");
  LOCATED_CONDITION("Pix::Detail::MakeZip", 185, image.GetValidRect().Includes(rect),
                    "Rect={} is not included in valid rect={}.", rect, image.GetValidRect());

  constexpr int kPlanes = layout == Orv::kSampleLayoutYA_Planar ? 2 : layout == Orv::kSampleLayoutRGB_Planar ? 3 : 4;
  return [&]<unsigned... plane>(std::integer_sequence<unsigned, plane...>) {
    return Zip(Detail::MakePlane<T>(image, plane, rect, 1, padding, shift)...);
  }(std::make_integer_sequence<unsigned, kPlanes>());
}

// The three planes of a picture one by one, for corrections that treat each by itself.
template <class Picture>
auto EachPlane(const std::shared_ptr<Picture>& picture) {
  return std::array{picture->template Part<0>(), picture->template Part<1>(), picture->template Part<2>()};
}

// The pixels of an image with interleaved components ...
template <class T, int components>
auto Interleaved(Detail::ImageOf<T>& image, const Orv::Rect& rect) {
  Detail::CheckInterleaved<std::remove_const_t<T>>("Pix::Detail::MakeGroup", 384, image, components, rect);
  return MakeGroup<components, 1>(Detail::MakePlane<T>(image, 0, rect, components));
}

// ... and all their samples as one wide plane, for functions that treat each component alike.
template <class T, int components>
auto InterleavedSamples(Detail::ImageOf<T>& image, const Orv::Rect& rect) {
  if constexpr (std::is_const_v<T>)
    Detail::CheckInterleaved<std::remove_const_t<T>>("Pix::InInterleavedAsOneChannel", 445, image, components, rect);
  else
    Detail::CheckInterleaved<T>("Pix::OutInterleavedAsOneChannel", 499, image, components, rect, "outputRect");
  return Detail::MakePlane<T>(image, 0, rect, components);
}

// For corrections that take several layouts alike: the function gets what opens images of this one. Images that it may
// not change are read, the others written:
//
//   SwitchOnLayout<std::int16_t>(input.GetSampleLayout(), [&](const auto& open) {
//     ProcessRegion(Brighten(open(input, rect)), open(output, rect));
//   });
template <class T, class Function>
void SwitchOnLayout(Orv::SampleLayout layout, const Function& function) {
  if (layout == Orv::kSampleLayoutY)
    function([]<class Image>(Image& image, const Orv::Rect& rect) {
      return Grey<std::conditional_t<std::is_const_v<Image>, const T, T>>(image, rect);
    });
  else if (Orv::IsInterlaced(layout))
    function([]<class Image>(Image& image, const Orv::Rect& rect) {
      return Interleaved<std::conditional_t<std::is_const_v<Image>, const T, T>, 3>(image, rect);
    });
  else
    function([]<class Image>(Image& image, const Orv::Rect& rect) {
      return Planes<std::conditional_t<std::is_const_v<Image>, const T, T>>(image, rect);
    });
}

}  // namespace Pix
