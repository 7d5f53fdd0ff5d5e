#pragma once

namespace Orv {

struct TripletRGB {
  float r{};
  float g{};
  float b{};
};

}  // namespace Orv
