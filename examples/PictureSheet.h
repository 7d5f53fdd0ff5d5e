#pragma once

#include <functional>
#include <string>

#include "OrvFramework/Image.h"

// The sheet at the top of the project's README: what some pictures show before a correction and, below, after it. The
// function makes a picture by its name.
ORVImage MakePictureSheet(const std::function<ORVImage(const std::string& name)>& make);
