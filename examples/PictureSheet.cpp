#include "PictureSheet.h"

#include <cmath>

#include "Host.h"

namespace {

struct Pair {
  std::string before, after;
  int left, top;  // of the part that is shown
};
const Pair kPairs[] = {{"raw", "raw-developed", 10, 45},
                       {"backlit", "backlit-opened", 580, 45},
                       {"hazy", "hazy-cleared", 223, 45},
                       {"original", "boat-removed", 440, 45},
                       {"original", "small-host", 10, 45}};
constexpr int kReduction = 3, kWidth = 160, kHeight = 200, kGap = 6, kSeam = 2;

// The mean of the pixels that become one, in 64 steps: with all 256, the file would be twice as large.
short Reduce(const ORVImage& picture, int left, int top, int channel) {
  int sum = 0;
  for (int y = 0; y < kReduction; ++y)
    for (int x = 0; x < kReduction; ++x) sum += At<short>(picture, left + x, top + y, channel);
  return short(std::lround(sum / (kReduction * kReduction) * 63 / 32767.) * 32767 / 63);
}

}  // namespace

ORVImage MakePictureSheet(const std::function<ORVImage(const std::string& name)>& make) {
  const int columns = int(std::size(kPairs));
  ORVImage sheet = MakeColour({0, 0, columns * (kWidth + kGap) - kGap, 2 * kHeight + kSeam});
  Fill(sheet, [](int, int, int) { return 16384; });  // gaps that can be seen on white and on black
  for (int column = 0; column < columns; ++column)
    for (const bool isAfter : {false, true}) {
      const Pair& pair = kPairs[column];
      const ORVImage picture = make(isAfter ? pair.after : pair.before);
      for (int channel = 0; channel < 3; ++channel)
        for (int y = 0; y < kHeight; ++y)
          for (int x = 0; x < kWidth; ++x)
            At<short>(sheet, column * (kWidth + kGap) + x, isAfter * (kHeight + kSeam) + y, channel) =
                Reduce(picture, pair.left + x * kReduction, pair.top + y * kReduction, channel);
    }
  return sheet;
}
