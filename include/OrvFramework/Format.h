#pragma once

// Lets {fmt} print the framework's types. Without it fmt takes the enumerations for plain numbers.
#include <fmt/ostream.h>

#include "OrvFramework/Geometry.h"
#include "OrvFramework/RawLayout.h"
#include "OrvFramework/SampleType.h"

template <>
struct fmt::formatter<Orv::Rect> : fmt::ostream_formatter {};
template <>
struct fmt::formatter<Orv::SampleType> : fmt::ostream_formatter {};
template <>
struct fmt::formatter<Orv::SampleLayout> : fmt::ostream_formatter {};
template <>
struct fmt::formatter<Orv::BayerLayout> : fmt::ostream_formatter {};
template <>
struct fmt::formatter<Orv::CFALayout> : fmt::ostream_formatter {};
