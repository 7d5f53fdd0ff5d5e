/*
 * Compares the transform of float cells with the same calculation in double precision. Codes are
 * decoded with the power 2.2, multiplied by a matrix, drawn towards their luminance as far as the
 * strength demands, clamped and encoded by a tone curve. Cells are processed whole and in pieces,
 * which must agree exactly, and the fourth component must pass through unchanged.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "Emendo/ColorManagement.h"
#include "Images.h"

namespace {

using Orv::ColorSpaceTransform::HomeMadeTransformData;
using Color = std::array<double, 3>;

// Rises steadily from 0 at 0 to 1 at 1, with 0.5 going to 0.625.
double Encode(double x) { return x * (3 - x) / 2; }

// The same in double precision.
Color Transform(const Color& codes, const HomeMadeTransformData& transform, double strength) {
  const auto& m = transform.matrix.m;
  Color color;
  double luminance = 0, sum = 0;
  for (std::size_t i = 0; i < 3; ++i) {
    color[i] = 0;
    for (std::size_t k = 0; k < 3; ++k) color[i] += m[3 * i + k] * std::pow(codes[k] / 32767, 2.2);
    // Clamping first keeps luminance between 0 and 1 when the weights add up to 1.
    luminance += transform.luminanceWeights[i] * std::clamp(color[i], 0., 1.);
  }
  // Each distance from luminance is divided by the room on its side, so 1 means the edge of the
  // gamut: at luminance 0.5 a value of 1.25 gives 0.75 / 0.5 = 1.5. The 16th power drops the sign
  // and lets the largest distance dominate. The lower bound prevents a division by 0 for black and
  // white.
  for (const double value : color)
    sum += std::pow((value - luminance) / std::max(value < luminance ? luminance : 1 - luminance, 0x1p-16), 16);
  // A distance of 1.5 gives the factor 1.5 at strength 1, 1.2 at 0.4 and 1 at 0, where only the
  // clamp is left. At -1 a distance of 0.4 gives 1.6.
  const double factor = std::max(1 + (std::pow(sum, 1. / 16) - 1) * strength, 1.);
  for (double& value : color) value = Encode(std::clamp(luminance + (value - luminance) / factor, 0., 1.)) * 32767;
  return color;
}

TEST(HomeMadeColorSpaceTransform, DrawsColorsIntoTheGamut) {
  // Each matrix row adds up to 1, so greys stay grey.
  const HomeMadeTransformData transform{{{1.6f, -0.5f, -0.1f, -0.2f, 1.3f, -0.1f, 0, -0.3f, 1.3f}},
                                        {0.25f, 0.65f, 0.1f},
                                        HomeMadeTransformData::ComputeToneCurve(Encode)};
  Orv::Lut3D::Storage cells({3, 3, 3}, 4);
  for (std::size_t i = 0; i < 27; ++i)
    for (std::size_t m = 0; m < 4; ++m)
      cells.GetData()[4 * i + m] = std::array{6000 + 14000.f * float(i % 3), 5000 + 13000.f * float(i / 3 % 3),
                                              7000 + 12000.f * float(i / 9), 42.f}[m];
  for (const float strength : {0.f, 1.f, 0.4f, -1.f}) {
    Orv::Lut3D::Storage whole = cells, parts = cells;
    Orv::ColorManagement::ApplyHomeMadeColorSpaceTransform_throws<2>(cells, 0, 4 * 27, transform, strength, whole);
    // The pieces hold 1, 24 and 2 cells.
    for (const auto& [start, stop] : {std::pair{0, 4}, {4, 4 * 25}, {4 * 25, 4 * 27}})  // in place
      Orv::ColorManagement::ApplyHomeMadeColorSpaceTransform_throws<2>(parts, start, stop, transform, strength, parts);
    EXPECT_EQ(parts.GetData(), whole.GetData());
    for (std::size_t i = 0; i < 4 * 27; i += 4) {
      const float* const cell = &cells.GetData()[i];
      const Color expected = Transform({cell[0], cell[1], cell[2]}, transform, strength);
      for (std::size_t m = 0; m < 3; ++m) EXPECT_NEAR(whole.GetData()[i + m], expected[m], 0.5) << strength << " " << i;
      EXPECT_EQ(whole.GetData()[i + 3], 42);
    }
  }
}

TEST(HomeMadeColorSpaceTransform, TurnsColorsBelowBlackBlack) {
  const HomeMadeTransformData transform{{{1, 0, 0, 0, 1, 0, 0, 0, 1}},
                                        {0.3f, 0.6f, 0.1f},
                                        HomeMadeTransformData::ComputeToneCurve([](float x) { return 0.25f + x / 2; })};
  Orv::Lut3D::Storage cells({2, 1, 1}, 4);
  // A single code below 0 blackens its whole cell, however bright the rest. Black comes out as
  // 0.25 * 32767 = 8191.75, since the curve still applies to it.
  cells.GetData() = {-1, 20000, 20000, 7, 0, 0, 0, 7};
  Orv::ColorManagement::ApplyHomeMadeColorSpaceTransform_throws<2>(cells, 0, 8, transform, 1, cells);
  EXPECT_EQ(cells.GetData(), (std::vector<float>{8191.75, 8191.75, 8191.75, 7, 8191.75, 8191.75, 8191.75, 7}));
  // The range asks for 12 floats, but the cells hold 8.
  EXPECT_NE(Failure([&] {
              Orv::ColorManagement::ApplyHomeMadeColorSpaceTransform_throws<2>(cells, 0, 12, transform, 1, cells);
            }),
            "none");
}

}  // namespace
