#pragma once

#ifdef _WIN32
#include <windows.h>
#else
#include <dlfcn.h>
#endif

#include <climits>
#include <future>
#include <memory>
#include <stdexcept>
#include <vector>

#include "OrvFramework/ThreadPool.h"
#include "shared/Log.h"

namespace Orv {

// From now on a host unloads the library in vain.
inline void StayLoaded() {
  const auto place = reinterpret_cast<const char*>(&StayLoaded);
#ifdef _WIN32
  HMODULE library;
  GetModuleHandleExA(GET_MODULE_HANDLE_EX_FLAG_PIN | GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS, place, &library);
#else
  Dl_info library;
  if (dladdr(place, &library)) dlopen(library.dli_fname, RTLD_NOW | RTLD_NOLOAD | RTLD_NODELETE);
#endif
}

// Runs jobs on the host's threads and returns their results in the order of the jobs. When one throws, so does this:
// the exception of the first that failed, after all have ended, since they may work on what the caller owns.
template <class Job>
auto RunOnThreadPool(ThreadPool& pool, const std::vector<Job>& jobs) {
  using Result = std::invoke_result_t<const Job&>;
  // They outlive the futures: a task that never ran would tell its own so, which takes memory.
  std::vector<std::shared_ptr<std::packaged_task<Result()>>> tasks;
  std::vector<std::future<Result>> futures;
  std::list<std::unique_ptr<Runnable>> batch;
  for (const Job& job : jobs) {
    const auto task = tasks.emplace_back(std::make_shared<std::packaged_task<Result()>>(job));
    futures.push_back(task->get_future());
    batch.push_back(std::make_unique<RunnableFunction>([task] {
      try {
        (*task)();  // keeps what the job throws
      } catch (...) {
        LogFormatted("std::current_exception thrown, something went really bad");
      }
    }));
  }
  StayLoaded();  // the pool's threads may still be in the code of a job when its result is there
  if (!batch.empty() && !pool.Add(std::move(batch), INT_MAX)) throw std::runtime_error("Failled to schedule Jobs");
  tasks.clear();  // or a task that the pool drops would never end

  for (const auto& future : futures) future.wait();
  std::vector<Result> results;
  for (auto& future : futures) results.push_back(future.get());
  return results;
}

}  // namespace Orv
