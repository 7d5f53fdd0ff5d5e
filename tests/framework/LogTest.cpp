/*
 * Tests that the log survives what its sinks do: logging, replacing themselves, throwing, and
 * being swapped by several threads. Records without a sink go to stderr.
 */
#include "OrvFramework/Log.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <string>
#include <thread>
#include <vector>

namespace {

void Log(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Orv::Logv("Test", Orv::LogLevel(4), format, arguments);
  va_end(arguments);
}

TEST(Log, LetsSinksLogAndSetOthers) {
  std::vector<std::string> records;
  const auto keep = [&records](const std::string& component, int level, const std::string& text) {
    records.push_back(component + std::to_string(level) + text);
  };
  testing::internal::CaptureStderr();
  // What a sink logs itself goes to stderr, or it would call itself without end. It must stay
  // alive after replacing itself, as it still uses its own keep.
  Orv::SetLogSink([keep](const std::string& component, int level, const std::string& text) {
    Log("%s of its own", text.c_str());
    Orv::SetLogSink(keep);
    keep(component, level, text);
    throw 0;
  });
  Log("record %d", 1);
  Log("record %d", 2);
  Orv::SetLogSink(nullptr);
  Log("record %d", 3);
  EXPECT_EQ(records, (std::vector<std::string>{"Test4record 1", "Test4record 2"}));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Test [4] record 1 of its own\nTest [4] record 3\n");
}

TEST(Log, GivesRecordsOneAtATime) {
  int records = 0;
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&records] {
        for (int k = 0; k < 10000; ++k) {
          // A plain int, so the sum is right only if no two sinks run at once, old or new.
          Orv::SetLogSink([&records, held = std::make_shared<int>()](auto&&...) { ++records; });
          Log("record");
        }
      });
  }
  Orv::SetLogSink(nullptr);
  EXPECT_EQ(records, 40000);
}

#ifndef _WIN32  // there the objects of libraries end after those of the program
TEST(Log, OutlivesStaticObjectsOfTheHost) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process of its own, in which no log exists yet
  const auto logAtExit = [] {
    // Registered before the log is first used, so it runs after objects the log registers later
    // have ended.
    std::atexit([] { Log("late"); });
    // The deleter runs even for a null pointer, so this sink logs while it is destroyed.
    Orv::SetLogSink([file = std::shared_ptr<void>(nullptr, [](void*) { Log("closed"); })](auto&&...) {});
    std::exit(0);
  };
  EXPECT_EXIT(logAtExit(), testing::ExitedWithCode(0), "late");
}
#endif

}  // namespace
