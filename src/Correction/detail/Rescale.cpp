/*
 * Resizes a grey float picture from one level to another, with ChangeSize given both full sizes.
 */
#include "Emendo/Rescale.h"

#include "shared/Levels.h"

namespace Orv::Rescale {

template <int Variant>
void Rescale(const ORVImage& input, ORVImage& output, std::uint32_t inputLevel, std::uint32_t outputLevel,
             const Rect& validRect, const Rect& outputRect) {
  const auto source = Pix::Grey<const float>(input, validRect);
  const auto destination = Pix::Grey<float>(output, outputRect);
  // The difference of the unsigned levels wraps, and the cast restores its sign: 1 and 3 give -2.
  const int levels = int(inputLevel - outputLevel);
  Pix::ProcessRegion(ChangeSize(input.GetSize(), output.GetSize(), levels, source, Pix::ToRegion(validRect)),
                     destination);
}

template EMENDO_API decltype(Rescale<2>) Rescale<2>;

}  // namespace Orv::Rescale
