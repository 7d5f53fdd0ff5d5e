#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "OrvFramework/Api.h"
#include "OrvFramework/Geometry.h"
#include "OrvFramework/SampleType.h"

namespace Orv {
class PixelData;
}

// What an image is, apart from its samples.
class ORVImageInfo {
 public:
  ORVImageInfo() = default;
  ORVImageInfo(const Orv::Size& size, const Orv::Rect& validRect, Orv::SampleType type, Orv::SampleLayout layout)
      : size_(size), validRect_(validRect), type_(type), layout_(layout) {}

  Orv::Size GetSize() const { return size_; }
  int GetWidth() const { return size_.GetWidth(); }
  int GetHeight() const { return size_.GetHeight(); }
  // The pixels that hold a picture; it may start anywhere, even outside the size.
  Orv::Rect GetValidRect() const { return validRect_; }
  Orv::SampleType GetSampleType() const { return type_; }
  Orv::SampleLayout GetSampleLayout() const { return layout_; }
  // The number of planes.
  ORV_API unsigned GetNbChannels() const;
  // The samples side by side in one plane.
  ORV_API int GetNbInterlacingChannels() const;
  ORV_API int GetPixelByteSize() const;

 private:
  Orv::Size size_;
  Orv::Rect validRect_;
  Orv::SampleType type_{};
  Orv::SampleLayout layout_{};
};

class ORVImage;

// An image's samples. Sample (x, y) of plane i lies at
//   GetChannelBufferAddress(i) + y * GetRowByteSize() + x * GetPixelByteSize()
// wherever the valid rect starts. Copies and views share the samples and keep them alive.
class ORVBuffer : public ORVImageInfo {
 public:
  // Moving an image copies it: else the one left behind would have addresses of samples that it doesn't keep alive.
  ORVBuffer(const ORVBuffer&) = default;
  ORVBuffer& operator=(const ORVBuffer&) = default;

  const void* GetChannelBufferAddress(unsigned channel) const {
    return channel < planes_.size() ? planes_[channel] : nullptr;
  }
  void* GetChannelBufferAddress(unsigned channel) { return channel < planes_.size() ? planes_[channel] : nullptr; }
  int GetRowByteSize() const { return rowByteSize_; }

  // The views below have no samples where the image lacks memory for a part of them.

  // Makes `out` a view of the rect, cut at this image's right and bottom end; its (0, 0) is the rect's
  // top-left pixel. False when that pixel lies outside this image or nothing is left.
  ORV_API bool GetClippedSubBuffer(ORVBuffer* out, const Orv::Rect& rect) const;

  // Views of the size from (0, 0) on, wherever the valid rect is, and of any rect.
  ORV_API std::unique_ptr<const Orv::PixelData> GetPixelData() const;
  ORV_API std::unique_ptr<Orv::PixelData> GetPixelData();
  ORV_API std::unique_ptr<Orv::PixelData> GetSubPixelData(const Orv::Rect& rect);

 protected:
  ORVBuffer() = default;

 private:
  static constexpr int kMaxPlanes = 4;
  using Planes = std::array<std::byte*, kMaxPlanes>;  // each at position (0, 0)

  ORVBuffer(const ORVImageInfo& info, const Orv::Rect& held, const Planes& planes, int rowByteSize,
            std::shared_ptr<void> memory)
      : ORVImageInfo(info), held_(held), planes_(planes), rowByteSize_(rowByteSize), memory_(std::move(memory)) {}
  ORVBuffer View(const Orv::Rect& rect) const;

  friend class Orv::PixelData;
  friend class ORVImageMaker;

  Orv::Rect held_;  // the pixels in memory
  Planes planes_{};
  int rowByteSize_ = 0;
  std::shared_ptr<void> memory_;  // null where the samples belong to somebody else
};

class ORVImage : public ORVBuffer {
 public:
  ORVImage() = default;
};

class ORVImageLocal : public ORVImage {
 public:
  ORVImageLocal() = default;
};

// Gives the image new samples, the valid ones 0, and lets go what it held. The memory covers the whole size as well as
// the valid rect, which is the whole size unless one is given. False, with the image left alone: a negative
// side, an unknown type or layout, or more memory than there is. Name and option are not looked at.
ORV_API bool ORVImage_Create(ORVImage* image, const Orv::Size& size, Orv::SampleType type, Orv::SampleLayout layout,
                             const Orv::Rect* validRect = nullptr, const std::string& name = "",
                             std::optional<std::uint64_t> option = {});
// The same with memory for the valid rect alone: a tile of a large picture takes little then.
ORV_API bool ORVImage_Create(ORVImageLocal* image, const Orv::Size& size, Orv::SampleType type,
                             Orv::SampleLayout layout, const Orv::Rect* validRect = nullptr,
                             const std::string& name = "", std::optional<std::uint64_t> option = {});
ORV_API bool ORVImage_Create(ORVImage* image, int width, int height, Orv::SampleType type, Orv::SampleLayout layout,
                             const Orv::Rect* validRect = nullptr, const std::string& name = "",
                             std::optional<std::uint64_t> option = {});
// Takes size, type and layout from the model; the whole size is valid.
ORV_API bool ORVImage_Create(ORVImage* image, const ORVImage* model, const std::string& name = "");
