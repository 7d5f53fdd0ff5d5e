#pragma once

#include "pix/BatchMath.h"

// Tables with an entry for each 16-bit code from 0 to 32767.

namespace Orv {

inline constexpr int kCodes = 32768;

// Codes as a picture holds them. What is no code becomes the nearest one.
template <int R>
using CodeBatch = Pix::Batch<std::int16_t, R, 16>;

template <int R>
CodeBatch<R / 2> ToCodes(const Pix::Batch<float, R, 8>& values) {
  const auto samples = Pix::ToSamples<std::int16_t>(values);
  CodeBatch<R / 2> codes;
  std::memcpy(&codes, &samples, sizeof codes);
  return codes;
}
template <int R>
Pix::Batch<float, 2 * R, 8> ToNumbers(const CodeBatch<R>& codes) {
  std::int16_t samples[16 * R];
  std::memcpy(samples, &codes, sizeof samples);
  return Pix::LoadBatch<Pix::Batch<float, 2 * R, 8>>(samples);
}

template <int R>
Pix::RGB<CodeBatch<R / 2>> ToCodes(const Pix::RGB<Pix::Batch<float, R, 8>>& color) {
  return {ToCodes(color[0]), ToCodes(color[1]), ToCodes(color[2])};
}
template <int R>
Pix::RGB<Pix::Batch<float, 2 * R, 8>> ToNumbers(const Pix::RGB<CodeBatch<R>>& codes) {
  return {ToNumbers(codes[0]), ToNumbers(codes[1]), ToNumbers(codes[2])};
}

// The entries for a batch of codes. Codes outside are those of the table's ends.
template <class T, int R>
Pix::Batch<T, R, 8> LookUp(const T* table, const Pix::Batch<float, R, 8>& code) {
  return Gather(table, ConvertToInt(Clamp(code, 0.f, float(kCodes - 1))));
}

template <int R>
CodeBatch<R> LookUp(const std::int16_t* table, const CodeBatch<R>& codes) {
  return Gather(table, Max(codes, std::int16_t(0)));
}
template <int R>
Pix::Batch<float, R, 8> LookUp(const std::int16_t* table, const Pix::Batch<float, R, 8>& code) {
  return ToNumbers(LookUp(table, ToCodes(code)));
}

}  // namespace Orv
