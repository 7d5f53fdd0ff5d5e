/*
 * Checks the first colour step, which applies a matrix, a gain, an optional table and an optional
 * gain map, and the function that maps cells of a colour table. The fixture fills an input with
 * codes of both signs and an output with 77, and its Color method repeats the matrix as the base
 * for the expected values. The tests then follow bounds, interpolation, untouched borders and
 * refused arguments.
 */
#include "Emendo/AdobeColorPart1.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "Images.h"

namespace {

using Orv::AdobeColorPart1::ApplyAdobeColorPart1, Orv::AdobeColorPart1::ComputeHueSatLUT_throws,
    Orv::AdobeColorPart1::GainMapWrapper;

// Stored row by row. The negative weight in the second row drives some greens below zero, which
// the bounds in the tests need.
constexpr Matrix33<float> kMatrix{{0.5f, 0.25f, 0, 0, 1, -0.5f, 0.1f, 0, 0.75f}};

class AdobeColorPart1 : public testing::Test {
 protected:
  // `all` comes first because the images below are made from it. `part` leaves a border on each
  // side, and its width of 33 is no multiple of 2.
  const Orv::Rect all{-3, 2, 37, 9}, part{0, 3, 33, 5};
  ORVImage in = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar),
           out = MakeImage(all, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar);

  void SetUp() override {
    for (int y = 2; y < 11; ++y)
      for (int x = -3; x < 34; ++x)
        for (int m = 0; m < 3; ++m)
          At<short>(in, x, y, m) = short((x * 1009 + y * 3001 + m * 7001 + 5000) % 16000 - 400),
                              At<short>(out, x, y, m) = 77;
  }
  // The matrix on a pixel, from a full scale of 16383.5 to one of 32767.
  std::array<float, 3> Color(int x, int y) {
    const float r = At<short>(in, x, y, 0) * 2.f, g = At<short>(in, x, y, 1) * 2.f, b = At<short>(in, x, y, 2) * 2.f;
    const auto& m = kMatrix.m;
    return {m[0] * r + m[1] * g + m[2] * b, m[3] * r + m[4] * g + m[5] * b, m[6] * r + m[7] * g + m[8] * b};
  }
  void Apply(const std::vector<float>& table, const std::optional<GainMapWrapper>& map, float strength) {
    ApplyAdobeColorPart1<2>(in, part, 16383.5f, kMatrix, 1.25f, table, map, strength, out);
  }
};

TEST_F(AdobeColorPart1, AppliesMatrixTableAndGain) {
  // Red runs fastest, then green, then blue. White is at index 63, and index 64 gives the blend at
  // white a next cell. The values are linear in the index, so interpolation adds no more than
  // rounding errors.
  std::vector<float> swap(65 * 65 * 65 * 4);  // red and blue exchanged
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i)
    for (std::size_t m = 0; m < 3; ++m)
      swap[4 * i + m] = float(std::array{i / 4225, i / 65 % 65, i % 65}[m]) * (32767.f / 63);
  for (const bool isSwapped : {false, true}) {
    Apply(isSwapped ? swap : std::vector<float>(), {}, 0);
    for (int y = 3; y < 8; ++y)
      for (int x = 0; x < 33; ++x)
        for (int m = 0; m < 3; ++m) {
          // The table bounds its input to 0 and 32767 before the factor of 1.25; without a table,
          // values stay free until the result is stored, and 1e6 stands for no bound.
          const float value = std::clamp(Color(x, y)[std::size_t(isSwapped ? 2 - m : m)], isSwapped ? 0.f : -1e6f,
                                         isSwapped ? 32767.f : 1e6f);
          ASSERT_NEAR(At<short>(out, x, y, m), std::clamp(1.25f * value, 0.f, 32767.f), isSwapped ? 0.6 : 0.5)
              << x << " " << y << " " << m;
        }
    EXPECT_EQ(At<short>(out, -1, 4), 77);
    EXPECT_EQ(At<short>(out, 0, 2), 77);
  }
}

