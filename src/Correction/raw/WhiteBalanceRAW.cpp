/*
 * Applies the white balance to linear RGB codes and, on request, rebuilds highlights in which
 * channels may have clipped. For each batch the codes are brightened until the input's white level
 * reaches full white, then balanced with scales that a gain map may vary over the picture. Bright
 * pixels are first estimated anew from the hue around them. The result is brought back to the
 * input's white level at the end. A simpler entry point only multiplies by fixed scales and caps
 * the result.
 */
#include "Emendo/WhiteBalanceRAW.h"

#include <optional>

#include "pix/Images.h"
#include "pix/Run.h"
#include "raw/GainSampler.h"
#include "raw/SurroundingHues.h"

namespace Orv::WhiteBalanceRAW {

namespace {

Color ToColor(const std::array<float, 3>& scales) { return {scales[0], scales[1], scales[2]}; }

// The scales of the white balance at each pixel: a gain map corrects those of red and blue.
class Scales {
 public:
  // Without a map the samplers stay empty, and the same scales then hold for every pixel.
  Scales(const std::array<float, 3>& scales, const GainMap* map, int scaleLevel) : scales_(scales) {
    if (!map) return;
    float gain;
    // Reads one gain as a trial, so that a map which cannot be interpolated throws here, before
    // the samplers are made and any pixel is processed.
    if (!map->InterpolateGainMap(0, 0, 2, &gain, 1)) throw std::runtime_error("VIRU InterpolateGainMap failed");
    red_.emplace(*map, 0);
    blue_.emplace(*map, 2);
    // Pixels of a reduced picture lie 2^scaleLevel apart in the map's coordinates. At level 2,
    // with an offset of 100 and a covered area that starts at 20, column 10 leads to 10 * 4 + 80 =
    // 120.
    step_ = float(1 << scaleLevel);
    // Subtracts in 64 bits, since the difference of two ints may not fit into one.
    left_ = float(std::int64_t{map->offset.x} - map->coveredArea.GetLeft());
    top_ = float(std::int64_t{map->offset.y} - map->coveredArea.GetTop());
  }
  template <class At>
  Color operator()(const At& at) const {
    if (!red_) return ToColor(scales_);
    const F16 x = at.x() * step_ + left_;
    const float y = float(at.row) * step_ + top_;
    // Green keeps its plain scale, so the map shifts only red and blue against it.
    return {scales_[0] * (*red_)(x, y), scales_[1], scales_[2] * (*blue_)(x, y)};
  }

 private:
  std::array<float, 3> scales_;
  std::optional<GainSampler> red_, blue_;
  float step_ = 1, left_ = 0, top_ = 0;
};

}  // namespace

template <int Variant>
void ApplyScaleAndClamp_throws(const ORVImage& input, const Rect& rect, const std::array<float, 3>& scales,
                               float clampLevel, ORVImage& output) {
  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);
  const auto scaled = Pix::Kernel<F16>(source, [=](const auto& at) {
    // Caps each channel by itself, so a colour may change its hue where only some channels reach
    // the level.
    return PerChannel(at() * ToColor(scales), [clampLevel](const F16& code) { return Min(code, clampLevel); });
  });
  Pix::ProcessRegion(scaled, destination);
}

