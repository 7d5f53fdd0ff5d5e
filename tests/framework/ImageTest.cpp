/*
 * Tests which samples an image holds, who owns their memory and which requests are refused. Number
 * writes a code made of plane, row and column into 16-bit samples, and At finds them again from
 * addresses and byte steps, so a misplaced sample shows as a wrong number. Several tests release
 * large images first, because their memory is kept and handed on to later ones.
 */
#include "OrvFramework/Image.h"

#include <gtest/gtest.h>

#include <atomic>
#include <climits>
#include <cstdint>
#include <ostream>
#include <thread>

#include "Allocated.h"
#include "Images.h"
#include "OrvFramework/PixelData.h"
#include "OrvFramework/TileImage.h"

namespace Orv {
namespace {

std::int16_t& At(ORVBuffer& image, int plane, int x, int y) {
  // The address belongs to pixel (0, 0), from which x and y may be negative. The products are
  // taken in 64 bits, as rows far down could exceed an int.
  auto* origin = static_cast<std::byte*>(image.GetChannelBufferAddress(plane));
  return *reinterpret_cast<std::int16_t*>(origin + std::int64_t{y} * image.GetRowByteSize() +
                                          std::int64_t{x} * image.GetPixelByteSize());
}

// Every sample of the rect gets a value of its own.
void Number(ORVBuffer& image, const Rect& rect) {
  for (int plane = 0; plane < static_cast<int>(image.GetNbChannels()); ++plane) {
    for (int y = rect.GetTop(); y <= rect.GetBottom(); ++y) {
      for (int x = rect.GetLeft(); x <= rect.GetRight(); ++x) {
        // Plane 2 at x = 10, y = 20 gets 22010. Codes beyond 16 bits wrap around in the cast.
        At(image, plane, x, y) = static_cast<std::int16_t>(10000 * plane + 100 * y + x);
      }
    }
  }
}

TEST(Image, MemoryCoversSizeAndValidRect) {
  for (const Rect& valid :
       {Rect(0, 0, 20, 10), Rect(-5, -3, 7, 6), Rect(15, 8, 30, 30), Rect(50, 40, 5, 5), Rect(90, 10, 50, 5)}) {
    SCOPED_TRACE(testing::PrintToString(valid));
    ORVImage image;
    ASSERT_TRUE(ORVImage_Create(&image, 20, 10, kSampleType16s, kSampleLayoutRGB_Planar, &valid));
    EXPECT_EQ(image.GetValidRect(), valid);
    Number(image, valid);
    // Written after the valid rect, so that pixels sharing memory by mistake would spoil a corner
    // checked below. The rect at (50, 40) lies wholly outside the size.
    Number(image, Rect(0, 0, 20, 10));
    for (int plane = 0; plane < 3; ++plane) {
      for (const VecBase2D_T<int, Details::PointTag>& corner : {valid.GetBottomRightPoint(),
                                                                {valid.GetRight(), valid.GetTop()},
                                                                {valid.GetLeft(), valid.GetTop()},
                                                                {0, 0},
                                                                {19, 9}}) {
        EXPECT_EQ(At(image, plane, corner.x, corner.y), 10000 * plane + 100 * corner.y + corner.x);
      }
    }
  }
}

TEST(Image, LocalOnesHoldTheValidRectAlone) {
  const Rect valid(1 << 20, 1 << 20, 30, 5);  // of a picture that would not fit into memory
  ORVImageLocal image;
  ASSERT_TRUE(ORVImage_Create(&image, Size(INT_MAX, INT_MAX), kSampleType16s, kSampleLayoutRGB_Planar, &valid));
  EXPECT_EQ(image.GetSize(), Size(INT_MAX, INT_MAX));
  EXPECT_EQ(image.GetValidRect(), valid);
  Number(image, valid);
  // 101 * (1 << 20) is a multiple of 65536, so the cast leaves 20000.
  EXPECT_EQ(At(image, 2, valid.GetLeft(), valid.GetTop()), std::int16_t(20000 + 101 * (1 << 20)));
  EXPECT_TRUE(ClearPixelData(*image.GetSubPixelData(valid)));
  // The view of the full size reaches beyond the memory and has to be refused, not written.
  EXPECT_FALSE(ClearPixelData(*image.GetPixelData()));

  const Rect corner(0, 0, 30, 5);  // views that start in memory may end beyond it
  ASSERT_TRUE(ORVImage_Create(&image, Size(100, 100), kSampleType16s, kSampleLayoutY, &corner));
  EXPECT_FALSE(ClearPixelData(*image.GetPixelData()));
  // The first view ends with column 29, the last in memory; the second, cut from it, is 21 wide
  // and ends one further. The limit has to pass from view to view.
  EXPECT_FALSE(ClearPixelData(*image.GetSubPixelData({10, 0, 20, 5})->GetSubBuffer({0, 0, 21, 5})));
  EXPECT_FALSE(ORVImage_Create(&image, Size(-1, 5), kSampleType16s, kSampleLayoutY, &corner));
}

// Large images take over the memory of others.
TEST(Image, StartsWithZeros) {
  const Rect valid(-3, 5, 700, 400);
  for (const Rect* rect : {&valid, &valid, static_cast<const Rect*>(nullptr), static_cast<const Rect*>(nullptr)}) {
    ORVImage image;
    ASSERT_TRUE(ORVImage_Create(&image, 700, 500, kSampleType16s, kSampleLayoutRGB_Planar, rect));
    bool isZero = true;
    // The 7 stays behind in the memory when the image ends, so the next one of the same size would
    // show it if it weren't cleared.
    ForEachSample(image, [&](auto& sample, int, int, int) { isZero &= sample == 0, sample = 7; });
    EXPECT_TRUE(isZero);
  }
}

// Else it would keep the addresses of samples that belong to somebody else by then.
TEST(Image, KeepsItsSamplesWhenMoved) {
  ORVImage image;
  ASSERT_TRUE(ORVImage_Create(&image, 1000, 600, kSampleType16s, kSampleLayoutY));
  At(image, 0, 3, 2) = 7;
  {
    // Ends at once and lets go of what it holds. The samples must survive that, as the image moved
    // from is still used below.
    const ORVImage moved = std::move(image);
  }
  ORVImage next;  // large images take over the memory of others
  ASSERT_TRUE(ORVImage_Create(&next, 1000, 600, kSampleType16s, kSampleLayoutY));
  EXPECT_NE(image.GetChannelBufferAddress(0), next.GetChannelBufferAddress(0));
  EXPECT_EQ(At(image, 0, 3, 2), 7);
}

TEST(Image, SharesItsMemoryWithNoOther) {
  std::atomic<int> shared = 0;
  {
    // The threads join at the end of this block, before the count is read.
    std::vector<std::jthread> threads;
    for (std::int16_t number = 1; number <= 4; ++number)
      threads.emplace_back([&shared, number] {
        for (int i = 0; i < 1000; ++i) {
          ORVImage image;
          ORVImage_Create(&image, 1000, 600, kSampleType16s, kSampleLayoutY);
          At(image, 0, 3, 2) = number;
          // Lets another thread write between this one's writing and reading, where shared memory
          // would show.
          std::this_thread::yield();
          shared += At(image, 0, 3, 2) != number;
        }
      });
  }
  EXPECT_EQ(shared, 0);
}

// What images let go is kept for others, but not if these find no other memory.
TEST(Image, MakesRoomForTheNextOne) {
  ORVImage image;
  ASSERT_TRUE(ORVImage_Create(&image, 8000, 8000, kSampleType16s, kSampleLayoutY));
  image = {};
  // Made only after the first image, which needs fresh memory. That one released 8000 * 8000 * 2 =
  // 128000000 bytes, more than the 112000000 asked for next.
  const EndOfMemory end;
  EXPECT_TRUE(ORVImage_Create(&image, 8000, 7000, kSampleType16s, kSampleLayoutY));
}

// ... and larger pictures than that leave it alone.
TEST(Image, TakesOverMemoryAfterAHugeOne) {
  ORVImage image;
  // The first takes 96000000 bytes, the second 320000000. Letting go of the second must not push
  // out the memory of the first, which the last image needs.
  for (const int width : {6000, 20000}) {
    ASSERT_TRUE(ORVImage_Create(&image, width, 8000, kSampleType16s, kSampleLayoutY));
    image = {};
  }
  const EndOfMemory end;
  EXPECT_TRUE(ORVImage_Create(&image, 6000, 8000, kSampleType16s, kSampleLayoutY));
}

TEST(Image, DescribesItsLayout) {
  struct Case {
    int layout;
    unsigned planes;
    int interlaced;
  };
  for (const Case& c : {Case{1, 1, 1}, {2, 2, 1}, {3, 3, 1}, {7, 4, 1}, {8, 1, 2}, {9, 1, 3}, {10, 1, 3}, {15, 1, 4}}) {
    ORVImage image;
    ASSERT_TRUE(ORVImage_Create(&image, 5, 4, kSampleType32f, SampleLayout{c.layout}));
    // Planes are counted here, not colours: layout 9 has a single one, whose pixels take 3 * 4 =
    // 12 bytes.
    EXPECT_EQ(image.GetNbChannels(), c.planes);
    EXPECT_EQ(image.GetNbInterlacingChannels(), c.interlaced);
    EXPECT_EQ(image.GetPixelByteSize(), 4 * c.interlaced);
    EXPECT_TRUE(image.GetChannelBufferAddress(c.planes - 1));
    EXPECT_FALSE(image.GetChannelBufferAddress(c.planes));
  }
}

TEST(Image, FailedCreationLeavesTheImageAlone) {
  ORVImage image;
  EXPECT_EQ(image.GetNbChannels(), 0u);
  ASSERT_TRUE(ORVImage_Create(&image, 3, 2, kSampleType8u, kSampleLayoutY));
  const void* samples = image.GetChannelBufferAddress(0);

  EXPECT_FALSE(ORVImage_Create(&image, -1, 2, kSampleType8u, kSampleLayoutY));
  EXPECT_FALSE(ORVImage_Create(&image, 3, -1, kSampleType8u, kSampleLayoutY));
  EXPECT_FALSE(ORVImage_Create(&image, 3, 2, SampleType{4}, kSampleLayoutY));
  EXPECT_FALSE(ORVImage_Create(&image, 3, 2, kSampleType8u, SampleLayout{0}));
  EXPECT_FALSE(ORVImage_Create(&image, 3, 2, kSampleType8u, SampleLayout{16}));
  // Here a row would take 2147483648 bytes, one more than an int holds. In the next call a row of
  // 1073741822 bytes fits, but all rows of four planes come to nearly 2 to the power of 63.
  EXPECT_FALSE(ORVImage_Create(&image, INT_MAX / 4 + 1, 1, kSampleType32f, kSampleLayoutY));
  EXPECT_FALSE(ORVImage_Create(&image, INT_MAX / 4, INT_MAX, kSampleType16s, kSampleLayoutCMYK_Planar));
  const ORVImage empty;
  EXPECT_FALSE(ORVImage_Create(&image, &empty));

  EXPECT_EQ(image.GetChannelBufferAddress(0), samples);
  EXPECT_EQ(image.GetSize(), Size(3, 2));
  // A width of 0 is allowed, unlike a negative one.
  EXPECT_TRUE(ORVImage_Create(&image, 0, 5, kSampleType8u, kSampleLayoutY));
}

TEST(Image, SubBufferHasItsOwnFrame) {
  ORVImage image;
  ASSERT_TRUE(ORVImage_Create(&image, 40, 30, kSampleType16s, kSampleLayoutRGB_Planar));
  Number(image, image.GetValidRect());

  ORVImage part;
  ASSERT_TRUE(image.GetClippedSubBuffer(&part, Rect(10, 20, 100, 5)));
  EXPECT_EQ(part.GetValidRect(), Rect(0, 0, 30, 5));
  EXPECT_EQ(At(part, 2, 0, 0), 22010);
  // Source and target are the same image. The rect counts from the part's own corner, so its
  // origin is now (11, 22) of the whole, and (2, 2) of plane 1 is 10000 + 2400 + 13.
  ASSERT_TRUE(part.GetClippedSubBuffer(&part, Rect(1, 2, 3, 100)));
  EXPECT_EQ(part.GetValidRect(), Rect(0, 0, 3, 3));
  EXPECT_EQ(At(part, 1, 2, 2), 12413);

  // A rect may hang over on the right and below, where it is clipped, but it has to start inside
  // and have pixels.
  for (const Rect& outside : {Rect(-1, 0, 5, 5), Rect(0, -1, 5, 5), Rect(40, 0, 5, 5), Rect(0, 0, 0, 5)}) {
    EXPECT_FALSE(image.GetClippedSubBuffer(&part, outside));
  }
}

TEST(PixelData, FillsOnlyItsSamples) {
  // Each row has four pixels of two bytes and two bytes of padding. Columns 1 and 2 of the part
  // are bytes 2 to 5; the rest has to stay 0, and 300 is cut to 255.
  std::uint8_t memory[4][10] = {};
  void* plane = &memory[0][0];
  PixelData data(NoOwnerShipTag(), &plane, 1, kSampleType8u, SampleLayout{8}, 4, 4, 10);
  std::unique_ptr<PixelData> part = data.GetSubBuffer(Rect(1, 1, 2, 2));
  EXPECT_TRUE(FillPixelData(*part, 300.0f));
  for (int y = 0; y < 4; ++y) {
    for (int x = 0; x < 10; ++x) {
      EXPECT_EQ(memory[y][x], y >= 1 && y <= 2 && x >= 2 && x <= 5 ? 255 : 0) << x << ", " << y;
    }
  }
  EXPECT_FALSE(CheckPixelDataValidAndSameSizes(data, *part));
  EXPECT_TRUE(CheckPixelDataValidAndSameSizes(*part, *data.GetSubBuffer(Rect(2, 2, 2, 2))));
}

TEST(TileImage, PastesTheValidPartOfThePatch) {
  ORVImage image, source;
  const Rect valid(4, 2, 10, 10);
  ASSERT_TRUE(ORVImage_Create(&image, 10, 8, kSampleType16s, kSampleLayoutY));
  ASSERT_TRUE(ORVImage_Create(&source, 10, 8, kSampleType16s, kSampleLayoutY, &valid));
  Number(source, valid);

  ORVTileImage tiles(image);
  // Column 10 lies outside the image, so the whole paste is refused and nothing is written.
  EXPECT_FALSE(tiles.PasteSubImageSync(GetImageToolsInstance(), Rect(3, 1, 8, 4), source));
  EXPECT_EQ(At(image, 0, 5, 3), 0);
  EXPECT_TRUE(tiles.PasteSubImageSync(GetImageToolsInstance(), Rect(3, 1, 3, 3), source));
  // What the rect, columns 3 to 5 and rows 1 to 3, shares with the valid part of the source.
  const Rect pasted(4, 2, 2, 2);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 10; ++x) EXPECT_EQ(At(image, 0, x, y), pasted.Includes(Rect(x, y, 1, 1)) ? 100 * y + x : 0);
  }
}

}  // namespace
}  // namespace Orv
