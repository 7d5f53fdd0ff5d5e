/*
 * Smooths a haze map so that its edges follow those of the picture. The guided filter yields a
 * slope and an offset per pixel, and the map is slope times guide plus offset. Filtering starts at
 * the smallest of several halved pictures, and each larger level takes over the low frequencies of
 * the one below. Callers can store the coefficients of a whole picture, apply stored ones, or
 * start from coarse ones to compute just a part, and can ask how much input such a part reads.
 */
#include "light/HazeRemovalGuidedFilter.h"

#include <functional>

#include "Emendo/HazeRemoval.h"
#include "pix/Images.h"
#include "pix/Ruler.h"
#include "pix/Run.h"
#include "pix/toolbox/GuidedFilter.h"
#include "pix/toolbox/MultiscaleBlur.h"
#include "shared/Codes.h"

namespace Orv::HazeRemoval {

using Pix::F16, Pix::MakeLink, Pix::Unzip, Pix::Zip;

namespace Details {

namespace {

// The filter of one level: 7 x 7 pixels.
Coefficients GuidedFilter(const Link& guide, const Link& input) {
  // Weighed against the guide's variance in a window. Where the guide, which runs from 0 to 1,
  // deviates by much less than the root of this, about 0.026, the input is averaged; where by much
  // more, its edges are kept.
  constexpr float kEpsilon = 0.00067081006f;
  const auto coefficients = Pix::Toolbox::GuidedFilterPart1<3>(guide, input, kEpsilon);
  return Zip(MakeLink(Unzip<0>(coefficients)), MakeLink(Unzip<1>(coefficients)));
}

// Needs the guide of the same level as the coefficients.
auto ApplyCoefficients(const Link& guide, const Coefficients& coefficients) {
  return Pix::Toolbox::GuidedFilterPart2(guide, Unzip<0>(coefficients), Unzip<1>(coefficients), 0, 1);
}

using CoarsestLevel = std::function<Coefficients(const Link& guide, const Link& input)>;

// A negative number has to be refused before the recursion, which counts down and ends only at 0.
void CheckScales(int scales) {
  CONDITION(scales >= 0);
  CONDITION(scales < 32 && "More scales than any picture has.");
}

// Filters the half-sized pictures first, puts the result in place of the input's low frequencies, and filters that.
Coefficients FilterLevels(int scales, const Link& guide, const Link& input, const CoarsestLevel& filterCoarsest) {
  CheckScales(scales);
  // The callback decides what the coarsest level is: a filter of the halved pictures, or
  // coefficients that were computed before.
  if (scales == 0) return filterCoarsest(guide, input);
  using Pix::Toolbox::AntiAliasing, Pix::Toolbox::Down1, Pix::Toolbox::Up1;
  // Guide and input are halved in the same way, so that their pixels still match.
  const Link halfGuide = MakeLink(Down1<AntiAliasing::kOff>(guide));
  const Link halfInput = MakeLink(Down1<AntiAliasing::kOff>(input));
  const Coefficients half = FilterLevels(scales - 1, halfGuide, halfInput, filterCoarsest);
  const auto filtered = ApplyCoefficients(halfGuide, half);
  // `low` has been halved and doubled just like the filtered picture, so subtracting it leaves
  // precisely the detail that the smaller level could not see. A value of 0.6 over a low of 0.5
  // that was filtered to 0.4 becomes 0.5.
  const auto mixed = Pix::Kernel<F16>(Zip(input, Up1(halfInput), Up1(filtered)), [](const auto& at) {
    const auto [value, low, filteredLow] = at();
    return value - low + filteredLow;
  });
  // Filtered again at this size, as the doubled low frequencies have no sharp edges until the
  // guide of this level gives them some.
  return GuidedFilter(guide, MakeLink(mixed));
}

}  // namespace

Coefficients PartialMultiscaleGuidedFilter(int scales, const Link& guide, const Link& input) {
  return FilterLevels(scales, guide, input, GuidedFilter);
}

// The coefficients given must have the size of the picture halved `scales` times. They replace the
// filter of the coarsest level, so the input matters only at the levels above it.
Coefficients ApproximateMultiscaleGuidedFilter(int scales, const Link& guide, const Link& input, const Link& coarseA,
                                               const Link& coarseB) {
  return FilterLevels(scales, guide, input, [&](const Link&, const Link&) { return Zip(coarseA, coarseB); });
}

}  // namespace Details

namespace {

using Details::Link, Details::Coefficients, Details::CoarsestLevel;

Link MakeGuide(const ORVImage& image, const Rect& rect) {
  return MakeLink(Pix::Kernel<F16>(Pix::Planes<const std::int16_t>(image, rect), [](const auto& at) {
    const auto [r, g, b] = at();
    // The mean of the three channels, with white at 1.
    return (r + g + b) * (1 / (3 * kWhite<>));
  }));
}

Link MakeInput(const ORVImage& image, const Rect& rect) {
  return MakeLink(
      Pix::Kernel<F16>(Pix::Grey<const std::int16_t>(image, rect), [](const auto& at) { return at() * kPerCode; }));
}

// The coefficients for a whole picture. A run reads 2^scales pixels around it, so what lies beyond some scales is
// filtered first.
Coefficients FilterPicture(int scales, const Link& guide, const Link& input, Pix::Region picture,
                           const CoarsestLevel& filterCoarsest) {
  Details::CheckScales(scales);
  constexpr int kScalesAtOnce = Pix::Toolbox::kLevelsAtOnce;
  if (scales <= kScalesAtOnce) return Details::FilterLevels(scales, guide, input, filterCoarsest);
  // From here on `picture` is the reduced one: the lambda below and the recursion both rely on
  // this.
  picture = Pix::Toolbox::HalvePicture(kScalesAtOnce, picture);
  const auto reduce = [&](Link source) {
    using Pix::Toolbox::AntiAliasing, Pix::Toolbox::Down1;
    for (int i = 0; i < kScalesAtOnce; ++i) source = MakeLink(Down1<AntiAliasing::kOff>(source));
    // Kept in memory, so that the coarser levels read the reduced picture instead of reaching
    // through all the halvings to the source.
    return MakeLink(Pix::Keep(source, picture));
  };
  // Each call takes a fixed number of scales off until the rest fits into one run. If that number
  // were 3, then 8 scales would be split into 3, 3 and 2, with the last 2 filtered first.
  const auto coarse =
      Pix::Keep(FilterPicture(scales - kScalesAtOnce, reduce(guide), reduce(input), picture, filterCoarsest));
  // FilterLevels calls this before it returns, so a reference to `coarse` is enough.
  return Details::FilterLevels(kScalesAtOnce, guide, input, [&](const Link&, const Link&) {
    return Zip(MakeLink(Unzip<0>(coarse)), MakeLink(Unzip<1>(coarse)));
  });
}

}  // namespace

template <int Variant>
void ApplyPartialMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& input, int scales,
                                               ORVImage& outputA, ORVImage& outputB) {
  const auto whole = [](const ORVImage& some) { return Rect::FromSize(some.GetSize()); };
  const Link guide = MakeGuide(image, whole(image)), codes = MakeInput(input, whole(input));
  const auto a = Pix::Grey<float>(outputA, whole(outputA));
  // Slope and offset are written by one run, as the two halves of one destination.
  const auto destination = Zip(a, Pix::Grey<float>(outputB, whole(outputB)));
  PRECONDITION(input.GetSize() == image.GetSize() && outputA.GetSize() == image.GetSize() && "Image sizes differ.");
  const Pix::Region picture = Pix::ToRegion(whole(image));
  Pix::ProcessRegion(FilterPicture(scales, guide, codes, picture, Details::GuidedFilter), destination);
}

