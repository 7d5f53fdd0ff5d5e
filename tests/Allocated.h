#pragma once

#include <atomic>
#include <cstddef>

// The extra memory of calls, in bytes: that of all rows and pictures that the engine has kept so far. All are aligned
// arrays, which PixMemoryTest.cpp counts. On Windows the library's own are not among them.
extern std::atomic<std::size_t> allocated;
