#pragma once

// Marks what the library offers. A correction is a function template with its instance for variant 2, which is AVX2:
//
//   include/Emendo/Sharpen.h
//     template <int Variant>
//     void ApplySharpen_throws(const ORVImage& input, ORVImage& output);
//     extern template EMENDO_API decltype(ApplySharpen_throws<2>) ApplySharpen_throws<2>;
//
//   src/Correction/detail/Sharpen.cpp
//     template <int Variant>
//     void ApplySharpen_throws(const ORVImage& input, ORVImage& output) { ... }
//     template EMENDO_API decltype(ApplySharpen_throws<2>) ApplySharpen_throws<2>;
//
// `decltype` can't tell overloads apart: their instances repeat the parameters, as in HazeRemoval.h.
//
// A plain function has the mark in the header only. Everything unmarked stays inside the library.
#if !defined(_WIN32)
#define EMENDO_API __attribute__((visibility("default")))
#elif defined(EmendoAVX2_EXPORTS)
#define EMENDO_API __declspec(dllexport)
#else
#define EMENDO_API __declspec(dllimport)
#endif
