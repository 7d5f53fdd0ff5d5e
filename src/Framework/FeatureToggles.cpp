#include "OrvFramework/FeatureToggles.h"

#include <atomic>
#include <cstdint>

namespace Orv {
namespace {

std::atomic<std::uint64_t> enabledKeys;  // one bit a key: corrections ask inside their loops

}  // namespace

bool FeatureToggles::IsEnabled(Key key) { return enabledKeys >> key & 1; }

void FeatureToggles::Set(Key key, bool enabled) {
  const std::uint64_t bit = std::uint64_t{1} << key;
  if (enabled) {
    enabledKeys |= bit;
  } else {
    enabledKeys &= ~bit;
  }
}

}  // namespace Orv
