#include <gtest/gtest.h>

#include "Allocated.h"
#include "pix/Combinators.h"
#include "pix/PixPlane.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Pyramid.h"

using namespace Pix;

namespace {

// The kept rows of a run, as a multiple of one row of the picture.
template <class Source>
double KeptRows(Plane<float>& picture, Source source) {
  Plane<float> out(picture.region);
  allocated = 0;
  ProcessRegion(source, out.Destination());
  return double(allocated) / (4. * double(picture.region.GetWidth()));
}

TEST(PixMemory, IsSomeRowsNeverAPicture) {
  Plane<float> picture({0, 0, 2000, 1500}, 1.f);
  const auto source = picture.Source();
  const auto brighter = Kernel<F16>(source, [](const auto& at) { return at() + 1.f; });
  EXPECT_EQ(KeptRows(picture, brighter), 0);
  EXPECT_EQ(KeptRows(picture, MakeLink(brighter)), 0);
  EXPECT_EQ(KeptRows(picture, MakeLink(MakeLink(brighter))), 0);
  EXPECT_LT(KeptRows(picture, Toolbox::BlurWithRadius(MakeLink(source), 9.f)), 27);
  EXPECT_LT(KeptRows(picture, Toolbox::UpLevels(5, Toolbox::DownLevels<Toolbox::AntiAliasing::kOn>(5, source))), 60);

  // Two consumers that read the image 200 rows apart: the rows between them are not kept.
  const auto near = Kernel<F16, {.margin = MarginH<1>}>(source, [](const auto& at) { return at(-1); });
  auto far = MakeLink(Kernel<F16, {.margin = MarginH<1>}>(source, [](const auto& at) { return at(1); }));
  for (int i = 0; i < 10; ++i)
    far = MakeLink(Kernel<F16, {.margin = {0, 0, 0, 20}}>(far, [](const auto& at) { return at(0, 20); }));
  EXPECT_LT(KeptRows(picture, Kernel<F16>(Zip(near, far), [](const auto& at) { return std::get<0>(at()); })), 250);
}

}  // namespace
