#pragma once

#include <vector>

#include "pix/Prefetch.h"
#include "pix/RowCache.h"
#include "pix/Window.h"

namespace Pix {

// What a source gives beyond its image.
enum class Padding { kRepeatEdge, kZero };

// The samples of one plane that may be read; or all samples of an image with interleaved components.
template <class T>
struct ImagePlane {
  const T* data;        // column 0 of row 0 of the frame, which need not lie inside the image
  std::int64_t stride;  // samples between rows
  Region region;        // in samples
  std::int64_t components = 1;
  Padding padding = Padding::kRepeatEdge;
};

namespace Detail {

// Reads an image in place, and no more of it than is needed: others may write beside that. A consumer that reaches over
// the left or right end, or that loads more than it needs, gets copies of the rows, with their ends padded. Each
// consumer gets its own: for two that are far apart, the rows between would be kept.
template <class T>
class ImageSourceExpr : Dumpable {
 public:
  explicit ImageSourceExpr(const ImagePlane<T>& plane) : plane_(plane) {}

  void Init(const Request& request);
  void PreferredInputRegion(const Region&);  // throws: there is nothing below an image

  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    Reader& reader = FindReader(request.consumer);
    RowWindow<T, 1, 1, 1, Before, After> window;
    window.ahead = reader.ahead;
    // A single row of codes is prefetched by its kernel, and tall windows gain nothing. Others may move on by several
    // rows at once.
    if constexpr (Before + After < 4 && (Before + After > 0 || sizeof(T) == 4))
      if (reader.isTile && readers_.size() == 1)
        for (std::int64_t k = 0; k <= request.after; ++k)
          PrefetchTile<false>(plane_.data, plane_.stride, reader.region, request.y + k);
    for (std::int64_t k = -request.before; k <= request.after; ++k) window.Row(0, k) = Row(reader, request.y + k);
    return window;
  }

  void Dump(const std::string& consumer, std::ostream& out);

  const ImagePlane<T>& GetPlane() const { return plane_; }
  // For a picture that is not there yet when its readers register.
  void SetSamples(const T* data, std::int64_t stride) { plane_.data = data, plane_.stride = stride; }

 private:
  struct Reader {
    const void* consumer;
    std::weak_ptr<const Run> run;
    Region region{}, loaded{};
    std::int64_t top = 0, bottom = 0;  // beyond these rows the nearest of them is read
    bool isCopied = false, isTile = false;
    std::int64_t ahead = 0;  // how far from a sample lies one that should be prefetched
    RowCache rows{{sizeof(T)}};
  };
  Reader& FindReader(const void* consumer) {
    for (Reader& reader : readers_)
      if (reader.consumer == consumer) return reader;
    throw Exception("An image source was read by a consumer that had not registered.");
  }
  const T* Row(Reader& reader, std::int64_t y) const {
    y = std::clamp(y, reader.top, reader.bottom - 1);
    return reader.isCopied ? CopiedRow(reader, y) : plane_.data + y * plane_.stride;
  }
  const T* CopiedRow(Reader& reader, std::int64_t y) const;
  void Pad(const Region& region, std::int64_t y, T* row) const;

  ImagePlane<T> plane_;
  std::vector<Reader> readers_;
};

extern template class ImageSourceExpr<std::uint8_t>;
extern template class ImageSourceExpr<std::int16_t>;
extern template class ImageSourceExpr<std::uint16_t>;
extern template class ImageSourceExpr<std::int32_t>;
extern template class ImageSourceExpr<float>;

}  // namespace Detail
}  // namespace Pix
