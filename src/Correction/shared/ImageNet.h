#pragma once

#include "pix/BatchMath.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv {

// The colours of a picture as networks expect them that have learned from those of ImageNet: 16-bit codes less the mean
// colour there, in its standard deviations.
template <class Source>
auto NormalizeLikeImageNet(std::shared_ptr<Source> picture) {
  return Pix::Kernel<Pix::F16>(std::move(picture), [](const auto& at) {
    const Pix::RGB<Pix::F16> mean{0.485f * kWhite<>, 0.456f * kWhite<>, 0.406f * kWhite<>};
    const Pix::RGB<Pix::F16> perDeviation{1 / (0.229f * kWhite<>), 1 / (0.224f * kWhite<>), 1 / (0.225f * kWhite<>)};
    return (at() - mean) * perDeviation;
  });
}

}  // namespace Orv
