/*
 * Adds four planar float tiles sample by sample into one output, and raises the samples of
 * three-channel tiles to the fourth power. Pixels checks each tile's layout and wraps its memory
 * as a source or a destination; a kernel gives the result at a pixel, and ProcessRegion puts it
 * into the output. Sums for one channel of an interleaved output read that output too, as they
 * write back whole pixels. Nothing here locks a tile, so its data must be accessible before the
 * call.
 */
#include "Emendo/VeyMirel.h"
#include "LibVeyMirel/TileLayout.h"
#include "pix/Images.h"
#include "pix/Memory.h"
#include "pix/Run.h"

namespace vey::mirel {

namespace {

using float32 = float;
using Pix::F16;

// The pixels of a tile: a source where it is const, otherwise a destination.
template <int components, class Tile>
auto Pixels(Tile* tile) {
  using SampleType = float32;
  PRECONDITION(tile->sampleType == vbSampleTypeFromType_v<SampleType> && "Incompatible sample type.");
  if constexpr (components == 1) {
    PRECONDITION(tile->bitmapFormat == VB_BITMAPFORMAT_PLANAR && "Incompatible sample layout.");
    PRECONDITION(tile->pixelStride == sizeof(SampleType) && "Incompatible sample layout.");
  } else {
    PRECONDITION(tile->bitmapFormat == VB_BITMAPFORMAT_INTERLEAVED && "Incompatible sample layout.");
    PRECONDITION(tile->pixelStride == components * sizeof(SampleType) && "Incompatible sample layout.");
  }
  const Pix::Region region = Pix::ToRegion({tile->x, tile->y, tile->width, tile->height});
  // The stride counts samples, not bytes. The signed divisor keeps a negative rowStride negative:
  // -64 bytes become -16 floats, where a plain sizeof would make the division unsigned.
  const std::int64_t stride = tile->rowStride / std::int64_t{sizeof(SampleType)};
  // Steps back from the sample at data to the first one of its pixel. With channel 2, that is two
  // floats before data.
  SampleType* const first = static_cast<SampleType*>(tile->data) - tile->channel;
  if constexpr (std::is_const_v<Tile>)
    return Pix::FromMemory<components>(first, stride, region);
  else
    return Pix::ToMemory<components>(first, stride, region);
}

// Adds from left to right; another order may round differently.
F16 Sum(const std::array<F16, 4>& values) { return values[0] + values[1] + values[2] + values[3]; }

// Of several bad tiles, the last is reported.
auto Bands(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth) {
  // Declarators are initialised from left to right, so the fourth tile is checked first. Zip still
  // gets them from first to fourth.
  const auto d = Pixels<1>(fourth), c = Pixels<1>(third), b = Pixels<1>(second), a = Pixels<1>(first);
  return Pix::Zip(a, b, c, d);
}

// The other channels keep their samples.
template <int channel>
void SumIntoChannel(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                    vbTile* output) {
  // The const view makes Pixels return a source, so the output's present samples can be read
  // before the sums replace one of them.
  const auto before = Pixels<3>(const_cast<const vbTile*>(output));
  const auto bands = Bands(first, second, third, fourth);
  const auto sum = Pix::Kernel<F16>(Pix::Zip(bands, before), [](const auto& at) {
    auto pixel = Plane<1>(at);
    pixel[channel] = Sum(Plane<0>(at));
    return pixel;
  });
  Pix::ProcessRegion(sum, Pixels<3>(output));
}

}  // namespace

template <int Variant>
void vwave_sum_grayscale(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                         vbTile* output) {
  const auto sum = Pix::Kernel<F16>(Bands(first, second, third, fourth), [](const auto& at) { return Sum(at()); });
  Pix::ProcessRegion(sum, Pixels<1>(output));
}
template <int Variant>
void vwave_sum_y(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth, vbTile* output) {
  SumIntoChannel<0>(first, second, third, fourth, output);
}
template <int Variant>
void vwave_sum_cb(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                  vbTile* output) {
  SumIntoChannel<1>(first, second, third, fourth, output);
}
template <int Variant>
void vwave_sum_cr(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                  vbTile* output) {
  SumIntoChannel<2>(first, second, third, fourth, output);
}
template <int Variant>
void vwave_sum_ycbcr(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                     vbTile* output) {
  // Turns the channel known at run time into a template argument. With channel 1,
  // SumIntoChannel<1> sets pixel[1], and as Pixels has stepped back one float, that is the sample
  // at data itself.
  constexpr decltype(&vwave_sum_y<Variant>) kSums[] = {vwave_sum_y<Variant>, vwave_sum_cb<Variant>,
                                                       vwave_sum_cr<Variant>};
  // Must come before the lookup, which would otherwise read outside the table.
  if (output->channel < 0 || output->channel > 2)
    throw std::runtime_error(
        fmt::format("{}:{}: Invalid channel: {}", "vey::mirel::vwave_sum_ycbcr", 151, output->channel));
  kSums[output->channel](first, second, third, fourth, output);
}

// The templates are defined in a source file, so others can link only to the instantiations listed
// here; another Variant needs its own lines.
template EMENDO_API decltype(vwave_sum_grayscale<2>) vwave_sum_grayscale<2>;
template EMENDO_API decltype(vwave_sum_y<2>) vwave_sum_y<2>;
template EMENDO_API decltype(vwave_sum_cb<2>) vwave_sum_cb<2>;
template EMENDO_API decltype(vwave_sum_cr<2>) vwave_sum_cr<2>;
template EMENDO_API decltype(vwave_sum_ycbcr<2>) vwave_sum_ycbcr<2>;

}  // namespace vey::mirel

namespace vey::quellan {

using namespace mirel;

// Bad tiles are left to PRECONDITION: the only value returned is VB_ERROR_NONE.
template <int Variant>
vbError csPowerThreeChannels(const vbTile* src, vbTile* dst) {
  // This format is worked out from the strides, whereas Pixels looks at the bitmapFormat member; a
  // tile has to satisfy both.
  PRECONDITION(vbGetBitmapFormat(src) == VB_BITMAPFORMAT_INTERLEAVED && "Input tile is not interleaved");
  PRECONDITION(vbGetBitmapFormat(dst) == VB_BITMAPFORMAT_INTERLEAVED && "Output tile is not interleaved");
  PRECONDITION(src->channelStride == sizeof(float32) && "Unsupported input channel stride");
  PRECONDITION(dst->channelStride == sizeof(float32) && "Unsupported output channel stride");
  // The format ignores the sign of a stride, so a pixelStride of -12 would get past it.
  PRECONDITION(src->pixelStride > 0 && "Input pixel stride should be positive");
  PRECONDITION(dst->pixelStride > 0 && "Output pixel stride should be positive");
  PRECONDITION(vbGetChannelCount(src->channelDetails) == 3 && "Input tile is not RGB");
  const auto power = Pix::Kernel<F16>(Pixels<3>(src), [](const auto& at) {
    auto pixel = at();
    for (F16& sample : pixel) {
      // Two multiplications give the fourth power: 0.5 becomes 0.25, then 0.0625. Negative samples
      // come out positive.
      const F16 square = sample * sample;
      sample = square * square;
    }
    return pixel;
  });
  Pix::ProcessRegion(power, Pixels<3>(dst));
  return VB_ERROR_NONE;
}

template EMENDO_API decltype(csPowerThreeChannels<2>) csPowerThreeChannels<2>;

}  // namespace vey::quellan
