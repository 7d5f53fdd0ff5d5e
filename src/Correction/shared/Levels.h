#pragma once

#include <cmath>

#include "pix/Images.h"
#include "pix/toolbox/MultiscaleBlur.h"
#include "shared/Stretch.h"

// Between the levels of a picture, each of which has half the size of the one before.

namespace Orv {

// No picture has more levels than that.
inline bool IsLevelDifference(int levels) { return -30 <= levels && levels <= 30; }

// Doubles a picture, two levels at a time.
template <class Source>
auto ExpandInPairs(unsigned levels, std::shared_ptr<Source> source) -> decltype(Pix::Toolbox::AsFloat(source)) {
  using Pix::Toolbox::UpLevelPairs, Pix::Toolbox::kLevelsAtOnce;
  if (levels <= kLevelsAtOnce) return UpLevelPairs(levels, std::move(source));
  return UpLevelPairs(kLevelsAtOnce,
                      Pix::MakeLink(Pix::Keep(ExpandInPairs(levels - kLevelsAtOnce, std::move(source)))));
}

// Doubles a picture, or halves it where `levels` is negative: then each pixel is the mean of a block. The source must
// repeat the edge of the picture.
template <class Source>
auto ChangeLevel(int levels, std::shared_ptr<Source> source, const Pix::Region& picture) {
  using Pix::Toolbox::AntiAliasing, Pix::Toolbox::ReducePicture;
  PRECONDITION(IsLevelDifference(levels));
  if (levels >= 0) return ExpandInPairs(unsigned(levels), std::move(source));
  return ReducePicture<AntiAliasing::kOff>(unsigned(-levels), std::move(source), picture);
}

// Brings a picture to the size of one that is said to be `levels` finer: by whole levels if the sizes agree with that
// to a pixel, else by the ratio of the sizes.
template <class Source>
auto ChangeSize(const Size& from, const Size& to, int levels, std::shared_ptr<Source> source,
                const Pix::Region& picture) {
  const auto agree = [factor = std::ldexp(1.f, levels)](int a, int b) {
    return std::abs(factor * float(a) - float(b)) <= 1;
  };
  if (IsLevelDifference(levels) && agree(from.GetWidth(), to.GetWidth()) && agree(from.GetHeight(), to.GetHeight()))
    return ChangeLevel(levels, std::move(source), picture);
  return Pix::MakeLink(Stretch<float>(std::move(source), from, to));
}

}  // namespace Orv
