/*
 * Replaces global allocation operators so that tests can count aligned arrays, refuse large blocks
 * to one thread, and keep the process from growing for a while.
 */
#include "Allocated.h"

#include <immintrin.h>

#include <cstdlib>
#include <new>

std::atomic<std::size_t> allocated;
void* operator new[](std::size_t size, std::align_val_t alignment) {
  allocated += size;
  if (void* const p = _mm_malloc(size, std::size_t(alignment))) return p;
  throw std::bad_alloc();
}
// Leaves the counter alone, which therefore sums requests and doesn't show what is in use.
void operator delete[](void* p, std::align_val_t) noexcept { _mm_free(p); }

thread_local std::size_t largestBlock = SIZE_MAX;

#if defined(__linux__) && !__has_feature(address_sanitizer)

#include <sys/resource.h>
#include <unistd.h>

#include <fstream>
#include <utility>

void* operator new(std::size_t size) {
  if (void* const p = size <= largestBlock ? std::malloc(size) : nullptr) return p;
  throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }

static std::uint64_t SetMemoryLimit(std::uint64_t bytes) {
  rlimit limit;
  getrlimit(RLIMIT_AS, &limit);
  // Only the soft limit changes. The hard one stays, so that the destructor can raise the limit
  // again.
  const std::uint64_t before = std::exchange(limit.rlim_cur, bytes);
  setrlimit(RLIMIT_AS, &limit);
  return before;
}

EndOfMemory::EndOfMemory() {
  std::uint64_t pages = 0;  // that the process has
  std::ifstream("/proc/self/statm") >> pages;
  // The limit becomes what is mapped already, so further mappings fail.
  before_ = SetMemoryLimit(pages * std::uint64_t(getpagesize()));
}
EndOfMemory::~EndOfMemory() { SetMemoryLimit(before_); }

#else
EndOfMemory::EndOfMemory() = default;
EndOfMemory::~EndOfMemory() = default;
#endif
