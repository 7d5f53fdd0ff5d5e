#pragma once

class ORVPropertyID {};

namespace Orv {

enum DngTag : int {};

namespace DngPropertyID {
// Usable while static objects are still being made.
constexpr ORVPropertyID FromIFD0(DngTag) { return {}; }
}  // namespace DngPropertyID

}  // namespace Orv
