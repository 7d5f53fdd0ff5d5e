/*
 * Merges what a kernel node's consumers ask for within one run and derives from it what the node
 * asks of its input.
 */
#include "pix/Kernel.h"

#include <fmt/format.h>

#include <string_view>

namespace Pix::Detail {

void KernelNode::Join(const std::shared_ptr<Run>& run) {
  // Later consumers in the same run must not clear what earlier ones have registered.
  if (run_.lock() == run) return;
  run_ = run;
  region_ = loaded_ = {};
  cache_.Clear();
}

std::optional<Request> KernelNode::Accept(const Request& request) {
  Join(request.run);
  const Region known = region_;
  region_ = Union(region_, request.region);
  loaded_ = Union(loaded_, request.loaded);
  cache_.Register(request.firstRow, request.height + ahead_, loaded_);
  if (region_ == known) return {};
  return ForInput(region_, request.run, cache_.GetNext());
}

Request KernelNode::ForInput(const Region& wanted, const std::shared_ptr<Run>& run, const std::int64_t& row) const {
  const Region region = Inflate(wanted, margin_);
  const Region loaded = Widen(region, margin_.left + batchWidth_ + margin_.right);
  // Holds a reference, to follow the row as it advances, so `row` must outlive the request.
  const auto firstRow = [this, &row] { return row - margin_.top; };
  // Margins of 1 and two rows at once give 4 rows, y - 1 to y + 2.
  return {region, loaded, run, this, firstRow, margin_.top + 1 + ahead_ + margin_.bottom};
}

std::string KernelNode::Describe(const char* kind, const char* stored, const char* value, int vectors,
                                 int lanes) const {
  const std::string_view file = place_.file_name();
  // Without a separator npos + 1 wraps to 0, which keeps the whole name.
  return fmt::format("label=\"{}:{}\\n{}<{}> (Batch<{},{},{}>)\" style=filled fillcolor=\"#ffccff\"",
                     file.substr(file.find_last_of("/\\") + 1), place_.line(), kind, stored, value, vectors, lanes);
}

}  // namespace Pix::Detail
