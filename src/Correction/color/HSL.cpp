/*
 * Changes the hue, saturation and lightness of a region of a picture, or writes its hues as a map
 * of bytes. A function object turns a batch of colours into a Change; Apply then builds the new
 * colours from it with the formulas of the HCY model, whereas MapHues uses nothing but the hue.
 * ChangeAtOnce adds up all turns from the original hue, while ChangeInTurn goes through the masks
 * in their order and lets each start from what the one before has left. Both rest on Settings that
 * are prepared once per call, before any pixel is computed.
 */
#include "Emendo/HSL.h"

#include <optional>

#include "color/HcyModel.h"
#include "color/HueCurves.h"
#include "color/Trigonometry.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/MaskSampling.h"
#include "shared/SampleTypeSwitch.h"

namespace Orv::HSL {

namespace {

using Pix::F64;
using Color = Pix::RGB<F64>;
using Curves = std::array<std::array<float, 361>, 3>;
using Masks = std::vector<MaskWithParams<HSLLocalParams>>;

// A turn of the hue that a mask applies in part: the mean of the directions before and after. Its length tells how much
// of the chroma is left.
struct Turn {
  F64 shift, chroma;
};
// Half of a turn by 90 degrees has the mean direction (0.5, 0.5): a shift of 45 degrees and a
// chroma factor of about 0.71. Half of a turn by 180 degrees leaves a length of about 0, so the
// colour becomes grey.
Turn TurnInPart(const F64& weight, const F64& angle) {
  if (All(weight == 0.f)) return {0.f, 1.f};
  const auto isWhole = weight == 1.f;
  if (All(isWhole)) return {angle, 1.f};
  const auto [x, y] = GetDirection(angle);
  const Direction<F64> mean{1.f - weight + Weigh(weight, x), Weigh(weight, y)};
  // Pixels of full weight take the angle as given, not rounded on the way to a direction and back.
  // So their result is the same whether or not the rest of the batch allows the shortcut above.
  return {Select(isWhole, angle, GetAngle(mean)), Select(isWhole, 1.f, Sqrt(mean.x * mean.x + mean.y * mean.y))};
}

struct LocalChange {
  explicit LocalChange(const MaskWithParams<HSLLocalParams>& local)
      : mask(local.mask), hueShift(local.params.hueShift), saturationShift(local.params.saturationShift) {
    // Without curves the optional stays empty, and ChangeInTurn skips the lookup.
    if (local.params.hasCurves) curves.emplace(local.params.curves);
  }

  MaskSampler mask;
  float hueShift, saturationShift;
  std::optional<HueCurves> curves;
};

// What the host asks for, ready for whole batches.
struct Settings {
  // The chroma of the pair is not kept, since Apply gets it as an argument of its own.
  Settings(const Details::PairHC& pair, const Curves& hueCurves, const Masks& masks)
      : hueShift(pair.hue), curves(hueCurves), locals(masks.begin(), masks.end()) {}

  float hueShift;
  HueCurves curves;
  std::vector<LocalChange> locals;
};

// What becomes of a colour. The chroma is what the saturation starts from, and `fading` what masks leave of the result.
struct Change {
  // NoChange sets the hue alone and relies on these defaults. ChangeInTurn leaves `fading` at 1,
  // because it takes the loss off the chroma before the saturation is applied.
  F64 hue, chroma{}, saturation{}, lightness{}, fading = 1.f;
};

struct NoChange {
  template <class At>
  Change operator()(const At&, const Color& color) const {
    return {GetHue(color)};
  }
};

// The curves are read at the hue that the pixel has, and all turns add up.
struct ChangeAtOnce : Settings {
  using Settings::Settings;

  template <class At>
  Change operator()(const At& at, const Color& color) const {
    const F64 hue = GetHue(color);
    const auto [shift, saturation, lightness] = curves(hue);
    Turn turn{0.f, 1.f};
    for (const LocalChange& local : locals) {
      // Of a mask, just the hue shift counts here. Shifts add up and chroma factors multiply: two
      // masks that leave 0.71 each leave about 0.5 together.
      const Turn more = TurnInPart(local.mask(at), local.hueShift);
      turn = {turn.shift + more.shift, turn.chroma * more.chroma};
    }
    return {WrapHue(hue + (hueShift + shift + turn.shift)), GetChroma(color), saturation, lightness, turn.chroma};
  }
};

// Curves are read at the hue that the changes before have left.
struct ChangeInTurn : Settings {
  using Settings::Settings;

