/*
 * Tries the library from a minimal host: it wraps its own array as an image, fits a plane to it,
 * sharpens it and provokes an error. The exit code is 0 only if all of these turn out as expected.
 */
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <stdexcept>

#include "Emendo/BlurCorAPI.h"
#include "Emendo/LensSoftness.h"
#include "OrvFramework/PixelData.h"

// Sharpens a line in memory of its own.
int main() {
  constexpr int kWidth = 40, kHeight = 3;
  std::array<std::int16_t, kWidth * kHeight> codes{};
  for (int y = 0; y < kHeight; ++y) codes[y * kWidth + 20] = 1000;
  void* samples = codes.data();
  // The image borrows the samples, so the array must outlive it. A row takes 40 * 2 = 80 bytes.
  Orv::PixelData plane(Orv::NoOwnerShipTag(), &samples, 1, Orv::kSampleType16s, Orv::kSampleLayoutY, kWidth, kHeight,
                       kWidth * sizeof codes[0]);
  const ORVImage picture = Orv::WrapPixelDataInORVImage(plane);

  // The plane's type is Eigen's: a host gets its headers with the library.
  const auto [light, centre] = Orv::LensSoftness::FitPlaneToImage<2>(picture, -1, kWidth * kHeight);
  // One sample of 1000 in each row of 40 makes a mean of 25.
  if (std::abs(light.z() - 25) > 1) return 1;

  ORVImage sharpened;
  if (!ORVImage_Create(&sharpened, &picture)) return 1;
  const Orv::Rect all = picture.GetValidRect();
  Orv::BlurCorAPI::ApplySharpen_throws<2>(picture, all, {.radius = 1, .amount = 1}, all, sharpened);
  const int code = static_cast<const std::int16_t*>(sharpened.GetChannelBufferAddress(0))[20];
  if (code <= 1000) return 1;
  try {
    Orv::BlurCorAPI::ApplySharpen_throws<2>(picture, all, {.radius = -0.5f, .amount = 1}, all, sharpened);
  } catch (const std::runtime_error& error) {
    std::printf("The library sharpens 1000 to %d, and refuses a negative radius: %s\n", code, error.what());
    return 0;
  }
  // Reached only if the negative radius was accepted.
  return 1;
}
