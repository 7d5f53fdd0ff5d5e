// Writes the test picture, and what each correction makes of it, into a folder.
#include <cstdio>
#include <exception>
#include <filesystem>

#include "Emendo/BlurCorAPI.h"
#include "OrvFramework/PixelData.h"
#include "PictureFile.h"
#include "TestPicture.h"

namespace {

// One plane as a grey image of the same samples.
ORVImage Plane(ORVImage image, int index) {
  void* samples = image.GetChannelBufferAddress(index);
  Orv::PixelData plane(Orv::NoOwnerShipTag(), &samples, 1, image.GetSampleType(), Orv::kSampleLayoutY, image.GetWidth(),
                       image.GetHeight(), image.GetRowByteSize());
  return Orv::WrapPixelDataInORVImage(plane);
}

void Sharpen(const ORVImage& input, ORVImage& output) {
  for (int i = 0; i < 3; ++i) {
    ORVImage sharpened = Plane(output, i);
    Orv::BlurCorAPI::ApplySharpen_throws<2>(Plane(input, i), input.GetValidRect(), {.radius = 2, .amount = 1.5f},
                                            input.GetValidRect(), sharpened);
  }
}

// Add a correction here, and its picture appears.
constexpr struct {
  const char* name;
  void (*apply)(const ORVImage& input, ORVImage& output);
} kCorrections[] = {
    {"sharpened", Sharpen},
};

}  // namespace

int main(int argc, char** argv) try {
  const std::filesystem::path folder = std::filesystem::absolute(argc > 1 ? argv[1] : "pictures");
  std::filesystem::create_directories(folder);
  const auto write = [&](const std::string& name, const ORVImage& picture) {
    WritePicture(folder / (name + ".png"), picture);
    std::printf("%s\n", (folder / (name + ".png")).c_str());
  };

  const ORVImage original = MakeTestPicture({1200, 800});
  write("original", original);
  for (const auto& [name, apply] : kCorrections) {
    ORVImage output;
    if (!ORVImage_Create(&output, &original)) throw std::runtime_error("No memory for the result");
    apply(original, output);
    write(name, output);
  }
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
