#pragma once

#include <stdexcept>
#include <string>

#include "Emendo/Log.h"
#include "LibVeyMirel/ColourConversion.h"
#include "OrvFramework/Assertion.h"
#include "OrvFramework/TileDumper.h"

// Plain tiles and the host's images: images as tiles, and tiles as pictures for those who look for faults.

namespace vey::mirel {

namespace vbDetail {

inline Orv::Rect ToOrvRect(const vbTile& tile) { return {tile.x, tile.y, tile.width, tile.height}; }
inline vbRect ToVbRect(const Orv::Rect& rect) {
  return {rect.GetLeft(), rect.GetTop(), rect.GetWidth(), rect.GetHeight()};
}

// A rectangle of an image's own samples, without a word on their colours. Errors name the function.
inline vbTile DescribeSamples(const ORVImage& image, const Orv::Rect& rect, const std::string& function) {
  const int channels = image.GetNbInterlacingChannels(), sample = image.GetPixelByteSize() / channels;
  if (sample != 1 && sample != 2)
    throw std::invalid_argument(function + ": unsupported image depth: " + std::to_string(sample));
  const auto plane = [&](unsigned i) {
    return static_cast<std::byte*>(const_cast<void*>(image.GetChannelBufferAddress(i)));
  };
  const std::int64_t toNextChannel = image.GetNbChannels() > 1 ? plane(1) - plane(0) : sample;
  for (unsigned i = 1; i < image.GetNbChannels(); ++i)
    if (plane(i) - plane(i - 1) != toNextChannel || std::abs(toNextChannel) > kMaxDistance)
      throw std::invalid_argument(function + ": one distance does not lead to all planes");
  vbTile tile;
  SetRect(ToVbRect(rect), &tile);
  tile.sampleType = sample == 1 ? vbSampleTypeFromType_v<std::uint8_t> : vbSampleTypeFromType_v<std::uint16_t>;
  tile.flags = kBorrowed | 1;
  tile.channelStride = std::int32_t(toNextChannel);
  tile.pixelStride = image.GetPixelByteSize();
  tile.rowStride = image.GetRowByteSize();
  tile.data = plane(0) + std::int64_t{tile.x} * tile.pixelStride + std::int64_t{tile.y} * tile.rowStride;
  return tile;
}

// A copy of the same samples in another order, or none when there is no memory.
inline vbTilePointer<vbTile> Rearrange(const vbTile& tile, vbBitmapFormat format) {
  const vbRect rect = RectOf(tile);
  vbTile* copy = nullptr;
  if (vbCreateTile(&rect, tile.sampleType, tile.channelDetails, format, &copy)) return nullptr;
  const std::size_t size = std::size_t(SampleBytes(tile.sampleType));
  const std::int64_t channels = vbGetChannelCount(tile.channelDetails), from = tile.channelStride,
                     to = copy->channelStride;
  PairPixels(tile, rect, 0, 0, *copy, [=](const PixelPairs& pixels) {
    pixels.ForEach([=](const std::byte* pixel, std::byte* other) {
      for (std::int64_t k = 0; k < channels; ++k) std::memcpy(other + k * to, pixel + k * from, size);
    });
  });
  return vbTilePointer<vbTile>(copy);
}

}  // namespace vbDetail

// The format of an image's layout, by its number.
inline vbBitmapFormat vbBitmapFormatFromSampleLayout(std::int32_t layout) {
  if (layout < 2 || layout > 15) return VB_BITMAPFORMAT_NONE;
  return layout < 8 ? VB_BITMAPFORMAT_PLANAR : VB_BITMAPFORMAT_INTERLEAVED;
}

// A black tile, or none.
inline vbTile* CreateTileRGB(const Orv::Rect& rect, vbBitmapFormat format, vbSampleType type) {
  const vbRect area = vbDetail::ToVbRect(rect);
  vbTile* tile = nullptr;
  if (vbCreateTile(&area, type, VB_CHANNELS_RGB, format, &tile)) {
    const Orv::Assertion assertion("vey::mirel::CreateTileRGB",
                                   "framework/src/Correction/src/LibVeyMirel/vbase/vbfunctions", 2309,
                                   "err == VB_ERROR_NONE", "Got error trying to create tile");
    Orv::AssertionHandler::CurrentAssertionHandler().Handle(assertion);
    return nullptr;
  }
  std::memset(tile->data, 0, std::size_t(vbGetTileByteSize(tile)));
  return tile;
}

// The colours of an image as YCbCr in planes of floats, for the caller to free. None when there is no memory. White is
// the highest code of 8 or 16 bits: pictures, whose codes end at 32767, come out half as bright.
inline void doCreateYCbCrTile(const ORVImage& image, const Orv::Rect& rect, vbTile** ycbcrTile) {
  const std::string function = "vey::mirel::doCreateYCbCrTile";
  *ycbcrTile = nullptr;
  vbTileSet rgb{.kind = VB_TILESET_TILE, .tile = vbDetail::DescribeSamples(image, rect, function)};
  if (Orv::GetNumChannelsForSampleLayout(image.GetSampleLayout()) < 3)
    throw std::invalid_argument(function + ": the image has no colours");
  rgb.tile.channelDetails = VB_CHANNELS_RGB;
  const vbRect area = vbDetail::ToVbRect(rect);
  if (!vbCreateTile(&area, vbSampleTypeFromType_v<float>, VB_CHANNELS_YCBCR, VB_BITMAPFORMAT_PLANAR, ycbcrTile))
    vbConvertRGBToYCbCr(&rgb, *ycbcrTile);
}

}  // namespace vey::mirel

