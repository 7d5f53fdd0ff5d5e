/*
 * Turns the float tensors of a network back into planar RGB pictures of 16-bit codes. Every
 * Retrieve function checks the output, opens the tensor in its own layout, clamps values to 0 to 1
 * and scales them to codes, then hands the lazy result to a common writer. That writer adds a
 * dither pattern if a feature toggle asks for it. Detail::Dithering applies the same pattern
 * without asking the toggle, to floats that are codes already.
 */
#include "Emendo/DeepRaw2RGB.h"
#include "OrvFramework/FeatureToggles.h"
#include "pix/BatchMath.h"
#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"
#include "raw/RepeatedPattern.h"
#include "shared/Codes.h"

namespace Orv::DeepRaw2RGB {

namespace {

using Pix::F16, Pix::F8;
using Dither = std::array<unsigned char, 65536>;
constexpr FeatureToggles::Key kDithersTensors{59};

template <class Source>
auto AddDither(const Source& codes, const Dither& pattern) {
  const RepeatedPattern<unsigned char, 256, 256> bytes(pattern);
  // Maps bytes to offsets around 0: byte 0 gives -3, 127 gives 0, and 255 slightly more than 3.
  // The clamp keeps black and white from being pushed out of the range of codes.
  return Pix::Kernel<F16>(
      codes, [bytes](const auto& at) { return Pix::Clamp(at() + (bytes(at) - 127.f) * (3 / 127.f), 0.f, kWhite<>); });
}

template <class Source>
void WriteCodes(const Source& codes, const Dither& pattern, PixelData& imageOut) {
  ORVImage output = WrapPixelDataInORVImage(imageOut);
  const auto destination = Pix::Planes<std::int16_t>(output, output.GetValidRect());
  // The two kernels have different types, hence the two calls. With the toggle off the pattern has
  // no effect.
  if (FeatureToggles::IsEnabled(kDithersTensors))
    Pix::ProcessRegion(AddDither(codes, pattern), destination);
  else
    Pix::ProcessRegion(codes, destination);
}

void CheckOutput(const PixelData& imageOut) {
  PRECONDITION(imageOut.SampleType() == Orv::kSampleType16s);
  PRECONDITION(imageOut.SampleLayout() == Orv::kSampleLayoutRGB_Planar);
}

template <class Source>
auto ToCodes(const Source& colors, float scale) {
  // Clamps before scaling, so the result lies between 0 and `scale`, whatever overshoot the
  // network left.
  return Pix::Kernel<F16>(colors, [scale](const auto& at) { return scale * Clamp(at(), 0.f, 1.f); });
}

}  // namespace

template <int Variant>
void Detail::Dithering(const ORVImage& input, const Dither& pattern, ORVImage& output) {
  const Rect all = Rect::FromSize(output.GetSize());
  ORVImage codes, result;  // views of all samples, valid or not
  // Without any samples in the output there is nothing to do, and the input is not even looked at.
  if (!output.GetClippedSubBuffer(&result, all)) return;
  // The input has to offer the area of the whole output, as the kernel below reads all of it.
  CONDITION(input.GetClippedSubBuffer(&codes, all));
  const auto source = Pix::Planes<const float>(codes, all);
  Pix::ProcessRegion(AddDither(source, pattern), Pix::Planes<std::int16_t>(result, all));
}

template <int Variant>
void Retrieve3ChannelFloatTensors_throws(const PixelData& tensor, float scale, const Dither& pattern,
                                         PixelData& imageOut) {
  CheckOutput(imageOut);
  const ORVImage colors = WrapPixelDataInORVImage(tensor);
  WriteCodes(ToCodes(Pix::Planes<const float>(colors, colors.GetValidRect()), scale), pattern, imageOut);
}

template <int Variant>
void Retrieve3ChannelFloatTensorsInterleaved_throws(const PixelData& tensor, float scale, const Dither& pattern,
                                                    PixelData& imageOut) {
  CheckOutput(imageOut);
  const ORVImage colors = WrapPixelDataInORVImage(tensor);
  WriteCodes(ToCodes(Pix::Interleaved<const float, 3>(colors, colors.GetValidRect()), scale), pattern, imageOut);
}

template <int Variant>
void Retrieve12ChannelFloatTensors_throws(const float* tensor, std::int64_t width, std::int64_t planeSize, float scale,
                                          const Dither& pattern, PixelData& imageOut) {
  CheckOutput(imageOut);
  // Rules out a division by 0 below and makes sure that each plane has at least one row.
  PRECONDITION(width > 0 && planeSize >= width && "Invalid tensor size.");
  // Opens the tensor as twelve planes that follow each other, planeSize floats apart. Their height
  // is derived: 6000 floats at width 100 make 60 rows.
  const auto planes = [&]<int... plane>(std::integer_sequence<int, plane...>) {
    return Pix::Zip(Pix::FromMemory(tensor + plane * planeSize, width, Pix::Region{0, 0, width, planeSize / width})...);
  }(std::make_integer_sequence<int, 12>());
  // Each tensor pixel becomes a block of 2 x 2 output pixels, so the picture is twice as wide and
  // high as a plane. Batches of 8 tensor pixels thus fill 16 output pixels per row.
  const auto blocks = Pix::Kernel<F8>(planes, [scale](const auto& at) {
    const auto values = at();
    const auto code = [&](int i) { return scale * Clamp(values[i], 0.f, 1.f); };
    const auto block = [&](int i) {
      // The planes hold four RGB triples in turn, so the samples of one channel are 3 planes
      // apart: channel 1 takes planes 1, 4, 7 and 10.
      return Pix::Group<F8, 2, 2>{{{code(i), code(i + 3)}, {code(i + 6), code(i + 9)}}};
    };
    return std::array{block(0), block(1), block(2)};
  });
  // Ungrouping comes before dithering, so each output pixel gets its own byte of the pattern and
  // not one per block.
  WriteCodes(Pix::Ungroup(blocks), pattern, imageOut);
}

template EMENDO_API decltype(Detail::Dithering<2>) Detail::Dithering<2>;
template EMENDO_API decltype(Retrieve3ChannelFloatTensors_throws<2>) Retrieve3ChannelFloatTensors_throws<2>;
template EMENDO_API decltype(Retrieve3ChannelFloatTensorsInterleaved_throws<2>)
    Retrieve3ChannelFloatTensorsInterleaved_throws<2>;
template EMENDO_API decltype(Retrieve12ChannelFloatTensors_throws<2>) Retrieve12ChannelFloatTensors_throws<2>;

}  // namespace Orv::DeepRaw2RGB
