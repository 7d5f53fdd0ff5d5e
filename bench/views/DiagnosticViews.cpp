/*
 * Times the views that show a channel, a mask or an effect instead of the picture. Functions that
 * take just an input and an output stand in the table as they are; the others are wrapped to add
 * an argument or to replace the output.
 */
#include "Emendo/DiagnosticViews.h"

#include "Bench.h"
#include "Images.h"

namespace {

const Bench benches[] = {
    {"DiagnosticViews::GetR", Orv::kSampleType8u, kInterleavedRGB, Orv::GetR<2>},
    {"DiagnosticViews::GetLuminance", Orv::kSampleType8u, kInterleavedRGB, Orv::GetLuminance<2>},
    {"DiagnosticViews::GetChrominance", Orv::kSampleType8u, kInterleavedRGB, Orv::GetChrominance<2>},
    {"DiagnosticViews::GetEffectOverlay", Orv::kSampleType8u, kInterleavedRGB,
     [](const ORVImage& input, ORVImage& output) {
       static const ORVImage mask = MakeGrey(input.GetValidRect(), Orv::kSampleType32f);
       Orv::GetEffectOverlay<2>(input, mask, output);
     }},
    {"DiagnosticViews::GetEffectMask", Orv::kSampleType32f, Orv::kSampleLayoutY,
     [](const ORVImage& input, ORVImage&) {
       // The input is one plane of floats but the view has interleaved bytes, so it gets an image
       // of its own, kept between calls.
       static ORVImage output = MakeImage(input.GetValidRect(), Orv::kSampleType8u, kInterleavedRGB);
       Orv::GetEffectMask<2>(input, output);
     }},
    {"DiagnosticViews::SetConstantColorMask", Orv::kSampleType8u, kInterleavedRGB,
     [](const ORVImage&, ORVImage& output) { Orv::SetConstantColorMask<2>(128, output); }},
    {"DiagnosticViews::ComputeGrayScale", Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
     [](const ORVImage& input, ORVImage&) {
       // Here three planes of 16-bit codes become one plane of bytes.
       static ORVImage output = MakeGrey(input.GetValidRect(), Orv::kSampleType8u);
       Orv::ComputeGrayScale<2>(input, output);
     }},
};

}  // namespace
