#pragma once

#include <cstdarg>

#include "OrvFramework/Format.h"
#include "OrvFramework/Log.h"

namespace Orv {

// One record in the host's log, under the name by which hosts know the library, formatted as by printf.
[[gnu::format(printf, 2, 3)]] inline void LogCorrectionEngine(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Logv("DudAdarizoderErured", LogLevel(level), format, arguments);
  va_end(arguments);
}

// The same with {fmt}: LogFormatted("{} gain maps", count).
template <class... Values>
void LogFormatted(fmt::format_string<Values...> format, Values&&... values) {
  LogCorrectionEngine(4, "%s", fmt::format(format, std::forward<Values>(values)...).c_str());
}

}  // namespace Orv
