#pragma once

#include <algorithm>
#include <exception>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

#include "OrvFramework/Image.h"
#include "OrvFramework/Log.h"
#include "OrvFramework/Mask.h"

// Images as a host has them, for tests, benchmarks and examples.

// Red, green and blue side by side. The host has no name for this layout.
inline constexpr Orv::SampleLayout kInterleavedRGB{9};

// An image of the valid rect's size.
inline ORVImage MakeImage(const Orv::Rect& validRect, Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage image;
  if (!ORVImage_Create(&image, validRect.GetSize(), type, layout, &validRect))
    throw std::runtime_error("No memory for an image");
  return image;
}
inline ORVImage MakeGrey(const Orv::Rect& validRect, Orv::SampleType type = Orv::kSampleType16s) {
  return MakeImage(validRect, type, Orv::kSampleLayoutY);
}
inline ORVImage MakeColour(const Orv::Rect& validRect, Orv::SampleType type = Orv::kSampleType16s) {
  return MakeImage(validRect, type, Orv::kSampleLayoutRGB_Planar);
}

// A sample of the pixel's channels, interleaved or in planes.
template <class T>
T& At(ORVImage& image, int x, int y, int channel = 0) {
  const int n = image.GetNbInterlacingChannels();
  auto* const row = static_cast<std::byte*>(image.GetChannelBufferAddress(unsigned(n > 1 ? 0 : channel))) +
                    std::ptrdiff_t{y} * image.GetRowByteSize();
  return reinterpret_cast<T*>(row)[n > 1 ? x * n + channel : x];
}
template <class T>
const T& At(const ORVImage& image, int x, int y, int channel = 0) {
  return At<T>(const_cast<ORVImage&>(image), x, y, channel);
}

// Calls a function with every sample of the valid rect, as a reference, and with its x, y and channel.
template <class Image, class Function>
void ForEachSample(Image& image, const Function& function) {
  const auto visit = [&]<class T>(T) {
    const Orv::Rect rect = image.GetValidRect();
    for (int channel = 0; channel < Orv::GetNumChannelsForSampleLayout(image.GetSampleLayout()); ++channel)
      for (int y = rect.GetTop(); y <= rect.GetBottom(); ++y)
        for (int x = rect.GetLeft(); x <= rect.GetRight(); ++x)
          function(At<T>(const_cast<ORVImage&>(static_cast<const ORVImage&>(image)), x, y, channel), x, y, channel);
  };
  switch (image.GetSampleType()) {
    case Orv::kSampleType8u:
      return visit(std::uint8_t());
    case Orv::kSampleType16s:
      return visit(std::int16_t());
    case Orv::kSampleType16u:
      return visit(std::uint16_t());
    case Orv::kSampleType32s:
      return visit(std::int32_t());
    case Orv::kSampleType32f:
      return visit(float());
  }
}

// Sets every sample to value(x, y, channel); fractions are dropped, and what no code can hold becomes the nearest one.
template <class Value>
void Fill(ORVImage& image, const Value& value) {
  ForEachSample(image, [&]<class T>(T& sample, int x, int y, int channel) {
    const auto v = value(x, y, channel);
    if constexpr (std::is_integral_v<T> && !std::is_integral_v<decltype(v)>)
      sample = T(std::clamp<double>(v, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    else
      sample = T(v);
  });
}

// A mask that holds value(x, y) inside its valid rect, or the same value everywhere.
template <class Value>
std::shared_ptr<Orv::RasterizedMask> MakeMask(const Orv::Rect& validRect, float outsideValue, const Value& value) {
  auto mask = std::make_shared<Orv::RasterizedMask>();
  mask->outsideValue = outsideValue;
  if (!ORVImage_Create(&mask->image, 0, 0, Orv::kSampleType32f, Orv::kSampleLayoutY, &validRect))
    throw std::runtime_error("No memory for a mask");
  Fill(mask->image, [&](int x, int y, int) { return value(x, y); });
  return mask;
}
inline std::shared_ptr<Orv::RasterizedMask> MakeMask(float value) {
  return MakeMask(Orv::Rect(), value, [](int, int) { return 0; });
}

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
