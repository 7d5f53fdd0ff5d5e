#pragma once

#include "pix/Batch.h"

// Angles in degrees, for whole batches. The quarter turns are exact.

namespace Orv {

template <class B>
struct Direction {
  B x, y;
};

// The unit vector at an angle.
template <class B>
Direction<B> GetDirection(const B& angle) {
  const auto quarters = ConvertToInt(angle / 90.f);
  const B a = (angle - Pix::Convert<float>(quarters) * 90.f) * 0.017453292f, a2 = a * a;  // from -pi / 4 to pi / 4
  const B sine = Fma(((-0.00019515296f * a2 + 0.00833216f) * a2 - 0.16666654f) * a2, a, a);
  const B cosine = ((2.4433157e-05f * a2 - 0.0013887315f) * a2 + 0.041666646f) * a2 * a2 - 0.5f * a2 + 1.f;

  const auto isTurned = (quarters & 1) == 1;
  const B x = Select(isTurned, sine, cosine), y = Select(isTurned, cosine, sine);
  return {Select((quarters + 1 & 2) == 2, -x, x), Select((quarters & 2) == 2, -y, y)};
}

// The angle of a vector of any length, from -180 to 180, and 0 for one without a length.
template <class B>
B GetAngle(const Direction<B>& direction) {
  // From the nearest of 0, 45 and 90 degrees.
  const B x = Abs(direction.x), y = Abs(direction.y);
  const auto isNear0 = y <= x * 0.41421357f, isNear90 = y > x * 2.4142137f;
  const B along = Select(isNear0, x, Select(isNear90, y, x + y));
  const B across = Select(isNear0, y, Select(isNear90, -x, y - x));
  const B a = across / Max(along, std::numeric_limits<float>::min()), a2 = a * a;
  const B arc = (((0.080537446f * a2 - 0.13877685f) * a2 + 0.19977711f) * a2 - 0.3333295f) * a2 * a + a;
  const B angle = Select(isNear0, 0.f, Select(isNear90, 90.f, 45.f)) + arc * 57.29578f;

  const B upper = Select(direction.x < 0.f, 180.f - angle, angle);
  return Select(direction.y < 0.f, -upper, upper);
}

}  // namespace Orv
