#pragma once

#include <string>

#include "OrvFramework/Api.h"
#include "OrvFramework/Image.h"

// Intermediate images, for those who look for a fault.

namespace Orv {

// Off at first.
class DumpManager {
 public:
  ORV_API static bool IsDumpEnabled();
  ORV_API static void SetDumpEnabled(bool enabled);
};

// Drops what it gets; hosts derive from it.
class TileDumper {
 public:
  enum DumpMode : int {};

  virtual ~TileDumper() = default;
  virtual void DumpTile(const ORVImage&, const Rect&, const std::string&, DumpMode, int) {}
};

}  // namespace Orv
