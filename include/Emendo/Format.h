#pragma once

// Lets {fmt} print the library's enumerations.
#include <fmt/ostream.h>

#include "Emendo/BlendingMode.h"

template <>
struct fmt::formatter<Orv::BlendingMode> : fmt::ostream_formatter {};
