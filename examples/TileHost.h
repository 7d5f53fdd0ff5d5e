#pragma once

#include "Host.h"
#include "LibVeyMirel/TileCopy.h"

// What hosts write whose pictures are tiles, for you to take over: pictures for the corrections, and back.

// The colours of a tile of RGB, with alpha or without, or of grey, at the same place. Pictures have codes from 0 to
// 32767, which no tile has.
inline ORVImage FromTile(const vey::mirel::vbTile& tile) {
  using namespace vey::mirel;
  vbTile* floats = nullptr;
  if (vbCopyTileRectToNewTile(&tile, nullptr, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR,
                              &floats))
    throw std::runtime_error("This tile has no colours");
  const vbTilePointer<vbTile> owner(floats);
  ORVImage picture = MakeColour({tile.x, tile.y, tile.width, tile.height});
  const float* value = static_cast<const float*>(floats->data);
  Fill(picture, [&](int, int, int) { return *value++ * 32767 + 0.5f; });
  return picture;
}

// Into what the tile has of the picture. Alpha stays.
inline void ToTile(const ORVImage& picture, vey::mirel::vbTile* tile) {
  using namespace vey::mirel;
  const Orv::Rect valid = picture.GetValidRect();
  const vbRect rect{valid.GetLeft(), valid.GetTop(), valid.GetWidth(), valid.GetHeight()};
  vbTile* codes = nullptr;
  if (vbCreateTile(&rect, vbSampleTypeFromType_v<std::uint16_t>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, &codes))
    throw std::runtime_error("No memory for a tile");
  const vbTilePointer<vbTile> owner(codes);
  const bool hasBytes = tile->sampleType == vbSampleTypeFromType_v<std::uint8_t>;
  auto* code = static_cast<std::uint16_t*>(codes->data);
  ForEachSample(picture, [&](const auto& sample, int, int, int) {
    const int positive = std::max(int(sample), 0);
    if (hasBytes)
      *code++ = std::uint16_t((positive * 255 + 16383) / 32767 * 256);  // copies would drop the fraction
    else
      *code++ = std::uint16_t(2 * positive + positive / 16384);  // 32767 becomes 65535
  });
  vbTile colours = *tile;
  if (tile->channelDetails == VB_CHANNELS_RGBA) colours.channelDetails = VB_CHANNELS_RGB;
  if (tile->channelDetails == VB_CHANNELS_BGRA) colours.channelDetails = VB_CHANNELS_BGR;
  if (vbCopyTileRect(codes, nullptr, 0, 0, &colours)) throw std::runtime_error("This tile takes no colours");
}
