/*
 * Checks the filters of the toolbox on planes of plain memory: blurs, pyramid steps, extremes, the
 * guided filter, resizing and interpolation. Single spikes show the weights of a step, and plain
 * loops or simpler graphs give the reference for whole pictures. Many comparisons are exact to the
 * last bit, so the reference has to add and multiply in the same order as the filter. Which pixels
 * a filter needs is found in two ways: by a kernel that records what it is asked for in a real
 * run, and by a ruler that measures the request without one. Both can differ, since requests are
 * widened and margins are rounded up.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "pix/PixPlane.h"
#include "pix/Ruler.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Extremes.h"
#include "pix/toolbox/GuidedFilter.h"
#include "pix/toolbox/Pyramid.h"
#include "pix/toolbox/Resize.h"

using namespace Pix;
using namespace Pix::Toolbox;

namespace {

constexpr auto kOn = AntiAliasing::kOn, kOff = AntiAliasing::kOff;

// The first rows of the result for an image that is one column wide.
template <class F>
std::vector<float> OfColumn(std::vector<float> column, int rows, F build) {
  // With one column the repeated edge gives the horizontal taps equal values, so the result shows
  // the vertical weights alone.
  Plane<float> in({0, 0, 1, std::int64_t(column.size())}), out({0, 0, 1, rows});
  // The size was taken above, before the move empties the vector. The source must be made after
  // it, because the move gives the plane other memory.
  in.samples = std::move(column);
  ProcessRegion(build(in.Source()), out.Destination());
  return out.samples;
}

template <class F>
Region MeasureInput(const Region& output, F build) {
  const auto ruler = std::make_shared<InputRuler>();
  build(ruler)->PreferredInputRegion(output);
  return ruler->GetMeasuredRegion();
}

TEST(Blur, HasBinomialWeightsForAnyRadius) {
  // Brings arrays of different lengths to one type for the comparisons.
  const auto weights = [](auto w) { return std::vector<float>(w.begin(), w.end()); };
  EXPECT_EQ(weights(ComputeBlur1DWeights<1>(0)), (std::vector<float>{1}));
  EXPECT_EQ(weights(ComputeBlur1DWeights<2>(0.25f)), (std::vector<float>{0.875f, 0.0625f}));
  // The first weight is that of the centre, the others count for both sides: 0.34375 + 2 *
  // 0.328125 = 1. A radius between two whole ones mixes their weights: the centre is the mean of 6
  // / 16 for radius 2 and 20 / 64 for radius 3.
  EXPECT_EQ(weights(ComputeBlur1DWeights<4>(2.5f)), (std::vector<float>{0.34375f, 0.2421875f, 0.078125f, 0.0078125f}));
  const auto widest = ComputeBlur1DWeights<10>(9);
  // Radius 9 has the weights of 18 steps: 48620 / 2^18 at the centre and 1 / 2^18 at the end.
  EXPECT_EQ(widest[0], 0.1854705810546875f);
  EXPECT_EQ(widest[9], 3.814697265625e-06f);
  // Radii run from 0 to 9, and what is no finite number in this range throws when the blur is
  // built.
  for (const float radius :
       {-0.5f, 9.5f, std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()}) {
    Plane<float> in({0, 0, 4, 4});
    EXPECT_THROW(BlurWithRadius(MakeLink(in.Source()), radius), std::runtime_error) << radius;
  }
}

// Each plane of several, behind one link, against the plain sum in the same order.
TEST(Blur, FiltersEveryPlane) {
  Plane<std::int16_t> a({0, 0, 37, 9}, [](int x, int y) { return x * x * 7 % 1000 + 50 * y; }),
      b(a.region, [](int x, int y) { return 3000 - 77 * x * y % 500; });
  Plane<float> outA(a.region), outB(a.region);
  const Region part{2, 1, 36, 9};
  ProcessRegion(BlurWithRadius(Zip(a.Source(), b.Source()), 3.f), Zip(outA.Destination(part), outB.Destination(part)));
  const auto w = ComputeBlur1DWeights<4>(3.f);
  for (int y = 1; y < 9; ++y)
    for (int x = 2; x < 36; ++x) {
      // Columns are summed first and the rows of these sums after that, each from the centre
      // outwards and with both sides added before the weight. Another order would round
      // differently and fail the exact comparison.
      const auto vertical = [&](int column) {
        float sum = b.At(column, y) * w[0];
        for (int k = 1; k < 4; ++k) sum += (float(b.At(column, y - k)) + b.At(column, y + k)) * w[k];
        return sum;
      };
      float sum = vertical(x) * w[0];
      for (int k = 1; k < 4; ++k) sum += (vertical(x - k) + vertical(x + k)) * w[k];
      ASSERT_EQ(outB(x, y), sum);
    }
  // The planes must differ, or a filter that mixed them up would pass.
  EXPECT_NE(outA(20, 4), outB(20, 4));
}

TEST(Pyramid, HasTheTapsOfEachStep) {
  using Values = std::vector<float>;
  const auto down1 = [](auto in) { return Down1<kOn>(in); };
  const auto down2 = [](auto in) { return Down2<kOn>(in); };
  // Output row r reads input rows 2r - 1 to 2r + 2 with weights 1, 3, 3, 1 over 8. Row 2 is the
  // last tap of output 0, so 8 gives 1, and the second tap of output 1, so it gives 3.
  EXPECT_EQ(OfColumn({0, 0, 8, 0, 0, 0, 0, 0}, 4, down1), (Values{1, 3, 0, 0}));
  // Output r reads rows 4r - 2 to 4r + 5 with weights 1, 3, 5, 7, 7, 5, 3, 1 over 32. Row 4 is the
  // seventh tap of output 0 and the third of output 1, hence 3 and 5.
  EXPECT_EQ(OfColumn({0, 0, 0, 0, 32, 0, 0, 0, 0, 0, 0, 0}, 3, down2), (Values{3, 5, 0}));
  EXPECT_EQ(OfColumn({0, 0, 0, 0, 0, 64, 0, 0, 0, 0, 0, 0}, 3, down2), (Values{2, 14, 0}));
  // Two single steps are wider than one double step: the spike becomes 24 and 8 in rows 2 and 3 of
  // the first level, then 3, 9 + 3 and 1.
  EXPECT_EQ(OfColumn({0, 0, 0, 0, 0, 64, 0, 0, 0, 0, 0, 0}, 3, [](auto in) { return Down1<kOn>(Down1<kOn>(in)); }),
            (Values{3, 12, 1}));
  EXPECT_EQ(OfColumn({1, 2, 3, 4}, 2, [](auto in) { return Down1<kOff>(in); }), (Values{1.5f, 3.5f}));
  EXPECT_EQ(OfColumn({1, 2, 3, 4}, 1, [](auto in) { return Down2<kOff>(in); }), (Values{2.5f}));
  // Each output takes 3 / 4 of the nearest input row and 1 / 4 of the next one, so the 4 spreads
  // as 1, 3, 3, 1. The double step below spreads 8 in the same way over 8 rows.
  EXPECT_EQ(OfColumn({0, 4, 0, 0}, 6, [](auto in) { return Up1(in); }), (Values{0, 1, 3, 3, 1, 0}));
  EXPECT_EQ(OfColumn({0, 8, 0, 0}, 12, [](auto in) { return Up2(in); }), (Values{0, 0, 1, 3, 5, 7, 7, 5, 3, 1, 0, 0}));
}

TEST(Pyramid, AveragesCodesExactly) {
  // In row 5 all codes are -32768, and two of them already sum to -65536, beyond 16 bits. The
  // means must still equal those of the same values as floats.
  Plane<std::int16_t> codes({-5, 2, 150, 90}, [](int x, int y) { return x * y % 5 ? x * 7919 + y * 104729 : -32768; });
  const auto floats = Kernel<F16>(codes.Source(), [](const auto& at) { return at(); });
  const auto expectEqual = [](const auto& a, const auto& b) {
    // The part begins above and to the left of what the picture covers at both scales, so means
    // over the repeated edge are compared too.
    Plane<float> expected({-3, 0, 40, 25}), means(expected.region);
    ProcessRegion(a, expected.Destination());
    ProcessRegion(b, means.Destination());
    EXPECT_EQ(means.samples, expected.samples);
  };
  expectEqual(Down1<kOff>(floats), Down1<kOff>(codes.Source()));
  expectEqual(Down2<kOff>(floats), Down2<kOff>(codes.Source()));
}

// What a step reads too much at a coarse level costs many rows and columns of the picture.
TEST(Pyramid, ReadsNoMoreThanItsTaps) {
  Plane<float> in({0, 0, 64, 64}), out(in.region);
  Region read;
  // One column per call makes the record exact. A wider batch would report just its first column.
  const auto source = Kernel<Batch<float, 1, 1>>(in.Source(), [&](const auto& at) {
    read = Union(read, {at.column, at.row, at.column + 1, at.row + 1});
    return at();
  });
  const auto regionFor = [&](const auto& node, const Region& wanted) {
    // The record starts empty for each measurement, so that Union returns the first pixel alone
    // and not a region that reaches to the origin.
    read = {};
    ProcessRegion(node, out.Destination(wanted));
    return read;
  };
  // Columns 3 and 4 read 5 to 8 and 7 to 10, so the region ends at 11. Rows 4 and 5 read 7 to 12.
  EXPECT_EQ(regionFor(Down1<kOn>(source), {3, 4, 5, 6}), (Region{5, 7, 11, 13}));
  EXPECT_EQ(regionFor(Down2<kOn>(source), {3, 4, 5, 6}), (Region{10, 14, 22, 26}));
  // Column 4 mixes coarse columns 2 and 1, column 7 mixes 3 and 4, which makes 1 to 4.
  EXPECT_EQ(regionFor(Up1(source), {4, 5, 8, 9}), (Region{1, 2, 5, 5}));
  EXPECT_EQ(regionFor(Up2(source), {8, 10, 16, 14}), (Region{1, 2, 5, 4}));
  EXPECT_EQ(regionFor(BlurWithRadius(source, 2), {8, 8, 11, 11}), (Region{6, 6, 13, 13}));
}

TEST(Pyramid, HasTwoWaysUp) {
  const Region coarse{0, 0, 9, 7}, fine{1, 3, 35, 28};
  Plane<float> in(coarse, [](int x, int y) { return x * 64 - y * y * 16; });
  const auto plane = [&](auto source) {
    Plane<float> out(fine);
    ProcessRegion(source, out.Destination(fine));
    return out;
  };
  // UpLevels repeats the single step. UpLevelPairs takes double steps and, for an odd number of
  // levels, one single step first at the coarse end.
  EXPECT_EQ(plane(UpLevels(2, MakeLink(in.Source()))).samples, plane(Up1(Up1(in.Source()))).samples);
  EXPECT_EQ(plane(UpLevelPairs(2, in.Source())).samples, plane(Up2(in.Source())).samples);
  EXPECT_EQ(plane(UpLevelPairs(3, in.Source())).samples, plane(Up2(Up1(in.Source()))).samples);
  // The ways are not interchangeable: a double step interpolates straight between coarse pixels,
  // two single steps smooth twice.
  EXPECT_NE(plane(Up2(in.Source())).samples, plane(Up1(Up1(in.Source()))).samples);

  Plane<std::int16_t> codes({0, 0, 20, 8}, 77);  // a flat picture stays exactly flat, whatever the way
  // The deepest level is smaller than a pixel in both directions, and the output is larger than
  // the codes, so most steps rely on the repeated edge.
  for (unsigned levels = 0; levels < 6; ++levels) {
    Plane<float> out({0, 0, 40, 16});
    ProcessRegion(UpLevels(levels, DownLevels<kOn>(levels, codes.Source())), out.Destination());
    ASSERT_EQ(out.samples, std::vector<float>(out.samples.size(), 77.f)) << levels;
  }
}

// Three planes take the same steps as one, whether an image has them or kernels compute them.
TEST(Pyramid, TakesSeveralPlanes) {
  Plane<std::int16_t> codes({0, 0, 40, 24}, [](int x, int y) { return x * y % 31; });
  const auto computed = Kernel<F16>(codes.Source(), [](const auto& at) { return at(); });
  const auto steps = [](auto source) {
    // Read from the inside out: two levels down without and one with anti-aliasing, then one up
    // and two up, which ends at the size of the input.
    return UpLevels(2, UpLevelPairs(1, DownLevels<kOn>(1, DownLevels<kOff>(2, source))));
  };
  Plane<float> expected(codes.region), r(codes.region), g(codes.region), b(codes.region);
  ProcessRegion(steps(codes.Source()), expected.Destination());
  // Compares with whatever expected holds at the call, so that plane has to be filled for each
  // kind of graph before.
  const auto test = [&](const auto& planes) {
    ProcessRegion(planes, Zip(r.Destination(), g.Destination(), b.Destination()));
    for (const auto* plane : {&r, &g, &b}) EXPECT_EQ(plane->samples, expected.samples);
  };
  test(steps(Zip(codes.Source(), codes.Source(), codes.Source())));
  test(steps(Zip(computed, computed, computed)));
  ProcessRegion(Resize<float>(computed, 3.f, 3.f), expected.Destination());
  test(Resize<float>(Zip(computed, computed, computed), 3.f, 3.f));
}

// Regions are widened to 8 columns here, although batches hold 16: hosts ask for inputs by these rules.
TEST(Pyramid, AsksForTheInputOfEightColumns) {
  // The 3 columns become 8, which is 16 at the finer level, and a margin of 2 on each side gives
  // -2 to 18. The taps alone would need -1 to 17.
  EXPECT_EQ(MeasureInput({0, 0, 3, 1}, [](auto in) { return Down1<kOn>(in); }), (Region{-2, -2, 18, 4}));
  // The 24 columns need no widening: halved they are 8 to 20, and a margin of 1 gives 7 to 21.
  EXPECT_EQ(MeasureInput({16, 8, 40, 16}, [](auto in) { return Up1(in); }), (Region{7, 3, 21, 9}));
}

TEST(Extremes, AreThoseOfTheSquare) {
  Plane<std::int16_t> in({0, 0, 21, 9}, [](int x, int y) { return (x * 7919 + y * 104729) % 1000 - 500; }),
      low(in.region), high(in.region);
  ProcessRegion(Min2D<1>(in.Source()), low.Destination());
  ProcessRegion(Max2D<2>(in.Source()), high.Destination());
  // Half of 21 by 9, rounded up: the last column and row pool pixels beyond the edge, which repeat
  // it.
  Plane<float> pooled({0, 0, 11, 5});
  ProcessRegion(MaxPool2x2(MakeLink(in.Source())), pooled.Destination());
  const auto extreme = [&](int x0, int y0, int x1, int y1, auto choose) {
    int value = in.At(x0, y0);
    for (int y = y0; y <= y1; ++y)
      for (int x = x0; x <= x1; ++x) value = choose(value, int(in.At(x, y)));
    return value;
  };
  const auto smaller = [](int a, int b) { return std::min(a, b); };
  const auto larger = [](int a, int b) { return std::max(a, b); };
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 21; ++x) {
      // The template argument is the radius, so 1 looks at 3 by 3 pixels and 2 at 5 by 5.
      ASSERT_EQ(low(x, y), extreme(x - 1, y - 1, x + 1, y + 1, smaller));
      ASSERT_EQ(high(x, y), extreme(x - 2, y - 2, x + 2, y + 2, larger));
      ASSERT_EQ(pooled(x / 2, y / 2), extreme(x / 2 * 2, y / 2 * 2, x / 2 * 2 + 1, y / 2 * 2 + 1, larger));
    }
}

TEST(GuidedFilter, FollowsItsGuide) {
  Plane<float> guide({0, 0, 40, 12},
                     [](int x, int y) { return (x < 20 ? 0.2f : 0.8f) + 0.001f * float((x * 31 + y * 17) % 7); });
  Plane<float> out(guide.region), a(guide.region), b(guide.region);
  const auto filter = [&](float epsilon, int radius) {
    const auto source = MakeLink(guide.Source());
    // The guide is also the image to be filtered. The template argument is the largest radius, and
    // one above it throws. The first part yields two planes, which are stored for the checks and
    // read by the second part.
    const auto ab = GuidedFilterPart1<3>(source, source, epsilon, radius);
    ProcessRegion(ab, Zip(a.Destination(), b.Destination()));
    ProcessRegion(GuidedFilterPart2(source, Unzip<0>(ab), Unzip<1>(ab), 0.f, 1.f), out.Destination());
  };
  filter(0.0001f, 3);
  // The noise averages 0.001 * 3, so the flat side tends to 0.203. At the edge the variance in the
  // window is near 0.09, far above the epsilon of 0.0001, so the slope is close to 1 and the guide
  // comes through.
  EXPECT_NEAR(out(2, 6), 0.203f, 0.002f);  // noise is smoothed ...
  EXPECT_NEAR(out(19, 6), 0.2f, 0.01f);    // ... and the edge stays
  EXPECT_NEAR(out(20, 6), 0.8f, 0.01f);
  filter(0.0001f, 0);  // windows of one pixel keep everything
  EXPECT_EQ(out.samples, guide.samples);
  // One pixel has no variance, so the slope is 0 and the other plane alone carries the picture.
  EXPECT_EQ(a.samples, std::vector<float>(a.samples.size(), 0.f));
  EXPECT_THROW(filter(0.0001f, 4), Detail::Exception);

  // Against the plain formula, at the picture's corner.
  filter(0.01f, 1);
  const auto mean = [&](int x, int y, auto value) {
    float sum = 0;
    for (int dx = -1; dx <= 1; ++dx)
      for (int dy = -1; dy <= 1; ++dy) sum += value(x + dx, y + dy);
    return sum / 9;
  };
  // The slope of one window is its variance over variance plus epsilon. The stored plane is the
  // mean of these slopes over a second window.
  const auto slope = [&](int x, int y) {
    const float m = mean(x, y, [&](int u, int v) { return guide.At(u, v); });
    const float variance = mean(x, y, [&](int u, int v) { return guide.At(u, v) * guide.At(u, v); }) - m * m;
    return variance / (variance + 0.01f);
  };
  // The mean includes row -1, whose slope is computed from guide rows -2 to 0, each read as row 0.
  // Repeating the slope of row 0 instead would give another value.
  EXPECT_NEAR(a(19, 0), mean(19, 0, slope), 1e-5f);
}

TEST(Resize, MapsCentresOntoCentres) {
  Plane<std::int16_t> in({0, 0, 2, 3}, [](int x, int) { return 10 + 10 * x; });
  const auto row = [&](Padding padding) {
    Plane<std::int16_t> out({0, 0, 4, 3});
    ProcessRegion(Resize<std::int16_t>(in.Source(padding), 2.f, 1.f), out.Destination());
    return std::vector<std::int16_t>(out.samples.begin() + 4, out.samples.begin() + 8);
  };
  // Output x reads (x + 0.5) / 2 - 0.5, so -0.25, 0.25, 0.75 and 1.25. Between 10 and 20 this
  // gives 12.5 and 17.5, rounded to the even 12 and 18. With zeros outside, the ends become 7.5,
  // stored as 8, and 15.
  EXPECT_EQ(row(Padding::kRepeatEdge), (std::vector<std::int16_t>{10, 12, 18, 20}));
  EXPECT_EQ(row(Padding::kZero), (std::vector<std::int16_t>{8, 12, 18, 15}));
  // The scale must be positive and finite, and so must its reciprocal: that of 1e-40 is too large
  // for a float.
  for (const float scale :
       {0.f, -1.f, 1e-40f, std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN()}) {
    EXPECT_THROW(Resize<float>(in.Source(), scale, 1.f), Detail::Exception) << scale;
    EXPECT_THROW(Resize<float>(in.Source(), 1.f, scale), Detail::Exception) << scale;
  }
}

// Rows first, then columns: the same samples as one by one, for narrow pictures too, beyond their edges and in parts.
TEST(Resize, EqualsSamplesOneByOne) {
  for (const Region& picture : {Region{-3, 2, 50, 31}, Region{0, 0, 5, 1}, Region{7, 7, 7, 9}})
    for (const Padding padding : {Padding::kRepeatEdge, Padding::kZero})
      for (const auto [scaleX, scaleY] : {std::pair{0.37f, 2.9f}, {1.01f, 0.5f}, {4.f, 0.05f}, {1e-20f, 1e20f}}) {
        // An empty picture has no edge to repeat and would throw, so it is tried with zeros around
        // it alone.
        if (picture.IsEmpty() && padding == Padding::kRepeatEdge) continue;
        Plane<float> in(picture, [](int x, int y) { return (x * 7919 + y * 6007 + 100000) % 1000; });
        const auto planes = Zip(in.Source(padding), in.Source(padding));
        // The step is the rounded reciprocal and is multiplied, not divided by the scale, so that
        // positions agree to the last bit.
        const float stepX = 1.f / scaleX, stepY = 1.f / scaleY;
        const auto expected = Kernel<F8>(Interpolate<Linear>(planes), [=](const auto& at) {
          return at()((at.x() + 0.5f) * stepX - 0.5f, (at.y() + 0.5f) * stepY - 0.5f);
        });
        for (const Region& part : {Region{-9, -5, 41, 30}, Region{11, 8, 15, 9}}) {
          Plane<float> a(part), b(part), c(part);
          ProcessRegion(expected, Zip(a.Destination(), b.Destination()));
          // Overwrites b, which the reference needed just as a place for its second plane. Both
          // resized planes are then compared with a.
          ProcessRegion(Resize<float>(planes, scaleX, scaleY), Zip(b.Destination(), c.Destination()));
          ASSERT_EQ(a.samples, b.samples) << scaleX << " " << picture.x0;
          ASSERT_EQ(a.samples, c.samples) << scaleX << " " << picture.x0;
        }
      }
}

// A computed source is computed once, for the pixels that are needed.
TEST(Resize, TakesAnySource) {
  Plane<float> in({0, 0, 30, 20}, [](int x, int y) { return x + 100 * y; }), halved({0, 0, 15, 10}),
      other(halved.region), unzipped(halved.region);
  int rows = 0;
  const auto computed = Kernel<F16>(in.Source(), [&](const auto& at) {
    // Counts a row once, by the batch that starts at column 0.
    rows += at.column == 0;
    return std::tuple(at(), at() * 2.f);
  });
  ProcessRegion(Resize<float>(computed, 0.5f, 0.5f), Zip(halved.Destination(), other.Destination()));
  // Output (3, 4) is centred on (6.5, 8.5), so it is the mean of four pixels: 6.5 + 100 * 8.5.
  EXPECT_EQ(halved(3, 4), (6.5f + 850.f));
  EXPECT_EQ(other(14, 9), 2 * (28.5f + 1850.f));
  // The picture has 20 rows. Computing them anew for the second plane would give about twice as
  // many calls.
  EXPECT_LE(rows, 21);
  ProcessRegion(Resize<float>(Unzip<1>(Zip(other.Source(), in.Source())), 0.5f, 0.5f), unzipped.Destination());
  EXPECT_EQ(unzipped.samples, halved.samples);

  // The rest of the graph may read it too.
  const auto shared = MakeLink(computed);
  Plane<float> resized(halved.region);
  // The destinations are nested like the sources: the two planes of the shared link come first,
  // then its two resized ones. At scale 1 these must be the same samples.
  ProcessRegion(Zip(shared, Resize<float>(shared, 1.f, 1.f)), Zip(Zip(halved.Destination(), other.Destination()),
                                                                  Zip(unzipped.Destination(), resized.Destination())));
  EXPECT_EQ(halved(3, 4), 403);
  EXPECT_EQ(unzipped.samples, halved.samples);
  EXPECT_EQ(resized.samples, other.samples);
}

// Codes are loaded in pairs, floats one by one.
TEST(Interpolate, ReadsCodesLikeFloats) {
  // The first argument just carries the sample type, as the lambda can't be called with a type
  // alone.
  const auto check = []<class T>(T, const Region& picture) {
    // The value wraps to the sample type before either plane stores it, so the floats hold the
    // same numbers as the codes.
    const auto value = [](int x, int y) { return T(x * 7919 + y * 6007); };
    Plane<T> codes(picture, value);
    Plane<float> floats(picture, value), a({-20, -12, 60, 41}), b(a.region);
    // The slanted grid gives positions between the pixels in both directions and far beyond the
    // edges.
    const auto turned = [](const auto& at) {
      return at()(at.x() * 0.8f + at.y() * 0.3f, at.y() * 0.8f - at.x() * 0.3f);
    };
    ProcessRegion(Kernel<F32>(Interpolate<Linear>(codes.Source()), turned), a.Destination());
    ProcessRegion(Kernel<F8>(Interpolate<Linear>(floats.Source()), turned), b.Destination());
    EXPECT_EQ(a.samples, b.samples) << picture.x1;
  };
  for (const Region& picture : {Region{-3, 2, 30, 21}, Region{0, 0, 2, 1}, Region{5, 5, 6, 9}}) {
    check(std::uint8_t(), picture);
    check(std::int16_t(), picture);
    check(std::uint16_t(), picture);
  }
}

TEST(Interpolate, IsSafeAtAnyPositionAndExactOnTheGrid) {
  Plane<std::int16_t> in({0, 0, 6, 4}, [](int x, int) { return x == 2 || x == 3 ? 10 : 0; });
  const auto sample = [&](float x, float y) {
    Plane<float> out({0, 0, 1, 1});
    const auto cubic = Interpolate<Cubic>(in.Source());
    ProcessRegion(Kernel<F8>(cubic, [x, y](const auto& at) { return at()(F8(x), F8(y)); }), out.Destination());
    return out(0, 0);
  };
  EXPECT_EQ(sample(2, 1), 10);
  // The four columns 0 to 3 weigh -1, 9, 9 and -1 over 16 halfway between two pixels: 5.625 -
  // 0.625 = 5. Rows are equal, so y has no effect.
  EXPECT_EQ(sample(1.5f, 2.25f), 5);
  // Columns 3 to 6 take part, and the first one's weight is negative: -10 / 16.
  EXPECT_EQ(sample(4.5f, 1), -0.625f);  // overshoots
  EXPECT_EQ(sample(-1e30f, 7), 0);
  // Nine columns at this scale need about 9e30 columns of input, more than a 64-bit coordinate can
  // hold.
  EXPECT_THROW(MeasureInput({0, 0, 9, 9}, [](auto ruler) { return Resize<float>(ruler, 1e-30f, 1.f); }),
               Detail::Exception);
  EXPECT_TRUE(std::isnan(sample(2, std::numeric_limits<float>::infinity())));

  // So far out that floats don't tell neighbours apart.
  Plane<std::int16_t> far({16777217, 33554435, 16777237, 33554438}, 1000), read(far.region);
  // The first column is 2^24 + 1, which a float rounds to 2^24, and the rows lie above 2^25, where
  // floats are 4 apart. The picture is flat, so the samples come out right if the weights still
  // sum to 1 at such positions.
  const auto here = [](const auto& at) { return at()(at.x(), at.y()); };
  ProcessRegion(Kernel<F16>(Interpolate<Linear>(far.Source()), here), read.Destination());
  EXPECT_EQ(read.samples, far.samples);
  ProcessRegion(Kernel<F8>(Interpolate<Cubic>(far.Source()), here), read.Destination());
  EXPECT_EQ(read.samples, far.samples);
  ProcessRegion(Resize<std::int16_t>(far.Source(), 1.f, 1.f), read.Destination());
  EXPECT_EQ(read.samples, far.samples);
}

}  // namespace
