#pragma once

#include <cstdarg>
#include <functional>
#include <string>

#include "OrvFramework/Api.h"

namespace Orv {

enum LogLevel : int {};

// Writes one record, its text formatted as by vprintf. Any thread may call it, and it never fails. Corrections use
// level 4.
ORV_API void Logv(const char* component, LogLevel level, const char* format, std::va_list arguments);

// Where records go, one at a time. Without a sink they go to the error stream, like those that the sink itself writes.
// Before a plug-in with a sink is unloaded, it calls SetLogSink({}): the library may stay, and would call code that is
// gone.
ORV_API void SetLogSink(std::function<void(const std::string& component, int level, const std::string& text)> sink);

}  // namespace Orv
