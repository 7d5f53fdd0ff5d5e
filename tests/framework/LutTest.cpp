/*
 * Tests that a table gives out its entries only as the type it was made with, that copies keep
 * their values, and that a tone curve is interpolated.
 */
#include "OrvFramework/Lut.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "Images.h"

namespace Orv {
namespace {

TEST(Lut, GivesItsEntriesOnlyAsTheirType) {
  Lut table;
  EXPECT_FALSE(table.IsInitialized());
  EXPECT_THROW(table.BufferAs<float>(), std::runtime_error);
  EXPECT_FALSE(table.SetTo(SampleType{5}, 10, Lut::kLutInitZero));

  ASSERT_TRUE(table.SetTo(kSampleType16s, 10, Lut::kLutInitZero));
  table.BufferAs<short>()[9] = -5;
  const Lut copy = table;
  // Starts a new table with its own type and size; the copy must not see the zeros.
  ASSERT_TRUE(table.SetTo(table.Type(), table.Size(), Lut::kLutInitZero));
  EXPECT_EQ(copy.BufferAs<short>()[9], -5);
  EXPECT_EQ(table.BufferAs<short>()[9], 0);
  EXPECT_EQ(Failure([&] { copy.BufferAs<unsigned short>(); }), "BufferAs called with the wrong sample type");
}

TEST(Lut, ToneCurveIsReadBetweenItsEntries) {
  Lut curve(kSampleType32f, 32768, Lut::kLutInitNone);
  // Entry i holds 100 + i, so 12.25 reads 112.25. Codes beyond the ends take the nearest entry,
  // and NaN takes the first.
  std::iota(curve.BufferAs<float>(), curve.BufferAs<float>() + curve.Size(), 100.0f);
  const std::pair<float, float> cases[] = {{0.0f, 100.0f},  {12.25f, 112.25f},    {32766.5f, 32866.5f},
                                           {-3.0f, 100.0f}, {32767.0f, 32867.0f}, {1e9f, 32867.0f},
                                           {NAN, 100.0f}};
  for (const auto& [code, value] : cases) EXPECT_EQ(ApplyToneCurveToFloat(curve, code), value) << code;
}

}  // namespace
}  // namespace Orv
