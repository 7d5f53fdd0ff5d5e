/*
 * Shrinks a grey float picture to 50 or 70 percent of its width and height, into an image kept
 * between calls.
 */
#include "Emendo/Rescale.h"

#include "Bench.h"
#include "Images.h"

namespace {

template <int percent>
void Reduce(const ORVImage& input, ORVImage&) {
  const Orv::Rect part(0, 0, input.GetWidth() * percent / 100, input.GetHeight() * percent / 100);
  // Each percent is an instantiation with a static of its own; one shared by both would keep the
  // size of whichever ran first.
  static ORVImage output = MakeGrey(part, Orv::kSampleType32f);
  Orv::Rescale::Rescale<2>(input, output, 0, percent == 50, input.GetValidRect(), part);
}

const Bench benches[] = {
    {"Rescale to a half", Orv::kSampleType32f, Orv::kSampleLayoutY, Reduce<50>},
    {"Rescale to 70 percent", Orv::kSampleType32f, Orv::kSampleLayoutY, Reduce<70>},
};

}  // namespace
