#include <gtest/gtest.h>

#include "../examples/TileHost.h"
#include "Images.h"
#include "LibVeyMirel/TestTile.h"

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

// Every byte, and every code of a picture.
TEST(Host, SamplesSurviveInTiles) {
  using namespace vey::mirel;
  for (const vbChannelDetails details : {VB_CHANNELS_RGB, VB_CHANNELS_BGR, VB_CHANNELS_BGRA}) {
    const int red = details == VB_CHANNELS_RGB ? 0 : 2;
    const auto bytes = NewTile<std::uint8_t>({-30, 500, 256, 1}, details, VB_BITMAPFORMAT_INTERLEAVED);
    const auto byte = [](int x, int, int k) { return std::uint8_t(x + 50 * k); };
    Fill<std::uint8_t>(*bytes, byte);
    const ORVImage picture = FromTile(*bytes);
    Fill<std::uint8_t>(*bytes, [](int, int, int) { return 9; });
    ToTile(picture, bytes.get());
    for (int x = -30; x < 226; ++x) {
      EXPECT_EQ(At<short>(picture, x, 500), (byte(x, 500, red) * 32767 + 127) / 255);
      for (int k = 0; k < vbGetChannelCount(details); ++k)
        EXPECT_EQ(Get<std::uint8_t>(*bytes, x, 500, k), k == 3 ? 9 : byte(x, 500, k));  // alpha stays
    }

    const auto codes = NewTile<std::uint16_t>({3, 4, 256, 128}, details);
    const auto code = [](int x, int y, int) { return x - 3 + 256 * (y - 4); };
    ORVImage all = MakeColour({3, 4, 256, 128});
    Fill(all, code);
    ToTile(all, codes.get());
    EXPECT_EQ(Get<std::uint16_t>(*codes, 258, 131), 65535);
    all = FromTile(*codes);
    ForEachSample(all, [&](int sample, int x, int y, int k) { ASSERT_EQ(sample, code(x, y, k)); });
  }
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
