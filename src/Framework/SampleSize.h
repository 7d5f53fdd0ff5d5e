#pragma once

#include "OrvFramework/SampleType.h"

namespace Orv {

// Bytes a sample; 0 for an unknown type.
constexpr int SampleByteSize(SampleType type) {
  switch (type) {
    case kSampleType8u:
      return 1;
    case kSampleType16s:
    case kSampleType16u:
      return 2;
    case kSampleType32s:
    case kSampleType32f:
      return 4;
  }
  return 0;
}

}  // namespace Orv
