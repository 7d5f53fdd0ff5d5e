#pragma once

#include <functional>
#include <string>

#include "OrvFramework/Image.h"

// A picture corrected in tiles equals the picture corrected whole, to the last bit. One object for each correction, at
// namespace scope, enters it into the test of this:
//
//   const TiledTest sharpen("ApplySharpen", Orv::kSampleType16s, Orv::kSampleLayoutY,
//                           [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) { ... });
//
// The correction fills `rect` of the output and nothing else.
struct TiledTest {
  using Correction = std::function<void(const ORVImage& input, const Orv::Rect& rect, ORVImage& output)>;

  TiledTest(const std::string& name, Orv::SampleType type, Orv::SampleLayout layout, const Correction& correction)
      : TiledTest(name, type, layout, type, layout, correction) {}
  TiledTest(const std::string& name, Orv::SampleType inputType, Orv::SampleLayout inputLayout,
            Orv::SampleType outputType, Orv::SampleLayout outputLayout, const Correction& correction);
};
