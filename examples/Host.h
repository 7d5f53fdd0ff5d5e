#pragma once

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <future>
#include <limits>
#include <memory>
#include <stdexcept>
#include <thread>
#include <type_traits>
#include <vector>

#include "OrvFramework/Image.h"
#include "OrvFramework/Lut.h"
#include "OrvFramework/Mask.h"

// What every host writes around the corrections, for you to copy: images and their rows, pictures from bytes and back,
// masks, tables, a loop over tiles on all cores, and what masks know of colours.

// ---- Images ---------------------------------------------------------------------------------------------------------

// Red, green and blue side by side. The framework has no name for this layout.
inline constexpr Orv::SampleLayout kInterleavedRGB{9};

// An image with memory for `validRect` alone. The picture is taken to end with it: for a part of a larger one, call
// ORVImage_Create with the picture's size.
inline ORVImage MakeImage(const Orv::Rect& validRect, Orv::SampleType type, Orv::SampleLayout layout) {
  const Orv::Size size(std::max(validRect.GetRight() + 1, 0), std::max(validRect.GetBottom() + 1, 0));
  ORVImageLocal image;
  if (!ORVImage_Create(&image, size, type, layout, &validRect)) throw std::runtime_error("No memory for an image");
  return image;
}
inline ORVImage MakeGrey(const Orv::Rect& validRect, Orv::SampleType type = Orv::kSampleType16s) {
  return MakeImage(validRect, type, Orv::kSampleLayoutY);
}
inline ORVImage MakeColour(const Orv::Rect& validRect, Orv::SampleType type = Orv::kSampleType16s) {
  return MakeImage(validRect, type, Orv::kSampleLayoutRGB_Planar);
}

// The samples of row y in a plane. Interleaved channels share plane 0.
template <class T>
T* Row(ORVImage& image, int y, int plane = 0) {
  auto* const samples = static_cast<std::byte*>(image.GetChannelBufferAddress(unsigned(plane)));
  return reinterpret_cast<T*>(samples + std::ptrdiff_t{y} * image.GetRowByteSize());
}
template <class T>
const T* Row(const ORVImage& image, int y, int plane = 0) {
  return Row<T>(const_cast<ORVImage&>(image), y, plane);
}

// A sample of the pixel's channels, interleaved or in planes.
template <class T>
T& At(ORVImage& image, int x, int y, int channel = 0) {
  const int n = image.GetNbInterlacingChannels();
  return n > 1 ? Row<T>(image, y)[x * n + channel] : Row<T>(image, y, channel)[x];
}
template <class T>
const T& At(const ORVImage& image, int x, int y, int channel = 0) {
  return At<T>(const_cast<ORVImage&>(image), x, y, channel);
}

