/*
 * Holds the steps for comparing a grey picture with a blurred ideal of itself. Uneven light is
 * fitted as a plane and divided out, histograms count the codes, and a threshold turns the picture
 * into two levels. These can then be blurred, and the squared differences from a 16-bit picture
 * added up. The two-level image is stored as floats because the blur and the comparison read
 * floats. No state is kept between calls.
 */
#include "Emendo/LensSoftness.h"

#include <Eigen/LU>
#include <algorithm>

#include "pix/Images.h"
#include "pix/Run.h"
#include "pix/toolbox/Blur.h"
#include "pix/toolbox/Extremes.h"

namespace Orv::LensSoftness {

namespace {

using Pix::F16;

// The whole of a grey image, to be read or written.
template <class T, class Image>
auto Whole(Image& image) {
  return Pix::Grey<T>(image, Rect::FromSize(image.GetSize()));
}

// Hosts know the text of a failure.
std::shared_ptr<ORVImageLocal> MakeGrey(const Size& size, SampleType type, const char* call) {
  const auto image = std::make_shared<ORVImageLocal>();
  // The text is that of a call as hosts expect it, so it may name variables that do not exist
  // here.
  if (!ORVImage_Create(image.get(), size, type, kSampleLayoutY)) Pix::FailCondition(call);
  return image;
}

}  // namespace

template <int Variant>
std::tuple<Eigen::Matrix<float, 3, 1>, VecBase2D_T<float, Orv::Details::PointTag>> FitPlaneToImage(
    const ORVImage& image, int threshold, int numValidPixels) {
  const auto centre = image.GetValidRect().GetCenterPoint();
  const auto source = Whole<const std::int16_t>(image);

  // What the normal equations need to know of the pixels that count. Positions are whole or half numbers, so that all
  // sums are exact.
  struct {
    double count, x, y, code, xx, xy, yy, xCode, yCode;
  } sum{};
  Pix::ProcessRegion(source, Pix::Sink<int>(Pix::ToRegion(image.GetValidRect()), [&](const auto& at) {
                       // Is 1 for codes above the threshold and 0 for others, a code equal to it
                       // included. Multiplied into position and code, it removes a pixel from all
                       // the sums.
                       const double counts = at() > threshold;  // without a branch, the sums stay in registers
                       const double x = counts * (double(at.column) - centre.x);
                       const double y = counts * (double(at.row) - centre.y), code = counts * at();
                       sum.count += counts, sum.x += x, sum.y += y, sum.code += code;
                       sum.xx += x * x, sum.xy += x * y, sum.yy += y * y, sum.xCode += x * code, sum.yCode += y * code;
                     }));
  const auto& [i, x, y, code, xx, xy, yy, xCode, yCode] = sum;
  // The caller must have counted by the same rule, strictly above the threshold.
  CONDITION(i == numValidPixels && "Inconsistency in the number of valid pixels used for the plane fitting");

  // Slopes are found around the mean position, so that a small area far from the centre has a plane too. All is
  // multiplied by the number of pixels, which spares a division that rounds.
  Eigen::FullPivLU<Eigen::Matrix2d> equations;
  // Relative to the largest pivot. Pixels that all lie on one line, or none at all, leave the
  // equations without a unique answer.
  equations.setThreshold(1e-13);
  // Take 3 x 3 pixels whose columns hold 90, 100 and 110: i * xx is 9 * 6 = 54 and i * xCode is 9
  // * 60 = 540, which makes a slope of 10.
  equations.compute(Eigen::Matrix2d{{i * xx - x * x, i * xy - x * y}, {i * xy - x * y, i * yy - y * y}});
  Eigen::Vector3f plane = Eigen::Vector3f::Zero();
  // Without a unique answer the plane stays 0, which CompensateIllumination takes as a sign to
  // change nothing. This also keeps the division by i away from an empty set.
  if (equations.isInvertible()) {
    const Eigen::Vector2d slopes = equations.solve(Eigen::Vector2d(i * xCode - x * code, i * yCode - y * code));
    // The height of the plane at the centre of the image, not at the mean position: the slopes'
    // share at the mean position is taken off the mean code.
    const double level = (code - slopes.dot(Eigen::Vector2d(x, y))) / i;
    plane = Eigen::Vector3d(slopes[0], slopes[1], level).cast<float>();
  }
  return {plane, centre};
}

template <int Variant>
std::shared_ptr<const ORVImage> CompensateIllumination(const ORVImage& image, int threshold, int numValidPixels) {
  const auto [plane, centre] = FitPlaneToImage<Variant>(image, threshold, numValidPixels);
  const auto source = Whole<const std::int16_t>(image);
  const auto compensated =
      MakeGrey(image.GetSize(), kSampleType16s, "ORVImage_Create(imageCompensated.get(), &inputImage)");
  const auto destination = Whole<std::int16_t>(*compensated);
  // A level of 0 or less cannot serve as a divisor, so the codes are copied as they are.
  if (plane[2] <= 0) {
    Pix::ProcessRegion(source, destination);
    return compensated;
  }
  const auto even = Pix::Kernel<F16>(source, [a = plane[0], b = plane[1], c = plane[2], centre](const auto& at) {
    // Light is relative to the centre, where it is 1. With a slope of 0.01 and a level of 100, it
    // is 1.1 at 1000 pixels to the right, and a code of 110 becomes 100.
    const F16 code = at(), light = ((at.x() - centre.x) * a + (at.y() - centre.y) * b) / c + 1.f;
    // Far from the centre a steep plane may fall to 0 or below; codes there stay as they are.
    return Select(light > 0.f, code / light, code);
  });
  Pix::ProcessRegion(even, destination);
  return compensated;
}

template <int Variant>
void ComputeHistograms(const ORVImage& image, const Rect& rect, Lut& histogram, Lut& histogramSmooth) {
  CONDITION(histogram.IsInitialized() && histogramSmooth.IsInitialized());
  // The buffers are read as raw int and float below, so the types have to match.
  CONDITION(histogram.Type() == Orv::kSampleType32s && histogramSmooth.Type() == Orv::kSampleType32f);
  const auto source = Whole<const std::int16_t>(image);

  int* const counts = histogram.BufferAs<int>();
  const unsigned size = histogram.Size();
  // Counts from an earlier call are dropped, not added to.
  std::fill_n(counts, size, 0);
  Pix::ProcessRegion(source, Pix::Sink<int>(Pix::ToRegion(rect), [counts, size](const auto& at) {
                       const unsigned code = at();  // a negative one lies beyond any table
                       if (code < size) ++counts[code];
                     }));

  // No 16-bit code is above 32767, so a larger table has no counts beyond it.
  const int last = int(std::min(size, 32768u)) - 1;
  float* const means = histogramSmooth.BufferAs<float>();
  for (int i = 0; i < int(histogramSmooth.Size()); ++i) {
    float sum = 0;
    // The mean of 7 neighbours. Beyond either end the outermost count is repeated: entry 0 takes
    // count 0 four times, and counts 1, 2 and 3 once.
    for (int k = i - 3; k <= i + 3; ++k) sum += float(counts[std::clamp(k, 0, last)]);
    means[i] = sum * (1 / 7.f);
  }
}

template <int Variant>
std::shared_ptr<ORVImage> ComputePseudoBinary(const ORVImage& grayImage, ThresholdAndModes thresholdAndModes) {
  const auto source = Whole<const std::int16_t>(grayImage);
  const auto imageBinary = MakeGrey(grayImage.GetSize(), kSampleType32f,
                                    "ORVImage_Create( imageBinary.get(), grayImage.GetWidth(), grayImage.GetHeight(), "
                                    "Orv::kSampleType32f, Orv::kSampleLayoutY)");
  using Codes = Pix::Batch<std::int16_t, 2, 16>;
  const auto binary = Pix::Kernel<Codes>(source, [modes = thresholdAndModes](const auto& at) {
    return Select(at() > modes.threshold, Codes(modes.highMode), Codes(modes.lowMode));
  });
  // The maximum is taken first and the minimum after it. This closes small dark spots within
  // bright areas and then brings the outlines back; the other order would remove small bright
  // spots instead.
  Pix::ProcessRegion(Pix::Toolbox::Min2D<2>(Pix::Toolbox::Max2D<2>(binary)), Whole<float>(*imageBinary));
  return imageBinary;
}

template <int Variant>
std::shared_ptr<const ORVImage> BlurImage(const ORVImage& image, const std::array<float, 2>& weights) {
  const auto source = Whole<const float>(image);
  const auto blurred = MakeGrey(image.GetSize(), kSampleType32f,
                                "ORVImage_Create( blurred.get(), inputImage.GetWidth(), inputImage.GetHeight(), "
                                "Orv::kSampleType32f, Orv::kSampleLayoutY)");
  // Blurs down the columns and then along the rows with the same weights, which equals one square
  // blur at less cost.
  Pix::ProcessRegion(Pix::Toolbox::BlurH<2>(Pix::Toolbox::BlurV<2>(source, weights), weights), Whole<float>(*blurred));
  return blurred;
}

namespace {

// Floats added one after the other. A long sum would swallow small numbers, so it is kept in parts. How long these are
// shows in the last bits of the result.
class LongSum {
 public:
  void Add(float value) {
    part_ += value;
    // A float has 24 bits, so 16777216 + 1 stays 16777216. Moving the part into a double after
    // every 8192 values keeps it small.
    if (++count_ % 8192 != 0) return;
    total_ += part_;
    part_ = 0;
  }
  // Includes the values added since the last full part.
  float Get() const { return float(total_ + part_); }

