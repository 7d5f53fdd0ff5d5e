#include "OrvFramework/Log.h"

#include <cstddef>
#include <cstdio>
#include <mutex>
#include <new>
#include <utility>

namespace Orv {
namespace {

struct Log {
  std::recursive_mutex mutex;  // a sink may log, or set another one
  std::function<void(const std::string&, int, const std::string&)> sink;
  bool isInSink = false;
};

// Static objects of the host may log when they end, so the log never does. Its sink does: it may have a file to close.
Log& TheLog() {
  alignas(Log) static std::byte place[sizeof(Log)];
  static Log& log = *new (place) Log;
  static const struct AtExit {
    ~AtExit() {
      decltype(log.sink) last;  // ends after the lock: what it holds may log, on any thread
      const std::unique_lock lock(log.mutex, std::try_to_lock);
      if (lock) last.swap(log.sink);  // else a thread is logging, or Windows has stopped one that was
    }
  } atExit;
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
  TheLog().sink.swap(sink);  // the last one ends with the parameter, after the lock
}

}  // namespace Orv
