/*
 * Decides for each consumer whether it reads the image in place or from padded copies, and makes
 * those copies. Init must run for a consumer before its first Rows, which throws for an unknown
 * one. After that, Row limits the row number to the reader's top and bottom, then points into the
 * image or goes through CopiedRow to Pad.
 */
#include "pix/ImageSource.h"

#include <fmt/format.h>

#include <numeric>

namespace Pix::Detail {

namespace {

// Rows whose addresses are a multiple of a page apart share the few places that the processor's first cache has
// for one address in a page. A tall window over such an image is read four times as slowly as over copied rows.
bool SharePlaces(std::int64_t rowCount, std::int64_t bytesBetweenRows) {
  // With rows 4096 bytes apart, 7 rows exceed the limit; at 6144 bytes the common divisor is 2048
  // and it takes 13.
  constexpr std::int64_t kPage = 4096, kPlaces = 6;
  return rowCount * std::gcd(bytesBetweenRows, kPage) > kPlaces * kPage;
}

}  // namespace

template <class T>
void ImageSourceExpr<T>::Init(const Request& request) {
  if (plane_.padding == Padding::kRepeatEdge && plane_.region.IsEmpty())
    throw std::runtime_error("An image without pixels has no edge to repeat.");

  // Comes before the search, so that a consumer at the same address as one from a finished run
  // does not inherit its regions.
  std::erase_if(readers_, [](const Reader& r) { return r.run.expired(); });
  const auto known =
      std::find_if(readers_.begin(), readers_.end(), [&](const Reader& r) { return r.consumer == request.consumer; });
  Reader& reader = known != readers_.end() ? *known : readers_.emplace_back(Reader{request.consumer, request.run});
  reader.region = Union(reader.region, request.region);
  reader.loaded = Union(reader.loaded, request.loaded);

  const Region &wanted = reader.region, &image = plane_.region;
  // An image with rows 0 to 99 and wanted rows -2 to 102 give top 0 and bottom 100, so Row reads
  // row 99 for 102. If all wanted rows lie below the image, the limits are 99 and 100, and the
  // last row serves for all. With zeros they stay as wanted, and Pad makes the rows beyond.
  reader.top = wanted.y0, reader.bottom = wanted.y1;
  if (plane_.padding == Padding::kRepeatEdge) {
    reader.top = std::clamp(wanted.y0, image.y0, image.y1 - 1);
    reader.bottom = std::clamp(wanted.y1, image.y0 + 1, image.y1);
  }
  const bool leavesColumns = wanted.x0 < image.x0 || wanted.x1 > image.x1;
  const bool leavesRows = wanted.y0 < image.y0 || wanted.y1 > image.y1;
  // Missing columns need a copy, but a repeated row is just the address of the nearest one; only
  // rows of zeros must be made.
  reader.isCopied = !(reader.loaded == wanted) || leavesColumns || (leavesRows && plane_.padding == Padding::kZero) ||
                    SharePlaces(request.height, plane_.stride * std::int64_t(sizeof(T)));
  reader.isTile = IsTile<T>(wanted) && !reader.isCopied;
  if (!IsTile<T>(wanted))
    reader.ahead = kImageBytesAhead / std::int64_t(sizeof(T));
  else
    reader.ahead = reader.isCopied ? 0 : kTileRowsAhead * plane_.stride;
  reader.rows.Register(request.firstRow, request.height,
                       {reader.loaded.x0, reader.top, reader.loaded.x1, reader.bottom});
}

template <class T>
void ImageSourceExpr<T>::PreferredInputRegion(const Region&) {
  throw Exception("Image source was used like a ruler");
}

template <class T>
const T* ImageSourceExpr<T>::CopiedRow(Reader& reader, std::int64_t y) const {
  reader.rows.Need(y, 1, [&](std::int64_t next) {
    Pad(reader.region, next, reader.rows.template Row<T>(next));
    reader.rows.FillRow(next, reader.region.x1);
  });
  return reader.rows.template Row<T>(y);
}

template <class T>
void ImageSourceExpr<T>::Pad(const Region& wanted, std::int64_t y, T* row) const {
  const Region& image = plane_.region;
  const bool isZero = plane_.padding == Padding::kZero;
  if (isZero && (image.IsEmpty() || y < image.y0 || y >= image.y1)) {
    std::fill(row + wanted.x0, row + wanted.x1, T(0));
    return;
  }
  const T* samples = plane_.data + y * plane_.stride;
  // Image columns 0 to 99 and wanted columns -4 to 103 give 0 and 100, with four samples padded on
  // each side. If all wanted columns lie left of the image, both become wanted.x1 and only the
  // left padding writes.
  const std::int64_t begin = std::clamp(image.x0, wanted.x0, wanted.x1),
                     end = std::clamp(image.x1, wanted.x0, wanted.x1);
  // Whole pixels are repeated, component by component.
  const std::int64_t n = plane_.components;
  // With several components, x0 must be the first component of a pixel, or they change places: for
  // n = 3, columns -6 to -1 take samples 0, 1, 2, 0, 1, 2 of an image that begins at 0.
  const auto repeat = [&](std::int64_t pixel, std::int64_t x0, std::int64_t x1) {
    if (x0 >= x1) return;  // a picture that is kept in part may not have this pixel
    if (isZero || n == 1) return std::fill(row + x0, row + x1, isZero ? T(0) : samples[pixel]);
    for (std::int64_t x = x0; x < x1; ++x) row[x] = samples[pixel + (x - x0) % n];
  };
  repeat(image.x0, wanted.x0, begin);
  // The processor itself reads ahead in whole rows, unless they are shorter than two pages.
  if (end - begin < image.GetWidth() || (end - begin) * std::int64_t(sizeof(T)) < 8192)
    PrefetchTile<false>(plane_.data, plane_.stride, {begin, image.y0, end, image.y1}, y);
  if (begin < end) std::copy(samples + begin, samples + end, row + begin);
  repeat(image.x1 - n, end, wanted.x1);
}

template <class T>
void ImageSourceExpr<T>::Dump(const std::string& consumer, std::ostream& out) {
  const Region& r = plane_.region;
  const std::string label = fmt::format("Image<{}> ({} {} {} {})", TypeName<T>(), r.x0, r.y0, r.x1, r.y1);
  DumpNode(consumer, out, fmt::format("label=\"{}\" style=filled fillcolor=\"#ffffcc\"", label));
}

// The header declares these instances extern and the methods are defined here, so another sample
// type needs a line in both.
template class ImageSourceExpr<std::uint8_t>;
template class ImageSourceExpr<std::int16_t>;
template class ImageSourceExpr<std::uint16_t>;
template class ImageSourceExpr<std::int32_t>;
template class ImageSourceExpr<float>;

}  // namespace Pix::Detail
