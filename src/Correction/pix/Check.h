#pragma once

#include <string>

#include "OrvFramework/Format.h"

// Checks that report the tested expression as it stands in the source:
//
//   PRECONDITION(image.GetSampleLayout() == Orv::kSampleLayoutY && "Incompatible sample layout.");
//
// throws std::runtime_error with the whole expression and " ; precondition failed.". All checks of a correction come
// before its first written sample. New ones use PRECONDITION; the others keep texts that hosts know.

namespace Pix {
[[noreturn]] void FailPrecondition(const char* condition);
[[noreturn]] void FailCondition(const char* condition);
[[noreturn]] void FailLocatedCondition(const char* function, int line, const char* condition,
                                       const std::string& detail);
}  // namespace Pix

#define PRECONDITION(...) ((__VA_ARGS__) ? void() : ::Pix::FailPrecondition(#__VA_ARGS__))
#define CONDITION(...) ((__VA_ARGS__) ? void() : ::Pix::FailCondition(#__VA_ARGS__))

// Names a place as well: hosts know these texts, so function and line are fixed, not those of the source. The
// arguments after the condition are a format and its values.
#define LOCATED_CONDITION(function, line, condition, ...) \
  ((condition) ? void() : ::Pix::FailLocatedCondition(function, line, #condition, fmt::format(__VA_ARGS__)))
