#pragma once

#include <functional>
#include <string>

#include "OrvFramework/Image.h"

// Measures a correction on a picture of 24 megapixels, and on the same picture in tiles of 256 x 256, as hosts work.
// One object for each, at namespace scope:
//
//   const Bench sharpen("ApplySharpen", Orv::kSampleType16s, Orv::kSampleLayoutY,
//                       [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) { ... });
//
// What the call needs beside the images belongs in static objects of the function: its first run does not count, and is
// for the whole picture.
struct Bench {
  using Correction = std::function<void(const ORVImage& input, const Orv::Rect& rect, ORVImage& output)>;
  using WholeCorrection = std::function<void(const ORVImage& input, ORVImage& output)>;
  Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, Correction correction);
  // For what can't be asked for a part alone.
  Bench(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, WholeCorrection correction);
};
