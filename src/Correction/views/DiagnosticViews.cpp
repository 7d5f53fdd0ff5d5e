/*
 * Turns pictures and masks into 8-bit views for looking at. Most of the functions wrap their
 * input's valid rect and hand Show a function of one pixel, which Show runs over the output's
 * valid rect. The batch type given to Show sets the arithmetic: bytes for plain copies, 16-bit
 * integers for chrominance, floats for weighted values. ComputeGrayScale goes through
 * RunWithTables instead, so that its curve can come from a table. Nothing is kept between calls.
 */
#include "Emendo/DiagnosticViews.h"

#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/Tabulate.h"

namespace Orv {

namespace {

using Pix::F16, Pix::F32, Pix::RGB;
using Bytes = Pix::Batch<std::uint8_t, 1, 32>;

auto OpenColors(const ORVImage& image) { return Pix::Interleaved<const std::uint8_t, 3>(image, image.GetValidRect()); }

// Paints what a function makes of the source's pixels: a colour, or a grey for all three channels.
template <class Batch, class Source, class Function>
void Show(const Source& source, ORVImage& output, const Function& function) {
  const auto destination = Pix::Interleaved<std::uint8_t, 3>(output, output.GetValidRect());
  const auto view = Pix::Kernel<Batch>(source, [function](const auto& at) {
    const auto value = function(at);
    // The value is declared const, so its type is const Batch. Compared with a plain Batch, a grey
    // would not be recognised and would not be spread over the three channels.
    if constexpr (std::is_same_v<decltype(value), const Batch>)
      return RGB<Batch>{value, value, value};
    else
      return value;
  });
  Pix::ProcessRegion(view, destination);
}

template <int channel>
void ShowChannel(const ORVImage& input, ORVImage& output) {
  Show<Bytes>(OpenColors(input), output, [](const auto& at) { return at()[channel]; });
}

// Shows one plane of a planar picture as grey. Plane 0 is what GetContrastNoise shows, plane 1
// what GetColorNoiseMask shows.
template <int plane>
void ShowPlane(const ORVImage& input, ORVImage& output) {
  const auto planes = Pix::Planes<const std::uint8_t>(input, input.GetValidRect());
  Show<Bytes>(Pix::Unzip<plane>(planes), output, [](const auto& at) { return at(); });
}

}  // namespace

template <int Variant>
void GetR(const ORVImage& input, ORVImage& output) {
  ShowChannel<0>(input, output);
}
template <int Variant>
void GetG(const ORVImage& input, ORVImage& output) {
  ShowChannel<1>(input, output);
}
template <int Variant>
void GetB(const ORVImage& input, ORVImage& output) {
  ShowChannel<2>(input, output);
}

template <int Variant>
void GetContrastNoise(const ORVImage& input, ORVImage& output) {
  ShowPlane<0>(input, output);
}
template <int Variant>
void GetColorNoiseMask(const ORVImage& input, ORVImage& output) {
  ShowPlane<1>(input, output);
}

template <int Variant>
void GetLuminance(const ORVImage& input, ORVImage& output) {
  // The weights are 2, 3 and 1 sixths, so 60, 120, 30 gives (120 + 360 + 30) / 6 = 85.
  Show<F32>(OpenColors(input), output, [](const auto& at) {
    const auto [r, g, b] = at();
    return (r * 2.f + g * 3.f + b) * (1 / 6.f);
  });
}

template <int Variant>
void GetChrominance(const ORVImage& input, ORVImage& output) {
  using Codes = Pix::Batch<std::int16_t, 2, 16>;
  // Adds up how far the channels lie from a grey of (r + 2g + b) / 4, plus 30, so a grey pixel
  // shows as 30. Working at four times the scale keeps this exact in integers, and the largest
  // sum, 1650 for pure green, fits 16 bits.
  Show<Codes>(OpenColors(input), output, [](const auto& at) {
    const auto [r, g, b] = at();
    const Codes grey = r + g * 2 + b;  // four times as high, like all that follows
    const auto distance = [&](const Codes& v) { return Max(v * 4 - grey, grey - v * 4); };
    const Codes sum = distance(r) + distance(g) + distance(b) + 4 * 30;
    // For 200, 100, 50 the grey is 450 and the distances are 350, 50 and 250, so the sum is 770.
    // That is 192.5, and 771 >> 2 gives 192. A sum of 774, or 193.5, gets one more and gives 776
    // >> 2 = 194.
    return (sum + 1 + ((sum >> 2) & 1)) >> 2;  // halves go to the even number
  });
}

template <int Variant>
void GetEffectMask(const ORVImage& mask, ORVImage& output) {
  Show<F32>(Pix::Grey<const float>(mask, mask.GetValidRect()), output,
            [](const auto& at) { return Clamp(at(), 0.f, 1.f) * 255.f + 0.5f; });
}

template <int Variant>
void GetEffectOverlay(const ORVImage& image, const ORVImage& mask, ORVImage& output) {
  const auto picture = OpenColors(image);
  const auto weights = Pix::Grey<const float>(mask, mask.GetValidRect());
  Show<F32>(Pix::Zip(picture, weights), output, [](const auto& at) {
    const auto [color, weight] = at();
    // Half the weight, so the picture still shows through where the mask is 1: a grey of 100
    // becomes 175, 67.5, 60 there.
    const F32 cover = weight * 0.5f;
    return cover * RGB<F32>{250.f, 35.f, 20.f} + (1.f - cover) * color;
  });
}

template <int Variant>
void SetConstantColorMask(unsigned char value, ORVImage& image) {
  // Covers the whole size from the origin, whatever the valid rect is.
  const auto destination = Pix::Interleaved<std::uint8_t, 3>(image, Rect::FromSize(image.GetSize()));
  Pix::ProcessRegion(Pix::Generate<Bytes>([value](const auto&) { return RGB<Bytes>{value, value, value}; }),
                     destination);
}

template <int Variant>
void ComputeGrayScale(const ORVImage& input, ORVImage& output) {
  const auto picture = Pix::Planes<const std::int16_t>(input, Rect::FromSize(input.GetSize()));
  const auto destination = Pix::Grey<std::uint8_t>(output, Rect::FromSize(output.GetSize()));
  const auto brighten = [](const F16& code, const auto&) { return Pow(code * kPerCode, 1 / 2.2f) * 255.f + 0.5f; };
  const auto show = [&](const auto& brightened) {
    const auto grey = Pix::Kernel<F16>(picture, [=](const auto& at) { return brightened(Plane<1>(at), at); });
    Pix::ProcessRegion(grey, destination);
  };
  // The empty range stands for all 16-bit codes, so the picture isn't searched for its own. Codes
  // from 0 up make 32768 entries, and a table is used once the valid rect has more pixels than
  // that: 200 by 200 is enough.
  RunWithTables(output.GetValidRect(), {}, show, brighten);
}

// The templates are defined in this source file, so callers elsewhere can link only to what is
// instantiated here. A new view needs its own line.
template EMENDO_API decltype(GetR<2>) GetR<2>;
template EMENDO_API decltype(GetG<2>) GetG<2>;
template EMENDO_API decltype(GetB<2>) GetB<2>;
template EMENDO_API decltype(GetLuminance<2>) GetLuminance<2>;
template EMENDO_API decltype(GetChrominance<2>) GetChrominance<2>;
template EMENDO_API decltype(GetContrastNoise<2>) GetContrastNoise<2>;
template EMENDO_API decltype(GetColorNoiseMask<2>) GetColorNoiseMask<2>;
template EMENDO_API decltype(GetEffectMask<2>) GetEffectMask<2>;
template EMENDO_API decltype(GetEffectOverlay<2>) GetEffectOverlay<2>;
template EMENDO_API decltype(SetConstantColorMask<2>) SetConstantColorMask<2>;
template EMENDO_API decltype(ComputeGrayScale<2>) ComputeGrayScale<2>;

}  // namespace Orv
