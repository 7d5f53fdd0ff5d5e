#include "OrvFramework/Geometry.h"

#include <ostream>
#include <string>

namespace Orv {

std::ostream& operator<<(std::ostream& stream, const Rect& rect) {
  std::string text;  // no separators of thousands, whatever locale the host has set
  for (const int number : {rect.GetLeft(), rect.GetTop(), rect.GetWidth(), rect.GetHeight()})
    text += (text.empty() ? "(" : ", ") + std::to_string(number);
  return stream << text + ")";
}

}  // namespace Orv
