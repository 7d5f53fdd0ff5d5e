#include "pix/Kernel.h"

namespace Pix::Detail {

std::optional<Request> KernelNode::Accept(const Request& request, int width) {
  region = Widen(Union(region, request.region), width);
  highestEnd = std::max(highestEnd, request.end);
  cache.Register(request.consumer, request.first, request.end, region.x0, region.x1);
  const Request need = Need(region, highestEnd);
  if (need.region == passedOn.region && need.end == passedOn.end) return {};
  return need;
}

std::optional<Region> KernelNode::AcceptPreferred(const Region& request, int width) {
  const Region grown = Widen(Union(preferred, request), width);
  if (grown == preferred) return {};
  preferred = grown;
  return Inflate(grown, margin);
}

}  // namespace Pix::Detail
