#include "OrvFramework/TileDumper.h"

#include <atomic>

namespace Orv {

static std::atomic<bool> isDumpEnabled;

bool DumpManager::IsDumpEnabled() { return isDumpEnabled; }
void DumpManager::SetDumpEnabled(bool enabled) { isDumpEnabled = enabled; }

}  // namespace Orv
