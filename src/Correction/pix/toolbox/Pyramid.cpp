/*
 * Holds the instantiations that the header declares extern; callers link against these.
 */
#include "pix/toolbox/Pyramid.h"

namespace Pix::Toolbox {

template FloatLink<> DownLevels<AntiAliasing::kOn>(unsigned levels, FloatLink<> source);
template FloatLink<> UpLevels<1>(unsigned levels, FloatLink<> source);

}  // namespace Pix::Toolbox
