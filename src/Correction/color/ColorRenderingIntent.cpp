/*
 * Derives a colour intent between 0 and 1 from how colourful a picture is. Curves and matrices
 * first bring the picture to the colours to be judged. Each pixel then gets a colourfulness from 0
 * to 199, and a histogram of these finds the level that ten pixels reach, so that a few stray ones
 * can't decide the result.
 */
#include "Emendo/ColorRendering.h"

#include "color/CurveFormulas.h"
#include "color/Gamut.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"

namespace Orv::ColorRendering {

namespace {

using Pix::F16;
using Color = Pix::RGB<F16>;

// How far a channel lies from the grey at most, in hundredths of the way to black or white.
F16 FindColorfulness(const Color& color, float softness) {
  // The added 1 / 256 keeps the distance to black above zero for a grey of 0.
  const F16 grey = GetGrey(color), margin = grey * softness + 1 / 256.f;
  const Color parts = RelativeDistances<F16>(color - grey, grey + margin, 1.f - grey + margin);
  // More than 100 means that a channel lies beyond black or white. The cap at 199 keeps the value
  // inside the 200 counters.
  return Floor(Clamp(100.f * Highest(parts), 0.f, 199.f));
}

// The intent that the tenth most colourful pixel asks for.
template <class Source, class Function>
float EstimateIntent(const ORVImage& image, const Source& source, const Function& colorfulness) {
  std::array<std::uint32_t, 200> pixels{};
  const auto values = Pix::Kernel<F16, {}, std::uint8_t>(source, [&](const auto& at) { return colorfulness(at()); });
  Pix::ProcessRegion(values, Pix::Sink<std::int32_t>(Pix::ToRegion(image.GetValidRect()),
                                                     [&](const auto& at) { ++pixels[std::size_t(at())]; }));
  std::size_t tenth = pixels.size() - 1;
  // Walks down from the top until ten pixels are counted: with 4 in bin 150 and 6 in bin 130 it
  // stops at 130. With fewer than ten in all it ends at bin 0.
  for (std::uint32_t count = pixels[tenth]; count < 10 && tenth > 0; count += pixels[tenth]) --tenth;
  // Bin 130 gives 0.41; bins up to 89 give 0 and those from 189 up give 1.
  return std::clamp((float(tenth) - 99) / 100 + 0.1f, 0.f, 1.f);
}

}  // namespace

template <int Variant>
float EstimateColorIntent_JPEGWithColorFilter_throws(const ORVImage& image, const Lut& lut,
                                                     const Matrix33<float>& matrix) {
  const auto source = Pix::Planes<const std::int16_t>(image, Rect::FromSize(image.GetSize()));
  const FloatTable curve(lut);
  return EstimateIntent(image, source, [&](const Color& codes) {
    return FindColorfulness(matrix * (kPerCode * PerChannel(codes, curve)), 0.125f);
  });
}

template <int Variant>
std::tuple<std::optional<float>, std::optional<float>> EstimateColorIntent_Linear_throws(
    const ORVImage& image, float brightness, const Matrix33<float>& matrix, bool computeFirst,
    const std::optional<Matrix33<float>>& secondMatrix) {
  const auto source = Pix::Planes<const std::int16_t>(image, Rect::FromSize(image.GetSize()));
  const auto brighten = [&, curve = Details::BrightnessData(brightness)](const Color& codes) {
    return matrix * ApplyBrightnessCurveHuePreserving(curve, kPerCode * codes);
  };
  std::tuple<std::optional<float>, std::optional<float>> intents;
  // An intent that isn't asked for stays empty and costs no pass over the picture.
  if (computeFirst)
    std::get<0>(intents) =
        EstimateIntent(image, source, [&](const Color& codes) { return FindColorfulness(brighten(codes), 0.03125f); });
  if (secondMatrix)
    std::get<1>(intents) = EstimateIntent(image, source, [&](const Color& codes) {
      // The second matrix starts from colours clamped to the range of the first, and the softness
      // is four times as large.
      return FindColorfulness(*secondMatrix * Clamp(brighten(codes), 0.f, 1.f), 0.125f);
    });
  return intents;
}

template EMENDO_API decltype(EstimateColorIntent_JPEGWithColorFilter_throws<2>)
    EstimateColorIntent_JPEGWithColorFilter_throws<2>;
template EMENDO_API decltype(EstimateColorIntent_Linear_throws<2>) EstimateColorIntent_Linear_throws<2>;

}  // namespace Orv::ColorRendering
