/*
 * Prepares raw mosaics for a network that works on floats. One path turns each code into a signal
 * scaled to at most 1 and the noise expected at that signal, written as two channels, either
 * interleaved or as separate planes. The other adds noise from a repeated table of bytes to a
 * mosaic in place. Both first work out one value per site of the colour filter pattern, so that
 * the kernels need not ask for the channel of each pixel.
 */
#include <algorithm>
#include <cmath>

#include "Emendo/DeepRaw2RGB.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "raw/RepeatedPattern.h"

namespace Orv::DeepRaw2RGB {

namespace {

using Pix::F16;

// `open` makes the destination over the tensor: one plane or two.
template <class Open>
void FillTensor(const PixelData& imageIn, float scale, const std::array<NoiseCurve, 3>& noiseCurves,
                const CFALayout& cfaLayout, PixelData& tensor, const Open& open) {
  // Checked before the buffers are wrapped, since the source is then read as a single plane of
  // 16-bit codes.
  PRECONDITION(imageIn.SampleType() == Orv::kSampleType16s);
  PRECONDITION(imageIn.SampleLayout() == Orv::kSampleLayoutY);
  const ORVImage mosaic = WrapPixelDataInORVImage(imageIn);
  ORVImage output = WrapPixelDataInORVImage(tensor);
  const auto source = Pix::Grey<const std::int16_t>(mosaic, mosaic.GetValidRect());
  const auto destination = open(output, output.GetValidRect());

  // Curves are indexed by the channel which the filter has at that site, 0 to 2.
  const auto curveAt = [&](int x, int y) -> const NoiseCurve& {
    return noiseCurves[LayoutHelpers::GetRGBChannelAtXY_throws(cfaLayout, x, y)];
  };
  // The signal is code / scale, so a variance of slope * code + intercept has to be divided by
  // scale squared. One factor goes into the signal, which leaves slope / scale here. With scale
  // 1000, slope 2 and intercept 500 that is 0.002 and 0.0005, and code 500 gives 0.5 * 0.002 +
  // 0.0005 = 0.0015.
  const SiteValues slopes = ForEachSite([&](int x, int y) { return curveAt(x, y).slope / scale; });
  const SiteValues intercepts = ForEachSite([&](int x, int y) { return curveAt(x, y).intercept / (scale * scale); });
  const auto signalAndNoise = [perCode = 1 / scale, slope = SitePattern(slopes),
                               intercept = SitePattern(intercepts)](const auto& at) {
    // Limited only from above: codes below 0 stay negative in the first channel, so the network
    // sees them.
    const F16 signal = Min(at() * perCode, 1.f);
    // A negative signal counts as 0 here, so that it cannot lower the variance below the
    // intercept.
    const F16 variance = Max(signal, 0.f) * slope(at) + intercept(at);  // of dead pixels also below 0
    // The second channel is a standard deviation, in the same unit as the signal. A negative
    // intercept can still make the variance negative, and its root would be NaN.
    return std::array{signal, Sqrt(Max(variance, 0.f))};
  };
  Pix::ProcessRegion(Pix::Kernel<F16>(source, signalAndNoise), destination);
}

}  // namespace

template <int Variant>
void FillTwoChannelsFloatTensorInterleaved_throws(const PixelData& imageIn, float scale,
                                                  const std::array<NoiseCurve, 3>& noiseCurves,
                                                  std::variant<BayerLayout, XtransLayout> cfaLayout,
                                                  PixelData& tensor) {
  FillTensor(imageIn, scale, noiseCurves, cfaLayout, tensor,
             [](ORVImage& image, const Rect& rect) { return Pix::Interleaved<float, 2>(image, rect); });
}

template <int Variant>
void FillTwoChannelsFloatTensor_throws(const PixelData& imageIn, float scale,
                                       const std::array<NoiseCurve, 3>& noiseCurves,
                                       std::variant<BayerLayout, XtransLayout> cfaLayout, PixelData& tensor) {
  FillTensor(imageIn, scale, noiseCurves, cfaLayout, tensor,
             [](ORVImage& image, const Rect& rect) { return Pix::Planes<float, kSampleLayoutYA_Planar>(image, rect); });
}

template <int Variant>
void AddWhiteGaussianNoise_throws(PixelData& image, std::variant<BayerLayout, XtransLayout> cfaLayout,
                                  const std::array<unsigned char, 16384>& noise, int divisor,
                                  std::array<float, 3> variances) {
  constexpr const char* kFunction = "`anonymous-namespace'::AddWhiteGaussianNoiseImpl";
  using Sites = Pix::Batch<float, 3, 8>;  // no batch reaches over the end of a pattern
  // A batch is 3 x 8 = 24 pixels wide. That is a multiple of both pattern sizes, 2 and 6, and goes
  // five times into the 120 columns of the noise.
  const int batchSize = Sites::kPixels, patternSize = GetCFAType(cfaLayout) == kCFATypeBayer ? 2 : 6;
  PRECONDITION(image.SampleType() == Orv::kSampleType16s);
  PRECONDITION(image.SampleLayout() == Orv::kSampleLayoutY);
  // With whole batches only, each row starts and ends on a batch boundary of the pattern.
  LOCATED_CONDITION(kFunction, 70, image.Width() % batchSize == 0, "Image width {} is not multiple of batchSize {}",
                    image.Width(), batchSize);
  LOCATED_CONDITION(kFunction, 73, image.Height() % patternSize == 0,
                    "Image height {} is not multiple of patternSize {}", image.Height(), patternSize);
  ORVImage mosaic = WrapPixelDataInORVImage(image);

  // The divisor applies to the variance and not to the deviation: variance 36 with divisor 4 gives
  // a deviation of 3. Negative variances count as 0 and leave their channel without noise.
  const SiteValues deviations = ForEachSite([&](int x, int y) {
    const float variance = variances[LayoutHelpers::GetRGBChannelAtXY_throws(cfaLayout, x, y)] / float(divisor);
    return std::sqrt(std::max(0.f, variance));
  });
  // Takes 120 x 120 = 14400 bytes, which the table of 16384 can hold.
  const RepeatedPattern<unsigned char, 120, 120> pattern(noise);
  const SitePattern deviation(deviations);
  // Bytes are centred on 128 and count in whole deviations: with a deviation of 0.5, byte 130 adds
  // 1 and byte 120 takes away 4. The upper limit is the largest 16-bit code. Source and
  // destination are the same pixels, which works because each result depends on its own pixel
  // alone.
  const auto noisy =
      Pix::Kernel<Sites>(Pix::Grey<const std::int16_t>(mosaic, mosaic.GetValidRect()),
                         [=](const auto& at) { return Min((pattern(at) - 128.f) * deviation(at) + at(), 32767.f); });
  Pix::ProcessRegion(noisy, Pix::Grey<std::int16_t>(mosaic, mosaic.GetValidRect()));
}

template EMENDO_API decltype(FillTwoChannelsFloatTensorInterleaved_throws<2>)
    FillTwoChannelsFloatTensorInterleaved_throws<2>;
template EMENDO_API decltype(FillTwoChannelsFloatTensor_throws<2>) FillTwoChannelsFloatTensor_throws<2>;
template EMENDO_API decltype(AddWhiteGaussianNoise_throws<2>) AddWhiteGaussianNoise_throws<2>;

}  // namespace Orv::DeepRaw2RGB
