#pragma once

#include <functional>
#include <string>

#include "OrvFramework/Image.h"

// Measures a correction on a picture of 24 megapixels. One object for each, at namespace scope:
//
//   const Bench sharpen("ApplySharpen", Orv::kSampleType16s, Orv::kSampleLayoutY,
//                       [](const ORVImage& input, ORVImage& output) { ... });
//
// What the call needs beside the images belongs in static objects of the function: its first run does not count.
struct Bench {
  using Correction = std::function<void(const ORVImage& input, ORVImage& output)>;
  Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, Correction correction);
};
