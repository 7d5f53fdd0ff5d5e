#include "OrvFramework/Geometry.h"

#include <ostream>

namespace Orv {

std::ostream& operator<<(std::ostream& stream, const Rect& rect) {
  return stream << "(" << rect.GetLeft() << ", " << rect.GetTop() << ", " << rect.GetWidth() << ", " << rect.GetHeight()
                << ")";
}

}  // namespace Orv
