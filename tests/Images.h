#pragma once

#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "../examples/Host.h"
#include "OrvFramework/Log.h"

// Tests and benchmarks are hosts too. What they need beside that:

// What a call logs.
template <class Call>
std::vector<std::string> Logged(const Call& call) {
  const auto records = std::make_shared<std::vector<std::string>>();
  Orv::SetLogSink([records](const std::string&, int, const std::string& text) { records->push_back(text); });
  call();
  Orv::SetLogSink(nullptr);
  return *records;
}

// What a call throws, or "none".
template <class Call>
std::string Failure(const Call& call) {
  try {
    call();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "none";
}
