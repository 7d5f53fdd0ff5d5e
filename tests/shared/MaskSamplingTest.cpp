/*
 * Checks that a mask can be sampled in batches at any position, giving its outside value where it
 * has no samples. The tests build a sampler from a mask, generate a plane through it and compare
 * the plane pixel by pixel. Further tests cover far rows, lists of masks with parameters, and
 * images that must be refused.
 */
#include "shared/MaskSampling.h"

#include <gtest/gtest.h>

#include "Images.h"
#include "pix/PixPlane.h"
#include "pix/Run.h"

namespace {

using Masks = std::vector<Orv::MaskWithParams<float>>;

// Rows above and below, batches left and right of the mask, inside it and over its ends; a mask within one batch.
template <class Batch>
void ReadsSamplesInsideAndTheOutsideValueElsewhere() {
  // The last two rectangles are empty, one by a width of 0 and one by a negative height, so the
  // outside value must fill the whole plane.
  for (const Orv::Rect valid : {Orv::Rect(-5, 2, 90, 3), Orv::Rect(10, 1, 5, 1), Orv::Rect(40, -3, 64, 9),
                                Orv::Rect(3, 3, 0, 2), Orv::Rect(3, 3, 7, -1)}) {
    const auto mask = std::make_shared<Orv::RasterizedMask>(-0.25f);
    ASSERT_TRUE(ORVImage_Create(&mask->image, 0, 0, Orv::kSampleType32f, Orv::kSampleLayoutY, &valid));
    // Samples are whole numbers, so none can be mistaken for the outside value of -0.25.
    Fill(mask->image, [](int x, int y, int) { return x + 100 * y; });
    Plane<float> out({-20, -2, 101, 7});
    const auto values = Pix::Generate<Batch>([mask = Orv::MaskSampler(mask)](const auto& at) { return mask(at); });
    Pix::ProcessRegion(values, out.Destination());
    for (int y = -2; y < 7; ++y)
      for (int x = -20; x < 101; ++x) {
        const bool inside =
            x >= valid.GetLeft() && x <= valid.GetRight() && y >= valid.GetTop() && y <= valid.GetBottom();
        ASSERT_EQ(out(x, y), inside ? float(x + 100 * y) : -0.25f) << x << " " << y;
      }
  }
}

TEST(MaskSampling, ReadsSamplesInsideAndTheOutsideValueElsewhere) {
  ReadsSamplesInsideAndTheOutsideValueElsewhere<Pix::F16>();
  ReadsSamplesInsideAndTheOutsideValueElsewhere<Pix::F32>();
}

TEST(MaskSampling, FindsRowsBeyondTwoGigabytes) {
  // Row 600000 of 1000 floats starts 2.4e9 bytes after row 0, more than a signed 32-bit offset
  // holds. The mask has just this one row, so little memory is needed.
  const auto mask = MakeMask({0, 600'000, 1000, 1}, 0, [](int x, int) { return x == 999 ? 0.5f : 0; });
  // Sixteen pixels that end at column 999 fill one batch, with the marked sample in its last
  // place.
  Plane<float> out({984, 600'000, 1000, 600'001});
  const auto values = Pix::Generate<Pix::F16>([mask = Orv::MaskSampler(mask)](const auto& at) { return mask(at); });
  Pix::ProcessRegion(values, out.Destination());
  EXPECT_EQ(out(999, 600'000), 0.5f);
}

TEST(MaskSampling, KeepsTheParametersOfAList) {
  const auto masks = Orv::SampleMasks(Masks{{MakeMask(1), 2.f}, {MakeMask(0.5f), -3.f}});
  Plane<float> out({0, 0, 16, 1});
  Pix::ProcessRegion(Pix::Generate<Pix::F16>([masks](const auto& at) {
                       Pix::F16 sum = 10.f;
                       for (const auto& [mask, amount] : masks) sum += mask(at) * amount;
                       return sum;
                     }),
                     out.Destination());
  // Each mask must keep its own amount: 10 + 1 * 2 + 0.5 * -3 = 10.5.
  EXPECT_EQ(out(15, 0), 10.5f);
}

TEST(MaskSampling, RefusesWhatHoldsNoFloats) {
  const Orv::Rect some(0, 0, 4, 4), none;
  const auto sample = [](Orv::SampleType type, Orv::SampleLayout layout, const Orv::Rect& validRect) {
    const auto mask = MakeMask(0);
    // Replaces the float image from MakeMask by one of the type and layout under test.
    EXPECT_TRUE(ORVImage_Create(&mask->image, 4, 4, type, layout, &validRect));
    Orv::SampleMasks(Masks{{mask, 1.f}});
  };
  EXPECT_NO_THROW(sample(Orv::kSampleType32f, Orv::kSampleLayoutY, some));
  EXPECT_THROW(sample(Orv::kSampleType8u, Orv::kSampleLayoutY, some), std::runtime_error);
  EXPECT_THROW(sample(Orv::kSampleType32f, Orv::kSampleLayoutRGBA_Interlaced, some), std::runtime_error);
  EXPECT_NO_THROW(sample(Orv::kSampleType8u, Orv::kSampleLayoutY, none));  // there is nothing to read
  EXPECT_THROW(Orv::SampleMasks(Masks{{nullptr, 1.f}}), std::runtime_error);
}

}  // namespace
