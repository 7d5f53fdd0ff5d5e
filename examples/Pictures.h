#pragma once

#include <functional>
#include <string>

#include "Images.h"

// A picture that the program writes: what a correction makes of the test picture. One object for each, at namespace
// scope, in any file of this folder:
//
//   const Picture sharpened("sharpened", [](const ORVImage& input, ORVImage& output) { ... });
//
// The output is as large as the input; another image may be put in its place.
struct Picture {
  using Correction = std::function<void(const ORVImage& input, ORVImage& output)>;
  Picture(const std::string& name, Correction correction);
};
