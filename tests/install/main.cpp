/*
 * Sharpens a 40 by 30 grey picture outside the try block, where an exception would end the
 * program, and then returns 0 only if a negative radius throws a std::runtime_error.
 */
#include <cstdint>
#include <cstdio>
#include <stdexcept>

#include "Emendo/BlurCorAPI.h"

int main() {
  ORVImage input, output;
  if (!ORVImage_Create(&input, 40, 30, Orv::kSampleType16s, Orv::kSampleLayoutY)) return 1;
  if (!ORVImage_Create(&output, &input)) return 1;
  const Orv::Rect all = input.GetValidRect();
  Orv::BlurCorAPI::ApplySharpen_throws<2>(input, all, {.radius = 1, .amount = 1}, all, output);
  try {
    Orv::BlurCorAPI::ApplySharpen_throws<2>(input, all, {.radius = -0.5f, .amount = 1}, all, output);
  } catch (const std::runtime_error& error) {
    std::printf("The library works, and refuses a negative radius: %s\n", error.what());
    return 0;
  }
  return 1;
}
