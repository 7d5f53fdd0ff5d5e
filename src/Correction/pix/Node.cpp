/*
 * Restates a consumer's request in the coordinates of another node, wrapping `firstRow` in a new
 * function so that a chain of them is evaluated afresh at each call, and writes single nodes of
 * graph dumps.
 */
#include "pix/Node.h"

#include <fmt/format.h>

#include <ostream>

namespace Pix::Detail {

Request ScaleUp(Request request, std::int64_t nx, std::int64_t ny) {
  request.region = ScaleUpRegion(request.region, nx, ny);
  request.loaded = ScaleUpRegion(request.loaded, nx, ny);
  request.firstRow = [firstRow = std::move(request.firstRow), ny] { return firstRow() * ny; };
  request.height *= ny;
  return request;
}

Request ScaleDown(Request request, std::int64_t nx, std::int64_t ny) {
  request.region = ScaleDownRegion(request.region, nx, ny);
  request.loaded = ScaleDownRegion(request.loaded, nx, ny);
  request.firstRow = [firstRow = std::move(request.firstRow), ny] { return FloorDivide(firstRow(), ny); };
  // A window may start inside a pixel: 3 sample rows with ny = 2 touch up to ceil(2 / 2) + 1 = 2
  // pixel rows.
  request.height = CeilDivide(request.height - 1, ny) + 1;
  return request;
}

Request Move(Request request, std::int64_t dx, std::int64_t dy) {
  request.region = MoveRegion(request.region, dx, dy);
  request.loaded = MoveRegion(request.loaded, dx, dy);
  request.firstRow = [firstRow = std::move(request.firstRow), dy] { return firstRow() + dy; };
  return request;
}

std::string Dumpable::DumpNodeAlone(const std::string& consumer, std::ostream& out, const std::string& attributes) {
  const std::string id = fmt::format("n{}", static_cast<const void*>(this));
  out << fmt::format("{} -> {};\n", id, consumer);
  // The edge is out by now, since each consumer needs its own; the empty name keeps `DumpNode`
  // from visiting the inputs again.
  if (dumped_) return "";
  out << fmt::format("{} [{}];\n", id, attributes);
  return id;
}

std::string DescribeGroup(const char* kind, int columns, int rows) {
  return fmt::format("label=\"{}<{},{}>\"", kind, columns, rows);
}

}  // namespace Pix::Detail
