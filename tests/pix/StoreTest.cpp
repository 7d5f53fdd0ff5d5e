/*
 * Sends values through a run into planes of integer samples, and checks that the batches of the
 * run and the conversion of single values agree on rounding and saturation. A second test compares
 * conversions between integer types, single and in batches, with a clamp in double and needs no
 * run.
 */
#include <gtest/gtest.h>

#include <limits>

#include "pix/PixPlane.h"
#include "pix/Run.h"

using namespace Pix;

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

template <class T>
T ThroughStore(float value, int width) {
  // The whole row has the same value, so its first and last sample must agree, whichever batch or
  // rest of a row stored them.
  Plane<float> in({0, 0, width, 1}, value);
  Plane<T> out({0, 0, width, 1}, T(1));
  ProcessRegion(in.Source(), out.Destination());
  EXPECT_EQ(out(0, 0), out(width - 1, 0));
  EXPECT_EQ(out(0, 0), ToSample<T>(value));  // the rule for single values
  return out(0, 0);
}

TEST(Store, StoresTheNearestCodeAndSaturates) {
  // Halves go to the even neighbour: 1.5 and 2.5 both give 2, and 32767.5 gives 32768 where the
  // type can hold it. NaN gives the lowest code of the type, like minus infinity.
  const struct {
    float value;
    int int16, uint8, uint16, int32;
  } cases[] = {
      {1.5f, 2, 2, 2, 2},
      {2.5f, 2, 2, 2, 2},
      {-0.5f, 0, 0, 0, 0},
      {254.5f, 254, 254, 254, 254},
      {32767.5f, 32767, 255, 32768, 32768},
      {65535.6f, 32767, 255, 65535, 65536},
      {-40000.f, -32768, 0, 0, -40000},
      {3e9f, 32767, 255, 65535, INT32_MAX},
      {-3e9f, -32768, 0, 0, INT32_MIN},
      {kInfinity, 32767, 255, 65535, INT32_MAX},
      {-kInfinity, -32768, 0, 0, INT32_MIN},
      {kNaN, -32768, 0, 0, INT32_MIN},
  };
  // Less than one batch of 16, and one batch with a rest of 4.
  for (const int width : {3, 20}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.value);
      EXPECT_EQ(ThroughStore<std::int16_t>(c.value, width), c.int16);
      EXPECT_EQ(ThroughStore<std::uint8_t>(c.value, width), c.uint8);
      EXPECT_EQ(ThroughStore<std::uint16_t>(c.value, width), c.uint16);
      EXPECT_EQ(ThroughStore<std::int32_t>(c.value, width), c.int32);
    }
  }
}

template <class T>
T Saturated(double value) {
  // A double holds each limit of these types exactly, so the clamp is exact and the cast stays in
  // range.
  return T(std::clamp<double>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}
template <class From, class... To>
void SaturatesIntegers() {
  for (const double value : {-3e9, -4e4, -1., 0., 1., 255., 4e4, 3e9}) {
    // The value is first brought into the source type: 4e4 becomes 32767 as int16, and that
    // becomes 255 as uint8.
    const From from = Saturated<From>(value);
    // The argument just carries the target type. The batch has the same value in each lane, so one
    // lane is enough to check.
    const auto into = [from]<class T>(T) {
      EXPECT_EQ(ToSample<T>(from), Saturated<T>(from));
      EXPECT_EQ(ToSamples<T>(Batch<From, 2, 8>(from))[3], Saturated<T>(from));
    };
    (into(To()), ...);
  }
}
TEST(Store, SaturatesIntegers) {
  // The first type is the source, the others are the targets.
  SaturatesIntegers<std::uint8_t, std::uint8_t, std::int16_t, std::uint16_t, std::int32_t>();
  SaturatesIntegers<std::int16_t, std::uint8_t, std::int16_t, std::uint16_t, std::int32_t>();
  SaturatesIntegers<std::int32_t, std::uint8_t, std::int16_t, std::uint16_t, std::int32_t>();
}

}  // namespace
