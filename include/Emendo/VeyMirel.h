#pragma once

#include <cstdint>
#include <type_traits>

#include "Emendo/Export.h"

// Corrections of the host's older module. Its pictures are tiles: rectangles of samples anywhere in the host's memory,
// whose positions lie in a frame that all tiles of a call share.

namespace vey::mirel {

// What the functions of the tile library return (LibVeyMirel). The corrections below throw instead.
enum vbError : std::int32_t {
  VB_ERROR_NONE = 0,
  VB_ERROR_NO_CONVERSION = 4,  // between these sample types or channels
  VB_ERROR_NO_MEMORY = 5,
  VB_ERROR_RELEASE_FAILED = 6,
  VB_ERROR_NOTHING_TO_FREE = 32,  // the tile set is empty
  VB_ERROR_OTHER_SAMPLE_TYPE = 33,
  VB_ERROR_OTHER_CHANNELS = 34,
  VB_ERROR_UNKNOWN_FORMAT = 35,
  VB_ERROR_NOTHING_TO_COPY = 48,  // the tile set is empty
  VB_ERROR_UNKNOWN_SAMPLE_TYPE = 49,
  VB_ERROR_UNKNOWN_CHANNELS = 50,
  VB_ERROR_NO_GRID = 64,
  VB_ERROR_NOT_FOUND = 513,
  VB_ERROR_OUTSIDE_GRID = 515,
};

// The bits of a sample; signed integers add 0x10000, floating-point numbers 0x20000.
enum vbSampleType : std::uint32_t {};
template <class T>
inline constexpr vbSampleType vbSampleTypeFromType_v{
    std::uint32_t{8 * sizeof(T) + (std::is_floating_point_v<T> ? 0x20000
                                   : std::is_signed_v<T>       ? 0x10000
                                                               : 0)}};

// How many channels a pixel has, in the upper half, and what they are.
enum vbChannelDetails : std::uint32_t {
  VB_CHANNELS_ONE = 0x10000,
  VB_CHANNELS_GREY = 0x10001,
  VB_CHANNELS_RGB = 0x30001,
  VB_CHANNELS_BGR = 0x30002,
  VB_CHANNELS_YCBCR = 0x30003,
  VB_CHANNELS_RGBA = 0x40001,
  VB_CHANNELS_BGRA = 0x40002,
};

enum vbBitmapFormat : std::int32_t {
  VB_BITMAPFORMAT_NONE = 0,
  VB_BITMAPFORMAT_INTERLEAVED = 1,
  VB_BITMAPFORMAT_PLANAR = 2,
  VB_BITMAPFORMAT_ROWS = 3,  // each row holds its samples of the first channel, then those of the second ...
};

// Hosts fill this record: its layout is fixed.
struct vbTile {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  vbSampleType sampleType{};
  vbChannelDetails channelDetails{};
  std::uint32_t flags = 0;                                         // who owns the samples; not looked at here
  std::int32_t channelStride = 0, rowStride = 0, pixelStride = 0;  // bytes; negative ones lead to lower addresses
  void* data = nullptr;                                            // the first pixel's sample ...
  std::int32_t channel = 0;                                        // ... of this channel; 0 in planar tiles
  void (*release)(void* data) = nullptr;
  vbBitmapFormat bitmapFormat{};  // vbGetChannelTile leaves it and `channel` to you
};
static_assert(sizeof(void*) != 8 || sizeof(vbTile) == 72);

// Add four planar tiles of floats, sample by sample and from left to right, and fill the output's rectangle with the
// sums: `vwave_sum_grayscale` that of a planar tile, the others one channel of an interleaved tile with three. These
// write all three, so don't sum into two of them at the same time. Beyond its own rectangle an input repeats its edge.
// The output may be one of the inputs. Throw std::runtime_error, before anything is written, for tiles of another kind
// and for inputs without pixels.
template <int Variant>
void vwave_sum_grayscale(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                         vbTile* output);
template <int Variant>
void vwave_sum_y(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth, vbTile* output);
template <int Variant>
void vwave_sum_cb(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth, vbTile* output);
template <int Variant>
void vwave_sum_cr(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth, vbTile* output);
// Into the output's `channel`, whose first sample is at `data`.
template <int Variant>
void vwave_sum_ycbcr(const vbTile* first, const vbTile* second, const vbTile* third, const vbTile* fourth,
                     vbTile* output);

extern template EMENDO_API decltype(vwave_sum_grayscale<2>) vwave_sum_grayscale<2>;
extern template EMENDO_API decltype(vwave_sum_y<2>) vwave_sum_y<2>;
extern template EMENDO_API decltype(vwave_sum_cb<2>) vwave_sum_cb<2>;
extern template EMENDO_API decltype(vwave_sum_cr<2>) vwave_sum_cr<2>;
extern template EMENDO_API decltype(vwave_sum_ycbcr<2>) vwave_sum_ycbcr<2>;

}  // namespace vey::mirel

namespace vey::quellan {

// Raises the samples of an interleaved tile of floats with three channels to the fourth power, and fills the rectangle
// of another such tile, or of the same one. Beyond its own rectangle the source repeats its edge. Throws
// std::runtime_error, before anything is written, for tiles of another kind and for a source without pixels. Tiles of a
// single column are refused, too, unless there is a gap between their rows.
template <int Variant>
mirel::vbError csPowerThreeChannels(const mirel::vbTile* src, mirel::vbTile* dst);

extern template EMENDO_API decltype(csPowerThreeChannels<2>) csPowerThreeChannels<2>;

}  // namespace vey::quellan