 private:
  double total_ = 0;
  float part_ = 0;
  std::int64_t count_ = 0;
};

}  // namespace

template <int Variant>
float ComputeImageL2Diff(const ORVImage& originalImage, const ORVImage& imageAfterConv) {
  CONDITION(originalImage.GetSampleType() == Orv::kSampleType16s &&
            imageAfterConv.GetSampleType() == Orv::kSampleType32f);
  // Each rectangle has to contain the other, which only equal ones do.
  CONDITION(
      imageAfterConv.GetValidRect().GetIntersection(originalImage.GetValidRect()) == originalImage.GetValidRect() &&
      originalImage.GetValidRect().GetIntersection(imageAfterConv.GetValidRect()) == imageAfterConv.GetValidRect() &&
      "The images must have the same valid region");
  const auto pairs = Pix::Zip(Whole<const std::int16_t>(originalImage), Whole<const float>(imageAfterConv));
  LongSum sum;
  Pix::ProcessRegion(pairs, Pix::Sink<float>(Pix::ToRegion(originalImage.GetValidRect()), [&sum](const auto& at) {
                       const auto [original, filtered] = at();
                       // The result is the plain sum, neither a mean nor a root: differences of 3
                       // and 4 give 25.
                       sum.Add((original - filtered) * (original - filtered));
                     }));
  return sum.Get();
}

// The templates have their bodies here, so the variant that other files link to has to be
// instantiated here.
template EMENDO_API decltype(FitPlaneToImage<2>) FitPlaneToImage<2>;
template EMENDO_API decltype(CompensateIllumination<2>) CompensateIllumination<2>;
template EMENDO_API decltype(ComputeHistograms<2>) ComputeHistograms<2>;
template EMENDO_API decltype(ComputePseudoBinary<2>) ComputePseudoBinary<2>;
template EMENDO_API decltype(BlurImage<2>) BlurImage<2>;
template EMENDO_API decltype(ComputeImageL2Diff<2>) ComputeImageL2Diff<2>;

}  // namespace Orv::LensSoftness
