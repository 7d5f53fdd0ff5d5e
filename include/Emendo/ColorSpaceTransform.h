#pragma once

#include <array>
#include <functional>
#include <optional>

#include "Emendo/Export.h"
#include "OrvFramework/ColorManagementProfile.h"
#include "OrvFramework/Matrix33.h"

namespace Orv {

// Scales each row to a sum of 1, so that white stays white; the first two entries become multiples of 1/65536. Throws
// std::runtime_error for a row whose sum is 0, or so small that the result would have no meaning.
EMENDO_API Matrix33<float> ForceRowSumTo1(const Matrix33<float>& m);

namespace ColorSpaceTransform {

// What a colour profile does, in a form that needs no calls: a matrix, and a curve for each channel.
struct HomeMadeTransformData {
  Matrix33<float> matrix;
  std::array<float, 3> luminanceWeights;  // of the destination's R, G and B
  std::array<float, 2049> toneCurve;      // entry i is the value at i / 2047; the last one repeats the one before

  // Samples a function on [0, 1], in order, and clamps its values to that range.
  EMENDO_API static std::array<float, 2049> ComputeToneCurve(std::function<float(float)> toneFunction);
};

// From the profile's RGB into a working space, and back. `workingSpace` takes the working space's RGB into the
// reference space of the profile's matrices. Empty when the profile has no such description. Throw std::runtime_error
// for matrices that can't be inverted or whose rows sum to 0.
EMENDO_API std::optional<HomeMadeTransformData> ComputeHomeMadeConversionDataFromProfile(
    const ORVColorManagementProfile& profile, const Matrix33<float>& workingSpace);
EMENDO_API std::optional<HomeMadeTransformData> ComputeHomeMadeConversionDataToProfile(
    const ORVColorManagementProfile& profile, const Matrix33<float>& workingSpace);

}  // namespace ColorSpaceTransform
}  // namespace Orv
