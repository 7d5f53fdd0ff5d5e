#pragma once

#include "Host.h"
#include "LibVeyMirel/TileCopy.h"

// What hosts write whose pictures are tiles, plain or lockable, for you to copy: pictures for the corrections, and
// back.

// A sample of a tile in planes.
template <class T, class Tile>
T& SampleOf(const Tile& tile, int x, int y, int channel) {
  auto* const first = reinterpret_cast<std::byte*>(tile.data);
  return *reinterpret_cast<T*>(first + std::int64_t{tile.channelStride} * channel +
                               std::int64_t{tile.rowStride} * (y - tile.y) + tile.pixelStride * (x - tile.x));
}

// Tiles have red, green and blue, with alpha or without, as codes of 8 or 16 bits or as floats; or grey codes.
template <class Tile>
void CheckTile(const Tile& tile) {
  using namespace vey::mirel;
  const auto isOneOf = [](auto value, auto... known) { return ((value == known) || ...); };
  const vbSampleType type = tile.sampleType;
  const vbChannelDetails channels = tile.channelDetails;
  const bool hasCodes = isOneOf(type, vbSampleTypeFromType_v<std::uint8_t>, vbSampleTypeFromType_v<std::uint16_t>);
  const bool hasFloats = isOneOf(type, vbSampleTypeFromType_v<float>, vbSampleTypeFromType_v<double>);
  const bool isColour = isOneOf(channels, VB_CHANNELS_RGB, VB_CHANNELS_BGR, VB_CHANNELS_RGBA, VB_CHANNELS_BGRA);
  if (!(isColour && (hasCodes || hasFloats)) && !(channels == VB_CHANNELS_GREY && hasCodes))
    throw std::runtime_error("This tile has no colours");
}

// The colours of a tile at the same place. Pictures have codes from 0 to 32767, which no tile has.
template <class Tile>
ORVImage FromTile(const Tile& tile) {
  using namespace vey::mirel;
  CheckTile(tile);
  Tile* floats = nullptr;
  if (vbCopyTileRectToNewTile(&tile, nullptr, vbSampleTypeFromType_v<float>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR,
                              &floats))
    throw std::runtime_error("No memory for a tile");
  const vbTilePointer<Tile> owner(floats);
  ORVImage picture = MakeColour({tile.x, tile.y, tile.width, tile.height});
  if constexpr (requires { floats->lockCount; })
    if (vbLockTile(floats, VB_ACCESS_READ)) throw std::runtime_error("No memory for a tile");
  Fill(picture, [&](int x, int y, int channel) { return SampleOf<float>(*floats, x, y, channel) * 32767; });
  if constexpr (requires { floats->lockCount; }) vbUnlockTile(floats);
  return picture;
}

// Into what the tile has of the picture, rounded; greys are means, rounded down. Alpha stays.
template <class Tile>
void ToTile(const ORVImage& picture, Tile* tile) {
  using namespace vey::mirel;
  CheckPicture(picture);
  CheckTile(*tile);
  Orv::Rect valid = picture.GetValidRect();
  if (!valid.Clip({tile->x, tile->y, tile->width, tile->height})) return;
  const vbRect rect{valid.GetLeft(), valid.GetTop(), valid.GetWidth(), valid.GetHeight()};
  Tile* codes = nullptr;
  if (vbCreateTile(&rect, vbSampleTypeFromType_v<std::uint16_t>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_PLANAR, &codes))
    throw std::runtime_error("No memory for a tile");
  const vbTilePointer<Tile> owner(codes);
  if constexpr (requires { codes->lockCount; })
    if (vbLockTile(codes, VB_ACCESS_WRITE)) throw std::runtime_error("No memory for a tile");
  const bool hasBytes = tile->sampleType == vbSampleTypeFromType_v<std::uint8_t>;
  for (int channel = 0; channel < 3; ++channel)
    for (int y = valid.GetTop(); y <= valid.GetBottom(); ++y) {
      const std::int16_t* const row = Row<std::int16_t>(picture, y, channel);
      for (int x = valid.GetLeft(); x <= valid.GetRight(); ++x) {
        const int code = std::max<int>(row[x], 0);
        SampleOf<std::uint16_t>(*codes, x, y, channel) =
            std::uint16_t(hasBytes ? (code * 255 + 16383) / 32767 * 256  // copies would drop the fraction
                                   : 2 * code + code / 16384);           // 32767 becomes 65535
      }
    }
  if constexpr (requires { codes->lockCount; }) vbUnlockTile(codes);

  Tile colours = *tile;
  if (tile->channelDetails == VB_CHANNELS_RGBA) colours.channelDetails = VB_CHANNELS_RGB;
  if (tile->channelDetails == VB_CHANNELS_BGRA) colours.channelDetails = VB_CHANNELS_BGR;
  if (vbCopyTileRect(codes, nullptr, 0, 0, &colours)) throw std::runtime_error("This tile takes no colours");
}
