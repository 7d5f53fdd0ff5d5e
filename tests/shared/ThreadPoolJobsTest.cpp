/*
 * Checks how a list of jobs runs on a thread pool: results come back in list order, a failure is
 * thrown once all jobs have ended, and a pool that misbehaves or refuses is survived. Two tests
 * replace Add to play such a pool.
 */
#include "shared/ThreadPoolJobs.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>

namespace {

using Jobs = std::vector<std::function<int()>>;

TEST(ThreadPoolJobs, ReturnResultsInTheirOrder) {
  Orv::ThreadPool pool(3);
  Jobs jobs;
  for (int i = 0; i < 50; ++i) jobs.push_back([i] { return i * i; });
  const std::vector<int> results = Orv::RunOnThreadPool(pool, jobs);
  ASSERT_EQ(results.size(), 50u);
  for (int i = 0; i < 50; ++i) EXPECT_EQ(results[i], i * i);
}

TEST(ThreadPoolJobs, ThrowTheFirstFailureAfterAllHaveEnded) {
  Orv::ThreadPool pool(4);
  std::atomic<int> ended = 0;
  const auto fail = [&](const char* text, int milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    ++ended;
    throw std::runtime_error(text);
    // Not reached, but it makes the lambda return int, as the jobs must.
    return 0;
  };
  // The second failure happens first in time, yet the one earliest in the list is thrown.
  const Jobs jobs{[] { return 1; }, [&] { return fail("first", 20); }, [&] { return fail("second", 0); },
                  [&] { return fail("third", 40); }};
  try {
    Orv::RunOnThreadPool(pool, jobs);
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(), "first");
    // Jobs refer to locals of the caller, so none may still run when the exception leaves.
    EXPECT_EQ(ended, 3);
  }
}

TEST(ThreadPoolJobs, OutliveAPoolThatRunsThemTwice) {
  struct : Orv::ThreadPool {
    using ThreadPool::ThreadPool;
    bool Add(std::list<std::unique_ptr<Runnable>> batch, int) override {
      // The second run has no result left to deliver, and its failure must be logged, not escape
      // into the pool.
      for (const auto& runnable : batch) runnable->Run(), runnable->Run();
      return true;
    }
  } pool(1);
  std::string logged;
  Orv::SetLogSink([&](const std::string&, int, const std::string& text) { logged += text; });
  EXPECT_EQ(Orv::RunOnThreadPool(pool, Jobs{[] { return 7; }}), std::vector{7});
  // The sink refers to a local variable and must not outlast it.
  Orv::SetLogSink(nullptr);
  EXPECT_EQ(logged, "std::current_exception thrown, something went really bad");
}

TEST(ThreadPoolJobs, FailWhenThePoolRefusesThem) {
  struct ClosedPool : Orv::ThreadPool {
    ClosedPool() : ThreadPool(1) {}
    bool Add(std::list<std::unique_ptr<Runnable>>, int) override { return false; }
  } pool;
  EXPECT_TRUE(Orv::RunOnThreadPool(pool, Jobs{}).empty());  // which does not ask the pool
  try {
    Orv::RunOnThreadPool(pool, Jobs{[] { return 1; }});
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(), "Failled to schedule Jobs");
  }
}

}  // namespace
