#include "Emendo/ColorRendering.h"

#include "color/Gamut.h"
#include "color/HsvCells.h"
#include "color/JpegCurves.h"
#include "color/OneOrThreeCurves.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"

namespace Orv::ColorRendering {

namespace {

using Pix::F64;
using Color = Pix::RGB<F64>;

// Curves must hold floats even where nobody reads them. Their length matters to those who do.
void CheckType(const Lut& curve) { curve.BufferAs<float>(); }
void CheckType(const std::array<Lut, 3>& curves) {
  for (const Lut& curve : curves) CheckType(curve);
}

// A table of what becomes of hues, saturations and values. It borrows the cells.
class HsvTable {
 public:
  explicit HsvTable(const Lut3D::Storage& table) : cells_(table.GetData().data()) {
    std::uint64_t size = 4;
    for (const std::uint64_t nodes : table.GetShape()) {
      PRECONDITION(nodes >= 2 && nodes <= Pix::kMostNodes && "Invalid shape of the HSV table.");
      size *= nodes;
      PRECONDITION(size <= std::min<std::uint64_t>(table.GetData().size(), INT32_MAX) && "The HSV table is too short.");
    }
    const auto [saturations, hues, values] = table.GetShape();
    width_ = int(saturations), height_ = int(hues);
    lastSaturation_ = float(saturations - 2), hueScale_ = float(hues - 1) / 360, lastValue_ = float(values - 2);
  }

  Color operator()(const Color& color) const {
    const auto [hue, saturation, value] = RGBToHSV(color);
    // A hue of 360 lies on the last node, which has no neighbour.
    const F64 hueNode = Clamp(hueScale_ * hue, 0.f, std::nextafter(float(height_ - 1), 0.f));
    const Color position{lastSaturation_ * Clamp(saturation, 0.f, 1.f), hueNode, lastValue_ * Clamp(value, 0.f, 1.f)};
    const auto [shift, saturationFactor, valueFactor] = Pix::TrilinearLookup<3>(position, cells_, width_, height_);
    const F64 shifted = hue + shift + TurnShorterWay(position);
    const F64 wrapped = Select(shifted < 0.f, shifted + 360.f, Select(shifted > 360.f, shifted - 360.f, shifted));
    return HSVToRGB(Color{wrapped, saturation * saturationFactor, value * valueFactor});
  }

 private:
  // Looks that swap colours have shifts of 180 degrees beside others of -180, and none of 0 lies between these: what is
  // more than half a turn from the first node counts as a turn nearer to it. This is what that adds to the shift.
  F64 TurnShorterWay(const Color& position) const {
    const auto index = [](const F64& v) { return Pix::Convert<std::int32_t>(v); };
    const auto& [x, y, z] = position;
    const F64::Mask cell = ((index(z) * height_ + index(y)) * width_ + index(x)) * 4;
    const F64 first = Pix::Gather(cells_, cell);
    const auto isFar = Abs(first) > 90.f;
    if (!Any(isFar)) return 0.f;
    const auto turn = [&](int node) {
      const F64 way = Pix::Gather(cells_, cell + 4 * node) - first;
      return Select(way < -180.f, 360.f, Select(way > 180.f, -360.f, 0.f));
    };
    const auto alongX = [&](int node) { return Lerp(x - Floor(x), turn(node), turn(node + 1)); };
    const auto alongY = [&](int node) { return Lerp(y - Floor(y), alongX(node), alongX(node + width_)); };
    return Select(isFar, Lerp(z - Floor(z), alongY(0), alongY(width_ * height_)), 0.f);
  }

