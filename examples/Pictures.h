#pragma once

#include <functional>
#include <string>

#include "Host.h"

// A picture that the program writes: what a correction makes of the test picture. One object for each, at namespace
// scope, in any file of this folder:
//
//   const Picture sharpened("sharpened", "BlurCorAPI.h", "crisper detail",
//                           [](const ORVImage& input, ORVImage& output) { ... });
//
// The output is as large as the input; another image may be put in its place.
struct Picture {
  using Correction = std::function<void(const ORVImage& input, ORVImage& output)>;
  // The header that does it, and what one sees.
  Picture(const std::string& name, const std::string& header, const std::string& content, const Correction& correction);
};
