#pragma once

#include "OrvFramework/Matrix33.h"
#include "pix/Power.h"
#include "pix/TableLookup.h"

// Arithmetic on the colours of a batch of pixels.

namespace Pix {

template <class B>
using RGB = std::array<B, 3>;

template <class B, class F>
RGB<B> PerChannel(const RGB<B>& color, F f) {
  return {f(color[0]), f(color[1]), f(color[2])};
}
// The same with a function for each channel.
template <class B, class F>
RGB<B> PerChannel(const RGB<B>& color, const std::array<F, 3>& f) {
  return {f[0](color[0]), f[1](color[1]), f[2](color[2])};
}

template <class B>
RGB<B> operator*(const Matrix33<float>& matrix, const RGB<B>& color) {
  const auto row = [&, &m = matrix.m](int i) { return m[i] * color[0] + m[i + 1] * color[1] + m[i + 2] * color[2]; };
  return {row(0), row(3), row(6)};
}

// Of two colours, channel by channel.
template <class B>
RGB<B> operator+(const RGB<B>& a, const RGB<B>& b) {
  return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
template <class B>
RGB<B> operator-(const RGB<B>& a, const RGB<B>& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
template <class B>
RGB<B> operator*(const RGB<B>& a, const RGB<B>& b) {
  return {a[0] * b[0], a[1] * b[1], a[2] * b[2]};
}
// Of all channels and a value: one number, or one for each pixel.
template <class B>
RGB<B> operator+(const RGB<B>& color, const std::type_identity_t<B>& value) {
  return PerChannel(color, [&](const B& channel) { return channel + value; });
}
template <class B>
RGB<B> operator-(const RGB<B>& color, const std::type_identity_t<B>& value) {
  return PerChannel(color, [&](const B& channel) { return channel - value; });
}
template <class B>
RGB<B> operator*(const std::type_identity_t<B>& factor, const RGB<B>& color) {
  return PerChannel(color, [&](const B& channel) { return factor * channel; });
}

template <class B>
B Highest(const RGB<B>& color) {
  return Max(Max(color[0], color[1]), color[2]);
}
template <class B>
B Lowest(const RGB<B>& color) {
  return Min(Min(color[0], color[1]), color[2]);
}
// The grey of a colour in blending modes, prints and changes of saturation.
template <class B>
B Luma(const RGB<B>& color) {
  return 0.3f * color[0] + 0.59f * color[1] + 0.11f * color[2];
}

// From a at 0 to b at 1: another colour, or a grey.
template <class B>
RGB<B> Lerp(const std::type_identity_t<B>& t, const RGB<B>& a, const RGB<B>& b) {
  return {Lerp(t, a[0], b[0]), Lerp(t, a[1], b[1]), Lerp(t, a[2], b[2])};
}
template <class B>
RGB<B> Lerp(const std::type_identity_t<B>& t, const RGB<B>& a, const std::type_identity_t<B>& b) {
  return PerChannel(a, [&](const B& value) { return Lerp(t, value, b); });
}

// The pixels of `yes` where the mask is set, else those of `no`.
template <class B>
RGB<B> Select(const std::type_identity_t<typename B::Mask>& mask, const RGB<B>& yes, const RGB<B>& no) {
  return {Select(mask, yes[0], no[0]), Select(mask, yes[1], no[1]), Select(mask, yes[2], no[2])};
}

template <class B>
RGB<B> Clamp(const RGB<B>& color, float low, float high) {
  return PerChannel(color, [=](const B& value) { return Clamp(value, low, high); });
}

// The pixels in which each step of a sort exchanged two channels.
template <class B>
struct SortSteps {
  typename B::Mask first, second, third;
};

template <class B>
struct SortedRGB {
  B low, middle, high;
  SortSteps<B> steps;
};

namespace Detail {
template <class B>
void Exchange(const typename B::Mask& mask, B& a, B& b) {
  const B old = a;
  a = Select(mask, b, a);
  b = Select(mask, old, b);
}
}  // namespace Detail

// Sorts the channels of each pixel:
//
//   auto [low, middle, high, steps] = SortRGB(color);
//   ...
//   return UnsortRGB({low, middle, high}, steps);
//
// Equal channels keep their order.
template <class B>
SortedRGB<B> SortRGB(const RGB<B>& color) {
  auto [a, b, c] = color;
  SortSteps<B> steps;
  Detail::Exchange(steps.first = b < a, a, b);
  Detail::Exchange(steps.second = c < b, b, c);
  Detail::Exchange(steps.third = b < a, a, b);
  return {a, b, c, steps};
}

// The channels of another colour in the order of the sorted one.
template <class B>
RGB<B> SortRGB(const RGB<B>& color, const SortSteps<B>& steps) {
  auto [a, b, c] = color;
  Detail::Exchange(steps.first, a, b);
  Detail::Exchange(steps.second, b, c);
  Detail::Exchange(steps.third, a, b);
  return {a, b, c};
}

// Puts the channels back to where they were before the sort.
template <class B>
RGB<B> UnsortRGB(const RGB<B>& sorted, const SortSteps<B>& steps) {
  auto [a, b, c] = sorted;
  Detail::Exchange(steps.third, a, b);
  Detail::Exchange(steps.second, b, c);
  Detail::Exchange(steps.first, a, b);
  return {a, b, c};
}

}  // namespace Pix
