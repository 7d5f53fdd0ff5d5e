/*
 * Opens host images as planes and checks where their samples land, which memory is refused and how
 * the refusals are worded. Pictures are read through a rectangle with a padding and a shift,
 * copied by ProcessRegion and compared with the formula that filled them. Refusals are compared as
 * text, "none" meaning that nothing was thrown.
 */
#include "pix/Images.h"

#include <gtest/gtest.h>

#include <locale>

#include "Emendo/CheckedValue.h"
#include "Images.h"
#include "OrvFramework/PixelData.h"
#include "pix/PixPlane.h"
#include "pix/Run.h"

using namespace Pix;

namespace {

// The rectangle is tested where the picture lies, and then moved with it.
TEST(Images, CanBeMovedInTheFrame) {
  const Orv::Rect rect{2, 3, 6, 4};
  ORVImage image = MakeColour(rect);
  Fill(image, [](int x, int y, int channel) { return 100 * channel + 10 * y + x; });
  Plane<std::int16_t> r({-20, 0, 20, 20}), g(r.region), b(r.region);
  const auto read = [&](Padding padding, const Shift& shift) {
    ProcessRegion(Planes<const std::int16_t>(image, rect, padding, shift),
                  Zip(r.Destination(), g.Destination(), b.Destination()));
  };
  read(Padding::kZero, {-10, 5});
  // Columns 2 to 7 move to -8 to -3 and rows 3 to 6 to 8 to 11. At (-8, 8) the picture's (2, 3) is
  // read: 200 + 30 + 2 = 232.
  for (int y = 0; y < 20; ++y)
    for (int x = -20; x < 20; ++x)
      ASSERT_EQ(b(x, y), x >= -8 && x < -2 && y >= 8 && y < 12 ? 200 + 10 * (y - 5) + x + 10 : 0) << x << " " << y;
  // Adding such shifts to the rectangle would overflow 64 bits. The picture ends up far to the
  // right and above, so every pixel repeats its lower left corner: 100 + 10 * 6 + 2 = 162.
  read(Padding::kRepeatEdge, {INT64_MAX, INT64_MIN});  // wholly out
  EXPECT_EQ(g.samples, std::vector<std::int16_t>(g.samples.size(), 162));
  // The rectangle reaches column 8, one past the picture. That the shift would bring it back
  // doesn't help.
  EXPECT_THROW(Planes<const std::int16_t>(image, {3, 3, 6, 4}, Padding::kZero, {-1, 0}), std::runtime_error);
}

// The host's own memory, wrapped.
TEST(Images, RefuseMemoryThatCantBeAddressed) {
  std::vector<float> samples(40);
  const auto open = [&](void* memory, int rowByteSize, int width) {
    return Failure([&] {
      // The image is only wrapped around this object, which doesn't own the memory either, so both
      // must outlive the image.
      Orv::PixelData data(Orv::NoOwnerShipTag(), &memory, 1, Orv::kSampleType32f, Orv::kSampleLayoutY, width, 2,
                          rowByteSize);
      ORVImage image = Orv::WrapPixelDataInORVImage(data);
      Grey<const float>(image, image.GetValidRect());
      Grey<float>(image, image.GetValidRect());
    });
  };
  // 17 floats take 68 bytes, so 72 leaves a gap that is allowed, while 70 is no multiple of a
  // float's 4 bytes. A null pointer passes only where there are no pixels.
  EXPECT_EQ(open(samples.data(), 72, 17), "none");
  EXPECT_NE(open(samples.data(), 70, 17), "none");
  EXPECT_NE(open(nullptr, 72, 17), "none");
  EXPECT_EQ(open(nullptr, 0, 0), "none");
}

// The host may have set one that writes 6000 as 6.000.
TEST(Images, AreRefusedInTheSameWordsInEveryLocale) {
  struct Grouped : std::numpunct<char> {
    std::string do_grouping() const override { return "\3"; }
  };
  // The locale owns the facet and deletes it. The earlier locale is put back before the checks, so
  // that their own output isn't affected.
  const std::locale before = std::locale::global(std::locale(std::locale::classic(), new Grouped));
  const ORVImage image = MakeColour({0, 0, 2, 2});
  const std::string rect = Failure([&] { Planes<const std::int16_t>(image, {0, 0, 6000, 4000}); });
  const std::string number = Failure([] { Orv::TypeSafe::CheckedInt<1>(6000); });
  std::locale::global(before);
  EXPECT_TRUE(rect.ends_with("Rect=(0, 0, 6000, 4000) is not included in valid rect=(0, 0, 2, 2).")) << rect;
  EXPECT_TRUE(number.ends_with(" : 6000 not in range.")) << number;
}

}  // namespace
