/*
 * Moves the red and blue of a Bayer mosaic into an RGB image of half its size, bending their
 * brightness on the way, and brings them back through the inverse curve. Each block of 2 x 2 sites
 * corresponds to one RGB pixel. Both ways need the same layout, slope and pivot, or the values do
 * not return to where they were. Green takes no part: its plane is filled with 0, and the mosaic
 * keeps its own.
 */
#include "Emendo/LCA.h"

#include "Emendo/CheckedValue.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Run.h"

namespace Orv::LCA {

namespace {

using Pix::F8;
using Block = Pix::Group<F8, 2, 2>;

constexpr float kAbovePole = 1e-6f;  // beyond the pole of a curve, light would turn black

// Where a 2 x 2 block has its red; its blue lies opposite.
struct RedSite {
  // GBRG has G B above R G, so red is at row 1, column 0, and blue at row 0, column 1.
  explicit RedSite(TypeSafe::CheckedEnum<BayerLayout, kBayerBGGR, kBayerGBRG, kBayerGRBG, kBayerRGGB> layout)
      : row(layout == kBayerGBRG || layout == kBayerBGGR), column(layout == kBayerBGGR || layout == kBayerGRBG) {}
  int row, column;
};

}  // namespace

template <int Variant>
void CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws(const ORVImage& inputCFA, BayerLayout layout, float slope,
                                                         float pivot, ORVImage& outputRGB) {
  PRECONDITION(inputCFA.GetSampleLayout() == Orv::kSampleLayoutY && "Requires input cfa image");
  PRECONDITION(outputRGB.GetSampleLayout() == Orv::kSampleLayoutRGB_Planar && "Requires output rgb image");
  PRECONDITION(outputRGB.GetSize() * 2 == inputCFA.GetSize() && "Size of output RGB must be a half of input CFA");
  const RedSite red(layout);
  const auto mosaic = Pix::Grey<const std::int16_t>(inputCFA, Rect::FromSize(inputCFA.GetSize()));
  const auto destination = Pix::Planes<std::int16_t>(outputRGB, Rect::FromSize(outputRGB.GetSize()));

  // The curve has the given slope at 0 and leaves the pivot where it is, so the pivot must not be
  // 0. With slope 0.5 and pivot 1000, bend is 0.0005, and 500 becomes 250 / 0.75, about 333. Slope
  // 1 changes nothing.
  const float bend = (1 - slope) / pivot;
  const auto brighten = [slope, bend](const F8& code) {
    // Only the magnitude enters the divisor, so negative codes mirror positive ones.
    return code * slope / Max(1.f - Abs(code) * bend, kAbovePole);
  };
  const auto colors = Pix::Kernel<F8>(Pix::MakeGroup<2, 2>(mosaic), [red, brighten](const auto& at) {
    const Block sites = at();
    return Pix::RGB<F8>{brighten(sites.v[red.row][red.column]), 0.f, brighten(sites.v[1 - red.row][1 - red.column])};
  });
  Pix::ProcessRegion(colors, destination);
}

template <int Variant>
void UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws(const ORVImage& inputRGB, float slope, float pivot,
                                                         BayerLayout layout, ORVImage& outputCFA) {
  PRECONDITION(inputRGB.GetSampleLayout() == Orv::kSampleLayoutRGB_Planar && "Requires input rgb image");
  PRECONDITION(outputCFA.GetSampleLayout() == Orv::kSampleLayoutY && "Requires output cfa image");
  PRECONDITION(inputRGB.GetSize() * 2 == outputCFA.GetSize() && "Size of input RGB must be a half of output CFA");
  const RedSite red(layout);
  const auto colors = Pix::Planes<const std::int16_t>(inputRGB, Rect::FromSize(inputRGB.GetSize()));
  const Rect all = Rect::FromSize(outputCFA.GetSize());
  // Source and destination are the same buffer. That works because a block depends on no other
  // block of the mosaic.
  const auto mosaic = Pix::MakeGroup<2, 2>(Pix::Grey<const std::int16_t>(outputCFA, all));
  const auto destination = Pix::MakeGroup<2, 2>(Pix::Grey<std::int16_t>(outputCFA, all));

  const float bend = (1 - slope) / pivot;
  // Solves the curve above for its input: 333.3 / (333.3 * 0.0005 + 0.5) gives 500 again.
  const auto darken = [slope, bend](const F8& code) { return code / Max(Abs(code) * bend + slope, kAbovePole); };
  const auto sites = Pix::Kernel<F8>(Pix::Zip(colors, mosaic), [red, darken](const auto& at) {
    const auto [color, block] = at();
    // Whole blocks are written, so the two greens have to be carried over from what was read.
    Block result = block;
    result.v[red.row][red.column] = darken(color[0]);
    result.v[1 - red.row][1 - red.column] = darken(color[2]);
    return result;
  });
  Pix::ProcessRegion(sites, destination);
}

template EMENDO_API decltype(CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>)
    CopyRedAndBlueFromCFAAndApplyBrightnessCurve_throws<2>;
template EMENDO_API decltype(UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>)
    UnapplyBrightnessCurveAndCopyRedAndBlueToCFA_throws<2>;

}  // namespace Orv::LCA
