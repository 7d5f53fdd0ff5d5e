/*
 * Times several ways to put a picture through colour tables, curves and a gain map. The same table
 * is used with a smooth and a random picture, which shows what scattered reads cost. Corrections
 * that take a rectangle are also timed in tiles; ApplyRenderingLUT_throws is called without one
 * and gets whole-picture times only.
 */
#include "Bench.h"
#include "Emendo/AdobeColorPart1.h"
#include "Emendo/ApplyRenderingLUT.h"
#include "Emendo/ColorGrading.h"
#include "Emendo/ColorLookup.h"
#include "color/Pictures.h"

namespace {

constexpr auto k16 = Orv::kSampleType16s;
constexpr auto kRGB = Orv::kSampleLayoutRGB_Planar;

const Bench benches[] = {
    {"ApplyRenderingLUT_throws, smooth picture", k16, kRGB,
     [](const ORVImage& input, ORVImage& output) {
       ApplyRenderingLUT_throws<2>(Orv::Lut3D::kUniform, Table(), Smooth(input), output);
     }},
    {"ApplyRenderingLUT_throws, random colours", k16, kRGB,
     [](const ORVImage& input, ORVImage& output) {
       ApplyRenderingLUT_throws<2>(Orv::Lut3D::kUniform, Table(), Random(input), output);
     }},
    {"Apply3DLUT_throws, smooth picture", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       Orv::ColorLookup::Apply3DLUT_throws<2>(Smooth(input), rect, Table().data(), output);
     }},
    {"Apply3DLUT_throws, random colours", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       Orv::ColorLookup::Apply3DLUT_throws<2>(Random(input), rect, Table().data(), output);
     }},
    {"ApplyRGBLuts_throws", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       static const Orv::Lut curve(Orv::kSampleType32f, 1024, Orv::Lut::kLutInitZero);
       // One curve of 1024 entries fills all three places. Both objects are static, so building
       // them is left to the first run.
       static const Orv::ColorGrading::RGBLUTs curves{curve, curve, curve};
       Orv::ColorGrading::ApplyRGBLuts_throws<2>(input, rect, curves, output);
     }},
    {"ApplyAdobeColorPart1, smooth picture", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       Orv::AdobeColorPart1::ApplyAdobeColorPart1<2>(Smooth(input), rect, 32767, {{1, 0, 0, 0, 1, 0, 0, 0, 1}}, 1,
                                                     Table(), {}, 0, output);
     }},
    {"ApplyAdobeColorPart1, matrix alone", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       // The matrix is the identity, and empty braces take the place of the table and the gain map
       // that the benchmarks beside this one pass.
       Orv::AdobeColorPart1::ApplyAdobeColorPart1<2>(input, rect, 32767, {{1, 0, 0, 0, 1, 0, 0, 0, 1}}, 1, {}, {}, 0,
                                                     output);
     }},
    {"ApplyAdobeColorPart1, gain map", k16, kRGB,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       // 17 * 17 * 17 = 4913 equal gains. The vector is static because the map below keeps only
       // its address, and so that later runs don't allocate it again.
       static const std::vector<float> gains(17 * 17 * 17, 1.5f);
       // The last three numbers add up to 1, so as weights they give a grey its own value.
       const Orv::AdobeColorPart1::GainMapWrapper map{&gains, 0, 0, 1 / 15.f, 1 / 15.f, 16, 16, 16, {0.3f, 0.6f, 0.1f}};
       Orv::AdobeColorPart1::ApplyAdobeColorPart1<2>(input, rect, 32767, {{1, 0, 0, 0, 1, 0, 0, 0, 1}}, 1, {}, map, 1,
                                                     output);
     }},
};

}  // namespace
