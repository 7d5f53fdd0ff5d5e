/*
 * Tests that a pool runs its jobs once each, that the pool of the process can be replaced, and
 * that it works after a fork.
 */
#include "OrvFramework/ThreadPool.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <climits>
#include <future>
#ifndef _WIN32
#include <sys/wait.h>
#include <unistd.h>
#endif

namespace Orv {
namespace {

TEST(ThreadPool, RunsEachJobOnce) {
  // The pool ends with the inner block and has to finish its jobs by then, as the counts are read
  // right after it.
  std::array<std::atomic<int>, 500> runs{};
  {
    ThreadPool pool(3);
    for (int first = 0; first < 500; first += 100) {
      std::list<std::unique_ptr<Runnable>> batch;
      for (int i = first; i < first + 100; ++i) {
        batch.push_back(std::make_unique<RunnableFunction>([&runs, i] { ++runs[i]; }));
      }
      ASSERT_TRUE(pool.Add(std::move(batch), INT_MAX));
    }
  }
  for (const std::atomic<int>& count : runs) EXPECT_EQ(count, 1);
}

TEST(ThreadPool, TheProcessHasOneUntilToldOtherwise) {
  ThreadPool* own = ThreadPool::ExecutionThreadPool();
  ASSERT_TRUE(own);
  EXPECT_GE(own->threadCount, 1);
  ThreadPool::SetExecutionThreadPool(nullptr);
  EXPECT_FALSE(ThreadPool::ExecutionThreadPool());
  // Put back for whatever runs later in this process.
  ThreadPool::SetExecutionThreadPool(own);
}

#ifndef _WIN32
TEST(ThreadPool, WorksInAForkedProcess) {
  // Starts the pool before the fork, which copies only the calling thread, so the child finds a
  // pool without its threads.
  ThreadPool::ExecutionThreadPool();
  const int child = fork();
  if (child == 0) {
    alarm(20);  // ends it where nothing runs
    std::promise<void> ran;
    std::list<std::unique_ptr<Runnable>> batch;
    batch.push_back(std::make_unique<RunnableFunction>([&ran] { ran.set_value(); }));
    ThreadPool::ExecutionThreadPool()->Add(std::move(batch), INT_MAX);
    ran.get_future().wait();
    // Leaves without running the exit handlers copied from the parent.
    _exit(0);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}
#endif

}  // namespace
}  // namespace Orv
