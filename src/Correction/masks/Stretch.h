#pragma once

#include "OrvFramework/Image.h"
#include "pix/toolbox/Resize.h"

namespace Orv {

// Scales a picture to the size of another one, whatever their shapes.
template <class Sample, class Source>
auto Stretch(std::shared_ptr<Source> picture, const ORVImageInfo& from, const ORVImageInfo& to) {
  return Pix::Toolbox::Resize<Sample>(std::move(picture), float(to.GetWidth()) / float(from.GetWidth()),
                                      float(to.GetHeight()) / float(from.GetHeight()));
}

}  // namespace Orv
