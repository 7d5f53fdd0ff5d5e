/*
 * Opens the host's images as the ends of a graph: checks run first, then MakePlane turns a
 * channel's address, row size and rectangle into a node, and Zip or MakeGroup joins such nodes
 * into pixels. A const T makes a source, any other a destination. The nodes keep the bare address
 * of the samples, so the image must outlive them. Check texts contain the conditions as written
 * here, so renaming a parameter changes them.
 */
#pragma once

#include "OrvFramework/Image.h"
#include "pix/Check.h"
#include "pix/Combinators.h"
#include "pix/Destination.h"
#include "pix/ImageSource.h"

// Sources and destinations over the host's images. The sample type says which is meant, as with a span:
//
//   const auto source = MakeZip<const std::int16_t>(input, rect);
//   const auto destination = MakeZip<std::int16_t>(output, rect);
//
// A source reads nothing outside its rectangle, even where the image has pixels: it repeats the rectangle's edge.

namespace Pix {

// The right and bottom edges lie one past the last pixel: left 10 and width 4 give x1 = 14. The
// sums are made in 64 bits, so large coordinates do not overflow an int.
inline Region ToRegion(const Orv::Rect& rect) {
  const std::int64_t left = rect.GetLeft(), top = rect.GetTop();
  return {left, top, left + rect.GetWidth(), top + rect.GetHeight()};
}
// Edges and sizes must fit into an int, as the casts do not check it.
inline Orv::Rect ToRect(const Region& r) { return {int(r.x0), int(r.y0), int(r.GetWidth()), int(r.GetHeight())}; }

namespace Detail {

template <class T>
using ImageOf = std::conditional_t<std::is_const_v<T>, const ORVImage, ORVImage>;

// One plane of an image, or all samples of interleaved components. For a source `padding` says what lies beyond.
template <class T>
auto MakePlane(ImageOf<T>& image, unsigned channel, const Orv::Rect& rect, int components, const std::string& name,
               Padding padding = Padding::kRepeatEdge) {
  using SampleT = std::remove_const_t<T>;
  // The address serves as column 0 of row 0 of the frame, so the rectangle's coordinates index it
  // directly.
  T* const data = static_cast<T*>(image.GetChannelBufferAddress(channel));
  // Samples, not bytes: 4096 bytes are 2048 samples of 16 bits. The divisor is signed because an
  // unsigned one would turn a negative row size into a huge number.
  const std::int64_t stride = image.GetRowByteSize() / std::int64_t(sizeof(T));
  // Only columns are scaled: with three components, x0 = 10 and x1 = 14 become 30 and 42.
  const Region region = ScaleUpRegion(ToRegion(rect), components, 1);
  if constexpr (std::is_const_v<T>)
    return std::make_shared<ImageSourceExpr<SampleT>>(ImagePlane<SampleT>{data, stride, region, components, padding},
                                                      name);
  else
    return std::make_shared<ImageDestinationExpr<SampleT>>(data, stride, region);
}

// The layout that a check names is part of its text.
template <Orv::SampleLayout layout>
void CheckLayout(const ORVImageInfo& image) {
  // Each layout is spelled out because PRECONDITION prints its argument as written; a shared check
  // would report the word layout instead of the constant. The last branch treats whatever is left
  // as YA, so a further layout needs its own branch before it.
  if constexpr (layout == Orv::kSampleLayoutRGB_Planar)
    PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutRGB_Planar && "Incompatible sample layout.");
  else if constexpr (layout == Orv::kSampleLayoutRGBA_Planar)
    PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutRGBA_Planar && "Incompatible sample layout.");
  else if constexpr (layout == Orv::kSampleLayoutCMYK_Planar)
    PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutCMYK_Planar && "Incompatible sample layout.");
  else
    PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutYA_Planar && "Incompatible sample layout.");
}

// `line` is that of the first of four checks; the caller makes the last, which names its rectangle.
template <class SampleT>
void CheckInterleaved(const char* function, int line, const ORVImageInfo& image, int components) {
  // The steps of 3 give each check its own number: 384 leads to 384, 387 and 390 here, and
  // MakeGroup itself adds 393. The detail is formatted only when a condition fails.
  LOCATED_CONDITION(function, line, image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT>,
                    "Incompatible sample type when making group, got {} expect {}.", image.GetSampleType(),
                    Orv::SampleTypeFromType_v<SampleT>);
  LOCATED_CONDITION(function, line + 3, Orv::IsInterlaced(image.GetSampleLayout()),
                    "The components of {} are not interleaved.", image.GetSampleLayout());
  LOCATED_CONDITION(function, line + 6, Orv::GetNumChannelsForSampleLayout(image.GetSampleLayout()) == components,
                    "Incompatible sample layouts, got {} expecting {}.", image.GetSampleLayout(), components);
}
inline constexpr const char* kRectNotIncluded = "Given rect={} is not included in image valid rect={}.";

}  // namespace Detail

