#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "OrvFramework/Api.h"

class ORV_API Runnable {
 public:
  virtual ~Runnable();
  // Lets no exception out.
  virtual void Run() = 0;
};

class ORV_API RunnableFunction : public Runnable {
 public:
  explicit RunnableFunction(std::function<void()> function);
  void Run() override;

 private:
  std::function<void()> function_;
};

namespace Orv {

class ORV_API ThreadPool {
 public:
  // Starts at least one thread, and fewer than asked for where there are no more to be had.
  explicit ThreadPool(int threads);
  // Finishes what was accepted.
  virtual ~ThreadPool();

  // The process's pool. Until one is set, a pool with one thread for each processor.
  static ThreadPool* ExecutionThreadPool();
  // The caller keeps the pool; null leaves the process without one.
  static void SetExecutionThreadPool(ThreadPool* pool);

  // Accepts the batch, runs each runnable once on some thread and deletes it. False: none will run.
  virtual bool Add(std::list<std::unique_ptr<Runnable>> batch, int unused);

  int threadCount;

 private:
  void RunUntilStopped();

  std::mutex mutex_;
  std::condition_variable changed_;
  std::list<std::unique_ptr<Runnable>> waiting_;
  bool stopped_ = false;
  std::vector<std::thread> threads_;
};

}  // namespace Orv