// Calls a function with every sample of the valid rect, as a reference, and with its x, y and channel. A function that
// takes `auto&` gets samples of any type; `short&` takes those of kSampleType16s alone, and `short` or `const short&`
// converts others.
template <class Image, class Function>
void ForEachSample(Image& image, const Function& function) {
  const auto visit = [&]<class T>(T) {
    if constexpr (std::is_invocable_v<const Function&, decltype(At<T>(image, 0, 0)), int, int, int>) {
      const Orv::Rect rect = image.GetValidRect();
      const std::ptrdiff_t step = image.GetNbInterlacingChannels();
      for (int channel = 0; channel < Orv::GetNumChannelsForSampleLayout(image.GetSampleLayout()); ++channel)
        for (int y = rect.GetTop(); y <= rect.GetBottom(); ++y) {
          auto* const row = &At<T>(image, 0, y, channel);
          for (int x = rect.GetLeft(); x <= rect.GetRight(); ++x) function(row[x * step], x, y, channel);
        }
    } else {
      throw std::runtime_error("The function does not take the image's samples, with x, y and channel");
    }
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

// A number as a sample: codes are rounded, and what none can hold becomes the nearest one.
template <class T>
T ToSample(double value) {
  using Limits = std::numeric_limits<T>;
  return std::is_integral_v<T> ? T(std::nearbyint(std::clamp<double>(value, Limits::lowest(), Limits::max())))
                               : T(value);
}

// Sets every sample to value(x, y, channel).
template <class Value>
void Fill(ORVImage& image, const Value& value) {
  ForEachSample(image, [&]<class T>(T& sample, int x, int y, int channel) {
    sample = ToSample<T>(double(value(x, y, channel)));
  });
}

// ---- Pictures from bytes and back -----------------------------------------------------------------------------------

// Bytes are red, green and blue side by side, row after row, as most files hold them. Pictures have three planes of
// codes from 0 to 32767, whose valid rect becomes bytes. Images of another kind are refused.
inline void CheckPicture(const ORVImage& image) {
  if (image.GetSampleLayout() != Orv::kSampleLayoutRGB_Planar || image.GetSampleType() != Orv::kSampleType16s)
    throw std::runtime_error("The image doesn't have three planes of 16-bit codes");
}
inline ORVImage FromBytes(const std::vector<std::uint8_t>& bytes, const Orv::Size& size) {
  const std::ptrdiff_t width = size.GetWidth();
  if (std::ptrdiff_t(bytes.size()) < 3 * width * size.GetHeight())
    throw std::runtime_error("Too few bytes for a picture of this size");
  ORVImage picture = MakeColour(Orv::Rect::FromSize(size));
  for (int y = 0; y < size.GetHeight(); ++y)
    for (int plane = 0; plane < 3; ++plane) {
      const std::uint8_t* const from = bytes.data() + 3 * width * y + plane;
      std::int16_t* const row = Row<std::int16_t>(picture, y, plane);
      for (std::ptrdiff_t x = 0; x < width; ++x) row[x] = std::int16_t((from[3 * x] * 32767 + 127) / 255);
    }
  return picture;
}
inline std::vector<std::uint8_t> ToBytes(const ORVImage& picture) {
  CheckPicture(picture);
  const Orv::Rect rect = picture.GetValidRect();
  const std::ptrdiff_t width = rect.GetWidth();
  std::vector<std::uint8_t> bytes(std::size_t(3 * width * rect.GetHeight()));
  for (int y = 0; y < rect.GetHeight(); ++y)
    for (int plane = 0; plane < 3; ++plane) {
      const std::int16_t* const row = Row<std::int16_t>(picture, rect.GetTop() + y, plane) + rect.GetLeft();
      std::uint8_t* const to = bytes.data() + 3 * width * y + plane;
      for (std::ptrdiff_t x = 0; x < width; ++x)
        to[3 * x] = std::uint8_t((std::max<int>(row[x], 0) * 255 + 16383) / 32767);
    }
  return bytes;
}

// ---- Masks and tables -----------------------------------------------------------------------------------------------

// A mask that holds value(x, y) inside its valid rect, or the same value everywhere.
template <class Value>
std::shared_ptr<Orv::RasterizedMask> MakeMask(const Orv::Rect& validRect, float outsideValue, const Value& value) {
  const auto mask = std::make_shared<Orv::RasterizedMask>(
      Orv::RasterizedMask{outsideValue, MakeGrey(validRect, Orv::kSampleType32f)});
  Fill(mask->image, [&](int x, int y, int) { return value(x, y); });
  return mask;
}
inline std::shared_ptr<Orv::RasterizedMask> MakeMask(float value) {
  return std::make_shared<Orv::RasterizedMask>(Orv::RasterizedMask{value, {}});
}

// A table whose entry i is function(i). Calls that take a pointer get `table.BufferAs<T>()`.
template <class T, class Function>
Orv::Lut MakeTable(int size, const Function& function) {
  Orv::Lut table(Orv::SampleTypeFromType_v<T>, unsigned(size), Orv::Lut::kLutInitNone);
  for (int i = 0; i < size; ++i) table.BufferAs<T>()[i] = ToSample<T>(double(function(i)));
  return table;
}

// ---- Tiles ----------------------------------------------------------------------------------------------------------

// Calls a function with each tile of a rectangle, on all cores. What it throws passes to the caller. Corrections that
// read far around want larger tiles.
template <class Function>
void ForEachTile(const Orv::Rect& rect, const Function& function, int side = 512) {
  const int columns = (rect.GetWidth() + side - 1) / side, rows = (rect.GetHeight() + side - 1) / side;
  std::atomic<int> next = 0;
  const auto work = [&] {
    for (int i = next++; i < columns * rows; i = next++) {
      const Orv::Rect tile(rect.GetLeft() + i % columns * side, rect.GetTop() + i / columns * side, side, side);
      function(tile.GetIntersection(rect));
    }
  };
  std::vector<std::future<void>> others;
  for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
    others.push_back(std::async(work));  // here, if there is no thread to be had
  work();
  for (std::future<void>& other : others) other.get();
}

// What the masks of LMFv2.h know of a picture's colours: the mean of the channels, half of blue minus green, and half
// of red minus green.
inline std::shared_ptr<ConvertedImageData> MakeReference(const ORVImage& picture) {
  CheckPicture(picture);
  const auto image = std::make_shared<ORVImage>(MakeColour(picture.GetValidRect()));
  ForEachTile(picture.GetValidRect(), [&](const Orv::Rect& tile) {
    for (int y = tile.GetTop(); y <= tile.GetBottom(); ++y) {
      const auto from = [&](int plane) { return Row<std::int16_t>(picture, y, plane); };
      const auto to = [&](int plane) { return Row<std::int16_t>(*image, y, plane); };
      const std::int16_t *const red = from(0), *const green = from(1), *const blue = from(2);
      std::int16_t *const mean = to(0), *const blueMinusGreen = to(1), *const redMinusGreen = to(2);
      for (int x = tile.GetLeft(); x <= tile.GetRight(); ++x) {
        mean[x] = std::int16_t((red[x] + green[x] + blue[x]) / 3);
        blueMinusGreen[x] = std::int16_t((blue[x] - green[x]) / 2);
        redMinusGreen[x] = std::int16_t((red[x] - green[x]) / 2);
      }
    }
  });
  return std::make_shared<ConvertedImageData>(ConvertedImageData{image, 0});
}
