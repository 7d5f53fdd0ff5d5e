#pragma once

#include "OrvFramework/Image.h"

// An evening at a lake, with some noise, above a test chart: 16-bit codes from 0 to 32767, ready for display, in three
// planes.
ORVImage MakeTestPicture(const Orv::Size& size);
