/*
 * Checks that a counter gathers samples through Take and that AddToHistograms adds them to the
 * counts already in the histograms it shares with others. Each test has a window whose Row ignores
 * its arguments, so the counts can be worked out by hand.
 */
#include "color/HistogramCounter.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace {

// The engine hands rows over whole, but a destination may not rely on it.
TEST(HistogramCounter, CountsRowsInParts) {
  struct Window {
    const std::uint8_t* Row(int, int) const { return samples.data(); }
    std::array<std::uint8_t, 11> samples{7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 200};
  };
  Orv::Histogram::Arrays histograms;
  // A count of 100 is there beforehand: the ten sevens must raise it to 110, not replace it. The
  // 200 sits in column 10, so the second part alone meets it.
  histograms.counts[Orv::Histogram::kRed][7] = 100;
  const auto counter = Orv::CountInto(histograms, {0, 0, 11, 1}, Orv::Histogram::kRed);
  counter->Take(Window(), 0, 6, 0);
  counter->Take(Window(), 6, 11, 0);
  counter->AddToHistograms();
  EXPECT_EQ(histograms.At(Orv::Histogram::kRed)[7], 110u);
  EXPECT_EQ(histograms.At(Orv::Histogram::kRed)[200], 1u);
}

// As tiles do that are corrected at the same time.
TEST(HistogramCounter, SharesHistogramsBetweenThreads) {
  struct Window {
    const std::uint8_t* Row(int, int) const { return &sample; }
    std::uint8_t sample = 7;
  };
  constexpr unsigned kThreads = 4, kTimes = 20000;
  Orv::Histogram::Arrays histograms;
  histograms.counts[Orv::Histogram::kRed] = {};
  std::vector<std::thread> threads;
  for (unsigned i = 0; i < kThreads; ++i)
    threads.emplace_back([&] {
      const auto counter = Orv::CountInto(histograms, {0, 0, 1, 1}, Orv::Histogram::kRed);
      counter->Take(Window(), 0, 1, 0);
      // The counter keeps its counts after adding them, so its one sample goes in again each time.
      // An update lost between threads would leave less than 4 * 20000 = 80000.
      for (unsigned k = 0; k < kTimes; ++k) counter->AddToHistograms();
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(histograms.At(Orv::Histogram::kRed)[7], kThreads * kTimes);
}

}  // namespace
