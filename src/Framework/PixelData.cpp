/*
 * Lets pixel memory be handled as images, fills it and checks it. PixelData holds a buffer, and
 * wrapping it in an image copies the plane addresses but not the samples. FillPixelData relies on
 * this: what it writes through the image lands in the data's own pixels.
 */
#include "OrvFramework/PixelData.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Orv {
namespace {

// Whole-number types get the value clamped to their range and rounded: for bytes, 300 becomes 255
// and -3 becomes 0. Not-a-number fails the comparison and becomes the lowest value.
template <class T>
T ToSample(float value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    using Limits = std::numeric_limits<T>;
    // Doubles, because a float can't hold 2147483647: it would round up to a number that no int
    // can hold.
    const double lowest = Limits::lowest(), highest = Limits::max();
    return static_cast<T>(std::nearbyint(value >= lowest ? std::min<double>(value, highest) : lowest));
  }
}

template <class T>
bool Fill(ORVBuffer& buffer, float value) {
  // Interleaved channels share a row, while planar ones are reached by the loop over planes. Rows
  // are filled one by one, since the bytes between them may belong to a larger picture.
  const std::int64_t rowSamples = std::int64_t{buffer.GetWidth()} * buffer.GetNbInterlacingChannels();
  for (unsigned i = 0; i < buffer.GetNbChannels(); ++i) {
    auto* plane = static_cast<std::byte*>(buffer.GetChannelBufferAddress(i));
    for (std::int64_t y = 0; y < buffer.GetHeight(); ++y) {
      std::fill_n(reinterpret_cast<T*>(plane + y * buffer.GetRowByteSize()), rowSamples, ToSample<T>(value));
    }
  }
  return true;
}

// A view of a rect outside the held pixels has null addresses, so it counts as having no samples.
bool HasSamples(const ORVBuffer& buffer) {
  return buffer.GetChannelBufferAddress(0) && buffer.GetWidth() > 0 && buffer.GetHeight() > 0;
}

ORVImage ToImage(const ORVBuffer& buffer) {
  ORVImage image;
  static_cast<ORVBuffer&>(image) = buffer;
  return image;
}

}  // namespace

// The buffer gets no owner for its memory, so the caller must keep the planes alive. Addresses
// beyond kMaxPlanes are ignored.
PixelData::PixelData(NoOwnerShipTag, void* const* planes, int planeCount, Orv::SampleType type,
                     Orv::SampleLayout layout, int width, int height, int rowByteSize) {
  ORVBuffer::Planes addresses{};
  for (int i = 0; i < std::min(planeCount, ORVBuffer::kMaxPlanes); ++i) {
    addresses[i] = static_cast<std::byte*>(planes[i]);
  }
  const Orv::Rect whole(0, 0, width, height);
  buffer_ = ORVBuffer({whole.GetSize(), whole, type, layout}, whole, addresses, rowByteSize, nullptr);
}

std::unique_ptr<PixelData> PixelData::GetSubBuffer(const Rect& rect) { return buffer_.GetSubPixelData(rect); }

ORVImage WrapPixelDataInORVImage(PixelData& data) { return ToImage(data.buffer_); }
const ORVImage WrapPixelDataInORVImage(const PixelData& data) { return ToImage(data.buffer_); }

bool FillPixelData(PixelData& data, float value) {
  ORVImage image = WrapPixelDataInORVImage(data);
  if (!HasSamples(image)) return false;
  switch (image.GetSampleType()) {
    case kSampleType8u:
      return Fill<unsigned char>(image, value);
    case kSampleType16s:
      return Fill<short>(image, value);
    case kSampleType16u:
      return Fill<unsigned short>(image, value);
    case kSampleType32s:
      return Fill<int>(image, value);
    case kSampleType32f:
      return Fill<float>(image, value);
  }
  return false;
}

bool ip_ipp::ClearPixelData(PixelData& data) { return FillPixelData(data, 0.0f); }

bool CheckPixelDataTypesLayouts(const ORVImageInfo& image, std::initializer_list<SampleType> types,
                                std::initializer_list<SampleLayout> layouts, bool) {
  return std::count(types.begin(), types.end(), image.GetSampleType()) > 0 &&
         std::count(layouts.begin(), layouts.end(), image.GetSampleLayout()) > 0;
}

// Only the sizes are compared; types and layouts may differ.
bool CheckPixelDataValidAndSameSizes(const PixelData& a, const PixelData& b, bool) {
  return HasSamples(WrapPixelDataInORVImage(a)) && HasSamples(WrapPixelDataInORVImage(b)) && a.Size() == b.Size();
}

}  // namespace Orv
