#include "pix/Kernel.h"

namespace Pix::Detail {

std::optional<Request> KernelNode::Accept(const Request& request, int width) {
  region_ = Widen(Union(region_, request.region), width);
  const std::int64_t end = request.end + ahead_;
  highestEnd_ = std::max(highestEnd_, end);
  cache_.Register(request.consumer, request.first, end, region_.x0, region_.x1);
  const Request need = Need(region_, highestEnd_);
  if (need.region == passedOn_.region && need.end == passedOn_.end) return {};
  return need;
}

std::optional<Region> KernelNode::AcceptPreferred(const Region& request, int width) {
  const Region grown = Widen(Union(preferred_, request), width);
  if (grown == preferred_) return {};
  preferred_ = grown;
  return Inflate(grown, margin_);
}

}  // namespace Pix::Detail
