#include "OrvFramework/Log.h"

#include <cstdio>
#include <mutex>
#include <utility>

namespace Orv {
namespace {

struct Log {
  std::mutex mutex;
  std::function<void(const std::string&, int, const std::string&)> sink;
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
  try {
    const std::string text = FormatText(format, arguments);
    const std::lock_guard lock(TheLog().mutex);
    if (TheLog().sink) {
      TheLog().sink(component, level, text);
    } else {
      std::fprintf(stderr, "%s [%d] %s\n", component, static_cast<int>(level), text.c_str());
    }
  } catch (...) {  // a lost record is no reason to fail a correction
  }
}

void SetLogSink(std::function<void(const std::string&, int, const std::string&)> sink) {
  const std::lock_guard lock(TheLog().mutex);
  TheLog().sink = std::move(sink);
}

}  // namespace Orv
