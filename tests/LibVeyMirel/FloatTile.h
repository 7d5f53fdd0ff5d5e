#pragma once

#include "Emendo/VeyMirel.h"
#include "Images.h"

// A rectangle of an image of floats as a tile: one of its planes, or all of its interleaved components.
inline vey::mirel::vbTile FloatTile(const ORVImage& image, const Orv::Rect& rect, unsigned plane = 0) {
  using namespace vey::mirel;
  const bool isInterleaved = Orv::IsInterlaced(image.GetSampleLayout());
  vbTile tile;
  tile.x = rect.GetLeft();
  tile.y = rect.GetTop();
  tile.width = rect.GetWidth();
  tile.height = rect.GetHeight();
  tile.sampleType = vbSampleTypeFromType_v<float>;
  tile.channelDetails = isInterleaved ? VB_CHANNELS_YCBCR : VB_CHANNELS_GREY;
  tile.bitmapFormat = isInterleaved ? VB_BITMAPFORMAT_INTERLEAVED : VB_BITMAPFORMAT_PLANAR;
  tile.channelStride = sizeof(float);
  tile.pixelStride = image.GetPixelByteSize();
  tile.rowStride = image.GetRowByteSize();
  tile.data = &At<float>(const_cast<ORVImage&>(image), tile.x, tile.y, int(plane));
  return tile;
}

// The tile kernels as corrections of images, for the tests in tiles and the benchmarks. The input has the four bands in
// its planes.
using TileSum = decltype(&vey::mirel::vwave_sum_y<2>);
inline void SumPlanes(TileSum sum, const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
  vey::mirel::vbTile bands[4], result = FloatTile(output, rect);
  for (unsigned i = 0; i < 4; ++i) bands[i] = FloatTile(input, input.GetValidRect(), i);
  sum(&bands[0], &bands[1], &bands[2], &bands[3], &result);
}
inline void Power(const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
  const vey::mirel::vbTile source = FloatTile(input, input.GetValidRect());
  vey::mirel::vbTile destination = FloatTile(output, rect);
  vey::quellan::csPowerThreeChannels<2>(&source, &destination);
}
