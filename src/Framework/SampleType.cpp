/*
 * Tells how a layout spreads its channels over planes, and gives types and layouts names for
 * messages. Values without a name are printed as numbers.
 */
#include "OrvFramework/SampleType.h"

#include <ostream>

namespace Orv {
namespace {

struct Shape {
  int planes;
  int channels;
};

// The layout's value is the index. Below 8 each channel has a plane of its own; from 8 on one
// plane holds them all, so layout 9 has one plane with three channels. Unknown layouts get no
// planes, which makes ORVImageMaker::Make refuse them.
Shape ShapeOf(SampleLayout layout) {
  static constexpr Shape kShapes[16] = {{0, 0}, {1, 1}, {2, 2}, {3, 3}, {4, 4}, {4, 4}, {4, 4}, {4, 4},
                                        {1, 2}, {1, 3}, {1, 3}, {1, 4}, {1, 4}, {1, 4}, {1, 4}, {1, 4}};
  return layout >= 0 && layout < 16 ? kShapes[layout] : Shape{};
}

}  // namespace

int GetNumPlanesForSampleLayout(SampleLayout layout) { return ShapeOf(layout).planes; }
int GetNumChannelsForSampleLayout(SampleLayout layout) { return ShapeOf(layout).channels; }
// The bounds must match the half of kShapes that has single planes, since ORVImageInfo derives the
// size of a pixel from both.
bool IsInterlaced(SampleLayout layout) { return layout >= 8 && layout < 16; }

std::string ToString(SampleType type) {
  switch (type) {
    case kSampleType8u:
      return "kSampleType8u";
    case kSampleType16s:
      return "kSampleType16s";
    case kSampleType16u:
      return "kSampleType16u";
    case kSampleType32s:
      return "kSampleType32s";
    case kSampleType32f:
      return "kSampleType32f";
  }
  return "SampleType " + std::to_string(type);
}

std::ostream& operator<<(std::ostream& stream, SampleType type) { return stream << ToString(type); }

std::ostream& operator<<(std::ostream& stream, SampleLayout layout) {
  switch (layout) {
    case kSampleLayoutY:
      return stream << "kSampleLayoutY";
    case kSampleLayoutYA_Planar:
      return stream << "kSampleLayoutYA_Planar";
    case kSampleLayoutRGB_Planar:
      return stream << "kSampleLayoutRGB_Planar";
    case kSampleLayoutRGBA_Planar:
      return stream << "kSampleLayoutRGBA_Planar";
    case kSampleLayoutCMYK_Planar:
      return stream << "kSampleLayoutCMYK_Planar";
    case kSampleLayoutRGBA_Interlaced:
      return stream << "kSampleLayoutRGBA_Interlaced";
  }
  return stream << "SampleLayout " << static_cast<int>(layout);
}

}  // namespace Orv
