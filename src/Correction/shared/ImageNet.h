#pragma once

#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv {

// The colours of a picture as networks expect them that have learned from those of ImageNet: 16-bit codes less the mean
// colour there, in its standard deviations.
template <class Source>
auto NormalizeLikeImageNet(std::shared_ptr<Source> picture) {
  return Pix::Kernel<Pix::F16>(std::move(picture), [](const auto& at) {
    constexpr std::array mean{0.485f * kWhite<>, 0.456f * kWhite<>, 0.406f * kWhite<>};
    constexpr std::array perDeviation{1 / (0.229f * kWhite<>), 1 / (0.224f * kWhite<>), 1 / (0.225f * kWhite<>)};
    const auto [r, g, b] = at();
    return std::array{(r - mean[0]) * perDeviation[0], (g - mean[1]) * perDeviation[1],
                      (b - mean[2]) * perDeviation[2]};
  });
}

}  // namespace Orv
