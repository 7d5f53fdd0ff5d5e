#include "pix/Kernel.h"

#include <fmt/format.h>

#include <cmath>
#include <string_view>

namespace Pix::Detail {

void KernelNode::Join(const std::shared_ptr<Run>& run) {
  const auto current = run_.lock();
  if (current == run) return;
  if (current) throw Exception("A node can't be read by two runs at once.");
  run_ = run;
  region_ = loaded_ = {};
  scale_ = 0;
  fresh_ = last_ = -std::numeric_limits<double>::infinity();
  cache_.Clear();
}

std::optional<Request> KernelNode::Accept(const Request& request) {
  Join(request.run);
  // Rows are kept for consumers that move through them together.
  if (scale_ != 0 && std::abs(request.scale / scale_ - 1) > 1e-6)
    throw Exception("A computed node can't be read at two scales. Keep its rows, or compute it twice.");
  scale_ = request.scale;
  const auto known = std::tuple(region_, fresh_, last_);
  region_ = Union(region_, request.region);
  loaded_ = Union(loaded_, request.loaded);
  fresh_ = std::max(fresh_, request.fresh);
  last_ = std::max(last_, request.last);
  cache_.Register(request.consumer, {request.height + ahead_, request.first, request.last + double(ahead_)}, loaded_);
  if (known == std::tuple(region_, fresh_, last_)) return {};

  const double start = (double(region_.y0) - last_) / request.scale;
  request.run->firstRow = std::min(request.run->firstRow, std::int64_t(std::floor(start)));
  return ForInput({region_, {}, request.run, this, 1, 0, fresh_, last_, request.scale});
}

Request KernelNode::ForInput(const Request& wanted) const {
  Request need = wanted;
  need.region = Inflate(wanted.region, margin_);
  need.loaded = Widen(need.region, margin_.left + batchWidth_ + margin_.right);
  need.consumer = this;
  need.height = margin_.top + 1 + ahead_ + margin_.bottom;
  need.first = wanted.fresh - double(margin_.top);
  need.fresh = wanted.fresh + double(margin_.bottom);
  need.last = wanted.last + double(ahead_ + margin_.bottom);
  return need;
}

std::string KernelNode::Describe(const char* kind, const char* stored, const char* value, int vectors,
                                 int lanes) const {
  const std::string_view file = place_.file_name();
  return fmt::format("label=\"{}:{}\\n{}<{}> (Batch<{},{},{}>)\" style=filled fillcolor=\"#ffccff\"",
                     file.substr(file.find_last_of("/\\") + 1), place_.line(), kind, stored, value, vectors, lanes);
}

}  // namespace Pix::Detail
