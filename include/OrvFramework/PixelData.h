#pragma once

#include <initializer_list>
#include <memory>

#include "OrvFramework/Api.h"
#include "OrvFramework/Image.h"

namespace Orv {

struct NoOwnerShipTag {};

// A view of samples that starts at (0, 0).
class PixelData {
 public:
  // Wraps memory that the caller keeps and frees. The list of addresses is only read here. For rows that lie bottom up,
  // pass the addresses of the top one and a negative row size.
  ORV_API PixelData(NoOwnerShipTag, void* const* planes, int planeCount, Orv::SampleType type, Orv::SampleLayout layout,
                    int width, int height, int rowByteSize);

  int Width() const { return buffer_.GetWidth(); }
  int Height() const { return buffer_.GetHeight(); }
  Orv::Size Size() const { return buffer_.GetSize(); }
  Orv::SampleType SampleType() const { return buffer_.GetSampleType(); }
  Orv::SampleLayout SampleLayout() const { return buffer_.GetSampleLayout(); }
  // The rect lies inside.
  ORV_API std::unique_ptr<PixelData> GetSubBuffer(const Rect& rect);

 private:
  explicit PixelData(const ORVBuffer& buffer) : buffer_(buffer) {}

  friend ORVBuffer;
  friend ORV_API ORVImage WrapPixelDataInORVImage(PixelData& data);
  friend ORV_API const ORVImage WrapPixelDataInORVImage(const PixelData& data);

  ORVBuffer buffer_;
};

// An image of the same samples, which the view need not outlive.
ORV_API ORVImage WrapPixelDataInORVImage(PixelData& data);
ORV_API const ORVImage WrapPixelDataInORVImage(const PixelData& data);

// Sets every sample to the value, rounded and saturated for integer samples. False when there are none.
ORV_API bool FillPixelData(PixelData& data, float value);
namespace ip_ipp {
ORV_API bool ClearPixelData(PixelData& data);
}
using ip_ipp::ClearPixelData;

// Whether the image's type and its layout are both listed.
ORV_API bool CheckPixelDataTypesLayouts(const ORVImageInfo& image, std::initializer_list<SampleType> types,
                                        std::initializer_list<SampleLayout> layouts, bool flag = true);
// Whether both have samples and the same size.
ORV_API bool CheckPixelDataValidAndSameSizes(const PixelData& a, const PixelData& b, bool flag = true);

}  // namespace Orv
