/*
 * Estimates the colour of haze from the pixels where the dark channel is brightest. A first pass
 * over the picture counts the dark channel's values to find the level of the top hundredth; a
 * second sums the colours above that level by their brightness. The mean colour around the median
 * brightness, scaled so that white is 1, is the air light. Both passes skip pixels with a nearly
 * saturated channel.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "Emendo/HazeRemoval.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"

namespace Orv::HazeRemoval {

namespace {

// Also the last index of both tables.
constexpr int kBrightestCode = 32767;
constexpr int kLastUnsaturatedCode = 32638;

// The pixels of one brightness.
struct ColorSum {
  double r = 0, g = 0, b = 0;
  // Not an integer, since weighted pixels count in part.
  double count = 0;
};

// The dark channel's value that a hundredth of all pixels reach. The count of 0 does not matter.
int FindBrightLevel(const std::vector<std::int64_t>& counts, std::int64_t pixels) {
  // A hundredth of the whole picture, skipped pixels included, but at least one pixel: 50 pixels
  // still want 1.
  const auto wanted = std::max<std::int64_t>(1, std::int64_t(float(pixels) / 100.f));
  std::int64_t sum = 0;
  for (int level = kBrightestCode; level > 0; --level)
    if ((sum += counts[level]) >= wanted) return level;
  // Too few were counted, so the second pass takes every unsaturated pixel whose dark value isn't
  // negative.
  return 0;
}

int FindMedianBrightness(const std::vector<ColorSum>& colors) {
  double total = 0, sum = 0;
  for (const ColorSum& some : colors) total += some.count;
  // Searched from the top, so half of the pixels must be exceeded: of two brightnesses with two
  // pixels each, the darker one is returned. Without pixels the result is 0.
  for (int brightness = kBrightestCode; brightness > 0; --brightness)
    if (2 * (sum += colors[brightness].count) > total) return brightness;
  return 0;
}

// The sum of the colours at a brightness. Where they are few, brighter ones count too, the less the further away.
ColorSum SumAround(const std::vector<ColorSum>& colors, int median) {
  constexpr double kEnough = 20;
  if (colors[median].count > kEnough) return colors[median];
  ColorSum sum;
  for (int brightness = median; brightness <= kBrightestCode && sum.count <= kEnough; ++brightness) {
    const ColorSum& some = colors[brightness];
    // 1 at the median, falling to 0 at the brightest code. The divisor is never 0, because a mean
    // of unsaturated channels stays below that code.
    const float weight = float(brightness - kBrightestCode) / float(median - kBrightestCode);
    sum.r += weight * some.r;
    sum.g += weight * some.g;
    sum.b += weight * some.b;
    sum.count += float(some.count) * weight;
  }
  return sum;
}

}  // namespace

template <int Variant>
std::array<float, 3> Details::GetAirLightWhereDarkChannelIsBright(const ORVImage& image, const ORVImage& darkChannel) {
  const auto picture = Pix::Planes<const std::int16_t>(image, Rect::FromSize(image.GetSize()));
  const auto darkest = Pix::Grey<const std::int16_t>(darkChannel, Rect::FromSize(darkChannel.GetSize()));
  PRECONDITION(darkChannel.GetSize() == image.GetSize() && " bad dark channel size");
  const Pix::Region all = Pix::ToRegion(image.GetValidRect());
  // Calls a function for the unsaturated pixels that the dark channel shows at least this bright.
  const auto forEachPixel = [&](int brightness, auto function) {
    const auto sink = Pix::Sink<std::int16_t>(all, [&](const auto& at) {
      const auto [color, dark] = at();
      const auto [r, g, b] = color;
      if (dark >= brightness && std::max({r, g, b}) <= kLastUnsaturatedCode) function(dark, r, g, b);
    });
    Pix::ProcessRegion(Pix::Zip(picture, darkest), sink);
  };

  std::vector<std::int64_t> counts(kBrightestCode + 1);
  // The limit of 0 also keeps negative codes from becoming an index.
  forEachPixel(0, [&](int dark, int, int, int) { ++counts[dark]; });
  const int bright = FindBrightLevel(counts, std::int64_t(image.GetWidth()) * image.GetHeight());

  std::vector<ColorSum> colors(kBrightestCode + 1);
  forEachPixel(bright, [&](int, int r, int g, int b) {
    ColorSum& same = colors[std::max(0, int(std::nearbyint(float(r + g + b) / 3.f)))];
    same.r += r;
    same.g += g;
    same.b += b;
    ++same.count;
  });

  const ColorSum sum = SumAround(colors, FindMedianBrightness(colors));
  // Without a usable pixel the air light is white, and dividing by it changes nothing.
  if (sum.count == 0) return {1, 1, 1};
  // At least one code, since the air light is divided by later.
  const auto level = [&sum](double channel) { return std::max(1.f, float(channel / sum.count)) * kPerCode; };
  return {level(sum.r), level(sum.g), level(sum.b)};
}

template EMENDO_API decltype(Details::GetAirLightWhereDarkChannelIsBright<2>)
    Details::GetAirLightWhereDarkChannelIsBright<2>;

}  // namespace Orv::HazeRemoval