// The coefficients are already at full size here, so only slope times guide plus offset is left to
// compute, and one rectangle serves the picture and both coefficients.
template <int Variant>
void ApplyApproximateMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& a, const ORVImage& b,
                                                   const Rect& rect, ORVImage& output, const Rect& outputRect) {
  const auto guide = MakeGuide(image, rect);
  const auto slope = MakeLink(Pix::Grey<const float>(a, rect));
  const auto offset = MakeLink(Pix::Grey<const float>(b, rect));
  const auto destination = Pix::Grey<float>(output, outputRect);
  Pix::ProcessRegion(Details::ApplyCoefficients(guide, Zip(slope, offset)), destination);
}

// Starts from coarse coefficients and refines them with the guide and the input. `coarseRect`
// belongs to the picture halved `scales` times, while `rect` is in full-size pixels.
template <int Variant>
void ApplyApproximateMultiscaleGuidedFilter_throws(const ORVImage& image, const ORVImage& input, const Rect& rect,
                                                   const ORVImage& coarseA, const ORVImage& coarseB,
                                                   const Rect& coarseRect, int scales, ORVImage& output,
                                                   const Rect& outputRect) {
  const Link guide = MakeGuide(image, rect), codes = MakeInput(input, rect);
  const auto a = MakeLink(Pix::Grey<const float>(coarseA, coarseRect));
  const auto b = MakeLink(Pix::Grey<const float>(coarseB, coarseRect));
  const auto destination = Pix::Grey<float>(output, outputRect);
  const auto coefficients =
      FilterPicture(scales, guide, codes, Pix::ToRegion(rect), [&](const Link&, const Link&) { return Zip(a, b); });
  Pix::ProcessRegion(Details::ApplyCoefficients(guide, coefficients), destination);
}

// Builds the same chain of levels on rulers instead of pictures, so the answer follows the
// filter's own reads, and no separate formula has to be kept in step with it. Guide and
// coefficients get rulers of their own, as only the reach into the input is asked for.
template <int Variant>
Rect GetInputROIForApproximateMultiscaleGuidedFilter_throws(int scales, const Rect& outputRect) {
  // With 0 scales the given coefficients would be returned at once and the input never read, which
  // leaves nothing to measure.
  PRECONDITION(scales > 0);
  const auto other = [] { return MakeLink(std::make_shared<Pix::InputRuler>()); };
  return Pix::InputFor(outputRect, [&](const auto& input) {
    const auto guide = other();
    return Details::ApplyCoefficients(
        guide, Details::ApproximateMultiscaleGuidedFilter(scales, guide, MakeLink(input), other(), other()));
  });
}

template EMENDO_API decltype(ApplyPartialMultiscaleGuidedFilter_throws<2>) ApplyPartialMultiscaleGuidedFilter_throws<2>;
// Written out with its parameters, as the name has two overloads and decltype could not tell which
// is meant.
template EMENDO_API void ApplyApproximateMultiscaleGuidedFilter_throws<2>(const ORVImage&, const ORVImage&,
                                                                          const ORVImage&, const Rect&, ORVImage&,
                                                                          const Rect&);
template EMENDO_API void ApplyApproximateMultiscaleGuidedFilter_throws<2>(const ORVImage&, const ORVImage&, const Rect&,
                                                                          const ORVImage&, const ORVImage&, const Rect&,
                                                                          int, ORVImage&, const Rect&);
template EMENDO_API decltype(GetInputROIForApproximateMultiscaleGuidedFilter_throws<2>)
    GetInputROIForApproximateMultiscaleGuidedFilter_throws<2>;

}  // namespace Orv::HazeRemoval
