#pragma once

#include <atomic>
#include <cstddef>

// The bytes of all arrays made so far, by the tests and by the library. The engine keeps rows and pictures in arrays,
// so these are the extra memory of a call. On Windows only those of the tests count.
extern std::atomic<std::size_t> allocated;
