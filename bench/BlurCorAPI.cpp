/*
 * Times ApplySharpen_throws<2> with radius 2 and amount 1 on 16-bit samples, with the whole
 * picture as both of its rectangles.
 */
#include "Emendo/BlurCorAPI.h"

#include "Bench.h"

static const Bench sharpen("BlurCorAPI::ApplySharpen_throws", Orv::kSampleType16s, Orv::kSampleLayoutY,
                           [](const ORVImage& input, ORVImage& output) {
                             Orv::BlurCorAPI::ApplySharpen_throws<2>(
                                 input, input.GetValidRect(), {.radius = 2, .amount = 1}, input.GetValidRect(), output);
                           });
