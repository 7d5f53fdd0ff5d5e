#pragma once

#include <array>

#include "OrvFramework/Image.h"

// An evening at a lake, with some noise, above a test chart: 16-bit codes from 0 to 32767, ready for display, in three
// planes.
ORVImage MakeTestPicture(const Orv::Size& size);

// Makes that picture hazy: the further away something is, the more it takes on the colour of the air, red, green and
// blue from 0 to 1.
void AddHaze(ORVImage& picture, const std::array<float, 3>& airLight);
