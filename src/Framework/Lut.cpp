/*
 * Makes lookup tables and reads float curves, with straight lines between the entries.
 */
#include "OrvFramework/Lut.h"

#include <algorithm>
#include <new>

#include "SampleSize.h"

namespace Orv {

Lut::Lut(SampleType type, unsigned size, LutInit)
    : type_(type),
      size_(SampleByteSize(type) == 0 ? 0 : size),
      entries_(std::size_t{size} * std::size_t(SampleByteSize(type))) {}

// The new table is complete before it replaces the old one, so the old entries stay if memory runs
// out.
bool Lut::SetTo(SampleType type, unsigned size, LutInit init) {
  if (SampleByteSize(type) == 0) return false;
  try {
    *this = Lut(type, size, init);
  } catch (const std::bad_alloc&) {
    return false;
  }
  return true;
}

float ApplyToneCurveToFloat(const Lut& curve, float code) {
  const float* table = curve.BufferAs<float>();
  const float clamped = code > 0.0f ? std::min(code, 32767.0f) : 0.0f;  // 0 for not-a-number too
  const unsigned last = curve.Size() - 1;
  const unsigned i = std::min(static_cast<unsigned>(clamped), last);
  // At the last entry both ends are the same, so the curve goes on flat.
  const unsigned next = std::min(i + 1, last);
  return table[i] + (clamped - i) * (table[next] - table[i]);
}

}  // namespace Orv
