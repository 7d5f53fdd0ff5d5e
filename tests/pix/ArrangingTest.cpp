/*
 * Builds small graphs of kernels, zips, groups and links over planes, runs them with ProcessRegion
 * and checks what arrives in planes or sinks. The graphs have nodes that several readers share,
 * with different margins or scales, or that are written and counted in the same run. The expected
 * samples come from running the branches separately or from a scalar formula. Some runs write into
 * the plane they read, so the results also depend on reading a sample before it is replaced.
 */
#include <gtest/gtest.h>

#include "pix/Combinators.h"
#include "pix/Link.h"
#include "pix/PixPlane.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Pyramid.h"

using namespace Pix;

namespace {

TEST(Arranging, LeavesThePartsOfAZipAloneThatAreNotRead) {
  Plane<float> in({0, 0, 30, 40}, [](int x, int y) { return x * y % 13; }), wide(in.region), narrow(in.region),
      alone(in.region);
  const auto base = Kernel<F16>(in.Source(), [](const auto& at) { return at() + 1.f; });
  const auto a = Kernel<F16>(base, [](const auto& at) { return at() * 2.f; });
  const auto b = Kernel<F16>(base, [](const auto& at) { return at() * 3.f; });
  // Both parts stand on the same base, but one is read 4 pixels around and the other 1. Their
  // margins must not affect each other, so each blur has to equal the one made from its kernel
  // alone, sample for sample.
  const auto both = Zip(a, b);
  ProcessRegion(Zip(Toolbox::BlurWithRadius(Unzip<0>(both), 4), Toolbox::BlurWithRadius(Unzip<1>(both), 1)),
                Zip(wide.Destination(), narrow.Destination()));
  ProcessRegion(Toolbox::BlurWithRadius(a, 4), alone.Destination());
  EXPECT_EQ(wide.samples, alone.samples);
  ProcessRegion(Toolbox::BlurWithRadius(b, 1), alone.Destination());
  EXPECT_EQ(narrow.samples, alone.samples);
}

// By two kernels, and by one over two paths.
TEST(Arranging, ReadsANodeAtTwoScales) {
  // The input is twice as wide and high as the outputs, because a group of 2 by 2 makes one pixel
  // of four samples.
  Plane<float> in({0, 0, 40, 20}, [](int x, int y) { return x + y * y; }), same({0, 0, 20, 10}), half(same.region),
      both(same.region);
  const auto run = [&](auto source) {
    const auto sum = Kernel<F16, {.margin = MarginV<1>}>(Zip(source, MakeGroup<2, 2>(source)), [](const auto& at) {
      // The second term is the lower left sample of the block above: block row y - 1, inner row 1,
      // which is sample row 2 * y - 1, and column 2 * x. At y = 0 that row lies above the plane.
      return std::get<0>(at(0, 1)) - std::get<1>(at(0, -1)).v[1][0];
    });
    // One run reads the same source at full scale for the plain copy and by blocks for the
    // half-size one.
    ProcessRegion(Zip(sum, source, Toolbox::Down1<Toolbox::AntiAliasing::kOff>(source)),
                  Zip(both.Destination(), same.Destination(), half.Destination()));
    for (int y = 0; y < 10; ++y)
      for (int x = 0; x < 20; ++x) {
        ASSERT_EQ(same(x, y), in(x, y)) << x << " " << y;
        // The mean of four samples. The right column is 1 more than the left, which adds 0.5 to
        // the mean of the left two.
        ASSERT_EQ(half(x, y), (in(2 * x, 2 * y) + in(2 * x, 2 * y + 1)) / 2 + 0.5f) << x << " " << y;
        ASSERT_EQ(both(x, y), in(x, y + 1) - in.At(2 * x, 2 * y - 1)) << x << " " << y;
      }
  };
  run(in.Source());
  // The second time the shared node is computed by a kernel and not read straight from the plane.
  run(Kernel<F16>(in.Source(), [](const auto& at) { return at(); }));
}

// A zip of like planes is worth as much as a kernel that computes them all.
TEST(Arranging, MakesOneLinkOfAZip) {
  Plane<float> in({0, 0, 20, 4}, [](int x, int y) { return x + 100 * y; }), a(in.region), b(in.region);
  const auto computed = Kernel<F16>(in.Source(), [](const auto& at) { return at() * 2.f; });
  const FloatLink<2> link = MakeLink(Zip(in.Source(), computed));
  // Making a link of a link must give an equal link, not one more layer.
  EXPECT_EQ(MakeLink(link), link);
  const auto sums = Kernel<F16>(link, [](const auto& at) {
    const auto [plain, twice] = at();
    return std::array{plain + twice, twice};
  });
  ProcessRegion(sums, Zip(a.Destination(), b.Destination()));
  EXPECT_EQ(a(19, 3), 3 * 319);
  EXPECT_EQ(b(19, 3), 2 * 319);
}

// A compiler's vector of 24 samples takes the room of 32.
TEST(Arranging, StoresNoMoreThanItsBatch) {
  using F24 = Batch<float, 3, 8>;
  const auto write = []<class T>(T) {
    Plane<T> plane({0, 0, 60, 1}, T(9));
    // The 48 columns are exactly two batches of 24. If the second one stored 32 samples, it would
    // reach past column 50 and replace the 9s that are checked there.
    const Region part{3, 0, 51, 1};
    ProcessRegion(Kernel<F24>(plane.Source(), [](const auto& at) { return at() + at.x(); }), plane.Destination(part));
    for (int x = 0; x < 60; ++x) ASSERT_EQ(plane(x, 0), x >= 3 && x < 51 ? 9 + x : 9) << x;
  };
  write(float());
  write(std::int16_t());
  write(std::uint8_t());
}

// A picture and its histogram in one run, in place: each part of the zip goes its own way.
TEST(Arranging, CountsWhatItWrites) {
  Plane<std::int16_t> image({0, 0, 20, 3}, [](int x, int) { return x; });
  const auto doubled = Kernel<F16>(image.Source(), [](const auto& at) { return at() * 2.f; });
  const auto bins = Kernel<F16, {}, std::uint8_t>(doubled, [](const auto& at) { return at() * 0.25f; });
  int histogram[256] = {};
  // The image is source and destination at once. Were the bins computed from samples already
  // written, column 18 would be counted as 36 * 2 / 4 = 18 instead of 9.
  ProcessRegion(Zip(doubled, bins),
                Zip(image.Destination(), Sink<int>(image.region, [&](const auto& at) { ++histogram[at()]; })));
  EXPECT_EQ(image(19, 2), 38);
  EXPECT_EQ(histogram[9], 3);  // 18 * 2 / 4; 8.5 and 9.5 are rounded to even
  EXPECT_EQ(histogram[10], 3);
}

// What is counted may read the rows around those that are written.
TEST(Arranging, CountsDifferencesInWhatItWrites) {
  Plane<float> in({0, 0, 20, 9}, [](int x, int y) { return x + y * y; }), out(in.region);
  const auto sums =
      Kernel<F16, {.margin = {1, 1, 1, 1}}>(in.Source(), [](const auto& at) { return at(-1, -1) + at(); });
  // The last rows look two rows further down, so rows 9 and 10 of the sums are needed although
  // they are never written.
  const auto steps = Kernel<F16, {.margin = MarginV<2>}>(sums, [](const auto& at) { return at(0, 2) - at(); });
  float sum = 0, expected = 0;
  ProcessRegion(Zip(sums, steps), Zip(out.Destination(), Sink<float>(in.region, [&](const auto& at) { sum += at(); })));
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 20; ++x) {
      const auto value = [&](int row) { return in.At(x - 1, row - 1) + in.At(x, row); };
      ASSERT_EQ(out(x, y), value(y)) << x << " " << y;
      expected += value(y + 2) - value(y);
    }
  // The samples are small whole numbers, so the float sums are exact and the order in which the
  // sink sees the pixels doesn't matter.
  EXPECT_EQ(sum, expected);
}

TEST(Arranging, TellsSinksWhereTheyAre) {
  Plane<std::uint8_t> in({290, -2, 310, 1});
  std::int64_t sum = 0;
  ProcessRegion(in.Source(), Sink<std::uint8_t>(in.region, [&](const auto& at) { sum += at.column * 10 + at.row; }));
  // Columns 290 to 309 in three rows make 30 pairs that add up to 599 each, times 10. Rows -2, -1
  // and 0 add -3 for each of 20 columns, which is -60.
  EXPECT_EQ(sum, (290 + 309) * 10 * 30 - 60);
}

}  // namespace
