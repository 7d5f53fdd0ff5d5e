/*
 * Converts pictures for the screen, for export and for histograms, and moves rendering tables into
 * another colour space. The picture functions share one pattern: OpenPicture hands a picture to a
 * lambda, a kernel turns its pixels into RGB codes and perhaps sends them through a lookup table,
 * and ProcessRegion writes the result over the rectangle. A null table means that the codes are
 * used as they are, except where inks are wanted, which need a table.
 */
#include "Emendo/ColorManagement.h"

#include "color/CellRange.h"
#include "color/CurveFormulas.h"
#include "color/Gamut.h"
#include "color/HistogramCounter.h"
#include "color/ManagedColors.h"
#include "color/RenderingTable.h"
#include "pix/Run.h"
#include "shared/CodeTable.h"

namespace Orv::ColorManagement {

namespace {

// Blue, green, red and alpha, as bytes.
template <class T>
auto ToDisplay(const float* table) {
  // With a table, its four values are passed on in the order stored, so a display table must
  // already hold blue, green, red and alpha. Without one, the codes are scaled so that white
  // becomes 255, the order is swapped and alpha is opaque.
  return [table](const auto& at) -> std::array<F32, 4> {
    const Color codes = ToRGB(at());
    if (table != nullptr) return RenderingTable(table).Read<4>(codes, kWhite<T>);
    const auto [r, g, b] = 255 / kWhite<T> * codes;
    return {b, g, r, 255.f};
  };
}

auto ToExport(const float* table) {
  return [table](const auto& at) -> Color {
    const Color codes = ToRGB(at());
    return table == nullptr ? codes : RenderingTable(table).Read(codes);
  };
}

// The histogram bins of 128 codes each: of red, green, blue and luminance, or of four inks.
auto FindBins(const float* table, bool cmyk) {
  return [=](const auto& at) {
    const Pix::RGB<CodeBatch<2>> color = ToRGB(at());
    // The fourth entry is a filler: a table overwrites it, and for RGB the luminance does.
    std::array codes{color[0], color[1], color[2], color[0]};
    if (table != nullptr) {
      const auto values = RenderingTable(table).Read<4>(ToNumbers(color));
      for (std::size_t i = 0; i < 4; ++i) codes[i] = ToCodes(values[i]);
    }
    // Luminance comes from the codes after the table, so it belongs to the same colours as the
    // other three histograms.
    if (!cmyk) codes[3] = ToCodes(Luma(ToNumbers(Pix::RGB<CodeBatch<2>>{codes[0], codes[1], codes[2]})));
    // Code 300 falls into bin 2 and code 32767 into bin 255, so a bin number fits into a byte.
    for (auto& code : codes) code = code >> 7;
    return codes;
  };
}

}  // namespace

template <int Variant>
void Display_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output) {
  const auto display = [&]<class T>(std::type_identity<T>) {
    OpenPicture<T>(input, rect, [&](const auto& picture) {
      Pix::ProcessRegion(Pix::Kernel<F32>(picture, ToDisplay<T>(lut)), Pix::Interleaved<std::uint8_t, 4>(output, rect));
    });
  };
  const SampleType type = TypeSafe::CheckedEnum<SampleType, kSampleType8u, kSampleType16s>(input.GetSampleType());
  if (type == kSampleType8u)
    display(std::type_identity<std::uint8_t>());
  else
    display(std::type_identity<std::int16_t>());
}

template <int Variant>
void DisplayWithHistogram_throws(const ORVImage& input, const Rect& rect, const float* displayLut,
                                 const float* histogramLut, ORVImage& output, Histogram::Arrays& histograms,
                                 bool cmyk) {
  OpenPicture<std::int16_t>(input, rect, [&](const auto& picture) {
    const auto destination = Pix::Interleaved<std::uint8_t, 4>(output, rect);
    const unsigned first = cmyk ? Histogram::kCyan : Histogram::kRed;
    // The four histograms must have consecutive indices, starting at red or cyan.
    const auto counter = CountInto(histograms, input.GetValidRect(), first, first + 1, first + 2, first + 3);
    // Without a table, the filler in FindBins would be counted as the fourth ink.
    PRECONDITION((histogramLut != nullptr || !cmyk) && "Missing table.");

    const auto display = Pix::Kernel<F32>(picture, ToDisplay<std::int16_t>(displayLut));
    const auto bins = Pix::Kernel<CodeBatch<2>, {}, std::uint8_t>(picture, FindBins(histogramLut, cmyk));
    // Zipping both kernels and both destinations lets one pass over the picture serve the display
    // and the counts.
    Pix::ProcessRegion(Pix::Zip(display, bins), Pix::Zip(destination, counter));
    // Must follow ProcessRegion, since the counter has nothing to add before the pass has filled
    // it.
    counter->AddToHistograms();
  });
}

template <int Variant>
void ExportRGB_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output) {
  OpenPicture<std::int16_t>(input, rect, [&](const auto& picture) {
    const auto colors = ToExport(lut);
    // Float output has white at 1, while integer output keeps the codes.
    if (output.GetSampleType() == kSampleType32f)
      Pix::ProcessRegion(Pix::Kernel<F32>(picture, [=](const auto& at) { return kPerCode * colors(at); }),
                         Pix::Planes<float>(output, rect));
    else
      Pix::ProcessRegion(Pix::Kernel<F32>(picture, colors), Pix::Planes<std::int16_t>(output, rect));
  });
}

template <int Variant>
void ExportCMYK_throws(const ORVImage& input, const Rect& rect, const float* lut, ORVImage& output) {
  OpenPicture<std::int16_t>(input, rect, [&](const auto& picture) {
    PRECONDITION(lut != nullptr && "Missing table.");
    const auto inks =
        Pix::Kernel<F32>(picture, [table = RenderingTable(lut)](const auto& at) { return table.Read<4>(ToRGB(at())); });
    Pix::ProcessRegion(inks, Pix::Planes<std::int16_t, kSampleLayoutCMYK_Planar>(output, rect));
  });
}

template <int Variant>
void ApplyHomeMadeColorSpaceTransform_throws(const RenderingLUT& renderingLUT, std::int64_t startX, std::int64_t stopX,
                                             const ColorSpaceTransform::HomeMadeTransformData& transformData,
                                             float compressionStrength, RenderingLUT& outputLUT) {
  ProcessCells(renderingLUT, startX, stopX, outputLUT, [&](const auto& at) {
    const auto cell = at();
    const auto linear = ColorRendering::DecodeGamma(kPerCode * GetColor(cell));
    // The compression works on linear light, so it has to come before the profile curve.
    const auto color = ColorRendering::DrawToLuminance(transformData.luminanceWeights, compressionStrength,
                                                       transformData.matrix * linear);
    return MakeCell(kWhite<> * ColorRendering::ApplyProfileCurve(transformData, color), cell[3]);
  });
}

template EMENDO_API decltype(Display_throws<2>) Display_throws<2>;
template EMENDO_API decltype(DisplayWithHistogram_throws<2>) DisplayWithHistogram_throws<2>;
template EMENDO_API decltype(ExportRGB_throws<2>) ExportRGB_throws<2>;
template EMENDO_API decltype(ExportCMYK_throws<2>) ExportCMYK_throws<2>;
template EMENDO_API decltype(ApplyHomeMadeColorSpaceTransform_throws<2>) ApplyHomeMadeColorSpaceTransform_throws<2>;

}  // namespace Orv::ColorManagement
