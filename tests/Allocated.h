#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

// The extra memory of calls, in bytes: that of all rows and pictures that the engine has kept so far. All are aligned
// arrays. On Windows the library's own are not among them.
extern std::atomic<std::size_t> allocated;

// Memory can also end, but not on Windows, nor under the sanitizers:

// The largest block that `new` gives this thread.
extern thread_local std::size_t largestBlock;

// While it lives, the system gives the process no more memory: for threads, and for what is as large as a picture.
class EndOfMemory {
 public:
  EndOfMemory();
  ~EndOfMemory();

 private:
  [[maybe_unused]] std::uint64_t before_ = 0;
};
