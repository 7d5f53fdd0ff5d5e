// Writes the test picture, and what each correction makes of it, into a folder.
#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <stdexcept>
#include <vector>

#include "PictureFile.h"
#include "PictureSheet.h"
#include "Pictures.h"
#include "TestPicture.h"

namespace {

struct Entry {
  std::string name, header, content;
  Picture::Correction correction;
};
// The list is created on first use, because pictures in other files register themselves before
// main and in no fixed order among files.
std::vector<Entry>& GetEntries() {
  static std::vector<Entry> entries;
  return entries;
}

void Print(const Entry& entry) {
  std::printf("%-22s  %-19s  %s\n", entry.name.c_str(), entry.header.c_str(), entry.content.c_str());
}

}  // namespace

Picture::Picture(const std::string& name, const std::string& header, const std::string& content,
                 const Correction& correction) {
  GetEntries().push_back({name, header, content, correction});
}

int main(int argc, char** argv) try {
  std::vector<Entry>& entries = GetEntries();
  // Inserted only now, when the others have registered, so that the original comes first.
  entries.insert(entries.begin(), {"original", "", "an evening at a lake, above a test chart",
                                   [](const ORVImage& input, ORVImage& output) { output = input; }});
  entries.push_back({"before-and-after", "", "five of them side by side, as README.md shows them",
                     [&](const ORVImage& input, ORVImage& output) {
                       output = MakePictureSheet([&](const std::string& name) {
                         ORVImage picture = MakeColour(input.GetValidRect());
                         // Computes the picture afresh from the same input, so the sheet doesn't
                         // depend on which pictures were asked for. The name must be in the list.
                         std::ranges::find(entries, name, &Entry::name)->correction(input, picture);
                         return picture;
                       });
                     }});

  const std::string folder = argc > 1 ? argv[1] : "pictures";
  // Without arguments, both ends are argv + 1 and the list stays empty, which means all pictures.
  // With a folder and two names, it holds these two.
  const std::vector<std::string> wanted(argv + std::min(argc, 2), argv + argc);
  // Whatever starts with a dash prints the list, but only --help counts as success.
  if (folder.starts_with('-')) {
    std::puts("EmendoExample [folder [picture ...]] writes these pictures, or those named, as PNG files:\n");
    for (const Entry& entry : entries) Print(entry);
    return folder == "--help" ? 0 : 1;
  }
  // Checks all names before the folder is created, so a misspelt one leaves nothing behind.
  for (const std::string& name : wanted)
    if (std::ranges::find(entries, name, &Entry::name) == entries.end())
      throw std::runtime_error("No picture is called " + name);

  std::filesystem::create_directories(folder);
  std::printf("In %s:\n\n", std::filesystem::absolute(folder).c_str());
  // RemoveBoat mirrors about a fixed column, so its patch depends on this width.
  const ORVImage original = MakeTestPicture({1200, 800});
  for (const Entry& entry : entries) {
    if (!wanted.empty() && std::ranges::find(wanted, entry.name) == wanted.end()) continue;
    // Each correction gets a new output and the untouched original, so none builds on another.
    ORVImage output = MakeColour(original.GetValidRect());
    entry.correction(original, output);
    WritePicture(std::filesystem::path(folder) / (entry.name + ".png"), output);
    Print(entry);
  }
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