template <int Variant>
void RecoverHighlightsAndApplyWBScales_LinearRGB_throws(
    const ORVImage& input, int scaleLevel, const Rect& inOutROI, float wbScaleR, float wbScaleG, float wbScaleB,
    float whiteLevel, bool recoverHighlights, const HueMapParameters& hueMapParams, const HlrLUTParameters& distanceLut,
    const HlrLUTParameters& confidenceLut, const HlrLUTParameters& agreementLut, const GainMap* gainMap,
    bool applyInputScales, const std::array<float, 3>& inputScales, ORVImage& output) {
  PRECONDITION(input.GetSize() == output.GetSize() && "Input and Output Dimension Mismatch");
  // Levels up to 30 keep 1 << scaleLevel within an int.
  PRECONDITION(scaleLevel >= 0 && scaleLevel <= 30 && "Invalid scale level");
  const float brighten = kWhite<> / whiteLevel, darken = 1 / brighten;
  if (recoverHighlights) {
    // Has to come before the next check, which divides by this size.
    PRECONDITION(hueMapParams.samplingSize >= 1 && "Invalid Hue Map Subsampling");
    // The cell of the bottom right corner must exist: x = 4000 with a sampling size of 16 leads to
    // cell 250, so the map needs at least 251 columns.
    CONDITION((inOutROI.GetBottomRightPoint().x / hueMapParams.samplingSize < hueMapParams.size.GetWidth() &&
               inOutROI.GetBottomRightPoint().y / hueMapParams.samplingSize < hueMapParams.size.GetHeight()) &&
              "Hue Map is too small");
    // Counts in 64 bits, as the product of two ints may overflow. Every plane must hold that many
    // entries before the hues read them.
    const std::int64_t cells = std::int64_t{hueMapParams.size.GetWidth()} * hueMapParams.size.GetHeight();
    for (const Lut* plane : {&hueMapParams.lutR, &hueMapParams.lutG, &hueMapParams.lutB})
      PRECONDITION(plane->Size() >= cells && "Hue Map lacks cells");
  }
  const auto picture = Pix::Planes<const std::int16_t>(input, inOutROI);
  const auto destination = Pix::Planes<std::int16_t>(output, inOutROI);
  std::optional<SurroundingHues> hues;
  // Built only after the checks above, since the constructor takes in cells of the map. Without
  // recovery it stays empty, and `balance` takes this as the sign to skip the estimate.
  if (recoverHighlights)
    hues.emplace(hueMapParams, distanceLut, confidenceLut, agreementLut, scaleLevel, inOutROI, brighten);
  const Scales scalesAt({wbScaleR, wbScaleG, wbScaleB}, gainMap, scaleLevel);

  const auto balance = [&](const Color& color, const auto& at) {
    // A shortcut for batches that are white throughout; one other pixel sends the whole batch on.
    if (All(Lowest(color) >= kWhite<>)) return color;  // white stays white
    const Color scales = scalesAt(at);
    const auto mayBeClipped = Highest(color) > kBright * whiteLevel;
    Color balanced;
    // Skipped only if every pixel of the batch takes the estimate below. `balanced` is then not
    // set yet, but Select replaces all of it.
    if (!hues || !All(mayBeClipped)) balanced = Balance(color, scales);
    if (hues && Any(mayBeClipped)) {
      // The hue search is costly, so it runs only if some pixel of the batch needs it. Select
      // keeps the plain balance for the others.
      const Color hue = (*hues)(color, scales, at.column, at.row), ratios = Ratios(hue);
      balanced = Select(mayBeClipped, Balance(EstimateFromOthers(color, hue, ratios), ratios, scales), balanced);
    }
    return balanced;
  };
  const auto correct = [&](const auto& at) {
    Color codes = at();
    // These scales act on the input's own codes, before these are brightened to full white.
    if (applyInputScales) codes = PerChannel(Clamp(codes * ToColor(inputScales), 0.f, kWhite<>), Nearest);
    const Color balanced = balance(Clamp(brighten * codes, 0.f, kWhite<>), at);
    if (whiteLevel == kWhite<>) return balanced;  // is in place already
    return PerChannel(balanced, [&](const F16& value) {
      // Undoes the brightening, then hands over the white level and a point at 0.8 of it, or of
      // full white if that is lower: a level of 10000 gives 8000.
      return Bend(value * darken, whiteLevel, 0.8f * std::min(kWhite<>, whiteLevel));
    });
  };
  Pix::ProcessRegion(Pix::Kernel<F16>(picture, correct), destination);
}

template EMENDO_API decltype(ApplyScaleAndClamp_throws<2>) ApplyScaleAndClamp_throws<2>;
template EMENDO_API decltype(RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>)
    RecoverHighlightsAndApplyWBScales_LinearRGB_throws<2>;

}  // namespace Orv::WhiteBalanceRAW
