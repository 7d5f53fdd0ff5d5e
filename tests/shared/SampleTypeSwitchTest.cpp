/*
 * Checks that a sample type known at run time selects the matching element type for a generic
 * operation, and that an unlisted type is logged instead. The fixture collects log records for the
 * length of a test.
 */
#include "shared/SampleTypeSwitch.h"

#include <gtest/gtest.h>

#include <vector>

namespace Orv {
namespace {

class SampleTypeSwitch : public testing::Test {
 protected:
  SampleTypeSwitch() {
    SetLogSink([this](const std::string& component, int level, const std::string& text) {
      records.push_back(fmt::format("{} {} {}", component, level, text));
    });
  }
  // The sink holds a pointer to this fixture, so it has to go before the records do.
  ~SampleTypeSwitch() override { SetLogSink(nullptr); }

  std::vector<std::string> records;
};

TEST_F(SampleTypeSwitch, CallsTheOperationWithTheElementType) {
  std::size_t size = 0;
  const auto takeSize = [&](auto type) { size = sizeof(typename decltype(type)::type); };
  SwitchOnExplicitType<unsigned char, short>(kSampleType16s, takeSize);
  EXPECT_EQ(size, 2u);
  SwitchOnExplicitType<unsigned char, short>(kSampleType8u, takeSize);
  EXPECT_EQ(size, 1u);
  EXPECT_TRUE(records.empty());

  // Reset, so that a size still at 0 proves the operation was not called.
  size = 0;
  SwitchOnExplicitType<unsigned char, short>(kSampleType32s, takeSize);
  EXPECT_EQ(size, 0u);
  EXPECT_EQ(records, std::vector<std::string>{"DudAdarizoderErured 4 SwitchOnExplicitType: Unsupported pixel type "
                                              "(kSampleType32s)"});
}

TEST_F(SampleTypeSwitch, LogsTextsAsTheyAre) {
  // Neither the percent sign nor the text around it may be read as a format again.
  LogFormatted("{} of {}", "100 %s", 7);
  EXPECT_EQ(records, std::vector<std::string>{"DudAdarizoderErured 4 100 %s of 7"});
}

}  // namespace
}  // namespace Orv
