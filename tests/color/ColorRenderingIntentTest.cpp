/*
 * Checks the estimates of how strongly a picture's colours call for compression, for JPEG and
 * linear pictures. MakePicture sets a chosen number of pixels in an otherwise grey picture, which
 * lets a test step across the threshold of ten pixels.
 */
#include "ColorReference.h"
#include "Images.h"

namespace {

using namespace Orv::ColorRendering;
using namespace ColorReference;

constexpr Matrix33<float> kIdentity{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

// A grey picture with some pixels of a colour.
ORVImage MakePicture(int count, const std::array<int, 3>& color, const Orv::Rect& all = {0, 0, 17, 5}) {
  ORVImage image = MakeColour(all);
  // Counts along rows of 17 from the origin, so other rectangles have to start at 0 and be a
  // single row or 17 wide.
  Fill(image, [&](int x, int y, int m) { return y * 17 + x < count ? color[std::size_t(m)] : 9000; });
  return image;
}

TEST(ColorIntent, IsThatOfTheTenthMostColorfulPixel) {
  const Lut identity = MakeCurve(Identity);
  const auto estimate = [&](const ORVImage& image, float scale) {
    const Matrix33<float> matrix{{scale, 0, 0, 0, 1, 0, 0, 0, 1}};
    return EstimateColorIntent_JPEGWithColorFilter_throws<2>(image, identity, matrix);
  };
  // The expected intents are the hundredths named below less 89, kept within 0 and 1: 93 gives
  // 0.04 and 129 gives 0.40.
  const std::array red{32767, 0, 0}, bright{32767, 16384, 16384};
  EXPECT_EQ(estimate(MakePicture(9, red), 1), 0);
  EXPECT_NEAR(estimate(MakePicture(10, red), 1), 0.04, 1e-6);        // 93 hundredths
  EXPECT_NEAR(estimate(MakePicture(10, bright), 1.2f), 0.40, 1e-6);  // 129: red leaves the gamut
  // 85 is the whole picture of 17 by 5.
  EXPECT_EQ(estimate(MakePicture(85, bright), 2), 1);
  EXPECT_EQ(estimate(MakePicture(85, {9000, 9000, 9000}), 1), 0);
  EXPECT_EQ(estimate(MakePicture(2, red, {0, 0, 2, 1}), 1), 0);  // fewer than ten pixels
}

TEST(ColorIntent, OfLinearPicturesIsEstimatedOnRequest) {
  const ORVImage image = MakePicture(20, {32767, 0, 0});
  const auto estimate = [&](bool computeFirst, const std::optional<Matrix33<float>>& second) {
    return EstimateColorIntent_Linear_throws<2>(image, 0, kIdentity, computeFirst, second);
  };
  // The flag asks for the first estimate and the matrix for the second. What isn't asked for stays
  // empty instead of being 0.
  EXPECT_EQ(estimate(false, {}), std::tuple(std::optional<float>(), std::optional<float>()));
  const auto [first, second] = estimate(true, kIdentity);
  EXPECT_NEAR(first.value(), 0.08, 1e-6);  // 97 hundredths, since its margin is smaller
  EXPECT_NEAR(second.value(), 0.04, 1e-6);
  EXPECT_FALSE(std::get<0>(estimate(false, kIdentity)));

  const ORVImage grey = MakeGrey({0, 0, 17, 5});
  EXPECT_NE(Failure([&] { EstimateColorIntent_Linear_throws<2>(grey, 0, kIdentity, false, {}); }), "none");
}

}  // namespace
