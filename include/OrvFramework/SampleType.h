#pragma once

#include <iosfwd>
#include <string>

#include "OrvFramework/Api.h"

namespace Orv {

enum SampleType : int {
  kSampleType8u = 1,
  kSampleType16s = 2,
  kSampleType16u = 3,
  kSampleType32s = 6,
  kSampleType32f = 7
};

// Codes without a name exist: 5 and 6 have four planes; 8 interleaves two channels, 9 and 10 red, green and blue, 11 to
// 15 four.
enum SampleLayout : int {
  kSampleLayoutY = 1,
  kSampleLayoutYA_Planar = 2,
  kSampleLayoutRGB_Planar = 3,
  kSampleLayoutRGBA_Planar = 4,
  kSampleLayoutCMYK_Planar = 7,
  kSampleLayoutRGBA_Interlaced = 11
};

template <class T>
inline constexpr SampleType SampleTypeFromType_v = SampleType{};
template <>
inline constexpr SampleType SampleTypeFromType_v<unsigned char> = kSampleType8u;
template <>
inline constexpr SampleType SampleTypeFromType_v<short> = kSampleType16s;
template <>
inline constexpr SampleType SampleTypeFromType_v<unsigned short> = kSampleType16u;
template <>
inline constexpr SampleType SampleTypeFromType_v<int> = kSampleType32s;
template <>
inline constexpr SampleType SampleTypeFromType_v<float> = kSampleType32f;

// Planes are separate in memory, channels are the samples of one pixel. Both are 0 for an unknown layout.
ORV_API int GetNumPlanesForSampleLayout(SampleLayout layout);
ORV_API int GetNumChannelsForSampleLayout(SampleLayout layout);
ORV_API bool IsInterlaced(SampleLayout layout);

ORV_API std::string ToString(SampleType type);
ORV_API std::ostream& operator<<(std::ostream& stream, SampleType type);
ORV_API std::ostream& operator<<(std::ostream& stream, SampleLayout layout);

}  // namespace Orv
