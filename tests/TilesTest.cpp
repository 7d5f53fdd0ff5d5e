/*
 * Registers a test for each TiledTest object, which corrects a painted picture once as a whole and
 * then in tiles of three sizes, and compares the bits of both results. The constructor only stores
 * the work in a closure; painting and correcting wait until the test runs.
 */
#include "Tiles.h"

#include <gtest/gtest.h>

#include <cstring>

#include "Images.h"

namespace {

// Starts at a negative x and an odd width of tiles does not divide it, so tiles begin at uneven
// places.
constexpr Orv::Rect kPicture(-13, 6, 150, 83);

// Shadows, lights, colours and edges, noise and some negative codes.
ORVImage Paint(Orv::SampleType type, Orv::SampleLayout layout) {
  ORVImage picture = MakeImage(kPicture, type, layout);
  Fill(picture, [type](int x, int y, int channel) {
    // The remainder keeps the sign of its dividend, so the noise can be negative where x is.
    const int noise = (x * 7919 + y * 6007 + channel * 104729) % 1500;
    const int light = (x / 40 + y / 30) % 2 * 9000 + (x * (200 - 40 * channel) + y * 90) % 24000;
    const int code = std::min(light + noise - 700, 32767);
    switch (type) {
      case Orv::kSampleType8u:
        return std::clamp(code / 128.f, 0.f, 255.f);
      case Orv::kSampleType16u:
        return float(std::clamp(code * 2, 0, 65535));
      case Orv::kSampleType32f:
        return float(code) / 32767;
      default:
        return float(std::min(code, 32767));
    }
  });
  return picture;
}

}  // namespace

TiledTest::TiledTest(const std::string& name, Orv::SampleType inputType, Orv::SampleLayout inputLayout,
                     Orv::SampleType outputType, Orv::SampleLayout outputLayout, const Correction& correction) {
  class Test : public testing::Test {
   public:
    explicit Test(std::function<void()> body) : body_(std::move(body)) {}
    void TestBody() override { body_(); }

   private:
    std::function<void()> body_;
  };
  // Captures by value, since the constructor's arguments are gone when the test runs.
  const auto body = [=] {
    const ORVImage input = Paint(inputType, inputLayout);
    ORVImage whole = MakeImage(kPicture, outputType, outputLayout);
    correction(input, kPicture, whole);
    for (const Orv::Size size : {Orv::Size(37, 29), Orv::Size(16, 83), Orv::Size(150, 1)}) {
      ORVImage tiled = MakeImage(kPicture, outputType, outputLayout);
      for (int top = kPicture.GetTop(); top <= kPicture.GetBottom(); top += size.GetHeight())
        for (int left = kPicture.GetLeft(); left <= kPicture.GetRight(); left += size.GetWidth()) {
          Orv::Rect rect(left, top, size.GetWidth(), size.GetHeight());
          // Tiles of 37 columns leave 2 of the 150 for the last one, which would otherwise reach
          // beyond the picture.
          rect.Clip(kPicture);
          correction(input, rect, tiled);
        }
      ForEachSample(tiled, [&]<class T>(const T& sample, int x, int y, int channel) {
        const T& expected = At<T>(whole, x, y, channel);
        // Bits rather than ==, which would take 0 and -0 for equal and a NaN for different from
        // itself.
        if (std::memcmp(&sample, &expected, sizeof(T)) != 0)
          ADD_FAILURE() << "at " << x << " " << y << ", channel " << channel << ": " << +expected << ", but " << +sample
                        << " in tiles of " << size.GetWidth() << " x " << size.GetHeight();
      });
    }
  };
  testing::RegisterTest("Tiles", name.c_str(), nullptr, nullptr, __FILE__, __LINE__,
                        [body]() -> testing::Test* { return new Test(body); });
}
