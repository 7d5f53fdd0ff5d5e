/*
 * Times colour rendering in three groups: matrices and curves applied to pictures, rendering
 * tables applied to pictures, and the computation of such tables. The first two use the picture
 * from Bench, or a smooth or random one of the same size. The third ignores the picture and works
 * on tables of 65 x 65 x 65 cells, four floats to a cell. MakeTableBench fills its input tables
 * during static initialization, even for benchmarks that the pattern leaves out, while most other
 * data is made in the first run.
 */
#include "Emendo/ColorRendering.h"

#include <cmath>

#include "Bench.h"
#include "color/Pictures.h"

namespace {

using namespace Orv::ColorRendering;
using Orv::Lut, Orv::Lut3D::Storage;

constexpr auto k16 = Orv::kSampleType16s;
constexpr auto kRGB = Orv::kSampleLayoutRGB_Planar;
constexpr Matrix33<float> kMatrix{{0.8f, 0.15f, 0.05f, 0.1f, 0.8f, 0.1f, 0.02f, 0.08f, 0.9f}};

// One entry more than the 32768 codes: the index is held at 32767, so entry 32768 repeats the last
// value, and a reader that blends entry i with entry i + 1 stays inside the table. With gamma 2,
// entry 16384 is about 8192.
Lut MakeCurve(float gamma) {
  return MakeTable<float>(32769, [=](int i) { return 32767 * std::pow(float(std::min(i, 32767)) / 32767, gamma); });
}

const Bench pictures[] = {
    {"ColorRendering::ApplyMatrix_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyMatrix_throws<2>(input, rect, kMatrix, output);
     }},
    {"ColorRendering::ApplyDCPColorMatrix_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyDCPColorMatrix_throws<2>(input, rect, 32767, kMatrix, 0.2f, output);
     }},
    {"ColorRendering::ConvertFromSensorColorToWorkingColor_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ConvertFromSensorColorToWorkingColor_throws<2>(input, rect, 1, kMatrix, 0.2f, output);
     }},
    {"ColorRendering::ApplyNakaRushton_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyNakaRushton_throws<2>(input, rect, output);
     }},
    {"ColorRendering::UnapplyNakaRushton_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       UnapplyNakaRushton_throws<2>(input, rect, output);
     }},
};

// A rendering table, after a JPEG picture's curves or before the Naka-Rushton curve.
template <ColorModel model, JPEGTC jpegTC, auto picture>
void Render(const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
  // The statics belong to one instance of the template, so each combination of model, curve and
  // picture has its own. The two exponents are reciprocal, so one curve undoes the other up to
  // rounding.
  static const std::optional<Lut> decode = MakeCurve(2.2f), encode = MakeCurve(1 / 2.2f);
  static const std::optional<OneOrThree<Lut>> curves{{MakeCurve(0.9f)}};
  static const Storage table = [] {
    Storage cells({65, 65, 65}, 4);
    // For RGB the values rise from 0 to 1 over 260 floats, which is one row of 65 cells, and then
    // start again. For HSV each cell holds 10 followed by three times 0.9.
    for (std::size_t i = 0; i < cells.GetData().size(); ++i)
      cells.GetData()[i] = model == ColorModel::RGB ? std::pow(float(i % 260) / 259, 0.8f) : i % 4 == 0 ? 10.f : 0.9f;
    return cells;
  }();
  static const std::optional<ApplyRenderingLUTData> data{{table, curves, 1}};
  ApplyRenderingLUTAndToneCurves_throws<2>(picture(input), rect, model, {}, {}, jpegTC, data, encode, decode, {},
                                           output);
}

const Bench renderings[] = {
    {"ColorRendering: RGB table, JPEG curves, smooth picture", k16, kRGB,
     Render<ColorModel::RGB, JPEGTC::kCurve, Smooth>},
    {"ColorRendering: RGB table, JPEG curves, random colours", k16, kRGB,
     Render<ColorModel::RGB, JPEGTC::kCurve, Random>},
    {"ColorRendering: RGB table, Naka-Rushton, smooth picture", k16, kRGB,
     Render<ColorModel::RGB, JPEGTC::kNakaRushton, Smooth>},
    {"ColorRendering: HSV table, JPEG curves, smooth picture", k16, kRGB,
     Render<ColorModel::HSV, JPEGTC::kCurve, Smooth>},
};

