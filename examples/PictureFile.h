#pragma once

#include <filesystem>

#include "OrvFramework/Image.h"

// Writes three planes of codes from 0 to 32767 as a PNG file of 8 bits a sample.
void WritePicture(const std::filesystem::path& path, const ORVImage& picture);
