#pragma once

#include <array>
#include <cstdint>
#include <stdexcept>
#include <unordered_map>

namespace Orv::Histogram {

enum Kind : std::uint32_t { kMaster, kRed, kGreen, kBlue, kLuminance, kCyan, kMagenta, kYellow, kBlack };
using Counts = std::array<std::uint32_t, 256>;

// A caller's histograms. The caller makes those that a correction fills, and clears them; corrections only add, also
// from several threads at once.
struct Arrays {
  std::unordered_map<std::uint32_t, Counts> counts;

  Counts& At(std::uint32_t kind) {
    const auto found = counts.find(kind);
    if (found == counts.end()) throw std::out_of_range("invalid unordered_map<K, T> key");
    return found->second;
  }
};

}  // namespace Orv::Histogram
