#pragma once

#include "OrvFramework/Histogram.h"
#include "pix/Images.h"

namespace Orv {

// A destination that adds the pixels of `rect` to histograms while a picture is written:
//
//   Pix::ProcessRegion(Pix::Zip(picture, bins), Pix::Zip(destination, CountInto(histograms, rect, 1, 2, 3)));
//
// Its source gives the bins of each pixel, as bytes, in the order of the keys. Throws std::out_of_range for a histogram
// that the host has not made.
template <class... Keys>
auto CountInto(Histogram::Arrays& histograms, const Rect& rect, Keys... keys) {
  return Pix::Sink<int>(Pix::ToRegion(rect), [counts = std::array{histograms.At(keys).data()...}](const auto& at) {
    const auto bins = at();
    for (std::size_t i = 0; i < counts.size(); ++i) ++counts[i][bins[i]];
  });
}

}  // namespace Orv
