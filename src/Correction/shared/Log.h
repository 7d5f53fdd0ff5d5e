#pragma once

#include "Emendo/Log.h"
#include "OrvFramework/Format.h"

namespace Orv {

// Writes to the host's log with {fmt}: LogFormatted("{} gain maps", count).
template <class... Values>
void LogFormatted(fmt::format_string<Values...> format, Values&&... values) {
  LogCorrectionEngine(4, "%s", fmt::format(format, std::forward<Values>(values)...).c_str());
}

}  // namespace Orv
