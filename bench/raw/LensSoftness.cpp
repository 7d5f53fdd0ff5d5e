/*
 * Measures steps of the lens softness estimate on a grey plane of 16-bit codes: extracting green
 * from two sensor mosaics, fitting a plane, building histograms and comparing two images. The
 * callables leave the bench's output alone, since these steps return their results or write them
 * to tables.
 */
#include "Emendo/LensSoftness.h"

#include "Bench.h"

// Most of the time of what returns a new image is that of its first touch.
namespace {

using namespace Orv::LensSoftness;

constexpr auto kCodes = Orv::kSampleType16s;
constexpr auto kGrey = Orv::kSampleLayoutY;

const Bench benches[] = {
    {"LensSoftness::ExtractGreenChannel, Bayer", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       ExtractGreenChannel<2>(input, input.GetValidRect(), 100, Orv::kBayerRGGB);
     }},
    {"LensSoftness::ExtractGreenChannel, X-Trans", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       ExtractGreenChannel<2>(input, input.GetValidRect(), 100, Orv::XtransLayout());
     }},
    {"LensSoftness::FitPlaneToImage", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) { FitPlaneToImage<2>(input, -1, 24'000'000); }},
    {"LensSoftness::ComputeHistograms", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       // The tables stay between calls, so a call does not allocate them. Their 32768 entries
       // reach from code 0 to 32767.
       static Orv::Lut counts(Orv::kSampleType32s, 32768, Orv::Lut::kLutInitZero),
           means(Orv::kSampleType32f, 32768, Orv::Lut::kLutInitZero);
       ComputeHistograms<2>(input, input.GetValidRect(), counts, means);
     }},
    {"LensSoftness::ComputeImageL2Diff", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       // Made from the first input and kept, so that later calls measure the comparison alone. The
       // static keeps the image alive while it is dereferenced below.
       static const auto filtered = ComputePseudoBinary<2>(input, {16000, 0, 0, 32767});
       ComputeImageL2Diff<2>(input, *filtered);
     }},
};

}  // namespace
