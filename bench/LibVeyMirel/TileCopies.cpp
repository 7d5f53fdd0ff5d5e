#include "Bench.h"
#include "Images.h"
#include "LibVeyMirel/ImageTiles.h"
#include "LibVeyMirel/TileFill.h"

// The tile library consists of headers, so this measures what the compiler makes of them.

namespace {

using namespace vey::mirel;

// Passes the picture as a tile of bytes, and a new one that the work goes into.
template <class T>
Bench::WholeCorrection WithTiles(vbChannelDetails details, void (*work)(const vbTile& picture, vbTile* tile)) {
  const auto tile = std::make_shared<vbTilePointer<vbTile>>();
  return [=](const ORVImage& input, ORVImage&) {
    const vbTile picture = Orv::VeyMirel::CreateTileForBuffer(input, input.GetValidRect());
    const vbRect rect{picture.x, picture.y, picture.width, picture.height};
    if (vbTile* created = nullptr; !*tile) {
      vbCreateTile(&rect, vbSampleTypeFromType_v<T>, details, VB_BITMAPFORMAT_PLANAR, &created);
      tile->reset(created);
    }
    work(picture, tile->get());
  };
}

void Copy(const vbTile& picture, vbTile* tile) { vbCopyTileRect(&picture, nullptr, 0, 0, tile); }
void Fill(const vbTile&, vbTile* tile) { vbFillTile(0.5f, tile); }
void Convert(const vbTile& picture, vbTile* tile) {
  const vbTileSet rgb{.kind = VB_TILESET_TILE, .tile = picture};
  vbConvertRGBToYCbCr(&rgb, tile);
}

constexpr Orv::SampleType kBytes = Orv::kSampleType8u;
const Bench benches[] = {
    {"vbCopyTileRect to 16 bits", kBytes, kInterleavedRGB, WithTiles<std::uint16_t>(VB_CHANNELS_RGB, Copy)},
    {"vbCopyTileRect to grey floats", kBytes, kInterleavedRGB, WithTiles<float>(VB_CHANNELS_GREY, Copy)},
    {"vbFillTile", kBytes, kInterleavedRGB, WithTiles<float>(VB_CHANNELS_GREY, Fill)},
    {"vbConvertRGBToYCbCr", kBytes, kInterleavedRGB, WithTiles<float>(VB_CHANNELS_YCBCR, Convert)},
};

}  // namespace
