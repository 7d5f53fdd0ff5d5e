#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "OrvFramework/Image.h"

namespace Orv {

// A float image of layout Y in the call's common frame. The mask's value at a pixel is the image's inside its
// valid rect and the outside value everywhere else, neither clamped nor scaled. Without an image, that is everywhere.
struct RasterizedMask {
  float outsideValue{};
  ORVImage image;
};

// What a correction does where the mask applies. Copies share the mask.
template <class T>
struct MaskWithParams {
  std::shared_ptr<const RasterizedMask> mask;
  T params{};
};

// A mask that was painted: a float image of layout Y, whose valid rect holds what was stored.
class AbsoluteBitmapMask {
 public:
  explicit AbsoluteBitmapMask(std::shared_ptr<ORVImage> bitmap) : bitmap_(std::move(bitmap)) {}
  std::shared_ptr<ORVImage> GetBitmap() const { return bitmap_; }

 private:
  std::shared_ptr<ORVImage> bitmap_;
};

enum NeedsLumaXStrength : bool { kMaskOnly = false, kMaskAndStrength = true };

}  // namespace Orv

// What a picture's colours are told by: three planes of signed 16-bit codes that hold the mean of red, green and blue,
// half of blue minus green, and half of red minus green.
struct ConvertedImageData {
  std::shared_ptr<ORVImage> image;
  std::int32_t level{};  // how often it was halved
};
