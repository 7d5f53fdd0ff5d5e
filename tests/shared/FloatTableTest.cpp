/*
 * Checks that a table of floats interpolates between entries, holds its end values for positions
 * beyond them, and refuses tables that are too short or of another type.
 */
#include "shared/FloatTable.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"

namespace Orv {
namespace {

TEST(FloatTable, ReadsNothingOutsideItsEntries) {
  const float entries[] = {NAN, 1.f, 2.f, 4.f, 8.f, NAN};  // a neighbour outside would spoil the value
  // The count is the highest index, so 3 makes four entries readable. Position 2.75 gives 4 + 0.75
  // * (8 - 4) = 7, and NaN reads the first entry.
  const FloatTable table(entries + 1, 3);
  const std::pair<float, float> cases[] = {{0.f, 1.f}, {0.5f, 1.5f}, {2.f, 4.f},   {2.75f, 7.f},  {3.f, 8.f},
                                           {9.f, 8.f}, {1e30f, 8.f}, {-0.1f, 1.f}, {-1e30f, 1.f}, {NAN, 1.f}};
  for (const auto& [position, value] : cases) EXPECT_EQ(table(Pix::F16(position))[9], value) << position;
}

TEST(FloatTable, RefusesTablesThatItCouldNotRead) {
  const auto refusal = [](const Lut& table) { return Failure([&] { FloatTable{table}; }); };
  EXPECT_EQ(refusal(Lut(kSampleType32f, 32768, Lut::kLutInitZero)), "none");
  EXPECT_EQ(refusal(Lut(kSampleType32f, 32767, Lut::kLutInitZero)),
            "table.Size() >= count && \"The table is too short.\" ; precondition failed.");
  EXPECT_EQ(refusal(Lut(kSampleType32s, 32769, Lut::kLutInitZero)), "BufferAs called with the wrong sample type");
  // An empty table fails on its type before its length is looked at.
  EXPECT_EQ(refusal(Lut()), "BufferAs called with the wrong sample type");
  EXPECT_THROW(FloatTable(nullptr, 3), std::runtime_error);
}

}  // namespace
}  // namespace Orv
