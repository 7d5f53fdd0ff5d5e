#include "OrvFramework/ThreadPool.h"

#include <unistd.h>

#include <exception>
#include <optional>
#include <utility>

Runnable::~Runnable() = default;

RunnableFunction::RunnableFunction(std::function<void()> function) : function_(std::move(function)) {}
void RunnableFunction::Run() { function_(); }

namespace Orv {
namespace {

std::mutex executionMutex;
std::optional<ThreadPool*> executionPool;
std::optional<ThreadPool*> ownPool;  // the last one that was made here
int ownProcess = 0;                  // and the process that made it

}  // namespace

ThreadPool* ThreadPool::ExecutionThreadPool() {
  const std::lock_guard lock(executionMutex);
  // Never deleted: when a process ends, Windows stops its threads before a library could join them.
  // A forked process has none of its threads, and needs a new one.
  if (executionPool == ownPool && ownProcess != getpid()) {
    executionPool = ownPool = new ThreadPool(static_cast<int>(std::thread::hardware_concurrency()));
    ownProcess = getpid();
  }
  return *executionPool;
}

void ThreadPool::SetExecutionThreadPool(ThreadPool* pool) {
  const std::lock_guard lock(executionMutex);
  executionPool = pool;
}

ThreadPool::ThreadPool(int threads) : threadCount(0) {
  try {
    do threads_.emplace_back([this] { RunUntilStopped(); });
    while (++threadCount < threads);
  } catch (const std::exception&) {
    if (threadCount == 0) throw;  // fewer than wanted will do
  }
}

ThreadPool::~ThreadPool() {
  {
    const std::lock_guard lock(mutex_);
    stopped_ = true;
  }
  changed_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

bool ThreadPool::Add(std::list<std::unique_ptr<Runnable>> batch, int) {
  {
    const std::lock_guard lock(mutex_);
    waiting_.splice(waiting_.end(), batch);
  }
  changed_.notify_all();
  return true;
}

void ThreadPool::RunUntilStopped() {
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [this] { return stopped_ || !waiting_.empty(); });
    if (waiting_.empty()) return;
    std::unique_ptr<Runnable> next = std::move(waiting_.front());
    waiting_.pop_front();
    lock.unlock();
    next->Run();
    next.reset();
    lock.lock();
  }
}

}  // namespace Orv
