// Writes the test picture, and what each correction makes of it, into a folder.
#include <cstdio>
#include <exception>
#include <filesystem>
#include <vector>

#include "PictureFile.h"
#include "Pictures.h"
#include "TestPicture.h"

namespace {

struct Entry {
  std::string name;
  Picture::Correction correction;
};
std::vector<Entry>& GetEntries() {
  static std::vector<Entry> entries;
  return entries;
}

}  // namespace

Picture::Picture(const std::string& name, Correction correction) { GetEntries().push_back({name, correction}); }

// Without names, all pictures are written.
int main(int argc, char** argv) try {
  const std::filesystem::path folder = std::filesystem::absolute(argc > 1 ? argv[1] : "pictures");
  const std::vector<std::string> wanted(argv + std::min(argc, 2), argv + argc);
  std::filesystem::create_directories(folder);
  const auto write = [&](const std::string& name, const ORVImage& picture) {
    WritePicture(folder / (name + ".png"), picture);
    std::printf("%s\n", (folder / (name + ".png")).c_str());
  };

  const ORVImage original = MakeTestPicture({1200, 800});
  write("original", original);
  for (const auto& [name, correction] : GetEntries()) {
    if (!wanted.empty() && std::ranges::find(wanted, name) == wanted.end()) continue;
    ORVImage output = MakeColour(original.GetValidRect());
    correction(original, output);
    write(name, output);
  }
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
