#pragma once

#include <memory>

#include "OrvFramework/Image.h"

namespace Orv {

// A float image of layout Y in the call's common frame. The mask's value at a pixel is the image's inside its
// valid rect and the outside value everywhere else, neither clamped nor scaled.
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

}  // namespace Orv
