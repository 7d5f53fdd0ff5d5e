/*
 * Checks the warping, filling and normalizing of pictures against plain scalar models. Lead maps
 * an output pixel to a source position, and Warped reads the picture there, which serves the tests
 * of warping and of filling alike. Nearly all results are compared for exact equality, so the
 * models must keep the order of float operations and the fused steps. Each matrix runs with
 * several rectangles and sizes, chosen so that a mix-up between them changes the result. The last
 * part repeats two operations on tiles.
 */
#include "Emendo/Inpainting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Images.h"
#include "Tiles.h"

namespace {

using Matrix = Matrix33<float>;
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
constexpr Orv::Rect kPicture(0, 0, 60, 40);

// Turned by 0.3 radians and made smaller.
constexpr Matrix kTurned{{1.15f, -0.35f, 4.3f, 0.35f, 1.15f, -6.2f, 9, 9, 9}};
// The large shifts lie on both sides of 2^31 = 2147483648: 2e9 still counts as a shift when
// filling, while 3e9 takes the general path. The NaN and the infinity check positions that have no
// pixel.
constexpr Matrix kMatrices[] = {
    {{1, 0, 0, 0, 1, 0, 0, 0, 1}},
    {{1, 0, 2.7f, 0, 1, -2.7f, 0, 0, 1}},
    {{1, 0, 2e9f, 0, 1, 1.4f, 0, 0, 1}},
    {{1, 0, 3e9f, 0, 1, -2e4f, 0, 0, 1}},
    kTurned,
    {{0, 1, 0, 1, 0, 0, 0, 0, 1}},            // mirrored: whole positions
    {{0.02f, 0, 31, 0, 0.02f, 14, 0, 0, 1}},  // enlarged
    {{1, 0.5f, -500, 0, 1, 0, 0, 0, 1}},      // from the left of the picture alone
    {{kNaN, 0, 0, 0, 1, 0, 0, 0, 1}},
    {{2, 0, kInfinity, 0, 2, 0, 0, 0, 1}},
};

struct Position {
  float x, y;
};
// Maps an output pixel to the source, not the other way round. The third row of the matrix is
// ignored, which is why kTurned can hold nines there.
Position Lead(const Matrix& matrix, int x, int y) {
  const auto& m = matrix.m;
  return {(m[0] * x + m[1] * y) + m[2], (m[3] * x + m[4] * y) + m[5]};
}
// Fractional shifts count too, since the offsets are not looked at. The comparison is exact, so a
// NaN coefficient makes it false.
bool IsShift(const Matrix& matrix) {
  const auto& m = matrix.m;
  return m[0] == 1 && m[1] == 0 && m[3] == 0 && m[4] == 1;
}

// Repeats the edge samples of the rectangle for positions outside it. GetRight and GetBottom are
// the last column and row within, and the rectangle must not be empty, or the bounds of clamp
// would be reversed.
template <class T>
float Sample(const ORVImage& image, const Orv::Rect& rect, int x, int y, int channel) {
  return At<T>(image, std::clamp(x, rect.GetLeft(), rect.GetRight()), std::clamp(y, rect.GetTop(), rect.GetBottom()),
               channel);
}

// What a picture has for an output pixel: a moved one at a whole pixel, others by cubic convolution along x and then
// along y, at the nearest position in a source of this size.
template <class T>
float Warped(const ORVImage& image, const Orv::Rect& rect, const Orv::Size& size, const Matrix& matrix, int x, int y,
             int channel) {
  if (IsShift(matrix)) {
    // Truncation goes towards zero, so shifts of 2.7 and -2.7 become 2 and -2, and pixel (10, 10)
    // reads (12, 8). The limits of a million keep the conversion to int from overflowing at 3e9
    // and still lie far outside the picture, so Sample ends at the same edge.
    const auto move = [](int from, float by) { return int(std::clamp<double>(from + std::trunc(by), -1e6, 1e6)); };
    return Sample<T>(image, rect, move(x, matrix.m[2]), move(y, matrix.m[5]), channel);
  }
  const Position position = Lead(matrix, x, y);
  // fmax returns its other argument for a NaN, so such a position becomes 0, and infinity becomes
  // the width. The width itself is allowed, one past the last column, because Sample clamps each
  // read.
  const float u = std::fmin(std::fmax(position.x, 0.f), float(size.GetWidth()));
  const float v = std::fmin(std::fmax(position.y, 0.f), float(size.GetHeight()));
  const int left = int(std::floor(u)), top = int(std::floor(v));
  float p[4] = {};
  for (int j = 0; j < 4; ++j)
    for (int k = 0; k < 4; ++k) {
      // The four samples lie at left - 1 to left + 2, and d is the distance to each of them.
      const float d = std::abs((u - left) - (k - 1));
      // The two inner samples have d up to 1, the outer ones d from 1 to 2. Halfway between pixels
      // the inner weights are 0.5625 and the outer ones -0.0625, which add up to 1.
      const float weight = k == 1 || k == 2 ? std::fma(std::fma(1.5f, d, -2.5f), d * d, 1.f)
                                            : std::fma(std::fma(-0.5f, d, 2.5f), d * d, std::fma(-4.f, d, 2.f));
      p[j] = std::fma(weight, Sample<T>(image, rect, left + k - 1, top + j - 1, channel), p[j]);
    }
  const float t = v - top, line = std::fma(t, p[2] - p[1], p[1]);
  const float a = std::fma(-2.f, p[1], p[2]) + p[0];
  const float b = std::fma(-3.f, p[2], p[3]) + std::fma(3.f, p[1], -p[0]);
  // The same cubic as along x, written as a straight line plus a correction that vanishes at t =
  // 0. For rows 0, 0, 8, 0 and t = 0.5 the line gives 4, a is 8 and b is -24, so the correction is
  // -0.125 * -4 = 0.5 and the result 4.5.
  return std::fma((t - 1) * (0.5f * t), std::fma(t, b, a), line);
}

template <class T>
ORVImage MakePicture() {
  ORVImage picture = MakeColour(kPicture, Orv::SampleTypeFromType_v<T>);
  Fill(picture, [](int x, int y, int channel) {
    const int code = (x * 7919 + y * 6007 + channel * 104729) % 32768;
    // Bytes get 0 to 255, and 16-bit samples -100 to 32667, so that some are negative.
    return sizeof(T) == 1 ? code / 128 : code - 100;
  });
  return picture;
}

template <class T>
void TestWarp(float white) {
  const ORVImage picture = MakePicture<T>();
  for (const Matrix& matrix : kMatrices)
    for (const Orv::Rect& rect : {Orv::Rect(3, 2, 50, 30), Orv::Rect(0, 0, 60, 40)})
      for (const int width : {1, 33, 1030}) {
        // One column on the left, at least one on the right and the last row stay outside the
        // output rectangle, where the zeros of a new image must survive.
        ORVImage output = MakeColour({0, 0, 1032, 6}, Orv::kSampleType32f);
        const Orv::Rect outputRect(1, 0, width, 5);
        Orv::Inpainting::ApplyAffineTransformAndConvertInFloat_throws<2>(picture, rect, output, outputRect, matrix);
        ForEachSample(output, [&](float sample, int x, int y, int channel) {
          const bool isInside = outputRect.Includes({x, y, 1, 1});
          // Edges repeat from rect, but positions are limited by the size of the whole picture,
          // even where rect is smaller.
          const float code = isInside ? Warped<T>(picture, rect, picture.GetSize(), matrix, x, y, channel) : 0;
          // Multiplying by the reciprocal can differ from a division in the last bit, which this
          // exact comparison would notice.
          ASSERT_EQ(sample, code * (1 / white)) << &matrix - kMatrices << ": " << x << " " << y;
        });
      }
}

TEST(Inpainting, WarpsPicturesIntoFloats) {
  TestWarp<std::uint8_t>(255);
  TestWarp<std::int16_t>(32767);
}

// 255 marks pixels to keep, and other labels mark the hole. Within kPicture x + y is at most 59 +
// 39 = 98, so it cannot be taken for 255.
int Label(int x, int y) { return x < 3 || (x / 7 + y / 5) % 3 == 0 ? 255 : x + y; }

template <class T>
void TestFilling() {
  const ORVImage picture = MakePicture<T>();
  ORVImage mask = MakeGrey(kPicture, Orv::kSampleType8u);
  Fill(mask, [](int x, int y, int) { return Label(x, y); });
  for (const Matrix& matrix : kMatrices)
    for (const Orv::Size& size : {Orv::Size(60, 40), Orv::Size(35, 17), Orv::Size(0, 9)}) {
      ORVImage output = MakeColour(kPicture, Orv::SampleTypeFromType_v<T>),
               clipped = MakeGrey(kPicture, Orv::kSampleType8u);
      // Three different rectangles, so that reading from the wrong one shows at the edges.
      const Orv::Rect outputRect(2, 1, 57, 38), patch(4, 4, 50, 30), background(0, 0, 55, 40);
      Orv::Inpainting::ApplyTransformAndBlend_throws<2>(picture, patch, background, output, outputRect, mask, kPicture,
                                                        matrix, size);
      Orv::Inpainting::ApplyClipMaskOnAffineTransform_throws<2>(mask, kPicture, clipped, kPicture, matrix, size);
      // A shift too large for an int is expected to be interpolated like the other matrices.
      const bool isShift = IsShift(matrix) && std::abs(matrix.m[2]) < 0x1p31f;
      ForEachSample(output, [&](float sample, int x, int y, int channel) {
        const Position position = Lead(matrix, x, y);
        // Comparisons with NaN are false, so such positions are not covered, and neither is
        // anything when the width is 0.
        const bool isCovered =
            position.x >= 0 && position.x < size.GetWidth() && position.y >= 0 && position.y < size.GetHeight();
        ASSERT_EQ(At<std::uint8_t>(clipped, x, y), isCovered ? Label(x, y) : 255);
        float expected = 0;
        if (outputRect.Includes({x, y, 1, 1})) {
          // Shifts repeat the edge of the background rectangle: columns 55 to 59 show column 54.
          // The general path reads the whole picture.
          expected = Sample<T>(picture, isShift ? background : kPicture, x, y, channel);
          if (isCovered && Label(x, y) != 255) {
            expected = Warped<T>(picture, isShift ? patch : kPicture, size, matrix, x, y, channel);
            // Interpolation can overshoot, so its results are rounded and clamped. Shifted samples
            // are plain copies and keep their negative values.
            if (!isShift) expected = std::clamp(std::nearbyint(expected), 0.f, sizeof(T) == 1 ? 255.f : 32767.f);
          }
        }
        ASSERT_EQ(sample, expected) << &matrix - kMatrices << ": " << x << " " << y;
      });
    }
}

TEST(Inpainting, FillsHolesWithAPatch) {
  TestFilling<std::uint8_t>();
  TestFilling<std::int16_t>();
}

TEST(Inpainting, RefusesBeforeItWrites) {
  const ORVImage picture = MakePicture<std::int16_t>(), mask = MakeGrey(kPicture, Orv::kSampleType8u);
  ORVImage output = MakeColour(kPicture), bytes = MakeColour(kPicture, Orv::kSampleType8u);
  const auto fill = [&](const ORVImage& source, const ORVImage& hole, const Orv::Rect& patch, ORVImage& to) {
    return Failure([&] {
      Orv::Inpainting::ApplyTransformAndBlend_throws<2>(source, patch, kPicture, to, kPicture, hole, kPicture,
                                                        kMatrices[1], {60, 40});
    });
  };
  EXPECT_EQ(
      fill(picture, mask, {-1, 0, 9, 9}, output),
      "Pix::Detail::MakeZip::185::image.GetValidRect().Includes(rect) ; condition failed. Rect=(-1, 0, 9, 9) is not "
      "included in valid rect=(0, 0, 60, 40).");
  EXPECT_EQ(fill(picture, MakeGrey(kPicture), kPicture, output),
            "image.GetSampleType() == Orv::SampleTypeFromType_v<SampleT> && \"Incompatible sample type for input.\" ; "
            "precondition failed.");
  EXPECT_NE(fill(picture, mask, kPicture, bytes), "none");
  EXPECT_NE(fill(picture, mask, {5, 5, 0, 0}, output), "none");  // nothing that could be repeated
  const ORVImage floats = MakeColour(kPicture, Orv::kSampleType32f);
  // An unsupported sample type throws nothing: it is logged and the output is left alone.
  EXPECT_EQ(Logged([&] { EXPECT_EQ(fill(floats, mask, kPicture, output), "none"); }),
            std::vector<std::string>{"SwitchOnExplicitType: Unsupported pixel type (kSampleType32f)"});
  // The refused calls above share this output, so one write by any of them would show here.
  ForEachSample(output, [](int sample, int, int, int) { ASSERT_EQ(sample, 0); });
}

TEST(Inpainting, NormalizesPicturesForNetworks) {
  constexpr float kMean[] = {0.485f * 32767, 0.456f * 32767, 0.406f * 32767};
  constexpr float kDeviation[] = {0.229f * 32767, 0.224f * 32767, 0.225f * 32767};
  for (const int width : {1, 15, 33}) {
    ORVImage picture = MakeColour({0, 0, width, 3}), output = MakeColour({0, 0, width, 3}, Orv::kSampleType32f);
    Fill(picture, [](int x, int y, int channel) { return x == 0 ? y * 32767 - 100 * (y / 2) : 999 * (x + channel); });
    Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, output);
    ForEachSample(output, [&](float sample, int x, int y, int channel) {
      // Read back from the picture, so the expectation starts from the code as it was stored.
      const float code = At<std::int16_t>(picture, x, y, channel);
      EXPECT_EQ(sample, (code - kMean[channel]) * (1 / kDeviation[channel])) << x << " " << y;
    });
    // Known values guard against an error that both sides share: black in red is -0.485 / 0.229,
    // and white in blue is (1 - 0.406) / 0.225 = 2.64.
    EXPECT_FLOAT_EQ(At<float>(output, 0, 0, 0), -2.117904f);
    EXPECT_FLOAT_EQ(At<float>(output, 0, 1, 2), 2.64f);
  }
  ORVImage picture = MakeColour({0, 0, 9, 9}), small = MakeColour({0, 0, 9, 8}, Orv::kSampleType32f);
  EXPECT_EQ(Failure([&] { Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, small); }),
            "input.GetSize() == output.GetSize() ; precondition failed.");
  EXPECT_EQ(Failure([&] { Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, picture); }),
            "CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}) ; precondition failed.");
}

constexpr auto kPlanar = Orv::kSampleLayoutRGB_Planar;
const TiledTest tests[] = {
    {"ApplyAffineTransformAndConvertInFloat_throws", Orv::kSampleType16s, kPlanar, Orv::kSampleType32f, kPlanar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       Orv::Inpainting::ApplyAffineTransformAndConvertInFloat_throws<2>(input, input.GetValidRect(), output, rect,
                                                                        kTurned);
     }},
    {"ApplyTransformAndBlend_throws", Orv::kSampleType16s, kPlanar,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ORVImage mask = MakeGrey(rect, Orv::kSampleType8u);
       Fill(mask, [](int x, int y, int) { return x > 20 && x < 70 && y > 40 ? Label(x, y) : 255; });
       // Passing the tile as patch and background does no harm, since kTurned is no shift and the
       // whole input is read.
       Orv::Inpainting::ApplyTransformAndBlend_throws<2>(input, rect, rect, output, rect, mask, rect, kTurned,
                                                         {90, 60});
     }},
};

}  // namespace
