#include "pix/Node.h"

#include <fmt/format.h>

#include <ostream>

#include "Check.h"

namespace Pix::Detail {

std::string Dumpable::DumpNodeAlone(const std::string& consumer, std::ostream& out, const std::string& attributes) {
  const std::string id = fmt::format("n{}", static_cast<const void*>(this));
  out << fmt::format("{} -> {};\n", id, consumer);
  if (dumped_) return "";
  out << fmt::format("{} [{}];\n", id, attributes);
  dumped_ = true;
  return id;
}

std::string DescribeGroup(const char* kind, int columns, int rows) {
  return fmt::format("label=\"{}<{},{}>\"", kind, columns, rows);
}

void FailPrecondition(const char* condition) {
  throw std::runtime_error(std::string(condition) + " ; precondition failed.");
}

void FailCondition(const char* condition) { throw std::runtime_error(std::string(condition) + " ; condition failed."); }

void FailLocatedCondition(const char* function, int line, const char* condition, const std::string& detail) {
  throw std::runtime_error(fmt::format("{}::{}::{} ; condition failed. {}", function, line, condition, detail));
}

}  // namespace Pix::Detail
