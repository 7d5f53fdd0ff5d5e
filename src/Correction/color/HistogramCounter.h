#pragma once

#include <atomic>
#include <memory>

#include "OrvFramework/Histogram.h"
#include "pix/Images.h"

namespace Orv {

// A destination that counts how often each value occurs in n planes of bytes. Neighbours are often alike, and a counter
// that has just changed keeps the next change waiting: so every fourth pixel has counters of its own.
template <std::size_t n>
class HistogramCounter {
 public:
  HistogramCounter(const Pix::Region& region, const std::array<Histogram::Counts*, n>& histograms)
      : region_(region), histograms_(histograms) {}
  const Pix::Region& GetRegion() const { return region_; }

  template <class Window>
  void Take(const Window& window, std::int64_t x, std::int64_t end, std::int64_t) const {
    const auto count = [&, &counts = *counts_](std::int64_t column, std::size_t fourth) {
      for (std::size_t i = 0; i < n; ++i) ++counts[i][window.Row(int(i), 0)[column]][fourth];
    };
    for (; end - x >= 4; x += 4)
      for (int k = 0; k < 4; ++k) count(x + k, std::size_t(k));
    for (; x < end; ++x) count(x, 0);
  }

  // After the run. Tiles that are corrected at the same time may share their histograms.
  void AddToHistograms() const {
    for (std::size_t i = 0; i < n; ++i)
      for (std::size_t bin = 0; bin < 256; ++bin) {
        const auto& [a, b, c, d] = (*counts_)[i][bin];
        std::atomic_ref((*histograms_[i])[bin]) += a + b + c + d;
      }
  }

 private:
  using Counts = std::array<std::array<std::array<std::uint32_t, 4>, 256>, n>;

  Pix::Region region_;
  std::array<Histogram::Counts*, n> histograms_;
  std::unique_ptr<Counts> counts_ = std::make_unique<Counts>();
};

// Counts the pixels of `rect` while a picture is written:
//
//   const auto counter = CountInto(histograms, rect, 1, 2, 3);
//   Pix::ProcessRegion(Pix::Zip(picture, bins), Pix::Zip(destination, counter));
//   counter->AddToHistograms();
//
// Its source gives the bins of each pixel, as bytes, in the order of the keys. Throws std::out_of_range for a histogram
// that the host has not made.
template <class... Keys>
auto CountInto(Histogram::Arrays& histograms, const Rect& rect, Keys... keys) {
  return std::make_shared<HistogramCounter<sizeof...(keys)>>(Pix::ToRegion(rect), std::array{&histograms.At(keys)...});
}

}  // namespace Orv
