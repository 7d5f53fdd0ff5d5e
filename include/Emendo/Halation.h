#pragma once

#include <optional>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

namespace Orv::Halation {

// Adds the glow that bright light leaves around itself on film. Pictures hold signed 16-bit codes in three planes, the
// radius and the sigmas are pixels of theirs.
//
// What has a luminance above `threshold`, from 0 to 1, gets a square ring of `haloRadius`, blurred with `maskSigma`.
// Pure red has a luminance of 0.3, pure blue one of 0.11, and white always glows. A `maskSigma` as large as the radius
// makes the ring round. It takes the colours around it, blurred with `colorSigma`; or, where there is a `hue` from 0 to
// 360, that one, as bright as the picture times `boost`. `strength` says how much of it is added: 2 or 3 with a hue,
// and 1 without, can be seen well.
//
// All but the sum is computed on a picture that is halved `levels` times: there stars and sparks are too dark to glow,
// and a `haloRadius` below 2^levels leaves no ring. A preview of half the size takes one level less.
//
// Writes `outputRect` of the output, which must be another image. Beyond `inputRect` its edge is repeated. Throws,
// before anything is written: std::length_error for negative levels, and std::runtime_error for more than 31, for
// images of another kind, rectangles outside them and sigmas of 10^8 pixels or more, counted in the halved picture.
template <int Variant>
void ApplyHalation_throws(const ORVImage& input, const Rect& inputRect, const Rect& outputRect, float strength,
                          int haloRadius, float threshold, int levels, std::optional<int> hue, float boost,
                          float maskSigma, float colorSigma, ORVImage& output);

extern template EMENDO_API decltype(ApplyHalation_throws<2>) ApplyHalation_throws<2>;

}  // namespace Orv::Halation
