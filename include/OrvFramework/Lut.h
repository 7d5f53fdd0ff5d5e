#pragma once

#include <cstddef>
#include <stdexcept>
#include <vector>

#include "OrvFramework/Api.h"
#include "OrvFramework/SampleType.h"

namespace Orv {

// A table of numbers of one sample type.
class Lut {
 public:
  enum LutInit : int { kLutInitNone = 0, kLutInitZero = 1 };

  Lut() = default;
  // Holds nothing where the type is unknown, and throws std::bad_alloc where there is no memory.
  ORV_API Lut(SampleType type, unsigned size, LutInit init);
  // False, with the table left alone: an unknown type or more memory than there is.
  ORV_API bool SetTo(SampleType type, unsigned size, LutInit init);

  bool IsInitialized() const { return size_ > 0; }
  SampleType Type() const { return type_; }
  // The number of entries.
  unsigned Size() const { return size_; }
  const void* Buffer() const { return IsInitialized() ? entries_.data() : nullptr; }
  void* Buffer() { return IsInitialized() ? entries_.data() : nullptr; }

  // The entries, whose type must be T's; throws std::runtime_error otherwise, also for an empty table.
  template <class T>
  const T* BufferAs() const {
    CheckType(SampleTypeFromType_v<T>);
    return static_cast<const T*>(Buffer());
  }
  template <class T>
  T* BufferAs() {
    CheckType(SampleTypeFromType_v<T>);
    return static_cast<T*>(Buffer());
  }

 private:
  void CheckType(SampleType type) const {
    if (!IsInitialized() || type != type_) throw std::runtime_error("BufferAs called with the wrong sample type");
  }

  SampleType type_{};
  unsigned size_ = 0;
  std::vector<std::byte> entries_;
};

// The float table's value at a fractional code from 0 to 32767, linear between two entries.
ORV_API float ApplyToneCurveToFloat(const Lut& curve, float code);

}  // namespace Orv
