#pragma once

#include <functional>
#include <optional>

#include "OrvFramework/Api.h"
#include "OrvFramework/Matrix33.h"

struct ProfileConversionData {
  std::function<float(float)> toneFunction;
  Matrix33<float> matrix;
};

// The host's colour profile. An empty answer means that it has no description by a matrix and a curve.
class ORV_API ORVColorManagementProfile {
 public:
  virtual ~ORVColorManagementProfile();
  // The matrix takes the reference space to profile RGB and has an inverse. Then the function encodes light.
  virtual std::optional<ProfileConversionData> GetConversionDataToProfile() const = 0;
  // The function decodes to light. Then the matrix takes profile RGB to the reference space.
  virtual std::optional<ProfileConversionData> GetConversionDataFromProfile() const = 0;
};
