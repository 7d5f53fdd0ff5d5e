/*
 * Turns failed checks into std::runtime_error exceptions whose text starts with the condition, or
 * with the function and line where those are given. None of these functions returns.
 */
#include "pix/Check.h"

#include <stdexcept>

namespace Pix {

void FailPrecondition(const char* condition) {
  throw std::runtime_error(std::string(condition) + " ; precondition failed.");
}

void FailCondition(const char* condition) { throw std::runtime_error(std::string(condition) + " ; condition failed."); }

void FailLocatedCondition(const char* function, int line, const char* condition, const std::string& detail) {
  throw std::runtime_error(fmt::format("{}::{}::{} ; condition failed. {}", function, line, condition, detail));
}

}  // namespace Pix
