/*
 * Checks that pictures pass through a colour table of 65 x 65 x 65 cells with the exact results of
 * a plain model. MakeTable fills the table, LookUp interpolates it for one pixel, and
 * CheckPipeline runs the library on small images and compares each sample after Stored has rounded
 * and bounded the expected value. Further tests cover work in place, refused arguments and sample
 * types that are logged instead. The order of the float operations in LookUp has to stay, as the
 * comparison allows no tolerance.
 */
#include "Emendo/ApplyRenderingLUT.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>

#include "Images.h"
#include "OrvFramework/Log.h"

namespace {

using Orv::Lut3D::kNakaRushton, Orv::Lut3D::kUniform;
constexpr Orv::SampleLayout kRGB = Orv::kSampleLayoutRGB_Planar, kRGBA = Orv::kSampleLayoutRGBA_Planar,
                            kCMYK = Orv::kSampleLayoutCMYK_Planar, kInterleaved4{13};

// A colourful table with components of its own, in codes up to `white`.
std::vector<float> MakeTable(float white) {
  std::vector<float> table(65 * 65 * 65 * 4);
  for (int i = 0; i < 65 * 65 * 65; ++i) {
    const float r = float(i % 65) / 63, g = float(i / 65 % 65) / 63, b = float(i / 4225) / 63;
    // Each component mixes the axes in its own way, so exchanged channels or axes would show.
    // Index 63 stands for white, and index 64 goes slightly beyond it.
    const std::array<float, 4> cell{r * r, 0.5f * g + 0.5f * b * r, 1 - b * g, r * g * b};
    for (int m = 0; m < 4; ++m) table[std::size_t(4 * i + m)] = cell[std::size_t(m)] * white;
  }
  return table;
}

// The table at codes of one pixel, in the order that fixes the last bits: blue, green, red.
std::array<float, 4> LookUp(const std::vector<float>& table, const std::array<float, 3>& codes, float white,
                            bool isUniform) {
  std::array<int, 3> cell;
  std::array<float, 3> f;
  for (std::size_t i = 0; i < 3; ++i) {
    // Negative codes count as 0. Both curves take white to 63: the second gives 69.3 * 32767 /
    // 36043.7 = 63 for 16-bit codes. The cell after it is 64, the last one in the table.
    const float v = std::max(codes[i], 0.f), t = isUniform ? v * (63 / white) : v * 69.3f / (v + 3276.7f);
    cell[i] = int(t);
    f[i] = t - std::floor(t);
  }
  std::array<float, 4> result;
  for (std::size_t m = 0; m < 4; ++m) {
    const auto at = [&](int r, int g, int b) {
      return table[std::size_t(4 * (cell[0] + r + 65 * (cell[1] + g) + 4225 * (cell[2] + b))) + m];
    };
    // Written with two products; a + t * (b - a) may round to other last bits.
    const auto blend = [](float t, float a, float b) { return (1 - t) * a + t * b; };
    const auto blue = [&](int r, int g) { return blend(f[2], at(r, g, 0), at(r, g, 1)); };
    result[m] = blend(f[0], blend(f[1], blue(0, 0), blue(0, 1)), blend(f[1], blue(1, 0), blue(1, 1)));
  }
  return result;
}

// The full scale of a sample type: 1 for float, otherwise the largest code, such as 32767 for 16
// signed bits.
template <class T>
constexpr float kWhite = std::is_same_v<T, float> ? 1.f : float(std::numeric_limits<T>::max());

// Rounds halves to even in the default mode, so 2.5 becomes 2, and bounds before the cast, which
// would be undefined for values beyond the type. Floats pass unchanged.
template <class T>
T Stored(float value) {
  if constexpr (std::is_same_v<T, float>)
    return value;
  else
    return T(
        std::clamp(std::nearbyint(value), float(std::numeric_limits<T>::min()), float(std::numeric_limits<T>::max())));
}

template <class In, class Out>
void CheckPipeline(Orv::SampleLayout from, Orv::SampleLayout to, Orv::Lut3D::Sampling sampling = kUniform) {
  SCOPED_TRACE(testing::Message() << from << " to " << to << ", " << sizeof(In) << " to " << sizeof(Out) << " bytes");
  // Built once for each pair of types, since it depends on the output type but not on the layouts.
  // Float output uses a table in codes up to 255.
  static const std::vector<float> table = MakeTable(std::is_same_v<Out, float> ? 255 : kWhite<Out>);
  // Neither width is a multiple of 4 or 8, so code that works on groups of pixels also meets a
  // shorter rest.
  for (const int width : {5, 21}) {
    const Orv::Rect all(0, 0, width, 3);
    ORVImage in = MakeImage(all, Orv::SampleTypeFromType_v<In>, from),
             out = MakeImage(all, Orv::SampleTypeFromType_v<Out>, to);
    const int inputs = from == kRGBA ? 4 : 3, outputs = to == kRGB ? 3 : 4;
    for (int y = 0; y < 3; ++y)
      for (int x = 0; x < width; ++x)
        for (int m = 0; m < inputs; ++m)
          At<In>(in, x, y, m) = x == 0 ? std::numeric_limits<In>::max() : In(x * 7919 + y * 6007 + m * 104729 - 900);
    ApplyRenderingLUT_throws<2>(sampling, table, in, out);
    for (int y = 0; y < 3; ++y)
      for (int x = 0; x < width; ++x) {
        auto expected =
            LookUp(table, {float(At<In>(in, x, y, 0)), float(At<In>(in, x, y, 1)), float(At<In>(in, x, y, 2))},
                   kWhite<In>, sampling == kUniform);
        // For float output in three planes the table's values are scaled by the reciprocal of the
        // input's white; with four channels they come out as the table holds them.
        if (std::is_same_v<Out, float> && to == kRGB)
          for (float& value : expected) value *= 1 / kWhite<In>;
        // The fourth channel is carried over from the input, not taken from the table: 255 in
        // bytes becomes 32767 in 16 bits.
        if (to == kRGBA) expected[3] = float(At<In>(in, x, y, 3)) * (kWhite<Out> / kWhite<In>);
        for (int m = 0; m < outputs; ++m)
          ASSERT_EQ(At<Out>(out, x, y, m), Stored<Out>(expected[std::size_t(m)])) << x << " " << m;
      }
  }
}

TEST(ApplyRenderingLUT, CarriesEveryKindOfPictureThroughItsTable) {
  for (const auto [from, to] : {std::pair(kRGB, kRGB),
                                {kRGB, kCMYK},
                                {kRGB, kInterleaved4},
                                {kRGBA, kRGBA},
                                {kInterleavedRGB, kRGB},
                                {kInterleavedRGB, kCMYK},
                                {kInterleavedRGB, kInterleaved4}}) {
    CheckPipeline<std::uint8_t, std::uint8_t>(from, to);
    CheckPipeline<std::uint8_t, std::int16_t>(from, to);
    CheckPipeline<std::uint8_t, float>(from, to);
    CheckPipeline<std::int16_t, std::uint8_t>(from, to);
    CheckPipeline<std::int16_t, std::int16_t>(from, to);
    CheckPipeline<std::int16_t, float>(from, to);
  }
  // This curve is checked with 16-bit planes alone; the last test shows it refusing another layout
  // and another output type.
  CheckPipeline<std::int16_t, std::int16_t>(kRGB, kRGB, kNakaRushton);
}

TEST(ApplyRenderingLUT, WorksInPlace) {
  const std::vector<float> table = MakeTable(32767);
  const Orv::Rect all(0, 0, 21, 2);
  ORVImage image = MakeImage(all, Orv::kSampleType16s, kRGB), out = MakeImage(all, Orv::kSampleType16s, kRGB);
  for (int x = 0; x < 21; ++x) At<short>(image, x, 1, 0) = short(1500 * x);
  // The separate output has to come first, since the second call overwrites the input that both
  // start from.
  ApplyRenderingLUT_throws<2>(kUniform, table, image, out);
  ApplyRenderingLUT_throws<2>(kUniform, table, image, image);
  for (int x = 0; x < 21; ++x) ASSERT_EQ(At<short>(image, x, 1, 0), At<short>(out, x, 1, 0));
}

TEST(ApplyRenderingLUT, RefusesOrLogsWhatItCannotDo) {
  const std::vector<float> table = MakeTable(255), shortTable(table.size() - 1);
  const Orv::Rect all(0, 0, 8, 4), larger(0, 0, 8, 5);
  // Makes fresh images for each call and returns the message of what was thrown, or "none".
  const auto render = [&](Orv::Lut3D::Sampling sampling, Orv::SampleType inType, Orv::SampleLayout from,
                          Orv::SampleType outType, Orv::SampleLayout to, const Orv::Rect& outRect,
                          const std::vector<float>& lut) {
    const ORVImage in = MakeImage(all, inType, from);
    ORVImage out = MakeImage(outRect, outType, to);
    return Failure([&] { ApplyRenderingLUT_throws<2>(sampling, lut, in, out); });
  };
  constexpr auto k8 = Orv::kSampleType8u, k16 = Orv::kSampleType16s, k16u = Orv::kSampleType16u;
  EXPECT_EQ(render(kUniform, k8, kRGB, k8, kRGB, larger, table),
            "(input.GetWidth() == output.GetWidth() && input.GetHeight() == output.GetHeight()) && \"Invalid image "
            "size\" ; precondition failed.");
  EXPECT_EQ(render(kNakaRushton, k16, kRGBA, k16, kRGB, all, table),
            "input.GetSampleLayout() == layout && \"Invalid sample layout\" ; precondition failed.");
  EXPECT_EQ(render(kNakaRushton, k16, kRGB, k8, kRGB, all, table),
            "output.GetSampleType() == Orv::kSampleType16s && \"Invalid sample type\" ; precondition failed.");
  // Compares the end alone, as the message begins with other text.
  EXPECT_TRUE(render(kUniform, k8, Orv::kSampleLayoutRGBA_Interlaced, k16u, kRGB, all, table)
                  .ends_with(" : kSampleLayoutRGBA_Interlaced not in range."));
  EXPECT_EQ(render(kUniform, k16, kRGB, k8, kRGBA, all, table), "Not Implemented Yet");
  // The table is one float short of 65 * 65 * 65 * 4.
  EXPECT_NE(render(kUniform, k16, kRGB, k16, kRGB, all, shortTable), "none");
  // Unsigned 16-bit samples, as input or as output, raise no exception: the caller learns of them
  // from the log alone, one record a call.
  const auto records = Logged([&] {
    EXPECT_EQ(render(kUniform, k16u, kInterleaved4, k8, kRGB, all, table), "none");
    EXPECT_EQ(render(kUniform, k16, kInterleavedRGB, k16u, kInterleavedRGB, all, table), "none");
  });
  EXPECT_EQ(records, std::vector<std::string>(2, "SwitchOnExplicitType: Unsupported pixel type (kSampleType16u)"));
}

}  // namespace
