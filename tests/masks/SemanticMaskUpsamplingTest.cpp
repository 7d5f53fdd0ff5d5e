/*
 * Checks the guided upsampling of a mask against a slow reference in double precision. Reference
 * fits the small mask as a linear function of the guide's colours around each pixel, averages the
 * fits, interpolates them at the place of a large pixel and applies them to its colour. Paint
 * gives the small guide and the large picture the same scene, so both describe the same edges. The
 * last test asks for the messages when sizes don't match.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>

#include "Emendo/SemanticMasks.h"
#include "Images.h"

namespace {

using Vector4 = std::array<double, 4>;

// The definition, pixel by pixel: the mask as a function of the colour in every window of 7 x 7, the means of these
// functions over the same windows, and what they make of the colours of the large picture.
class Reference {
 public:
  Reference(ORVImage& mask, ORVImage& guide) : mask_(mask), guide_(guide) {}

  // Here x and y are in pixels of the small mask, with whole numbers at pixel centres. The four
  // nearest fits are weighted by distance: x = 2.25 takes 0.75 of column 2 and 0.25 of column 3.
  // It is the fits that are interpolated, not the colours.
  double operator()(double x, double y, const std::array<double, 3>& colour) const {
    const int left = int(std::floor(x)), top = int(std::floor(y));
    double sum = 0;
    for (int dy = 0; dy < 2; ++dy)
      for (int dx = 0; dx < 2; ++dx) {
        const double weight = (dx ? x - left : 1 - x + left) * (dy ? y - top : 1 - y + top);
        const Vector4 f = MeanFit(left + dx, top + dy);
        sum += weight * (f[0] * colour[0] + f[1] * colour[1] + f[2] * colour[2] + f[3]);
      }
    return std::clamp(sum, 0.0, 1.0);
  }

 private:
  template <class T>
  double Sample(ORVImage& image, int x, int y, int channel = 0) const {
    // Repeats the edge beyond the picture. Only the samples are clamped, not the window centres,
    // so a fit may be centred outside the picture.
    return At<T>(image, std::clamp(x, 0, image.GetWidth() - 1), std::clamp(y, 0, image.GetHeight() - 1), channel);
  }
  template <class F>
  static void ForWindow(int x, int y, F f) {
    for (int j = y - 3; j <= y + 3; ++j)
      for (int i = x - 3; i <= x + 3; ++i) f(i, j);
  }
  const Vector4& MeanFit(int x, int y) const {
    // A new entry starts as four zeros, which the sums below rely on.
    const auto [entry, isNew] = means_.try_emplace({x, y});
    Vector4& mean = entry->second;
    if (!isNew) return mean;
    ForWindow(x, y, [&](int i, int j) {
      const Vector4 fit = Fit(i, j);
      for (int k = 0; k < 4; ++k) mean[k] += fit[k] / 49;
    });
    return mean;
  }
  // Least squares with a penalty of 0.0009 on the slopes, solved by elimination.
  Vector4 Fit(int x, int y) const {
    // The normal equations, one row for each of three slopes and the constant. The fifth column is
    // the right-hand side, built from the mask value in v[4].
    double m[4][5] = {};
    ForWindow(x, y, [&](int i, int j) {
      double v[5] = {0, 0, 0, 1, Sample<float>(mask_, i, j)};
      for (int k = 0; k < 3; ++k) v[k] = Sample<std::int16_t>(guide_, i, j, k) / 32767;
      for (int a = 0; a < 4; ++a)
        for (int b = 0; b < 5; ++b) m[a][b] += v[a] * v[b] / 49;
    });
    // In a window of one flat colour the slopes would have no unique solution. The penalty makes
    // them 0 there and leaves the constant as the mean of the mask; it also keeps the pivots above
    // zero, so no rows need swapping.
    for (int k = 0; k < 3; ++k) m[k][k] += 0.0009;
    for (int k = 0; k < 4; ++k)
      for (int a = 0; a < 4; ++a)
        if (const double factor = m[a][k] / m[k][k]; a != k)
          for (int b = 0; b < 5; ++b) m[a][b] -= factor * m[k][b];
    // Each column but the last now has only its diagonal left, so one division per row solves it.
    return {m[0][4] / m[0][0], m[1][4] / m[1][1], m[2][4] / m[2][2], m[3][4] / m[3][3]};
  }

  ORVImage &mask_, &guide_;
  // Kept between calls, since neighbouring large pixels share fits. Nothing clears it, so mask and
  // guide must not change while a Reference is in use.
  mutable std::map<std::pair<int, int>, Vector4> means_;
};

// Two things of different colours, and noise.
int Paint(double x, double y, int channel) {
  const bool isInside = std::hypot(x - 0.4, y - 0.5) < 0.3;
  // The noise depends only on place and channel, so a scene can be painted again. It stays below
  // 3000, which keeps the brightest code under 28000.
  const int noise = (int(x * 1999) * 7919 + int(y * 1999) * 6007 + channel * 104729) % 3000;
  return (isInside ? 9000 + 5000 * channel : 25000 - 7000 * channel) + noise;
}

TEST(UpsampleMask, FollowsTheEdgesOfThePicture) {
  // The first case enlarges by 4. In the second the guide has fewer rows than the mask and the
  // picture is upright; the third makes the mask smaller.
  const struct {
    Orv::Size mask, guide, picture;
  } cases[] = {{{16, 12}, {16, 12}, {64, 48}}, {{16, 16}, {16, 12}, {37, 50}}, {{20, 9}, {20, 9}, {7, 3}}};
  for (const auto& [maskSize, guideSize, size] : cases) {
    ORVImage mask = MakeGrey(Orv::Rect::FromSize(maskSize), Orv::kSampleType32f),
             guide = MakeColour(Orv::Rect::FromSize(guideSize)), picture = MakeColour(Orv::Rect::FromSize(size)),
             output = MakeGrey(Orv::Rect::FromSize(size), Orv::kSampleType32f);
    // One factor serves both directions and comes from the longer sides: 50 / 16 = 3.125 for the
    // second case.
    const float scale = float(size.Max()) / float(maskSize.Max());
    Fill(mask, [&](int x, int y, int) { return std::hypot(x - 6, y - 6) < 5 ? 0.9f : 0.1f; });
    Fill(guide, [&](int x, int y, int channel) { return Paint((x + 0.5) / 16, (y + 0.5) / 16, channel); });
    // Dividing by the scale takes a large pixel to its place in the guide. At scale 4 the centre
    // of pixel 2 lies at 2.5 / 4 = 0.625 small pixels.
    Fill(picture,
         [&](int x, int y, int channel) { return Paint((x + 0.5) / scale / 16, (y + 0.5) / scale / 16, channel); });
    Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(mask, guide, picture, output);
    const Reference reference(mask, guide);
    ForEachSample(output, [&](float sample, int x, int y, int) {
      std::array<double, 3> colour;
      for (int k = 0; k < 3; ++k) colour[k] = At<std::int16_t>(picture, x, y, k) / 32767.0;
      ASSERT_NEAR(sample, reference((x + 0.5) / scale - 0.5, (y + 0.5) / scale - 0.5, colour), 2e-4) << x << " " << y;
    });

    // The reference would pass NaN on through its clamp, so only the corner is checked, where the
    // output must be 0.
    At<float>(mask, 0, 0) = std::numeric_limits<float>::quiet_NaN();
    Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(mask, guide, picture, output);
    EXPECT_EQ(At<float>(output, 0, 0), 0);
  }
}

TEST(UpsampleMask, RefusesImagesThatDoNotGoTogether) {
  ORVImage mask = MakeGrey({0, 0, 16, 12}, Orv::kSampleType32f), guide = MakeColour({0, 0, 12, 12}),
           picture = MakeColour({0, 0, 64, 48}), output = MakeGrey({0, 0, 64, 48}, Orv::kSampleType32f);
  const auto upsample = [&](const ORVImage& small, const ORVImage& large) {
    return Failure([&] { Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(mask, small, large, output); });
  };
  EXPECT_EQ(upsample(guide, picture), "mask.GetSize().Max() == guideLR.GetSize().Max() ; precondition failed.");
  // These sizes break the rule above as well, so this message shows that the output is compared
  // with the large picture first.
  EXPECT_EQ(upsample(guide, guide),
            "CheckPixelDataValidAndSameSizes(*maskUpscaled.GetPixelData(), *guideHR.GetPixelData()) ; precondition "
            "failed.");
}

}  // namespace
