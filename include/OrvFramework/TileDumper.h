#pragma once

#include <string>

#include "OrvFramework/PixelData.h"

namespace Orv {

// Whether the host wants to see pictures from the middle of its corrections. Off at first.
class DumpManager {
 public:
  ORV_API static bool IsDumpEnabled();
  ORV_API static void SetDumpEnabled(bool enabled);
};

// Takes such pictures. Hosts derive from it what keeps them.
class ORV_API TileDumper {
 public:
  enum DumpMode : int {};

  virtual ~TileDumper();
  virtual void DumpTile(const PixelData& data, const Rect& rect, const std::string& name, DumpMode mode, int number);
  virtual void DumpTile(const ORVImage& image, const Rect& rect, const std::string& name, DumpMode mode, int number);
};

}  // namespace Orv