  const float* cells_;
  int width_, height_;
  float lastSaturation_, hueScale_, lastValue_;
};

// The curves that follow an HSV table. A single one may be short.
using FinalCurves = std::variant<std::monostate, FloatTable, OneOrThreeCurves>;

FinalCurves ReadFinalCurves(const std::optional<OneOrThree<Lut>>& curves) {
  if (!curves) return {};
  const Lut* const one = std::get_if<Lut>(&curves->curves);
  if (one != nullptr && one->Size() == 256) return FloatTable(*one, 255);
  return OneOrThreeCurves(*curves);
}

Color Apply(const FinalCurves& curves, const Color& color) {
  if (const auto* const tables = std::get_if<OneOrThreeCurves>(&curves)) return tables->ApplyToColors(color);
  const auto* const table = std::get_if<FloatTable>(&curves);
  return table ? ApplyHuePreserving(color, [=](const F64& x) { return (*table)(254.f * x); }) : color;
}

}  // namespace

template <int Variant>
void ApplyRenderingLUTAndToneCurves_throws(const ORVImage& input, const Rect& rect, ColorModel colorModel,
                                           IsRenderingBW isRenderingBW, IsLinear isLinear, JPEGTC jpegTC,
                                           const std::optional<ApplyRenderingLUTData>& lutData,
                                           const std::optional<Lut>& tcJPEG, const std::optional<Lut>& tcJPEGInv,
                                           const std::optional<RenderingScalesAndColorFilterData>& scalesAndColorFilter,
                                           ORVImage& output) {
  const PictureCoding coding(isLinear, jpegTC, tcJPEG, tcJPEGInv);
  if (tcJPEG) CheckType(*tcJPEG);
  if (tcJPEGInv) CheckType(*tcJPEGInv);
  if (lutData && lutData->toneCurves)
    std::visit([](const auto& curves) { CheckType(curves); }, lutData->toneCurves->curves);
  const auto scaled = FindScaledGamut(scalesAndColorFilter);

  const auto source = Pix::Planes<const std::int16_t>(input, rect);
  const auto destination = Pix::Planes<std::int16_t>(output, rect);

  const auto mix = [&](const Color& color, const Color& rendered) {
    return Clamp(Lerp(lutData->mix, color, rendered), 0.f, 1.f);
  };
  // Noise goes below black: shadows would get brighter if the channels of a grey were clamped one by one.
  const auto encode = [&](const Color& color) {
    if (isRenderingBW == IsRenderingBW::kNo) return coding.Encode(Clamp(color, 0.f, 1.f));
    const F64 grey = 0.390625f * color[0] + 0.546875f * color[1] + 0.0625f * color[2];
    const F64 code = coding.Encode(Clamp(grey, 0.f, 1.f));
    return Color{code, code, code};
  };
  // `applyTable` gets a colour as it was and as it is in the gamut.
  const auto render = [&](const auto& applyTable) {
    const auto rendered = Pix::Kernel<F64>(source, [&](const auto& at) {
      const Color decoded = coding.Decode(at());
      if (!scaled) return encode(applyTable(decoded, decoded));
      const Color original = scaled->scales * decoded;
      return encode(applyTable(original, CompressGamut(scaled->knee, original)));
    });
    Pix::ProcessRegion(rendered, destination);
  };
  if (lutData && colorModel == ColorModel::RGB) {
    const RenderingTable table(lutData->lut.GetData());
    render([&](const Color&, const Color& color) { return mix(color, table.Read(Clamp(color, 0.f, 1.f), 1)); });
  } else if (lutData && colorModel == ColorModel::HSV) {
    const HsvTable table(lutData->lut);
    const FinalCurves curves = ReadFinalCurves(lutData->toneCurves);
    render([&](const Color& original, const Color& color) {
      const Color shifted = table(original);
      const Color clamped = scaled ? CompressGamut(scaled->knee, shifted) : Clamp(shifted, 0.f, 1.f);
      return mix(color, Apply(curves, clamped));
    });
  } else {
    render([&](const Color&, const Color& color) { return lutData ? Color{} : color; });  // there is no other model
  }
}

template EMENDO_API decltype(ApplyRenderingLUTAndToneCurves_throws<2>) ApplyRenderingLUTAndToneCurves_throws<2>;

}  // namespace Orv::ColorRendering
