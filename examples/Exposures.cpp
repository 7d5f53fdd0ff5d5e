/*
 * Both pictures come from Expose and differ only in the settings they hand to it.
 */
#include <algorithm>

#include "Pictures.h"
#include "Recipes.h"

namespace {

// Lifts dark values most: 0.1 becomes 0.18, and 1 stays 1.
float OpenShadows(float value) { return 2 * value / (1 + value); }

const Picture pictures[] = {
    {"exposed", "LightingV3.h", "a stop more light, and still colour in the clouds",
     [](const ORVImage& input, ORVImage& output) { Expose(input, {.stops = 1}, output); }},
    {"sky-held", "LightingV3.h", "opened shadows, and the sky held back by two stops as with a graduated filter",
     [](const ORVImage& input, ORVImage& output) {
       const Orv::Rect all = input.GetValidRect();
       // 1 down to 3/7 of the height, then falling to 0 at 4/7.
       const auto sky = MakeMask(all, 0, [&](int, int y) { return std::clamp(4 - 7. * y / all.GetHeight(), 0., 1.); });
       Expose(input, {.masks = {{sky, -2.f}}, .curve = OpenShadows}, output);
     }}};

}  // namespace
