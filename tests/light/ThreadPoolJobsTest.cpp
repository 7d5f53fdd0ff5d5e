/*
 * Runs small lists of jobs through Orv::RunOnThreadPool and checks what comes back to the caller:
 * results, an exception or a logged line. Ordinary pools serve for the order of results and for
 * failures, while two local subclasses replace Add to run tasks twice or not at all. The last test
 * cuts off memory while jobs are being copied.
 */
#include "light/ThreadPoolJobs.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdint>

#include "Allocated.h"
#include "Images.h"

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
    // Not reached, but it gives the lambda the return type int, which the jobs need.
    return 0;
  };
  // The second job fails at once and the first only after 20 ms, so "first" is the earliest
  // failure in the list, not in time. A count of 3 needs the 40 ms job to have ended too.
  const Jobs jobs{[] { return 1; }, [&] { return fail("first", 20); }, [&] { return fail("second", 0); },
                  [&] { return fail("third", 40); }};
  EXPECT_EQ(Failure([&] { Orv::RunOnThreadPool(pool, jobs); }), "first");
  EXPECT_EQ(ended, 3);
}

TEST(ThreadPoolJobs, OutliveAPoolThatRunsThemTwice) {
  struct : Orv::ThreadPool {
    using ThreadPool::ThreadPool;
    bool Add(std::list<std::unique_ptr<Runnable>> batch, int) override {
      for (const auto& runnable : batch) runnable->Run(), runnable->Run();
      return true;
    }
  } pool(1);
  EXPECT_EQ(Logged([&] { EXPECT_EQ(Orv::RunOnThreadPool(pool, Jobs{[] { return 7; }}), std::vector{7}); }),
            std::vector<std::string>{"std::current_exception thrown, something went really bad"});
}

TEST(ThreadPoolJobs, FailWhenThePoolRunsNone) {
  struct : Orv::ThreadPool {
    using ThreadPool::ThreadPool;
    // The batch is destroyed unrun on return: a refusal gives the scheduling error, acceptance
    // leaves futures with broken promises.
    bool Add(std::list<std::unique_ptr<Runnable>>, int) override { return accepts; }
    bool accepts = false;
  } pool(1);
  EXPECT_TRUE(Orv::RunOnThreadPool(pool, Jobs{}).empty());  // which does not ask the pool
  const auto run = [&] { Orv::RunOnThreadPool(pool, Jobs{[] { return 1; }}); };
  EXPECT_EQ(Failure(run), "Failled to schedule Jobs");
  pool.accepts = true;
  EXPECT_THROW(run(), std::future_error);
}

// A task that never ran tells its future so, which takes memory.
TEST(ThreadPoolJobs, LetTheProcessLiveWhenMemoryEndsBetweenThem) {
  struct Job {
    explicit Job(std::size_t left) : memoryLeft(left) {}
    Job(const Job& job) : memoryLeft(job.memoryLeft) { largestBlock = memoryLeft; }
    int operator()() const { return 1; }
    std::size_t memoryLeft;
  };
  Orv::ThreadPool pool(1);
  const std::vector<Job> jobs{Job(SIZE_MAX), Job(0)};
  // Building the vector copied Job(0) last, which left largestBlock at 0.
  largestBlock = SIZE_MAX;
  Failure([&] { Orv::RunOnThreadPool(pool, jobs); });
  largestBlock = SIZE_MAX;
}

}  // namespace
