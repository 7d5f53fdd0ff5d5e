#pragma once

#include <filesystem>

#include "OrvFramework/Image.h"

// Writes an image of three int16 planes, codes from 0 to 32767, as a PNG file of 8 bits a sample. The more these may be
// off, the smaller is the file.
void WritePicture(const std::filesystem::path& path, const ORVImage& image, int tolerance = 0);
