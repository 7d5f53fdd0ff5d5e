#include "color/HistogramCounter.h"

#include <gtest/gtest.h>

namespace {

// The engine hands rows over whole, but a destination may not rely on it.
TEST(HistogramCounter, CountsRowsInParts) {
  struct Window {
    const std::uint8_t* Row(int, int) const { return samples.data(); }
    std::array<std::uint8_t, 11> samples{7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 200};
  };
  Orv::Histogram::Arrays histograms;
  histograms.counts[Orv::Histogram::kRed][7] = 100;
  const auto counter = Orv::CountInto(histograms, {0, 0, 11, 1}, Orv::Histogram::kRed);
  counter->Take(Window(), 0, 6, 0);
  counter->Take(Window(), 6, 11, 0);
  counter->AddToHistograms();
  EXPECT_EQ(histograms.At(Orv::Histogram::kRed)[7], 110u);
  EXPECT_EQ(histograms.At(Orv::Histogram::kRed)[200], 1u);
}

}  // namespace
