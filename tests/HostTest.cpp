#include <gtest/gtest.h>

#include "Images.h"

// What hosts are offered to take over.
namespace {

TEST(Host, BytesSurviveAsCodes) {
  constexpr Orv::Size kSize(17, 5);
  std::vector<std::uint8_t> bytes(3 * 17 * 5);
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::uint8_t(255 - i);
  const ORVImage picture = FromBytes(bytes, kSize);
  EXPECT_EQ(At<short>(picture, 0, 0, 0), 32767);
  EXPECT_EQ(At<short>(picture, 16, 4, 2), 128);
  EXPECT_EQ(ToBytes(picture), bytes);
}

TEST(Host, EachPixelLiesInOneTile) {
  const Orv::Rect rect(-3, 40, 1100, 600);
  ORVImage counts = MakeGrey(rect, Orv::kSampleType8u);
  ForEachTile(rect, [&](const Orv::Rect& tile) {
    for (int y = tile.GetTop(); y <= tile.GetBottom(); ++y)
      for (int x = tile.GetLeft(); x <= tile.GetRight(); ++x) ++At<std::uint8_t>(counts, x, y);
  });
  ForEachSample(counts, [](int count, int x, int y, int) { ASSERT_EQ(count, 1) << x << ", " << y; });

  EXPECT_EQ(Failure([&] { ForEachTile(rect, [](const Orv::Rect&) { throw std::runtime_error("no tile"); }); }),
            "no tile");
}

}  // namespace