// Gains rise from 1 by 1 a row, by 0.25 a column and by 0.5 from black to white.
TEST_F(AdobeColorPart1, AppliesGainsByPlaceAndColor) {
  // 4 rows x 3 columns x 3 levels, one more along each axis than the counts 2, 3 and 2 in `map`.
  // Positions are bounded to count - 1, so a blend there still has a next gain.
  std::vector<float> gains;
  for (int row = 0; row <= 3; ++row)
    for (int column = 0; column <= 2; ++column)
      for (int level = 0; level <= 2; ++level)
        gains.push_back(1 + float(row) + 0.25f * float(column) + 0.5f * float(level));
  const GainMapWrapper map{&gains, 0.5f, 0.f, 0.25f, 1.f, 2, 3, 2, {0.1f, 0.4f, 0.2f, 0.1f, 0.2f}};
  Apply({}, map, 0.5f);
  for (int y = 3; y < 8; ++y)
    for (int x = 0; x < 33; ++x) {
      const auto color = Color(x, y);
      // Rows begin at half the height and lie a quarter of it apart; pixels above the first one
      // take its gains.
      const float row = std::clamp((float(y) / float(in.GetHeight()) - 0.5f) / 0.25f, 0.f, 2.f),
                  column = std::clamp(float(x) / float(in.GetWidth()), 0.f, 1.f);
      const auto [least, most] = std::ranges::minmax(color);
      const float value = 0.1f * color[0] + 0.4f * color[1] + 0.2f * color[2] + 0.1f * least + 0.2f * most;
      const float level = std::clamp(1.25f * value / 32767, 0.f, 1.f);
      // A strength of 0.5 takes half of the way from 1 to the gain of the map: a gain of 2 acts as
      // 1.5.
      const float gain = 1 + 0.5f * (row + 0.25f * column + 0.5f * level);
      ASSERT_NEAR(At<short>(out, x, y, 1), std::clamp(1.25f * color[1] * gain, -32768.f, 32767.f), 0.6)
          << x << " " << y;  // negative codes stay
    }

  const std::vector<float> small(gains.begin(), gains.end() - 1);
  const auto refused = [&](const std::vector<float>* table, std::uint64_t columns, std::uint64_t levels) {
    GainMapWrapper bad = map;
    bad.gains = table, bad.columns = columns, bad.levels = levels;
    return Failure([&] { Apply({}, bad, 1); }) != "none";
  };
  // The last case has so many columns that the number of gains overflows 64 bits; a wrapped
  // product must not pass the check of the size.
  EXPECT_TRUE(refused(nullptr, 2, 2) && refused(&small, 2, 2) && refused(&gains, 0, 2) && refused(&gains, 2, 0) &&
              refused(&gains, std::uint64_t(1) << 62, 2));
  EXPECT_NE(Failure([&] { Apply(std::vector<float>(100), {}, 1); }), "none");
}

TEST(ComputeHueSatLUT, MapsTheCellsOfARange) {
  Orv::Lut3D::Storage in({3, 2, 2}, 4), out({3, 2, 2}, 4), narrow({3, 2, 2}, 3), small({1, 1, 1}, 4);
  for (std::size_t i = 0; i < 48; ++i) in.GetData()[i] = float(i);
  int calls = 0;
  const Orv::DNGHSV3DLut map([&](const float* from, float* to) {
    if (from[0] == 40) throw std::invalid_argument("40");
    to[0] = from[2], to[1] = float(++calls), to[2] = from[0];
  });
  // The range counts floats, not cells: 4 to 12 are cells 1 and 2. Cell 1 holds 4, 5, 6, 7 and
  // becomes 6, 1, 4, with its fourth component left at 0.
  ComputeHueSatLUT_throws<2>(in, 4, 12, map, out);
  EXPECT_EQ(std::vector(out.GetData().begin(), out.GetData().begin() + 16),
            (std::vector<float>{0, 0, 0, 0, 6, 1, 4, 0, 10, 2, 8, 0, 0, 0, 0, 0}));
  EXPECT_THROW(ComputeHueSatLUT_throws<2>(in, 36, 48, map, out), std::invalid_argument);
  // Cell 9 was mapped before cell 10 threw, and its result stays: the third component of 36 to 39
  // is 38.
  EXPECT_EQ(out.GetData()[36], 38);

  const auto failure = [&](const Orv::Lut3D::Storage& from, int start, int stop, Orv::Lut3D::Storage& to) {
    return Failure([&] { ComputeHueSatLUT_throws<2>(from, start, stop, map, to); });
  };
  const std::string components =
      "renderingLUT.GetComponentsPerCell() == Components && \"Incompatible LUT component size.\" ; precondition "
      "failed.";
  // Some calls break two rules, and the message shows which is checked first: the components of
  // the input come before the range, and the end of the range before the components of the output.
  EXPECT_EQ(failure(narrow, 8, 4, out), components);
  EXPECT_EQ(failure(in, 8, 4, out), "stopX > startX && \"Invalid selected ROI\" ; precondition failed.");
  EXPECT_EQ(failure(in, 2, 8, out),
            "startX % Components == 0 && \"Invalid starting index, it should be multiple of components\" ; "
            "precondition failed.");
  EXPECT_EQ(
      failure(in, 0, 6, narrow),
      "stopX % Components == 0 && \"Invalid last index, it should be multiple of components\" ; precondition failed.");
  EXPECT_EQ(failure(in, 0, 4, narrow), components);
  // A range before the start, one beyond the 48 floats, and one of two cells for an output with
  // room for one.
  for (const auto [start, stop] : {std::pair(-4, 4), {44, 52}, {0, 8}})
    EXPECT_NE(failure(in, start, stop, stop == 8 ? small : out), "none") << start;
}

}  // namespace
