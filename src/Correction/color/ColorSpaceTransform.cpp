/*
 * Prepares the matrix, luminance weights and sampled tone curve for converting colours between a
 * profile and a working space. Both directions pass through a common reference space and differ in
 * which side has its matrix inverted. They return nothing if the profile yields no conversion
 * data.
 */
#include "Emendo/ColorSpaceTransform.h"

#include <algorithm>

#include "color/MatrixMath.h"
#include "pix/Check.h"

namespace Orv {

// Divides each row by its sum and rounds to steps of 1/65536, so that equal channels stay equal:
// {2, 1, 1} becomes {0.5, 0.25, 0.25}.
Matrix33<float> ForceRowSumTo1(const Matrix33<float>& m) {
  Matrix33<float> result;
  for (std::size_t row = 0; row < 9; row += 3) {
    std::array i{m.m[row], m.m[row + 1], m.m[row + 2]};
    // A common factor cancels out in the division by the sum.
    if (std::isinf(i[0] + i[1] + i[2]))
      for (float& value : i) value *= 0.25f;  // finite entries have a finite sum then
    CONDITION(i[0] + i[1] + i[2] != 0);
    constexpr float kSteps = 65536;
    const float scale = kSteps / (i[0] + i[1] + i[2]);
    const auto quantize = [scale](float value) {
      const float steps = std::nearbyint(value * scale);
      // Converting a larger float to int is undefined. Not-a-number fails this comparison too.
      CONDITION(std::fabs(steps) < 0x1p31f && "The sum of a row is too small.");
      return float(int(steps)) / kSteps;  // an integer has no negative zero
    };
    const float first = quantize(i[0]), second = quantize(i[1]);
    result.m[row] = first;
    result.m[row + 1] = second;
    // The last entry takes up the rounding: three equal entries become 21845, 21845 and 21846
    // steps.
    result.m[row + 2] = 1 - first - second;
  }
  return result;
}

namespace ColorSpaceTransform {

namespace {

constexpr float kLeastDeterminant = 0.001f;

// `destination` takes the destination's RGB into the reference space.
HomeMadeTransformData MakeTransform(const Matrix33<float>& matrix, const Matrix33<float>& destination,
                                    const std::function<float(float)>& toneFunction) {
  // The middle row serves as luminance weights; callers make it sum to 1, so white has luminance
  // 1.
  const auto& m = destination.m;
  return {matrix, {m[3], m[4], m[5]}, HomeMadeTransformData::ComputeToneCurve(toneFunction)};
}

}  // namespace

std::array<float, 2049> HomeMadeTransformData::ComputeToneCurve(std::function<float(float)> toneFunction) {
  // Index 2047 stands for 1, and the last entry repeats it as a neighbour for interpolation.
  constexpr float kStep = 1.f / 2047;
  std::array<float, 2049> curve;
  for (std::size_t i = 0; i < curve.size(); ++i)
    curve[i] = std::min(1.f, std::max(0.f, toneFunction(std::min(1.f, float(i) * kStep))));  // 0 for not-a-number
  return curve;
}

std::optional<HomeMadeTransformData> ComputeHomeMadeConversionDataFromProfile(const ORVColorManagementProfile& profile,
                                                                              const Matrix33<float>& workingSpace) {
  const auto data = profile.GetConversionDataFromProfile();
  if (!data) return {};
  // Read from right to left: profile to reference space, then to the working space.
  const Matrix33<float> matrix = ForceRowSumTo1(Inverse(workingSpace, kLeastDeterminant) * data->matrix);
  return MakeTransform(matrix, ForceRowSumTo1(workingSpace), data->toneFunction);
}

std::optional<HomeMadeTransformData> ComputeHomeMadeConversionDataToProfile(const ORVColorManagementProfile& profile,
                                                                            const Matrix33<float>& workingSpace) {
  const auto data = profile.GetConversionDataToProfile();
  if (!data) return {};
  const Matrix33<float> matrix = ForceRowSumTo1(data->matrix * workingSpace);
  // The profile is the destination here, so its matrix is inverted to lead back to the reference
  // space.
  return MakeTransform(matrix, ForceRowSumTo1(Inverse(data->matrix, kLeastDeterminant)), data->toneFunction);
}

}  // namespace ColorSpaceTransform
}  // namespace Orv