// The planes of an image side by side.
template <class T, Orv::SampleLayout layout = Orv::kSampleLayoutRGB_Planar>
auto MakeZip(Detail::ImageOf<T>& image, const Orv::Rect& rect, const std::string& name = "?",
             Padding padding = Padding::kRepeatEdge) {
  using SampleT = std::remove_const_t<T>;
  Detail::CheckLayout<layout>(image);
  PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> &&
               "Incompatible sample type when making zip.");
  LOCATED_CONDITION("Pix::Detail::MakeZip", 185, image.GetValidRect().Includes(rect),
                    "Rect={} is not included in valid rect={}.", rect, image.GetValidRect());

  // One letter for each channel, in the order of the planes: channel 1 of an RGB image named input
  // becomes input/G.
  constexpr const char* kLetters = layout == Orv::kSampleLayoutCMYK_Planar ? "CMYK"
                                   : layout == Orv::kSampleLayoutYA_Planar ? "YA"
                                                                           : "RGBA";
  const auto plane = [&](unsigned i) {
    return Detail::MakePlane<T>(image, i, rect, 1, name + "/" + kLetters[i], padding);
  };
  // The number of parts belongs to the node's type, so it is chosen at compile time. Destinations
  // go to the more constrained Zip, which demands equal regions; the one rectangle for all planes
  // ensures that.
  if constexpr (layout == Orv::kSampleLayoutYA_Planar)
    return Zip(plane(0), plane(1));
  else if constexpr (layout == Orv::kSampleLayoutRGB_Planar)
    return Zip(plane(0), plane(1), plane(2));
  else
    return Zip(plane(0), plane(1), plane(2), plane(3));
}

// The pixels of an image with interleaved components ...
template <class T, int components>
auto MakeGroup(Detail::ImageOf<T>& image, const Orv::Rect& rect, const std::string& name = "?") {
  constexpr const char* kFunction = "Pix::Detail::MakeGroup";
  Detail::CheckInterleaved<std::remove_const_t<T>>(kFunction, 384, image, components);
  LOCATED_CONDITION(kFunction, 393, image.GetValidRect().Includes(rect), Detail::kRectNotIncluded, rect,
                    image.GetValidRect());
  // This is the overload for nodes: its first template argument is a number, not a type. The
  // region was scaled from whole pixels, so a destination passes GroupDestinationExpr's test for
  // cut groups.
  return MakeGroup<components, 1>(Detail::MakePlane<T>(image, 0, rect, components, name));
}

// ... and all their samples as one wide plane, for functions that treat each component alike.
template <class SampleT, int components>
auto InInterleavedAsOneChannel(const ORVImage& image, const Orv::Rect& validRect) {
  constexpr const char* kFunction = "Pix::InInterleavedAsOneChannel";
  Detail::CheckInterleaved<SampleT>(kFunction, 445, image, components);
  LOCATED_CONDITION(kFunction, 454, image.GetValidRect().Includes(validRect), Detail::kRectNotIncluded, validRect,
                    image.GetValidRect());
  // Without grouping, the same component of the next pixel lies `components` samples further on.
  // The count is still passed along, because the edge is repeated in whole pixels.
  return Detail::MakePlane<const SampleT>(image, 0, validRect, components, "?");
}
template <class SampleT, int components>
auto OutInterleavedAsOneChannel(ORVImage& image, const Orv::Rect& outputRect) {
  constexpr const char* kFunction = "Pix::OutInterleavedAsOneChannel";
  Detail::CheckInterleaved<SampleT>(kFunction, 499, image, components);
  LOCATED_CONDITION(kFunction, 508, image.GetValidRect().Includes(outputRect), Detail::kRectNotIncluded, outputRect,
                    image.GetValidRect());
  return Detail::MakePlane<SampleT>(image, 0, outputRect, components, "?");
}

// The one plane of a grey image: channel 0.
template <class SampleT>
auto InChannel(const ORVImage& image, unsigned channel, const Orv::Rect& validRect,
               Padding padding = Padding::kRepeatEdge) {
  PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutY && "Incompatible sample layout.");
  // Must come before MakePlane, which asks for this channel's address without a test of its own.
  PRECONDITION(channel < image.GetNbChannels() && "Invalid channel.");
  PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && "Incompatible sample type for input.");
  PRECONDITION(image.GetValidRect().Includes(validRect) && "validRect is not included in valid rect.");
  return Detail::MakePlane<const SampleT>(image, channel, validRect, 1, "?", padding);
}
template <class SampleT>
auto OutChannel(ORVImage& image, unsigned channel, const Orv::Rect& outputRect) {
  PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutY && "Incompatible sample layout.");
  PRECONDITION(channel < image.GetNbChannels() && "Invalid channel.");
  PRECONDITION(image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && "Incompatible sample type for output.");
  PRECONDITION(image.GetValidRect().Includes(outputRect) && "outputRect is not included in valid rect.");
  return Detail::MakePlane<SampleT>(image, channel, outputRect, 1, "?");
}

}  // namespace Pix
