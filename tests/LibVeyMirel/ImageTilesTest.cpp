/*
 * Checks that tiles made from images share the image's samples, how unsuitable images are refused,
 * and what a dumper gets to see. Images and tiles are filled by formulas of their coordinates, so
 * one sample read back tests strides, offsets and channel order together. The assertion handler
 * and the dump switch are global, and the tests that set them set them back.
 */
#include "LibVeyMirel/ImageTiles.h"

#include "Images.h"
#include "LibVeyMirel/TestTile.h"
#include "OrvFramework/Format.h"

namespace Orv::VeyMirel {
namespace {

TEST(ImageTiles, ShareTheSamplesOfAnImage) {
  for (const SampleLayout layout : {kInterleavedRGB, kSampleLayoutRGB_Planar, kSampleLayoutRGBA_Interlaced}) {
    ORVImage image = MakeImage(Rect(0, 0, 20, 9), kSampleType16s, layout);
    Fill(image, [](int x, int y, int channel) { return x + 100 * y + 1000 * channel; });
    const vbTile tile = CreateTileForBuffer(image, Rect(3, 2, 5, 4));
    EXPECT_EQ(tile.channelDetails, layout == 11 ? VB_CHANNELS_RGBA : VB_CHANNELS_RGB);
    EXPECT_EQ(tile.flags, 19u);
    // 7 + 100 * 5 + 1000 * 2: the tile keeps the coordinates of the image, and (7, 5) is its last
    // pixel.
    EXPECT_EQ(Get<std::uint16_t>(tile, 7, 5, 2), 2507);
    EXPECT_EQ(tile.bitmapFormat, vbBitmapFormatFromSampleLayout(layout));
    const ORVImage& constant = image;
    // A constant image gives a tile without the flag of value 2.
    EXPECT_EQ(CreateTileForBuffer(constant, Rect(3, 2, 5, 4)).flags, 17u);

    vbTile* yCbCr = nullptr;
    doCreateYCbCrTile(image, Rect(3, 2, 5, 4), &yCbCr);
    ASSERT_TRUE(yCbCr);
    // Samples count as unsigned here, with 65535 as 1, although the image was made for signed
    // ones.
    EXPECT_FLOAT_EQ(Get<float>(*yCbCr, 7, 5), (507 * 0.299f + 1507 * 0.587f + 2507 * 0.114f) / 65535);
    vbFreeTile(yCbCr);
  }
}

TEST(ImageTiles, RefuseOtherImages) {
  // Keeps the text of the last assertion. The YCbCr conversion throws without asserting, so the
  // text is still empty after its three failures; the other two functions assert and return.
  struct Handler : AssertionHandler {
    std::string text;
    void Handle(const Assertion& assertion) override { text = assertion.GetText(); }
  } handler;
  AssertionHandler::SetCurrentAssertionHandler(&handler);
  const ORVImage floats = MakeColour(Rect(0, 0, 4, 4), kSampleType32f), grey = MakeGrey(Rect(0, 0, 4, 4));
  // Not null, to show that a failed call resets it.
  vbTile* tile = reinterpret_cast<vbTile*>(1);
  EXPECT_EQ(Failure([&] { doCreateYCbCrTile(floats, Rect(0, 0, 4, 4), &tile); }),
            "vey::mirel::doCreateYCbCrTile: unsupported image depth: 4");
  EXPECT_EQ(tile, nullptr);
  EXPECT_NE(Failure([&] { doCreateYCbCrTile(grey, Rect(0, 0, 4, 4), &tile); }), "none");
  std::uint16_t samples[90] = {};
  // The planes begin 20 and then 40 samples apart, so no single stride leads to all three.
  void* const planes[] = {samples, samples + 20, samples + 60};
  PixelData pixels(NoOwnerShipTag(), planes, 3, kSampleType16u, kSampleLayoutRGB_Planar, 5, 4, 10);
  EXPECT_EQ(Failure([&] { doCreateYCbCrTile(WrapPixelDataInORVImage(pixels), Rect(0, 0, 5, 4), &tile); }),
            "vey::mirel::doCreateYCbCrTile: one distance does not lead to all planes");
  EXPECT_EQ(handler.text, "");
  EXPECT_EQ(CreateTileForBuffer(grey, Rect(0, 0, 4, 4)).channelDetails, 0u);
  EXPECT_NE(handler.text.find("Invalid sample layout"), std::string::npos);
  EXPECT_EQ(CreateTileRGB(Rect(0, 0, 4, 4), VB_BITMAPFORMAT_NONE, vbSampleTypeFromType_v<std::uint8_t>), nullptr);
  EXPECT_NE(handler.text.find("vey::mirel::CreateTileRGB"), std::string::npos);
  // The handler is a local object and must be taken out before it ends.
  AssertionHandler::SetCurrentAssertionHandler(nullptr);
}

TEST(ImageTiles, AreDumpedWhenSomebodyWantsToSeeThem) {
  // Overriding one overload would hide the other, hence the using-declaration. Each dump becomes a
  // line of text with one of its samples.
  struct Dumper : TileDumper {
    using TileDumper::DumpTile;
    std::vector<std::string> dumps;
    void DumpTile(const PixelData& data, const Rect& rect, const std::string& name, DumpMode, int) override {
      ORVImage image = WrapPixelDataInORVImage(const_cast<PixelData&>(data));
      const bool isFloat = data.SampleType() == kSampleType32f;
      if (data.SampleLayout() == kSampleLayoutY)
        return dumps.push_back(fmt::format("{} {}", name, At<std::uint8_t>(image, 1, 0)));
      dumps.push_back(fmt::format("{} {} {} {}", name, rect, int(data.SampleLayout()),
                                  isFloat ? At<float>(image, 1, 1, 1) : float(At<std::uint8_t>(image, 1, 1, 1))));
    }
  } dumper;
  const auto yCbCr = NewTile<float>({3, 4, 9, 5}, 0x30003);
  Fill<float>(*yCbCr, [](int x, int, int k) { return k == 0 ? float(x) / 16 : 0.5f; });
  // The view's second column is x = 6, where the first channel is 6 / 16 = 0.375. The others are
  // 0.5, which means no colour, so green becomes 0.375 * 255 = 95.6, rounded to 96.
  const vbRect rect{5, 5, 3, 3};
  vbTile view;
  vbGetSubTile(yCbCr.get(), &rect, &view);
  DumpTile(dumper, view, "off");
  EXPECT_TRUE(dumper.dumps.empty());

  DumpManager::SetDumpEnabled(true);
  DumpTile(dumper, view, "planes");
  VeyConvertAndDumpYCBCRTileAsRGB(dumper, view, "colours");
  const auto rgb = NewTile<std::uint8_t>({0, 0, 4, 2}, 0x30001, VB_BITMAPFORMAT_INTERLEAVED);
  Fill<std::uint8_t>(*rgb, [](int x, int y, int k) { return 10 * x + 100 * y + k; });
  vbTile green;
  vbGetChannelTile(rgb.get(), 1, &green);
  // Turned upside down in place, row 0 shows the old row 1, and pixel (1, 0) is 10 + 100 + 1 =
  // 111.
  vbGetFlippedTile(&green, &green);
  DumpTile(dumper, green, "green");
  const auto odd = NewTile<float>({0, 0, 9, 5}, 0x30001, VB_BITMAPFORMAT_ROWS);
  EXPECT_EQ(Failure([&] { DumpTile(dumper, *odd, "odd"); }),
            "could not map vbTile image info to Orv SampleType/SampleLayout");
  DumpManager::SetDumpEnabled(false);
  EXPECT_EQ(dumper.dumps, (std::vector<std::string>{fmt::format("planes {} 3 0.5", Rect(5, 5, 3, 3)),
                                                    fmt::format("colours {} 3 96", Rect(5, 5, 3, 3)), "green 111"}));
}

}  // namespace
}  // namespace Orv::VeyMirel