// The milliseconds are those of a table of 65 x 65 x 65 cells; the picture beside it does not count. The nodes 0 to 63
// of an axis span 0 to its scale.
template <class Compute>
Bench MakeTableBench(const std::string& name, const std::array<float, 3>& scale, const Compute& compute) {
  Storage colors({65, 65, 65}, 4);
  // The first axis runs fastest. Cell 9163 = 63 + 65 * 10 + 4225 * 2 has the nodes 63, 10 and 2,
  // so with a scale of 32767 it holds 32767, about 5201 and about 1040. Node 64 would exceed the
  // scale and is cut to it, so the last two nodes are equal. The fourth float of a cell is not set
  // here.
  for (std::size_t i = 0; i < 65 * 65 * 65; ++i)
    for (std::size_t m = 0; m < 3; ++m)
      colors.GetData()[4 * i + m] = scale[m] * std::min(float(std::array{i % 65, i / 65 % 65, i / 4225}[m]) / 63, 1.f);
  return {"ColorRendering::" + name + ", 65^3 cells", k16, Orv::kSampleLayoutY,
          [=, output = colors](const ORVImage&, ORVImage&) mutable {
            // The size counts floats and not cells: 65 * 65 * 65 * 4 = 1098500.
            compute(colors, std::int64_t(colors.GetData().size()), output);
          }};
}

const RenderingData& GetRendering() {
  static const RenderingData data{{}, kMatrix, 0.5f, {MakeCurve(0.8f)}, kMatrix};
  return data;
}
// The value each axis reaches at node 63. For HSV the first axis goes up to 360 and the others to
// 1.
constexpr std::array<float, 3> kCodes{32767, 32767, 32767}, kHSV{360, 1, 1};

const Bench tables[] = {
    MakeTableBench("ComputeRGBLUT_Raw_throws", kCodes,
                   [](const Storage& colors, std::int64_t size, Storage& output) {
                     ComputeRGBLUT_Raw_throws<2>(colors, 0, size, kMatrix, 1, GetRendering(), output);
                   }),
    MakeTableBench("ComputeRGBLUT_JPEG_throws", kCodes,
                   [curve = MakeCurve(2)](const Storage& colors, std::int64_t size, Storage& output) {
                     ComputeRGBLUT_JPEG_throws<2>(JPEGTC::kCurve, colors, 0, size, kMatrix, kMatrix, curve, curve,
                                                  kMatrix, GetRendering(), output);
                   }),
    MakeTableBench("ComputeHSVLUT_Raw_throws", kHSV,
                   [](const Storage& colors, std::int64_t size, Storage& output) {
                     ComputeHSVLUT_Raw_throws<2>(colors, 0, size, kMatrix, 1, GetRendering(), GetRendering().tc,
                                                 output);
                   }),
    MakeTableBench("ComputeHSVLUT_JPEG_throws", kHSV,
                   [curve = MakeCurve(2)](const Storage& colors, std::int64_t size, Storage& output) {
                     ComputeHSVLUT_JPEG_throws<2>(JPEGTC::kCurve, colors, 0, size, kMatrix, kMatrix, curve, curve,
                                                  kMatrix, GetRendering(), GetRendering().tc, output);
                   }),
    MakeTableBench("ComputeDCPRenderingLUT_throws", kCodes,
                   [](const Storage& colors, std::int64_t size, Storage& output) {
                     static const DCPRenderingData data{MakeCurve(0.9f), nullptr, MakeCurve(0.8f)};
                     // Holds the address of kMatrix, which is valid for as long as the static
                     // because kMatrix stands at namespace scope.
                     static const std::optional<RenderingScalesAndColorFilterData> scales{{&kMatrix, 0.2f}};
                     ComputeDCPRenderingLUT_throws<2>(colors, 0, size, scales, IsInputInOrvWideGamut::kYes, kMatrix,
                                                      kMatrix, data, 1, 0.2f, output);
                   }),
    MakeTableBench("ComputeHSVLUT_DCP_throws", kHSV,
                   [](const Storage& colors, std::int64_t size, Storage& output) {
                     static const auto data =
                         std::make_unique<DCPRenderingData>(MakeCurve(0.9f), nullptr, MakeCurve(0.8f));
                     static const std::optional<OneOrThree<Lut>> curves{{MakeCurve(0.8f)}};
                     ComputeHSVLUT_DCP_throws<2>(colors, 0, size, kMatrix, nullptr, data, kMatrix, curves, output);
                   }),
};

}  // namespace
