#include "Emendo/GainMap.h"

#include <gtest/gtest.h>

#include <climits>

#include "OrvFramework/Log.h"

namespace {

// A grid of 3 x 3 points, 2 pixels apart, whose corner lies at (10, 20).
Orv::GainMap MakeMap() {
  Orv::GainMap map;
  EXPECT_TRUE(map.Init(3, 3, {10, 20, 5, 5}, {10, 20}));
  for (int i = 0; i < 27; ++i) map.gains[i] = float(i);
  return map;
}

TEST(GainMap, IsLinearBetweenItsPoints) {
  const Orv::GainMap map = MakeMap();
  EXPECT_EQ(map.scaleX, 0.5f);
  struct Case {
    int x, y, plane;
    float gain;
  };
  for (const auto& [x, y, plane, gain] : {Case{10, 20, 0, 0},
                                          {11, 20, 0, 0.5f},
                                          {10, 21, 0, 1.5f},
                                          {11, 21, 2, 20},
                                          {14, 24, 1, 17},
                                          {INT_MAX, INT_MAX, 1, 17},
                                          {INT_MIN, 20, 2, 18}}) {
    float found = -1;
    EXPECT_TRUE(map.InterpolateGainMap(x, y, plane, &found, 0));
    EXPECT_EQ(found, gain) << x << " " << y;
    if (x < 0 || x == INT_MAX) continue;
    EXPECT_TRUE(map.InterpolateGainMap(x - 10, y - 20, plane, &found, 1));
    EXPECT_EQ(found, gain);
  }
}

TEST(GainMap, RefusesWhatItCannotHold) {
  int records = 0;
  Orv::SetLogSink([&](const std::string&, int, const std::string&) { ++records; });
  float gain = 7;
  Orv::GainMap map;
  EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));
  EXPECT_FALSE(map.Init(3, 3, {0, 0, 1, 5}, {}));
  EXPECT_EQ(map.gains.size(), 27u);
  for (const auto& [width, height] : {std::pair(-1, 3), {3, -1}, {-3, -3}, {40000, 40000}, {INT_MAX, 2}})
    EXPECT_FALSE(map.Init(width, height, {0, 0, 5, 5}, {})) << width;
  EXPECT_TRUE(map.Init(1, 3, {0, 0, 5, 5}, {}));
  EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));

  map = MakeMap();
  for (const int plane : {-1, 3, INT_MAX}) EXPECT_FALSE(map.InterpolateGainMap(0, 0, plane, &gain, 0));
  map.gains.pop_back();
  EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));
  EXPECT_EQ(gain, 7);
  EXPECT_EQ(records, 12);
  Orv::SetLogSink({});
}

}  // namespace
