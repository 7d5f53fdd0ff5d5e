/*
 * Each table entry names one call of the raw development step, gives the sample type and layout it
 * works on, and holds a function that makes the call once. Where the result has another type or
 * layout than the input, it goes to a static image that the first call makes and later calls write
 * over, so that only the first pays for the memory. The last two entries also take a rectangle and
 * write that part of the output.
 */
#include <vector>

#include "Bench.h"
#include "Emendo/DeepRaw2RGB.h"
#include "Images.h"

namespace {

using namespace Orv::DeepRaw2RGB;

constexpr auto kCodes = Orv::kSampleType16s, kFloats = Orv::kSampleType32f;
constexpr auto kGrey = Orv::kSampleLayoutY, kColours = Orv::kSampleLayoutRGB_Planar;
constexpr std::array<NoiseCurve, 3> kCurves{{{{}, 1, 100}, {{}, 1, 50}, {{}, 2, 100}}};
constexpr std::array<unsigned char, 65536> kPattern{};

const Bench benches[] = {
    {"DeepRaw2RGB::AddWhiteGaussianNoise", kCodes, kGrey,
     [](const ORVImage&, ORVImage& output) {
       static constexpr std::array<unsigned char, 16384> kNoise{};
       const auto part = output.GetSubPixelData({0, 0, 5976, 4000});  // a multiple of 24
       AddWhiteGaussianNoise_throws<2>(*part, Orv::kBayerRGGB, kNoise, 1, {9, 4, 9});
     }},
    {"DeepRaw2RGB::FillTwoChannelsFloatTensor", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       // Takes its size from the first input and is not made anew, so later inputs must have the
       // same valid rect.
       static ORVImage tensor = MakeImage(input.GetValidRect(), kFloats, Orv::kSampleLayoutYA_Planar);
       FillTwoChannelsFloatTensor_throws<2>(*input.GetPixelData(), 16383, kCurves, Orv::kBayerRGGB,
                                            *tensor.GetPixelData());
     }},
    {"DeepRaw2RGB::FillTwoChannelsFloatTensor, interleaved", kCodes, kGrey,
     [](const ORVImage& input, ORVImage&) {
       static ORVImage tensor = MakeImage(input.GetValidRect(), kFloats, Orv::SampleLayout(8));
       FillTwoChannelsFloatTensorInterleaved_throws<2>(*input.GetPixelData(), 16383, kCurves, Orv::kBayerRGGB,
                                                       *tensor.GetPixelData());
     }},
    {"DeepRaw2RGB::Retrieve3ChannelFloatTensors", kFloats, kColours,
     [](const ORVImage& input, ORVImage&) {
       static ORVImage picture = MakeColour(input.GetValidRect());
       Retrieve3ChannelFloatTensors_throws<2>(*input.GetPixelData(), 32767, kPattern, *picture.GetPixelData());
     }},
    {"DeepRaw2RGB::Retrieve12ChannelFloatTensors", kFloats, kColours,
     [](const ORVImage& input, ORVImage&) {
       static ORVImage picture = MakeColour(input.GetValidRect());
       // Twelve planes of 3000 by 2000 floats: 12 * 6,000,000 = 72,000,000, the same as 3 * 6000 *
       // 4000. Being static, it is filled once and not in each call.
       static const std::vector<float> tensor(3 * 6000 * 4000, 0.5f);
       // A row of a plane has 3000 floats and the next plane starts 6,000,000 further on, so these
       // numbers must change together with the tensor's size.
       Retrieve12ChannelFloatTensors_throws<2>(tensor.data(), 3000, 3000 * 2000, 32767, kPattern,
                                               *picture.GetPixelData());
     }},
    {"DeepRaw2RGB::Dithering", kFloats, kColours,
     [](const ORVImage& input, ORVImage&) {
       static ORVImage picture = MakeColour(input.GetValidRect());
       Detail::Dithering<2>(input, kPattern, picture);
     }},
    {"DeepRaw2RGB::ApplySmooth", kCodes, kColours,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplySmooth_throws<2>(input, input.GetValidRect(), 0.5f, output, rect);
     }},
    {"DeepRaw2RGB::ApplyUnsharpMask", kCodes, kColours,
     [](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
       ApplyUnsharpMask_throws<2>(input, input.GetValidRect(), 0.5f, 2, output, rect);
     }},
};

}  // namespace
