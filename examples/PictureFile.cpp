/*
 * Hands a picture's bytes to libpng and throws, with the path, if writing fails.
 */
#include "PictureFile.h"

#include <png.h>

#include <stdexcept>

#include "Host.h"

void WritePicture(const std::filesystem::path& path, const ORVImage& picture) {
  png_image file{};
  file.version = PNG_IMAGE_VERSION;
  file.width = png_uint_32(picture.GetValidRect().GetWidth());
  file.height = png_uint_32(picture.GetValidRect().GetHeight());
  file.format = PNG_FORMAT_RGB;
  // The second 0 is the row stride: rows follow without padding.
  if (!png_image_write_to_file(&file, path.c_str(), 0, ToBytes(picture).data(), 0, nullptr))
    throw std::runtime_error(path.string() + ": " + file.message);
}
