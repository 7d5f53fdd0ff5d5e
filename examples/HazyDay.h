#pragma once

#include "OrvFramework/Image.h"

// What can be seen of the test picture on a hazy day.
void MakeHazy(const ORVImage& picture, ORVImage& hazy);

// The same with the haze taken away. Prints the colour of the haze, and the one that was found in the picture.
void ClearHaze(const ORVImage& picture, ORVImage& clear);
