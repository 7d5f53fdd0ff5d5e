#pragma once

#include <string>

#include "OrvFramework/Api.h"

namespace Orv {

// Something that a developer of the host should know. The call that found it goes on.
class Assertion {
 public:
  ORV_API Assertion(const char* function, const char* file, int line, const char* condition,
                    const std::string& message);
  const std::string& GetText() const { return text_; }

 private:
  std::string text_;
};

// Logs assertions, unless the host has a handler of its own.
class ORV_API AssertionHandler {
 public:
  virtual ~AssertionHandler();
  virtual void Handle(const Assertion& assertion);

  static AssertionHandler& CurrentAssertionHandler();
  // The caller keeps the handler; null brings back the first.
  static void SetCurrentAssertionHandler(AssertionHandler* handler);
};

}  // namespace Orv
