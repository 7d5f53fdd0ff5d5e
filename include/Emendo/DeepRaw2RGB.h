#pragma once

#include <array>
#include <cstdint>
#include <variant>

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"
#include "OrvFramework/NoiseCurve.h"
#include "OrvFramework/PixelData.h"
#include "OrvFramework/RawLayout.h"

// What surrounds the network that makes colours of a camera's mosaic: its input, its output, and filters for the
// result. Mosaics are grey images of signed 16-bit codes, pictures have three planes of them, and tensors hold floats.
// Mosaics and patterns begin at the corner of each view, so let tiles start at even columns and rows, those of X-Trans
// mosaics at multiples of 6, and where a pattern is added, at multiples of its side. The functions throw
// std::runtime_error, before they write anything, for images of another kind and for numbers out of range.

namespace Orv::DeepRaw2RGB {

// Adds noise to a mosaic: the first 14400 bytes of a pattern, as 120 rows of 120, again and again, with 128 for none.
// For each colour it is multiplied by sqrt(variance / divisor). The width must be a multiple of 24, the height one of
// the mosaic's period, 2 or 6.
template <int Variant>
void AddWhiteGaussianNoise_throws(PixelData& image, std::variant<BayerLayout, XtransLayout> cfaLayout,
                                  const std::array<unsigned char, 16384>& noise, int divisor,
                                  std::array<float, 3> variances);

// A mosaic as the network's input: for each site its value, 1 for the code `scale` and above, and the standard
// deviation of its noise. A larger tensor repeats the mosaic's last column and row, which tints the picture's edge:
// continue the mosaic with its last 2 or 6 columns and rows first. Side by side, in layout 8 ...
template <int Variant>
void FillTwoChannelsFloatTensorInterleaved_throws(const PixelData& imageIn, float scale,
                                                  const std::array<NoiseCurve, 3>& noiseCurves,
                                                  std::variant<BayerLayout, XtransLayout> cfaLayout, PixelData& tensor);
// ... or in two planes.
template <int Variant>
void FillTwoChannelsFloatTensor_throws(const PixelData& imageIn, float scale,
                                       const std::array<NoiseCurve, 3>& noiseCurves,
                                       std::variant<BayerLayout, XtransLayout> cfaLayout, PixelData& tensor);

// The network's output as a picture: values from 0 to 1 times `scale`. With FeatureToggles::Key(59) switched on, a
// pattern of 256 x 256 bytes dithers it. Colours in three planes ...
template <int Variant>
void Retrieve3ChannelFloatTensors_throws(const PixelData& tensor, float scale,
                                         const std::array<unsigned char, 65536>& pattern, PixelData& imageOut);
// ... or interleaved, in layout 9 ...
template <int Variant>
void Retrieve3ChannelFloatTensorsInterleaved_throws(const PixelData& tensor, float scale,
                                                    const std::array<unsigned char, 65536>& pattern,
                                                    PixelData& imageOut);
// ... or in twelve planes of `planeSize` floats, three for each pixel of a 2 x 2 block, row by row. `width` is that
// of a plane, half the picture's.
template <int Variant>
void Retrieve12ChannelFloatTensors_throws(const float* tensor, std::int64_t width, std::int64_t planeSize, float scale,
                                          const std::array<unsigned char, 65536>& pattern, PixelData& imageOut);

namespace Detail {
// Rounds the codes of a float picture, which is at least as large, after adding -3 (for the byte 0) to 3 (for 254).
template <int Variant>
void Dithering(const ORVImage& input, const std::array<unsigned char, 65536>& pattern, ORVImage& output);
}  // namespace Detail

// Blurs a picture with a pixel's weight, above 1/3 and up to 1; its two neighbours along each axis share the rest.
// Nothing outside `inputRect` is read: its edge is repeated. The output must be another image.
template <int Variant>
void ApplySmooth_throws(const ORVImage& input, const Rect& inputRect, float centerWeight, ORVImage& output,
                        const Rect& outputRect);
// Sharpens a picture by as many times the difference to that blur.
template <int Variant>
void ApplyUnsharpMask_throws(const ORVImage& input, const Rect& inputRect, float centerWeight,
                             float amplificationFactor, ORVImage& output, const Rect& outputRect);

extern template EMENDO_API decltype(AddWhiteGaussianNoise_throws<2>) AddWhiteGaussianNoise_throws<2>;
extern template EMENDO_API decltype(FillTwoChannelsFloatTensorInterleaved_throws<2>)
    FillTwoChannelsFloatTensorInterleaved_throws<2>;
extern template EMENDO_API decltype(FillTwoChannelsFloatTensor_throws<2>) FillTwoChannelsFloatTensor_throws<2>;
extern template EMENDO_API decltype(Retrieve3ChannelFloatTensors_throws<2>) Retrieve3ChannelFloatTensors_throws<2>;
extern template EMENDO_API decltype(Retrieve3ChannelFloatTensorsInterleaved_throws<2>)
    Retrieve3ChannelFloatTensorsInterleaved_throws<2>;
extern template EMENDO_API decltype(Retrieve12ChannelFloatTensors_throws<2>) Retrieve12ChannelFloatTensors_throws<2>;
extern template EMENDO_API decltype(Detail::Dithering<2>) Detail::Dithering<2>;
extern template EMENDO_API decltype(ApplySmooth_throws<2>) ApplySmooth_throws<2>;
extern template EMENDO_API decltype(ApplyUnsharpMask_throws<2>) ApplyUnsharpMask_throws<2>;

}  // namespace Orv::DeepRaw2RGB
