#pragma once

#include <memory>
#include <utility>

#include "OrvFramework/Api.h"
#include "OrvFramework/Image.h"

class ImageTools {};
ORV_API const ImageTools* GetImageToolsInstance();

// The part of an image that changes.
class ORVPatch {
 public:
  ORVPatch(const Orv::Rect& rect) : rect_(rect) {}

 private:
  friend class ORVTileImage;
  Orv::Rect rect_;
};

// An image that the host keeps and corrections paste into.
class ORVTileImage {
 public:
  explicit ORVTileImage(const ORVImage& image) : image_(image) {}

  // Copies the source's valid samples on the patch to the same positions. False, with nothing written, when
  // the patch leaves this image or type or layout differ.
  ORV_API bool PasteSubImageSync(const ImageTools* tools, const ORVPatch& patch, const ORVImage& source);

 private:
  ORVImage image_;
};

namespace Orv {

// The intermediate images of the lighting corrections.
class LightingV3Mask {
 public:
  LightingV3Mask(std::shared_ptr<ORVTileImage> luminance, std::shared_ptr<ORVTileImage> filtered)
      : luminance_(std::move(luminance)), filtered_(std::move(filtered)) {}

  const std::shared_ptr<ORVTileImage>& GetLuminanceImage() const { return luminance_; }
  const std::shared_ptr<ORVTileImage>& GetFilteredImage() const { return filtered_; }

 private:
  std::shared_ptr<ORVTileImage> luminance_;
  std::shared_ptr<ORVTileImage> filtered_;
};

}  // namespace Orv
