/*
 * Copies a patch between images of the same format, channel by channel and row by row, with both
 * addressed in the same coordinates.
 */
#include "OrvFramework/TileImage.h"

#include <cstring>

const ImageTools* GetImageToolsInstance() {
  static constexpr ImageTools kTools;
  return &kTools;
}

// False means that the patch leaves the destination or the formats differ, and nothing was
// written. A source that covers only a part of the patch is no failure: the common part is copied.
bool ORVTileImage::PasteSubImageSync(const ImageTools*, const ORVPatch& patch, const ORVImage& source) {
  if (!image_.GetValidRect().Includes(patch.rect_)) return false;
  if (image_.GetSampleType() != source.GetSampleType()) return false;
  if (image_.GetSampleLayout() != source.GetSampleLayout()) return false;

  const Orv::Rect part = patch.rect_.GetIntersection(source.GetValidRect());
  if (part.GetWidth() <= 0) return true;
  const std::int64_t pixelByteSize = source.GetPixelByteSize();
  for (unsigned i = 0; i < source.GetNbChannels(); ++i) {
    const auto* from =
        static_cast<const std::byte*>(source.GetChannelBufferAddress(i)) + part.GetLeft() * pixelByteSize;
    auto* to = static_cast<std::byte*>(image_.GetChannelBufferAddress(i)) + part.GetLeft() * pixelByteSize;
    // The bottom is itself a row of the part, hence <=.
    for (std::int64_t y = part.GetTop(); y <= part.GetBottom(); ++y) {
      std::memcpy(to + y * image_.GetRowByteSize(), from + y * source.GetRowByteSize(),
                  part.GetWidth() * pixelByteSize);
    }
  }
  return true;
}
