#pragma once

#include <memory>
#include <utility>

// How a lens darkens the corners of its pictures.
class AttenuationFunction {
 public:
  virtual ~AttenuationFunction() = default;
  // The light at a distance from the centre, relative to the centre. The unit is that of the `radius` that
  // `ComputeAmplificationLUT_throws` gets. The second number is always 0.
  virtual float Evaluate(float distance, float zero) const = 0;
};

class VignettingData {
 public:
  explicit VignettingData(std::shared_ptr<const AttenuationFunction> attenuation)
      : attenuation_(std::move(attenuation)) {}

  // Null for a lens that nobody has measured.
  std::shared_ptr<const AttenuationFunction> Attenuation() const { return attenuation_; }

 private:
  std::shared_ptr<const AttenuationFunction> attenuation_;
};
