#include "pix/Keep.h"

#include <gtest/gtest.h>

#include "pix/PixPlane.h"
#include "pix/toolbox/MultiscaleBlur.h"

using namespace Pix;
using namespace Pix::Toolbox;

namespace {

// Two scales and a run within the run read the same result, which is computed for the part that they need.
TEST(Keep, ComputesOnceForAllThatRead) {
  Plane<float> in({0, 0, 400, 300}, [](int x, int y) { return x * y % 17; });
  int rows = 0;
  const auto squared = Kernel<F16>(in.Source(), [&](const auto& at) {
    rows += at.column == 0;
    return at() * at();
  });
  const auto kept = Keep(squared, in.region);
  const auto half = Down1<AntiAliasing::kOff>(kept);
  const auto shifted = Kernel<F16, {.margin = MarginV<30>}>(kept, [](const auto& at) { return at(0, 30); });
  Plane<float> out({-3, 280, 40, 303}), halves(out.region), within(out.region);
  for (int run = 0; run < 2; ++run) {
    ProcessRegion(Zip(Keep(shifted), half, kept), Zip(within.Destination(), halves.Destination(), out.Destination()));
    const auto value = [&](std::int64_t x, std::int64_t y) { return in.At(x, y) * in.At(x, y); };
    for (std::int64_t y = 280; y < 303; ++y)
      for (std::int64_t x = -3; x < 40; ++x) {
        ASSERT_EQ(out(x, y), value(x, y)) << x << " " << y;
        ASSERT_EQ(within(x, y), value(x, y + 30)) << x << " " << y;
        const auto both = [&](std::int64_t row) { return value(2 * x, row) + value(2 * x + 1, row); };
        ASSERT_EQ(halves(x, y), (both(2 * y) + both(2 * y + 1)) * 0.25f) << x << " " << y;
      }
    EXPECT_EQ(rows, 50);  // from 250 on
    rows = 0;
    in(7, 290) += 1;  // the next run sees it
  }
}

// Deep pyramids are made in several runs. Their samples are those of a single one, whatever the part that is asked for.
TEST(MultiscaleBlur, EqualsThePlainPyramid) {
  Plane<std::int16_t> in({-7, 3, 250, 180}, [](int x, int y) { return (x * 31 + y * 57 + 3000) % 1000 * 30; });
  const Region parts[] = {{-7, 3, 250, 180}, {101, 50, 104, 120}, {-300, 170, -280, 400}};
  for (const float sigma : {0.f, 12.f, 45.f, 130.f, 600.f}) {
    const auto [levels, radius] = FindBlurScale(sigma);
    const auto plain = UpLevels(levels, BlurWithRadius(DownLevels<AntiAliasing::kOff>(levels, in.Source()), radius));
    const auto planes = Zip(in.Source(), in.Source(), in.Source());
    for (const Region& part : parts) {
      Plane<float> expected(part), r(part), g(part), b(part);
      ProcessRegion(plain, expected.Destination());
      ProcessRegion(BlurWithSigma<AntiAliasing::kOff>(planes, in.region, sigma),
                    Zip(r.Destination(), g.Destination(), b.Destination()));
      EXPECT_EQ(r.samples, expected.samples) << sigma;
      EXPECT_EQ(b.samples, expected.samples) << sigma;
    }
  }
}

}  // namespace
