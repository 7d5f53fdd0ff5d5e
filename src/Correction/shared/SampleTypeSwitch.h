#pragma once

#include <type_traits>

#include "OrvFramework/SampleType.h"
#include "shared/Log.h"

namespace Orv {

inline void ReportUnsupportedPixelType(SampleType type) {
  LogFormatted("SwitchOnExplicitType: Unsupported pixel type ({})", ToString(type));
}

// Calls an operation with the element type that an image turns out to have, out of those listed:
//
//   SwitchOnExplicitType<std::uint8_t, std::int16_t>(image.GetSampleType(), [&]<class T>(std::type_identity<T>) {
//     ...
//   });
//
// Any other type is logged, the operation is not called, and the result is false.
template <class... Samples, class Operation>
bool SwitchOnExplicitType(SampleType type, const Operation& operation) {
  const auto call = [&](auto sample) {
    operation(sample);
    return true;
  };
  const bool isSupported = ((type == SampleTypeFromType_v<Samples> && call(std::type_identity<Samples>())) || ...);
  if (!isSupported) ReportUnsupportedPixelType(type);
  return isSupported;
}

}  // namespace Orv
