#pragma once

#include <gtest/gtest.h>

#include <string>

#include "OrvFramework/Image.h"

// Images for tests that call the library as a host does.

inline ORVImage MakeImage(const Orv::Rect& validRect, Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage image;
  EXPECT_TRUE(ORVImage_Create(&image, validRect.GetSize(), type, layout, &validRect));
  return image;
}

// Sample m of the pixel's channels, interleaved or in planes.
template <class T>
T& At(ORVImage& image, int x, int y, int channel = 0) {
  const int n = image.GetNbInterlacingChannels();
  auto* const row = static_cast<std::byte*>(image.GetChannelBufferAddress(unsigned(n > 1 ? 0 : channel))) +
                    std::ptrdiff_t{y} * image.GetRowByteSize();
  return reinterpret_cast<T*>(row)[n > 1 ? x * n + channel : x];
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
