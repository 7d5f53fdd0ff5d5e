/*
 * Checks how several values travel as one pixel: split from interleaved memory, zipped from
 * planes, grouped into blocks, nested in tuples, and joined again at the destination or shown to a
 * sink. The layouts are set against each other, so the same lambda must give the same samples
 * through planes and through groups. Planes are often a little wider than a batch or written in
 * part, so that leftover pixels and untouched borders are checked as well.
 */
#include <gtest/gtest.h>

#include "pix/Combinators.h"
#include "pix/Link.h"
#include "pix/PixPlane.h"
#include "pix/Run.h"

using namespace Pix;

namespace {

template <class B, int N, class T>
void SplitsAndJoinsComponents() {
  std::array<T, N * B::kPixels> samples, joined;
  // Counting from 1 gives every sample its own value; the longest run, 4 * 32 = 128, still fits 8
  // bits.
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = T(i + 1);
  std::array<B, N> components;
  Detail::LoadInterleaved<B, N>(samples.data(), components.data());
  // Sample i belongs to component i % N of pixel i / N: with three components, sample 7 is
  // component 1 of pixel 2.
  for (int i = 0; i < N * B::kPixels; ++i) ASSERT_EQ(components[i % N][i / N], samples[i]) << N << " " << i;
  Detail::StoreInterleaved<N>(joined.data(), components.data());
  EXPECT_EQ(joined, samples);
}
template <class T>
void SplitsAndJoinsComponents() {
  SplitsAndJoinsComponents<F8, 3, T>();
  SplitsAndJoinsComponents<F16, 2, T>();
  SplitsAndJoinsComponents<F16, 3, T>();
  SplitsAndJoinsComponents<F16, 4, T>();
  SplitsAndJoinsComponents<F32, 4, T>();
}
TEST(Group, SplitsAndJoinsComponents) {
  SplitsAndJoinsComponents<std::uint8_t>();
  SplitsAndJoinsComponents<std::int16_t>();
  SplitsAndJoinsComponents<float>();
}

// One function serves interleaved and planar pictures.
TEST(Group, TreatsInterleavedAndPlanarPixelsAlike) {
  // The lambda only asks for three values, so it can't tell whether they come from three planes or
  // from three neighbouring samples. It returns them changed and in another order, so a mixed-up
  // component shows.
  const auto mix = [](const auto& at) {
    const auto [r, g, b] = at();
    return std::tuple(g, b - r, r * 2.f);
  };
  const int width = 21;
  Plane<std::int16_t> r({0, 0, width, 2}, [](int x, int y) { return x * 7 + y; }),
      g(r.region, [](int x, int) { return 900 - x; }), b(r.region, 77);
  Plane<std::int16_t> interleaved({0, 0, 3 * width, 2}, [&](int x, int y) {
    return (x % 3 == 0 ? r : x % 3 == 1 ? g : b)(x / 3, y);
  });
  Plane<std::int16_t> outR(r.region), outG(r.region), outB(r.region), out(interleaved.region, -5);
  // The first and last pixels are left out. In interleaved samples, columns 1 to 19 become 3 to
  // 59, which is what the scaled region says.
  const Region part{1, 0, width - 1, 2};

  const auto planar = Kernel<F16>(Zip(r.Source(), g.Source(), b.Source()), mix);
  const auto grouped = Kernel<F16>(MakeGroup<3, 1>(interleaved.Source()), mix);
  ProcessRegion(planar, Zip(outR.Destination(part), outG.Destination(part), outB.Destination(part)));
  ProcessRegion(grouped, MakeGroup<3, 1>(out.Destination(Detail::ScaleUpRegion(part, 3, 1))));
  for (int x = 1; x < width - 1; ++x) {
    ASSERT_EQ(outG(x, 1), 77 - r(x, 1));
    ASSERT_EQ(out(3 * x, 1), outR(x, 1));
    ASSERT_EQ(out(3 * x + 1, 1), outG(x, 1));
    ASSERT_EQ(out(3 * x + 2, 1), outB(x, 1));
  }
  // The last sample before the part and the first one after it, 60, must keep their -5.
  EXPECT_EQ(out(2, 1), -5);
  EXPECT_EQ(out(3 * width - 3, 1), -5);
}

TEST(Group, ZipsAsManySourcesAsThereAre) {
  Plane<std::int16_t> a({0, 0, 20, 2}, [](int x, int) { return x; }),
      b({0, 0, 20, 2}, [](int, int y) { return 100 * y; });
  Plane<float> out(a.region);
  // The number of sources is known only at run time. With none, the kernel has nothing to read and
  // still writes its 0.5.
  for (const std::size_t count : {0, 1, 2}) {
    std::vector sources{a.Source(), b.Source()};
    sources.resize(count);
    const auto sum = Kernel<F16>(Zip(sources), [count](const auto& at) {
      const auto values = at();
      F16 total = 0.5f;
      for (std::size_t i = 0; i < count; ++i) total += values(i);
      return total;
    });
    // 17 columns are written, one more than a batch of 16.
    ProcessRegion(sum, out.Destination({3, 0, 20, 2}));
    EXPECT_EQ(out(19, 1), 0.5f + (count > 0 ? 19 : 0) + (count > 1 ? 100 : 0));
  }
}

TEST(Group, GroupsAndUngroupsBlocks) {
  Plane<std::int16_t> mosaic({0, 0, 40, 6}, [](int x, int y) { return 100 * y + x; }), out(mosaic.region);
  auto turned = Kernel<F16>(MakeGroup<2, 2>(mosaic.Source()), [](const auto& at) {
    const auto [topLeft, topRight, bottomLeft, bottomRight] = at();
    // Each block is turned by half a circle, so a sample changes places with its diagonal
    // neighbour, which is x ^ 1 and y ^ 1.
    return Group<F16, 2, 2>{{{bottomRight, bottomLeft}, {topRight, topLeft}}};
  });
  // The destination starts and ends in the middle of blocks: (1, 1) is the lower right of the
  // first block and receives the sample from (0, 0).
  ProcessRegion(Ungroup(turned), out.Destination({1, 1, 39, 5}));
  for (int y = 1; y < 5; ++y)
    for (int x = 1; x < 39; ++x) ASSERT_EQ(out(x, y), mosaic(x ^ 1, y ^ 1));
}

TEST(Group, NestsAndChecksDestinations) {
  Plane<float> in({0, 0, 17, 2}, [](int x, int) { return x; }), a(in.region), b(in.region), c(in.region),
      other({0, 0, 17, 3});
  auto values =
      Kernel<F16>(in.Source(), [](const auto& at) { return std::tuple(std::tuple(at(), at() * 2.f), at() * 3.f); });
  // The destinations are nested just as the kernel's tuple is. At column 16 they hold 16, 32 and
  // 48.
  ProcessRegion(values, Zip(Zip(a.Destination(), b.Destination()), c.Destination()));
  EXPECT_EQ(a(16, 1) + b(16, 1) + c(16, 1), 96);
  EXPECT_THROW(Zip(a.Destination(), other.Destination()), Detail::Exception);
  // Three rows can't be divided into blocks of two.
  EXPECT_THROW((MakeGroup<2, 2>(a.Destination({0, 0, 4, 3}))), Detail::Exception);
  Plane<float> interleaved({0, 0, 51, 2});  // compared in pixels
  EXPECT_NO_THROW(Zip(MakeGroup<3, 1>(interleaved.Destination()), a.Destination()));
}

// Unlike sample types reach a sink as its own, by the store rule; each pixel once, in reading order.
TEST(Group, ShowsSinksEveryPixelOnce) {
  Plane<float> a({2, 1, 21, 3}, [](int x, int) { return x + 0.5f; });
  Plane<std::uint8_t> b(a.region, 9);
  std::vector<int> seen;
  const auto look = [&](const auto& at) {
    const auto [first, second] = at();
    // The sink asked for 16-bit samples, so halves arrive rounded to even: 2.5 as 2 and 3.5 as 4.
    const std::int16_t value = first;
    if (second == 9) seen.push_back(int(100 * at.row + value));
  };
  ProcessRegion(Zip(a.Source(), b.Source()), Sink<std::int16_t>(a.region, look));
  // 19 columns in two rows. The twentieth pixel, seen[19], is the first of row 2.
  ASSERT_EQ(seen.size(), 38u);
  EXPECT_EQ(seen[0], 102);  // 2.5
  EXPECT_EQ(seen[1], 104);  // 3.5
  EXPECT_EQ(seen[19], 202);
  // Beside an image.
  Plane<std::uint8_t> copy(a.region);
  int sum = 0;
  ProcessRegion(Zip(a.Source(), b.Source()),
                Zip(copy.Destination(), Sink<int>(a.region, [&](const auto& at) { sum += at(); })));
  EXPECT_EQ(sum, 9 * 38);
  EXPECT_EQ(copy(20, 2), 20);
  // In place: the sink sees what was there before.
  const auto zero = Kernel<F16>(b.Source(), [](const auto&) { return F16(0.f); });
  ProcessRegion(Zip(zero, b.Source()), Zip(b.Destination(), Sink<int>(b.region, [&](const auto& at) { sum -= at(); })));
  // The sink takes away the 9 * 38 that were added before. Had it seen the new zeros, the sum
  // would have stayed at 342.
  EXPECT_EQ(sum, 0);
  EXPECT_EQ(b(20, 2), 0);
}

TEST(Group, CopiesZipsExactly) {
  // Too large for a float, which would make it 123456792, while the fractions beside it would be
  // lost as integers. Each part of the zip has to keep its own type.
  Plane<std::int32_t> in({0, 0, 17, 1}, 123456789), out(in.region);
  Plane<float> fractions(in.region, 0.1f), copies(in.region);
  ProcessRegion(Zip(in.Source(), fractions.Source()), Zip(out.Destination(), copies.Destination()));
  EXPECT_EQ(out.samples, in.samples);
  EXPECT_EQ(copies.samples, fractions.samples);
}

}  // namespace
