#include "pix/Node.h"

#include <fmt/format.h>

#include <ostream>

#include "pix/Check.h"

namespace Pix {
namespace Detail {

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
  if (dumped_) return "";
  out << fmt::format("{} [{}];\n", id, attributes);
  return id;
}

std::string DescribeGroup(const char* kind, int columns, int rows) {
  return fmt::format("label=\"{}<{},{}>\"", kind, columns, rows);
}

}  // namespace Detail

void FailPrecondition(const char* condition) {
  throw std::runtime_error(std::string(condition) + " ; precondition failed.");
}

void FailCondition(const char* condition) { throw std::runtime_error(std::string(condition) + " ; condition failed."); }

void FailLocatedCondition(const char* function, int line, const char* condition, const std::string& detail) {
  throw std::runtime_error(fmt::format("{}::{}::{} ; condition failed. {}", function, line, condition, detail));
}

}  // namespace Pix
