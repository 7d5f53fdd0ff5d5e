#pragma once

#include <type_traits>

#include "OrvFramework/SampleType.h"
#include "shared/Log.h"

namespace Orv {

// Calls an operation with the element type that an image turns out to have, out of those listed:
//
//   SwitchOnExplicitType<std::uint8_t, std::int16_t>(image.GetSampleType(), [&]<class T>(std::type_identity<T>) {
//     ...
//   });
//
// Any other type is logged.
template <class... Samples, class Operation>
void SwitchOnExplicitType(SampleType type, const Operation& operation) {
  const bool isListed =
      ((type == SampleTypeFromType_v<Samples> && (operation(std::type_identity<Samples>()), true)) || ...);
  if (!isListed) LogFormatted("SwitchOnExplicitType: Unsupported pixel type ({})", ToString(type));
}

}  // namespace Orv
