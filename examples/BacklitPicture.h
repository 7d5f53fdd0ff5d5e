#pragma once

#include "OrvFramework/Image.h"

// The picture exposed for its sky: whatever is not as bright lies in the dark.
void MakeBacklit(const ORVImage& input, ORVImage& output);

// The same after the lighting correction.
void OpenShadows(const ORVImage& input, ORVImage& output);
