/*
 * Blends the input with a second picture in five blending modes, on interleaved RGB of unsigned
 * 16-bit samples.
 */
#include "Emendo/DoubleExposure.h"

#include "Bench.h"
#include "Images.h"

namespace {

Bench Expose(const std::string& name, Orv::BlendingMode mode) {
  return {"ApplyDoubleExposure " + name, Orv::kSampleType16u, kInterleavedRGB,
          [mode](const ORVImage& input, const Orv::Rect& rect, ORVImage& output) {
            // The modes share this picture, as their callables have one body. It keeps the
            // rectangle, type and layout of the first call.
            static const ORVImage second = [&] {
              ORVImage image = MakeImage(rect, input.GetSampleType(), input.GetSampleLayout());
              // The remainder keeps samples within 16 bits: x 7000, y 1000 and channel 2 add up to
              // 86000, which becomes 20464.
              Fill(image, [](int x, int y, int channel) { return (x * 9 + y * 5 + channel * 9000) % 65536; });
              return image;
            }();
            Orv::DoubleExposure::ApplyDoubleExposure<2>(input, second, 1, 0.4f, mode, output, rect);
          }};
}

const Bench benches[] = {
    Expose("Normal", Orv::BlendingMode::kNormal),       Expose("Screen", Orv::BlendingMode::kScreen),
    Expose("SoftLight", Orv::BlendingMode::kSoftLight), Expose("Luminosity", Orv::BlendingMode::kLuminosity),
    Expose("Relighten", Orv::BlendingMode::kRelighten),
};

}  // namespace
