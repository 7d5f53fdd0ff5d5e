/*
 * Holds the link blur's single instantiation.
 */
#include "pix/toolbox/Blur.h"

namespace Pix::Toolbox {

FloatLink<> BlurWithRadius(FloatLink<> source, float radius) {
  // Without the explicit template argument this overload would call itself.
  return BlurWithRadius<Detail::LinkSourceExpr<float>>(std::move(source), radius);
}

}  // namespace Pix::Toolbox
