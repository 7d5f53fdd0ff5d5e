#pragma once

#include "OrvFramework/Api.h"

namespace Orv {

// Switches of the process, all off at first.
class FeatureToggles {
 public:
  enum Key : int {};  // 0 to 63

  ORV_API static bool IsEnabled(Key key);
  ORV_API static void Set(Key key, bool enabled);
};

}  // namespace Orv
