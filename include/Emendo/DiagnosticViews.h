#pragma once

#include "Emendo/Export.h"
#include "OrvFramework/Image.h"

// Pictures for those who look for the cause of a fault. Unless said otherwise they are interleaved colours (layout 9 or
// 10) of 8 bits, grey ones too, read and written, and the whole output is painted. The input's edge is repeated where
// it is smaller, and the output may be the input. All throw std::runtime_error, before anything is written, for images
// of another kind.

namespace Orv {

// One channel of a picture as a grey one.
template <int Variant>
void GetR(const ORVImage& input, ORVImage& output);
template <int Variant>
void GetG(const ORVImage& input, ORVImage& output);
template <int Variant>
void GetB(const ORVImage& input, ORVImage& output);

// How bright a pixel is: (2 R + 3 G + B) / 6.
template <int Variant>
void GetLuminance(const ORVImage& input, ORVImage& output);
// How far a pixel is from grey. Grey itself is shown as 30.
template <int Variant>
void GetChrominance(const ORVImage& input, ORVImage& output);

// The first of three planes of 8 bits as a grey picture ...
template <int Variant>
void GetContrastNoise(const ORVImage& input, ORVImage& output);
// ... and the second.
template <int Variant>
void GetColorNoiseMask(const ORVImage& input, ORVImage& output);

// A float mask: black where it is 0, white where it is 1.
template <int Variant>
void GetEffectMask(const ORVImage& mask, ORVImage& output);
// A picture with a float mask painted over it in red, half covering where the mask is 1.
template <int Variant>
void GetEffectOverlay(const ORVImage& image, const ORVImage& mask, ORVImage& output);

// The same grey everywhere. All of the image must be valid.
template <int Variant>
void SetConstantColorMask(unsigned char value, ORVImage& image);

// The green plane of a picture of signed 16-bit codes as an image of 8 bits with layout Y, brightened from linear to
// display codes (gamma 2.2). All of both images must be valid.
template <int Variant>
void ComputeGrayScale(const ORVImage& input, ORVImage& output);

extern template EMENDO_API decltype(GetR<2>) GetR<2>;
extern template EMENDO_API decltype(GetG<2>) GetG<2>;
extern template EMENDO_API decltype(GetB<2>) GetB<2>;
extern template EMENDO_API decltype(GetLuminance<2>) GetLuminance<2>;
extern template EMENDO_API decltype(GetChrominance<2>) GetChrominance<2>;
extern template EMENDO_API decltype(GetContrastNoise<2>) GetContrastNoise<2>;
extern template EMENDO_API decltype(GetColorNoiseMask<2>) GetColorNoiseMask<2>;
extern template EMENDO_API decltype(GetEffectMask<2>) GetEffectMask<2>;
extern template EMENDO_API decltype(GetEffectOverlay<2>) GetEffectOverlay<2>;
extern template EMENDO_API decltype(SetConstantColorMask<2>) SetConstantColorMask<2>;
extern template EMENDO_API decltype(ComputeGrayScale<2>) ComputeGrayScale<2>;

}  // namespace Orv
