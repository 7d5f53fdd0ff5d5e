#include "OrvFramework/Lut.h"

#include <new>

#include "SampleSize.h"

namespace Orv {

bool Lut::SetTo(SampleType type, unsigned size, LutInit) {
  if (SampleByteSize(type) == 0) return false;
  try {
    entries_ = std::vector<std::byte>(std::size_t{size} * SampleByteSize(type));
  } catch (const std::bad_alloc&) {
    return false;
  }
  type_ = type;
  size_ = size;
  return true;
}

}  // namespace Orv