namespace Orv::VeyMirel {

using namespace vey::mirel;

inline vbChannelDetails GetVbChannelDetails(SampleLayout layout) {
  if (layout == kSampleLayoutRGB_Planar || layout == 9) return VB_CHANNELS_RGB;
  if (layout == kSampleLayoutRGBA_Planar || layout == kSampleLayoutRGBA_Interlaced) return VB_CHANNELS_RGBA;
  if (layout <= 16)
    AssertionHandler::CurrentAssertionHandler().Handle({"Orv::VeyMirel::GetVbChannelDetails",
                                                        "framework/src/Correction/src/LibVeyMirel/VeyImageOrv", 212,
                                                        "false", "Invalid sample layout"});
  return {};
}

// A rectangle of an image as a tile that shares its samples, which have 8 or 16 bits. The tile calls those of 16 bits
// unsigned: don't convert the codes of pictures, which end at 32767, by way of it.
inline vbTile CreateTileForBuffer(const ORVImage& image, const Rect& rect) {
  vbTile tile =
      vbDetail::DescribeSamples(image, rect, "Orv::VeyMirel::`anonymous-namespace'::CreateTileForBufferHelper");
  tile.channelDetails = GetVbChannelDetails(image.GetSampleLayout());
  tile.bitmapFormat = vbGetBitmapFormat(&tile);
  return tile;
}
inline vbTile CreateTileForBuffer(ORVImage& image, const Rect& rect) {
  vbTile tile = CreateTileForBuffer(std::as_const(image), rect);
  tile.flags |= vbDetail::kWritable;
  return tile;
}

// How the host describes the picture in a tile. YCbCr passes for RGB.
inline std::pair<SampleLayout, SampleType> MapTileInfoToSampleTypeAndLayout(const vbTile& tile) {
  const SampleType type = tile.sampleType == vbSampleTypeFromType_v<std::uint8_t>    ? kSampleType8u
                          : tile.sampleType == vbSampleTypeFromType_v<std::uint16_t> ? kSampleType16u
                          : tile.sampleType == vbSampleTypeFromType_v<std::int16_t>  ? kSampleType16s
                          : tile.sampleType == vbSampleTypeFromType_v<float>         ? kSampleType32f
                                                                                     : SampleType{};
  const std::uint32_t details = tile.channelDetails;
  const bool isInterleaved = tile.bitmapFormat == VB_BITMAPFORMAT_INTERLEAVED,
             isColour = type != kSampleType16s &&
                        (details == 0x30000 || details == VB_CHANNELS_RGB || details == VB_CHANNELS_YCBCR);
  if (type != SampleType{}) {
    if (details == VB_CHANNELS_ONE || details == VB_CHANNELS_GREY) return {kSampleLayoutY, type};
    if (isColour && isInterleaved) return {SampleLayout{9}, type};
    if (isColour && tile.bitmapFormat == VB_BITMAPFORMAT_PLANAR) return {kSampleLayoutRGB_Planar, type};
    if (details == 0x20000 && isInterleaved && type == kSampleType32f) return {SampleLayout{8}, type};
  }
  throw std::runtime_error("could not map vbTile image info to Orv SampleType/SampleLayout");
}

// Shows a tile to the host, if it wants to see any.
inline void DumpTile(TileDumper& dumper, const vbTile& tile, const std::string& name) {
  if (!DumpManager::IsDumpEnabled()) return;
  const auto [layout, type] = MapTileInfoToSampleTypeAndLayout(tile);
  // Images have no gaps between their pixels, and their rows go down.
  const int run = IsInterlaced(layout) ? vbGetChannelCount(tile.channelDetails) : 1;
  vbTilePointer<vbTile> copy;
  if (vbDetail::ChannelsInRun(tile) != run || tile.rowStride < 0) {
    copy = vbDetail::Rearrange(tile, run > 1 ? VB_BITMAPFORMAT_INTERLEAVED : VB_BITMAPFORMAT_PLANAR);
    if (!copy) return;
  }
  const vbTile& shown = copy ? *copy : tile;
  const int count = GetNumPlanesForSampleLayout(layout);
  std::array<void*, 3> planes{};
  for (int i = 0; i < count; ++i)
    planes[i] = static_cast<std::byte*>(shown.data) + i * std::int64_t{shown.channelStride};
  const PixelData pixels(NoOwnerShipTag(), planes.data(), count, type, layout, tile.width, tile.height,
                         shown.rowStride);
  dumper.DumpTile(pixels, vbDetail::ToOrvRect(tile), name, TileDumper::DumpMode{}, 0);
}
inline void VeyConvertAndDumpYCBCRTileAsRGB(TileDumper& dumper, const vbTile& ycbcrTile, const std::string& step) {
  if (!DumpManager::IsDumpEnabled()) return;
  const vbTilePointer<vbTile> tile(
      CreateTileRGB(vbDetail::ToOrvRect(ycbcrTile), ycbcrTile.bitmapFormat, vbSampleTypeFromType_v<std::uint8_t>));
  if (!tile) return;
  vbTileSet rgb{.kind = VB_TILESET_TILE, .tile = *tile};
  if (const vbError error = vbConvertYCbCrToRGB(&ycbcrTile, &rgb))
    LogCorrectionEngine(4, "%s Couldn't convert YCBCR image tile to RGB to dump for 'step' %s (error: %d)",
                        "Orv::VeyMirel::VeyConvertAndDumpYCBCRTileAsRGB", step.c_str(), int(error));
  else
    DumpTile(dumper, *tile, step);
}

}  // namespace Orv::VeyMirel
