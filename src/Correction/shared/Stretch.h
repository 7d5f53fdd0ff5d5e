#pragma once

#include "OrvFramework/Geometry.h"
#include "pix/toolbox/Resize.h"

namespace Orv {

// Scales a picture from one size to another, whatever their shapes.
template <class Sample, class Source>
auto Stretch(std::shared_ptr<Source> picture, const Size& from, const Size& to) {
  return Pix::Toolbox::Resize<Sample>(std::move(picture), float(to.GetWidth()) / float(from.GetWidth()),
                                      float(to.GetHeight()) / float(from.GetHeight()));
}

}  // namespace Orv