  template <class At>
  Change operator()(const At& at, const Color& color) const {
    // HueCurves clamps its hues to 0 ... 360, so a hue has to be wrapped before it is looked up:
    // 380 would otherwise read the entry of 360 instead of that of 20.
    const F64 start = WrapHue(GetHue(color) + hueShift);
    const auto global = curves(start);
    Change change{WrapHue(start + global.shift), GetChroma(color), global.saturation, global.lightness};
    for (const LocalChange& local : locals) {
      const F64 weight = local.mask(at);
      const auto turn = [&](const F64& angle) {
        const auto [shift, chroma] = TurnInPart(weight, angle);
        change.hue = WrapHue(change.hue + shift);
        change.chroma = change.chroma * chroma;
      };
      if (local.hueShift != 0) turn(local.hueShift);
      change.saturation += Weigh(weight, local.saturationShift);
      if (local.curves) {
        const bool isOutside = All(weight == 0.f);  // as most of a picture is when a brush paints the mask
        const auto [shift, saturation, lightness] = isOutside ? HueCurves::Values<F64>{} : (*local.curves)(change.hue);
        turn(shift);
        change.saturation += Weigh(weight, saturation);
        change.lightness += Weigh(weight, lightness);
      }
      // Clamping after each mask makes their order matter: 0.8 followed by shifts of 0.6 and -0.5
      // gives 1 and then 0.5, not 0.9.
      change.saturation = Clamp(change.saturation, -1.f, 1.f);
      change.lightness = Clamp(change.lightness, -1.f, 1.f);
    }
    return change;
  }
};

Color Apply(const Change& change, const Color& color, float saturation, float lightnessChromaFactor) {
  // The global saturation moves the others by 1 at most.
  const F64 more = Clamp(F64(saturation), change.saturation - 1.f, change.saturation + 1.f);
  // With a saturation of -0.5 in the change and 1 globally, `more` is held to 0.5 and the sum is
  // 0, which leaves the chroma as it was. A sum of -1 gives grey. The fading comes last, so that
  // the saturation still starts from the full chroma.
  const F64 chroma = Saturate(change.chroma, Clamp(change.saturation + more, -1.f, 1.f)) * change.fading;
  const Color pure = GetPureColor(change.hue);
  // This goes by the chroma before saturation. A grey has none and gets the weight 0, so its luma
  // stays.
  const F64 weight = GetLightnessWeight(change.chroma, lightnessChromaFactor);
  // Starting from the luma of the original colour, a mere turn of the hue keeps the luma wherever
  // the new hue can have it at this chroma.
  const F64 luma = Lighten(Luma(color), change.lightness, weight, LumaRange<F64>(pure, chroma));
  return MakeColor(pure, chroma, luma);
}

template <class ChangeColors>
void ApplyHSL(const ORVImage& input, const Rect& rect, const Details::PairHC& pair, const Curves& curves,
              const Masks& masks, float lightnessChromaFactor, ORVImage& output) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(input.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto source = Pix::Planes<const T>(input, rect);
    const auto destination = Pix::Planes<T>(output, rect);
    // The kernel refers to this object, so it has to live until ProcessRegion has returned.
    const ChangeColors change(pair, curves, masks);
    const auto changed = Pix::Kernel<F64>(source, [&](const auto& at) {
      const Color color = 1 / kWhite<T> * at();
      return kWhite<T> * Apply(change(at, color), color, pair.chroma, lightnessChromaFactor);
    });
    Pix::ProcessRegion(changed, destination);
  });
}

template <class ChangeColors, class... Arguments>
void MapHues(const ORVImage& input, const Rect& rect, ORVImage& output, const Arguments&... arguments) {
  SwitchOnExplicitType<std::uint8_t, std::int16_t>(input.GetSampleType(), [&]<class T>(std::type_identity<T>) {
    const auto source = Pix::Planes<const T>(input, rect);
    const auto destination = Pix::Grey<std::uint8_t>(output, rect);
    // No arguments make a NoChange; the pair, curves and masks make a ChangeInTurn.
    const ChangeColors change{arguments...};
    // A hue of 120 becomes 85. Both ends of the circle are the same hue but get different bytes, 0
    // and 255.
    const auto hues =
        Pix::Kernel<F64>(source, [&](const auto& at) { return change(at, 1 / kWhite<T> * at()).hue * (255 / 360.f); });
    Pix::ProcessRegion(hues, destination);
  });
}

}  // namespace

template <int Variant>
void ApplyGlobalHSLAndLocalHueInHCYSpace_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                                                const Curves& curves, const Masks& masks, float lightnessChromaFactor,
                                                ORVImage& output) {
  ApplyHSL<ChangeAtOnce>(input, rect, pair, curves, masks, lightnessChromaFactor, output);
}

template <int Variant>
void ApplyHSLInHCYSpace_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                               const Curves& curves, const Masks& masks, float lightnessChromaFactor,
                               ORVImage& output) {
  ApplyHSL<ChangeInTurn>(input, rect, pair, curves, masks, lightnessChromaFactor, output);
}

template <int Variant>
void ComputeHueMap_throws(const ORVImage& input, const Rect& rect, ORVImage& output) {
  MapHues<NoChange>(input, rect, output);
}

template <int Variant>
void ComputeHueMap_throws(const ORVImage& input, const Rect& rect, const Details::PairHC& pair, const Curves& curves,
                          const Masks& masks, ORVImage& output) {
  // The same steps as in ApplyHSLInHCYSpace_throws, so the map shows the hues which that function
  // builds its colours from.
  MapHues<ChangeInTurn>(input, rect, output, pair, curves, masks);
}

// The templates are defined in this source file, so callers elsewhere can link only to what is
// instantiated here. Another Variant needs lines of its own.
template EMENDO_API decltype(ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>)
    ApplyGlobalHSLAndLocalHueInHCYSpace_throws<2>;
template EMENDO_API decltype(ApplyHSLInHCYSpace_throws<2>) ApplyHSLInHCYSpace_throws<2>;
// The name is overloaded, so decltype could not tell which function is meant, and the signatures
// are written out.
template EMENDO_API void ComputeHueMap_throws<2>(const ORVImage& input, const Rect& rect, ORVImage& output);
template EMENDO_API void ComputeHueMap_throws<2>(const ORVImage& input, const Rect& rect, const Details::PairHC& pair,
                                                 const Curves& curves, const Masks& masks, ORVImage& output);

}  // namespace Orv::HSL
