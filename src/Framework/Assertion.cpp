/*
 * Builds the text of a failed check and keeps track of the handler that is to receive it. Without
 * one from the host, a built-in handler writes the text to the log.
 */
#include "OrvFramework/Assertion.h"

#include <atomic>

#include "OrvFramework/Log.h"

namespace Orv {
namespace {

// Null means the built-in handler. The pointer isn't owned, so a handler must live until another
// is set.
std::atomic<AssertionHandler*> currentHandler;

void Log(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Logv("OrvFramework", LogLevel(4), format, arguments);
  va_end(arguments);
}

}  // namespace

Assertion::Assertion(const char* function, const char* file, int line, const char* condition,
                     const std::string& message)
    : text_(std::string(file) + ":" + std::to_string(line) + ": " + function + ": " + condition + ": " + message) {}

AssertionHandler::~AssertionHandler() = default;
// The text goes in as an argument, since a condition such as "x % 2" would be misread as a format.
void AssertionHandler::Handle(const Assertion& assertion) { Log("%s", assertion.GetText().c_str()); }

AssertionHandler& AssertionHandler::CurrentAssertionHandler() {
  static AssertionHandler first;
  AssertionHandler* const handler = currentHandler;
  return handler ? *handler : first;
}
void AssertionHandler::SetCurrentAssertionHandler(AssertionHandler* handler) { currentHandler = handler; }

}  // namespace Orv
