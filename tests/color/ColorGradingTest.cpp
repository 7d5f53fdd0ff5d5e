/*
 * Checks the grading of 16-bit planar pictures through one 1024-entry float curve per channel. The
 * expected codes are worked out here by linear interpolation between entries, then rounded and
 * clamped, and pixels outside the requested rectangle must stay 0. Further tests compare one large
 * call with many small ones and hand in curves that must be refused. The tiled check at the end
 * makes the same call on whatever rectangle it is given.
 */
#include "Emendo/ColorGrading.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Images.h"
#include "Tiles.h"

namespace {

// Entry k of 1024.
template <class Curve>
Orv::Lut MakeCurve(Curve curve) {
  return MakeTable<float>(1024, curve);
}

TEST(ApplyRGBLuts, ReadsEachChannelsCurve) {
  // Entry k stands for code k * 32767 / 1023, so the first curve gives codes back unchanged. The
  // second falls from 40000 to -41840 and must therefore be clamped at both ends.
  const Orv::ColorGrading::RGBLUTs luts{MakeCurve([](int k) { return k * (32767. / 1023); }),
                                        MakeCurve([](int k) { return 40000 - 80 * k; }),
                                        MakeCurve([](int k) { return k % 2 == 0 ? 100.5 : 101.5; })};
  const Orv::Rect all(-2, 1, 70, 4);
  ORVImage in = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
  for (int x = -2; x < 68; ++x)
    for (int m = 0; m < 3; ++m) At<short>(in, x, 2, m) = short(x == 5 ? 32767 : x == 6 ? -300 : x * 480);
  for (const int width : {1, 15, 31, 33, 64}) {
    ORVImage out = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
    Orv::ColorGrading::ApplyRGBLuts_throws<2>(in, {1, 2, width, 2}, luts, out);
    for (int x = -2; x < 68; ++x) {
      const bool isInside = x >= 1 && x <= width;
      const int code = std::max<int>(At<short>(in, x, 2), 0);  // there is no curve below 0
      // At x = 10 code 4800 lies at position 149.858, between the entries 28080 and 28000, which
      // gives 28011.35 and is stored as 28011.
      const float position = float(code) / (32767.f / 1023), f = position - std::floor(position);
      const int k = int(position);
      const float falling = code == 32767 ? 40000 - 80 * 1023 : f * -80 + float(40000 - 80 * k);
      ASSERT_EQ(At<short>(out, x, 2, 0), isInside ? code : 0) << x;
      ASSERT_EQ(At<short>(out, x, 2, 1), isInside ? int(std::clamp(std::nearbyint(falling), -32768.f, 32767.f)) : 0)
          << x;
    }
    // Column 6 holds -300, which reads entry 0 of the third curve, 100.5.
    if (width > 6) EXPECT_EQ(At<short>(out, 6, 2, 2), 100);  // ties to even
  }
}

// Large pictures are graded with tables of all codes.
TEST(ApplyRGBLuts, GradesPicturesOfAnySizeAlike) {
  const Orv::Lut curve = MakeCurve([](int k) { return 30 * std::sqrt(k * 1000.) - 0.3 * k; });
  const Orv::Rect all(0, 0, 1024, 34);
  const auto make = [&] { return MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar); };
  ORVImage in = make(), whole = make(), rows = make();
  // The codes start at -1000 and wrap around past 32767, so each channel meets every code from 0
  // up.
  for (int i = 0; i < 1024 * 34; ++i)
    for (int m = 0; m < 3; ++m) At<short>(in, i % 1024, i / 1024, m) = short(i - 1000 + m);
  Orv::ColorGrading::ApplyRGBLuts_throws<2>(in, all, {curve, curve, curve}, whole);
  for (int y = 0; y < 34; ++y) {
    // A code must come out the same from a call of 1024 pixels as from one of 34816.
    Orv::ColorGrading::ApplyRGBLuts_throws<2>(in, {0, y, 1024, 1}, {curve, curve, curve}, rows);
    for (int x = 0; x < 1024; ++x)
      for (int m = 0; m < 3; ++m) ASSERT_EQ(At<short>(whole, x, y, m), At<short>(rows, x, y, m)) << x << " " << y;
  }
}

TEST(ApplyRGBLuts, RefusesCurvesOfAnotherKind) {
  const Orv::Rect all(0, 0, 4, 4);
  ORVImage image = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);
  const Orv::Lut good = MakeCurve([](int k) { return k; });
  const auto failure = [&](const Orv::Lut& green, const Orv::Lut& blue) {
    return Failure([&] { Orv::ColorGrading::ApplyRGBLuts_throws<2>(image, all, {good, green, blue}, image); });
  };
  // One has the right length but the wrong sample type, the other lacks a single entry.
  const Orv::Lut codes(Orv::kSampleType16s, 1024, Orv::Lut::kLutInitZero),
      tooShort(Orv::kSampleType32f, 1023, Orv::Lut::kLutInitZero);
  EXPECT_EQ(failure(codes, good), "BufferAs called with the wrong sample type");
  EXPECT_NE(failure(good, {}), "none");
  EXPECT_NE(failure(good, tooShort), "none");
}

const TiledTest tiled("RGBLuts", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
                      [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
                        const Orv::Lut curve = MakeCurve([](int k) { return 1000 * std::sqrt(k); });
                        Orv::ColorGrading::ApplyRGBLuts_throws<2>(input, rect, {curve, curve, curve}, output);
                      });

}  // namespace
