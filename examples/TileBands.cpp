#include <algorithm>
#include <functional>
#include <stdexcept>

#include "Emendo/HSL.h"
#include "Emendo/VeyMirel.h"
#include "LibVeyMirel/ColourConversion.h"
#include "LibVeyMirel/PixelIterator.h"
#include "LibVeyMirel/TileFill.h"
#include "LibVeyMirel/TileViews.h"
#include "Pictures.h"
#include "TileHost.h"

namespace {

using namespace vey::mirel;
using Tile = vbTilePointer<vbTile>;

Tile MakeFloats(const vbRect& rect, vbChannelDetails channels, vbBitmapFormat format) {
  vbTile* tile = nullptr;
  if (vbCreateTile(&rect, vbSampleTypeFromType_v<float>, channels, format, &tile))
    throw std::runtime_error("No memory for a tile");
  return Tile(tile);
}

// Blurs a plane with pixels that lie so far apart. What the blur leaves out stays in the plane.
Tile TakeBlur(const vbRect& rect, const vbTile& plane, int distance) {
  Tile blur = MakeFloats(rect, VB_CHANNELS_GREY, VB_BITMAPFORMAT_PLANAR);
  vbPixelIterator from, to;
  vbGetPixelIterator(&from, &plane);
  vbGetPixelIterator(&to, blur.get());
  const auto at = [&](int x, int y) {
    vbIteratorMoveTo(&from, x, y);  // beyond the plane it stays on the edge
    return vbIteratorGetSample<float>(&from, 0);
  };
  for (int y = 0; y < rect.height; ++y)
    for (int x = 0; x < rect.width; ++x) {
      const float beside = at(x - distance, y) + at(x + distance, y) + at(x, y - distance) + at(x, y + distance);
      vbIteratorSetPosition(&to, x, y);
      vbIteratorSetSample<float>(&to, 0, at(x, y) / 2 + beside / 8);
    }
  auto* const samples = static_cast<float*>(plane.data);
  std::transform(samples, samples + rect.width * rect.height, static_cast<float*>(blur->data), samples, std::minus());
  return blur;
}

// Brings out the structure of a photograph. Its colours stay.
void BringOutStructure(const vbTile& photograph) {
  const vbRect all{0, 0, photograph.width, photograph.height};
  vbTileSet rgb{.kind = VB_TILESET_TILE, .tile = photograph};
  const Tile ycbcr = MakeFloats(all, VB_CHANNELS_YCBCR, VB_BITMAPFORMAT_INTERLEAVED);
  vbConvertRGBToYCbCr(&rgb, ycbcr.get());

  // Brightness in four bands, from the finest detail to what remains.
  vbTile brightness;
  vbGetChannelTile(ycbcr.get(), 0, &brightness);
  std::vector<Tile> bands;
  bands.push_back(MakeFloats(all, VB_CHANNELS_GREY, VB_BITMAPFORMAT_PLANAR));
  vbCopyTileRect(&brightness, nullptr, 0, 0, bands[0].get());
  for (int i = 0; i < 3; ++i) bands.push_back(TakeBlur(all, *bands[i], 1 << i));
  for (int i = 1; i < 3; ++i) vbScaleAndOffsetTile(1.8f, 0, bands[i].get());

  vwave_sum_y<2>(bands[0].get(), bands[1].get(), bands[2].get(), bands[3].get(), ycbcr.get());
  vbConvertYCbCrToRGB(ycbcr.get(), &rgb);
}

// The host's photograph: red, green and blue side by side, a byte each.
void CorrectBytes(const ORVImage& input, ORVImage& output) {
  std::vector<std::uint8_t> photograph = ToBytes(input);
  const vbRect all{0, 0, input.GetWidth(), input.GetHeight()};
  vbTile* tile = nullptr;
  if (vbCreateTileDescriptor(&all, vbSampleTypeFromType_v<std::uint8_t>, VB_CHANNELS_RGB, VB_BITMAPFORMAT_INTERLEAVED,
                             &tile))
    throw std::runtime_error("No memory for a tile");
  const Tile owner(tile);
  tile->data = photograph.data();
  BringOutStructure(*tile);

  // Corrections of pictures take tiles too.
  ORVImage picture = FromTile(*tile);
  Orv::HSL::ApplyHSLInHCYSpace_throws<2>(picture, picture.GetValidRect(), {.hue = 0, .chroma = 0.2f}, {}, {}, 2,
                                         picture);
  ToTile(picture, tile);
  output = FromBytes(photograph, input.GetSize());
}

const Picture picture("tile-bands", "VeyMirel.h",
                      "more structure, two of four bands of brightness are strengthened, and more colour",
                      CorrectBytes);

}  // namespace
