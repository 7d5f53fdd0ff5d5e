/*
 * Makes a full green image from a region of a Bayer or X-Trans mosaic, with the black level taken
 * off. Sites that have green keep it, and the others get an estimate from the nearest greens in
 * their row and column. A table of sites tells the kernels where green stands, and the kernel runs
 * over the whole region in one pass.
 */
#include "Emendo/LensSoftness.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "raw/RepeatedPattern.h"

namespace Orv::LensSoftness {

namespace {

using Pix::F16;

// The mean of the two neighbours that differ less, or of all four.
F16 Estimate(const F16& left, const F16& right, const F16& above, const F16& below) {
  // Averaging along the smaller difference keeps edges sharp: left 100, right 300, above 200 and
  // below 210 give 205.
  const F16 across = Abs(left - right), down = Abs(above - below);
  const F16 rows = left + right, columns = above + below;
  return Select(across > down, columns * 0.5f, Select(down > across, rows * 0.5f, (rows + columns) * 0.25f));
}

// Green stands on every other site.
auto BayerGreen(const SitePattern& isGreen) {
  return [isGreen](const auto& at) {
    return Select(isGreen(at) > 0.f, at(), Estimate(at(-1), at(1), at(0, -1), at(0, 1)));
  };
}

// Green stands in the top left corner of 3 x 3 sites and in the square opposite.
auto XtransGreen(const SitePattern& column) {
  return [column](const auto& at) {
    const auto row = at.row % 3;
    const F16 x = column(at);
    // Only the corner is green in this row. The middle site finds green 1 to the left and 2 to the
    // right, the last one 2 to the left and 1 to the right.
    if (row == 0) {
      const auto isMiddle = x == 1.f;
      return Select(x == 0.f, at(),
                    Estimate(Select(isMiddle, at(-1), at(-2)), Select(isMiddle, at(2), at(1)), at(0, -1), at(0, 1)));
    }
    return Select(x > 0.f, at(), Estimate(at(-1), at(1), at(0, row == 1 ? -1 : -2), at(0, row == 1 ? 2 : 1)));
  };
}

}  // namespace

template <int Variant>
std::shared_ptr<const ORVImageLocal> ExtractGreenChannel(const ORVImage& inputImage, const Rect& imageROI,
                                                         short blackLevel,
                                                         std::variant<BayerLayout, XtransLayout> layout) {
  ORVImage inputValidROI;
  CONDITION(inputImage.GetClippedSubBuffer(&inputValidROI, imageROI));
  const auto source = Pix::Grey<const std::int16_t>(inputValidROI, Rect::FromSize(inputValidROI.GetSize()));
  const auto outputImage = std::make_shared<ORVImageLocal>();
  CONDITION(ORVImage_Create(outputImage.get(), imageROI.GetSize(), Orv::kSampleType16s, Orv::kSampleLayoutY));
  const auto destination = Pix::Grey<std::int16_t>(*outputImage, Rect::FromSize(imageROI.GetSize()));

  const auto extract = [&](const auto& green) {
    // Black is subtracted after the estimate, in 32 bits: with a black level of 512, 600 becomes
    // 88 and 500 becomes 0.
    const auto level = [&](const auto& at) { return Max(Pix::Convert<std::int32_t>(green(at)) - blackLevel, 0); };
    // The margin of 2 is the farthest that the X-Trans estimate reaches; Bayer needs 1.
    Pix::ProcessRegion(Pix::Kernel<F16, {.margin = {2, 2, 2, 2}}>(source, level), destination);
  };
  if (GetCFAType(layout) == kCFATypeBayer) {
    // The pattern only borrows this table, which therefore has to live until extract returns. An
    // odd left or top edge of the region shifts the layout by one site.
    const SiteValues isGreen = ForEachSite([&](int x, int y) {
      return LayoutHelpers::GetRGBChannelAtXY_throws(layout, x + imageROI.GetLeft() % 2, y + imageROI.GetTop() % 2) ==
             kRGBChannelG;
    });
    extract(BayerGreen(SitePattern(isGreen)));
  } else {
    const SiteValues column = ForEachSite([](int x, int) { return x % 3; });
    extract(XtransGreen(SitePattern(column)));
  }
  return outputImage;
}

template EMENDO_API decltype(ExtractGreenChannel<2>) ExtractGreenChannel<2>;

}  // namespace Orv::LensSoftness
