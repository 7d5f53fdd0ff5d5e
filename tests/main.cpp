#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>
#include <memory>

namespace {

const testing::TestInfo* running = nullptr;

// Prints only the tests that fail, each with its first failure: a fault in the engine causes tens of thousands.
class FirstFailures : public testing::EmptyTestEventListener {
 public:
  explicit FirstFailures(testing::TestEventListener* printer) : printer_(printer) {}

  void OnTestStart(const testing::TestInfo& test) override { running = &test; }
  void OnTestPartResult(const testing::TestPartResult& result) override {
    if (!result.failed() || failures_++ > 0) return;
    if (running) printer_->OnTestStart(*running);
    printer_->OnTestPartResult(result);
  }
  void OnTestEnd(const testing::TestInfo& test) override {
    if (failures_ > 1) std::printf("More failures: %d\n", failures_ - 1);
    if (failures_ > 0) printer_->OnTestEnd(test);
    failures_ = 0;
    running = nullptr;
  }
  void OnTestIterationEnd(const testing::UnitTest& tests, int iteration) override {
    printer_->OnTestIterationEnd(tests, iteration);
  }

 private:
  const std::unique_ptr<testing::TestEventListener> printer_;
  int failures_ = 0;
};

void NameCrashedTest(int signal) {
  if (running) std::fprintf(stderr, "%s.%s crashed.\n", running->test_suite_name(), running->name());
  std::signal(signal, SIG_DFL);  // what crashed does so again, and ends the program
}

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::TestEventListeners& listeners = testing::UnitTest::GetInstance()->listeners();
  listeners.Append(new FirstFailures(listeners.Release(listeners.default_result_printer())));
  for (const int signal : {SIGABRT, SIGFPE, SIGILL, SIGSEGV}) std::signal(signal, NameCrashedTest);
#ifndef _WIN32  // endless recursion uses up the stack, so the handler gets one of its own
  static char memory[1 << 16];
  const stack_t stack{.ss_sp = memory, .ss_flags = 0, .ss_size = sizeof(memory)};
  sigaltstack(&stack, nullptr);
  struct sigaction action{};
  action.sa_handler = NameCrashedTest;
  action.sa_flags = SA_ONSTACK;
  sigaction(SIGSEGV, &action, nullptr);
#endif
  return RUN_ALL_TESTS();
}
