#pragma once

#include "Emendo/Export.h"
#include "pix/Combinators.h"
#include "pix/Link.h"

// The multiscale guided filter as a graph, for callers that bring their own sources. HazeRemoval.h runs it on images.

namespace Orv::HazeRemoval::Details {

using Link = Pix::FloatLink<>;

// The coefficients a and b: a * guide + b is the filtered input.
using Coefficients = decltype(Pix::Zip(Link(), Link()));

// Both throw std::runtime_error for negative `scales`.
EMENDO_API Coefficients PartialMultiscaleGuidedFilter(int scales, const Link& guide, const Link& input);

// Starts from the coefficients of the guide and the input halved `scales` times.
EMENDO_API Coefficients ApproximateMultiscaleGuidedFilter(int scales, const Link& guide, const Link& input,
                                                          const Link& coarseA, const Link& coarseB);

}  // namespace Orv::HazeRemoval::Details
