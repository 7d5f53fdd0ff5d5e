#include "OrvFramework/Log.h"

#include <cstdio>
#include <mutex>
#include <utility>

namespace Orv {
namespace {

struct Log {
  std::recursive_mutex mutex;  // a sink may log, or set another one
  std::function<void(const std::string&, int, const std::string&)> sink;
  bool isInSink = false;
};

Log& TheLog() {
  static Log log;
  return log;
}

std::string FormatText(const char* format, std::va_list arguments) {
  std::va_list forLength;
  va_copy(forLength, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, forLength);
  va_end(forLength);
  if (length < 0) return format;
  std::string text(length, '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

}  // namespace

void Logv(const char* component, LogLevel level, const char* format, std::va_list arguments) {
  Log& log = TheLog();
  const std::lock_guard lock(log.mutex);
  const bool isFromSink = std::exchange(log.isInSink, true);
  try {
    const std::string text = FormatText(format, arguments);
    const auto sink = log.sink;  // kept until it returns
    if (sink && !isFromSink) {
      sink(component, level, text);
    } else {
      std::fprintf(stderr, "%s [%d] %s\n", component, static_cast<int>(level), text.c_str());
    }
  } catch (...) {  // a lost record is no reason to fail a correction
  }
  log.isInSink = isFromSink;
}

void SetLogSink(std::function<void(const std::string&, int, const std::string&)> sink) {
  const std::lock_guard lock(TheLog().mutex);
  TheLog().sink = std::move(sink);
}

}  // namespace Orv
