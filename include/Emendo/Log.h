#pragma once

#include <cstdarg>

#include "OrvFramework/Log.h"

namespace Orv {

// One record in the host's log, under the name by which hosts know the library there, formatted as by printf.
[[gnu::format(printf, 2, 3)]] inline void LogCorrectionEngine(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Logv("DudAdarizoderErured", LogLevel(level), format, arguments);
  va_end(arguments);
}

}  // namespace Orv
