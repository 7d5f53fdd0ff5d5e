/*
 * Builds small graphs of kernels, links and zips over planes of plain memory, runs them with
 * ProcessRegion and compares the samples with plain loops or with values worked out by hand.
 * Several kernel functions capture counters or flags by reference, so a test sees how often they
 * ran and can change what a graph does between two runs. Graphs are also walked without a run:
 * PreferredInputRegion ends at an InputRuler that stands where the image would be, and Dump writes
 * the nodes as text. Sources and destinations point into the planes, so these have to live as long
 * as the graph is run.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "pix/Combinators.h"
#include "pix/Keep.h"
#include "pix/Link.h"
#include "pix/PixPlane.h"
#include "pix/Ruler.h"
#include "pix/Run.h"

using namespace Pix;

namespace {

// Regions narrower than a batch, of uneven width, beside the image and far outside; neighbours stay untouched.
TEST(Pix, ReadsNeighboursAndWritesItsRegionOnly) {
  for (const Region image : {Region{0, 0, 64, 8}, Region{0, 0, 16, 8}, Region{50, 1, 64, 5}}) {
    // The samples are at least 0, and so are their sums: a -1 in the output can only be a sample
    // that was not written.
    Plane<std::int16_t> in(image, [](int x, int y) { return x * 31 % 101 + 1000 * y; });
    for (const Region wanted :
         {Region{20, 2, 45, 4}, Region{20, 2, 25, 8}, Region{3, 0, 4, 8}, Region{0, 0, 64, 8}, Region{7, 3, 40, 6}}) {
      Plane<float> out({0, 0, 64, 8}, -1.f);
      // The margin has to cover what the function reads: 2 columns to the left and one row up for
      // at(-2, -1), one column and one row the other way for at(1, 1).
      auto sum =
          Kernel<F16, {.margin = {2, 1, 2, 1}}>(in.Source(), [](const auto& at) { return at(-2, -1) + at(1, 1); });
      ProcessRegion(sum, out.Destination(wanted));
      for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 64; ++x) {
          const bool inside = x >= wanted.x0 && x < wanted.x1 && y >= wanted.y0 && y < wanted.y1;
          ASSERT_EQ(out(x, y), inside ? in.At(x - 2, y - 1) + in.At(x + 1, y + 1) : -1.f) << x << " " << y;
        }
    }
  }
}

TEST(Pix, KeepsRowsInAnotherSampleType) {
  const Region all{0, 0, 50, 3};
  Plane<std::int16_t> a(all, [](int x, int y) { return 37 * x - 1000 * y; });
  Plane<std::uint8_t> b(all, [](int x, int) { return x; });
  Plane<float> c(all, [](int x, int y) { return 0.37f * x + y; }), out(all);
  // The third template argument makes the results pass through uint8 before the next kernel reads
  // them. At (10, 0) the sum is 37 + 10 + 3.7 = 50.7, which is kept as 51; at (0, 1) it is -100 +
  // 0 + 1 = -99, which is kept as 0.
  auto codes =
      Kernel<F16, {}, std::uint8_t>(Zip(Zip(a.Source(), b.Source()), MakeLink(c.Source())), [](const auto& at) {
        // The value has the nesting of the zips, so it is taken apart in two steps.
        const auto [ab, third] = at();
        const auto [first, second] = ab;
        return first * 0.1f + second + third;
      });
  ProcessRegion(Kernel<F16, {.margin = MarginH<1>}>(codes, [](const auto& at) { return at(-1) + at() + at(1); }),
                out.Destination());
  const auto code = [&](int x, int y) {
    // The same rule in plain code: round first, then clamp to the range of uint8. The sum below
    // must be made of these rounded codes, not of the exact values.
    return std::clamp(std::nearbyint(a.At(x, y) * 0.1f + b.At(x, y) + c.At(x, y)), 0.f, 255.f);
  };
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 50; ++x) ASSERT_EQ(out(x, y), code(x - 1, y) + code(x, y) + code(x + 1, y)) << x;
  ProcessRegion(codes, out.Destination());  // a destination gets what a kernel would get
  for (int x = 0; x < 50; ++x) ASSERT_EQ(out(x, 2), code(x, 2)) << x;
}

TEST(Pix, WorksInPlace) {
  // The widths lie around multiples of the 16 columns of a batch. With an odd rest, a batch that
  // overlaps the one before must not read what that one has written: at width 17, column 5 would
  // become 2 * 11 + 1 = 23 instead of 11.
  for (const int width : {1, 15, 16, 17, 33, 48}) {
    Plane<std::int16_t> image({0, 0, width, 2}, [](int x, int) { return x; });
    ProcessRegion(Kernel<F16>(image.Source(), [](const auto& at) { return at() * 2.f + 1.f; }), image.Destination());
    for (int x = 0; x < width; ++x) ASSERT_EQ(image(x, 1), 2 * x + 1) << width;
  }
}

// Functions may look at all pixels of their batch, so they always get a whole one.
TEST(Pix, GivesFunctionsWholeBatches) {
  Plane<float> in({0, 0, 40, 1}, [](int x, int) { return x; }), out(in.region);
  const auto first = [](const auto& at) { return F16(at()[0]); };
  // The 37 columns from 1 to 37 take batches at 1 and 17, and a last one that is moved back to 38
  // - 16 = 22 to end with the region. Each batch fills its columns with its first pixel, so the
  // result shows where it began.
  ProcessRegion(Kernel<F16>(in.Source(), first), out.Destination({1, 0, 38, 1}));
  for (int x = 1; x < 38; ++x) ASSERT_EQ(out(x, 0), x < 17 ? 1 : x < 22 ? 17 : 22) << x;  // the later batch holds
  // Images are read no further than needed, since others may write beside that: the last pixel goes on.
  ProcessRegion(Kernel<F16>(in.Source(), [](const auto& at) { return F16(at()[15]); }), out.Destination({3, 0, 5, 1}));
  // Lane 15 of a batch that begins at column 3 would be column 18, but it holds the 4 of column 4,
  // the last one wanted.
  EXPECT_EQ(out(4, 0), 4);
}

// Coarse levels of a pyramid are narrow, and each of their columns stands for many below.
TEST(Pix, ComputesNoColumnsThatNobodyNeeds) {
  Plane<float> in({0, 0, 40, 3}, [](int x, int y) { return x + 100 * y; }), out(in.region);
  int calls = 0;
  // With batches of one column, the number of calls is the number of pixels computed.
  const auto one = Kernel<Batch<float, 1, 1>>(in.Source(), [&](const auto& at) {
    ++calls;
    return at();
  });
  // The links give both sources the same type, so one loop can take the kernel with and without
  // Keep.
  for (const auto& source : {MakeLink(one), MakeLink(Keep(one))}) {
    const auto sum = Kernel<F16, {.margin = MarginH<2>}>(source, [](const auto& at) { return at(-2) + at(2); });
    calls = 0;
    ProcessRegion(sum, out.Destination({5, 1, 9, 3}));
    // Columns 5 to 8 need 3 to 6 on the left and 7 to 10 on the right, which makes 4 + 4 in each
    // of two rows. The count would be higher if whole batches of 16 were computed.
    EXPECT_EQ(calls, 2 * (4 + 4));
    for (int x = 5; x < 9; ++x) EXPECT_EQ(out(x, 2), 2 * x + 400);
  }
}

TEST(Pix, GivesFunctionsTheirCoordinates) {
  Plane<float> out({-3, -2, 30, 4});
  // The coordinates are those of the picture, not of the output's memory: the first pixel gives -3
  // - 200 = -203, the last one 29 + 300 = 329.
  ProcessRegion(Generate<F16>([](const auto& at) { return at.x() + at.y() * 100.f; }), out.Destination());
  EXPECT_EQ(out(-3, -2), -203);
  EXPECT_EQ(out(29, 3), 329);
}

TEST(Pix, LeavesEmptyRegionsAlone) {
  Plane<float> in({0, 0, 4, 4}, 5.f), out({0, 0, 4, 4}, 1.f);
  const Region nothing{2, 0, 2, 4};
  // No width, no height, edges in reverse order and a default region all count as empty, so
  // nothing is written.
  for (const Region empty : {Region{1, 1, 1, 3}, Region{1, 2, 3, 2}, Region{3, 0, 1, 4}, Region{}})
    ProcessRegion(MakeLink(in.Source()), out.Destination(empty));
  EXPECT_EQ(out.samples, std::vector<float>(16, 1.f));
  // An image without pixels has no edge to repeat. The run throws before it writes, as the next
  // line checks, while zero padding needs no pixel and gives zeros.
  EXPECT_THROW(ProcessRegion(in.Source(nothing, Padding::kRepeatEdge), out.Destination()), std::runtime_error);
  EXPECT_EQ(out.samples, std::vector<float>(16, 1.f));
  ProcessRegion(in.Source(nothing, Padding::kZero), out.Destination());
  EXPECT_EQ(out.samples, std::vector<float>(16, 0.f));
}

TEST(Pix, PadsWithZeros) {
  // The output starts at -1, so the zeros around the image must have been written.
  Plane<std::int16_t> in({2, 2, 5, 4}, 7), out({0, 0, 8, 6}, -1);
  ProcessRegion(in.Source(Padding::kZero), out.Destination());
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 8; ++x) ASSERT_EQ(out(x, y), x >= 2 && x < 5 && y >= 2 && y < 4 ? 7 : 0);
}

// Three rows at once, for consumers that read different rows around their own.
TEST(Pix, ComputesSeveralRowsAtOnce) {
  // No height here but the last exceeds three rows, and none is a multiple of three, so blocks of
  // rows have to be cut at the end.
  for (const std::int64_t height : {1, 2, 7}) {
    Plane<std::int16_t> in({0, 0, 21, height}, [](int x, int y) { return x + 100 * y * y; });
    Plane<float> out(in.region), direct(in.region);
    // Entry k of the array is the result for row + k, which is at(0, k + 1) - at(0, k - 2). The
    // margin is counted from each result's own row: at(0, 3) is one row below the third result, so
    // 1 is enough for the lower side.
    const auto differences = Kernel<F8, {.margin = {0, 2, 0, 1}, .rowsAtOnce = 3}>(in.Source(), [](const auto& at) {
      return std::array{at(0, 1) - at(0, -2), at(0, 2) - at(0, -1), at(0, 3) - at(0, 0)};
    });
    // The two consumers ask for rows 5 apart, and for rows above and below the picture, where the
    // differences are computed from the repeated edge.
    const auto later = Kernel<F16, {.margin = {0, 0, 0, 2}}>(differences, [](const auto& at) { return at(0, 2); });
    const auto earlier = Kernel<F16, {.margin = {0, 3, 0, 0}}>(differences, [](const auto& at) { return at(0, -3); });
    const auto both = Kernel<F16>(Zip(later, earlier), [](const auto& at) {
      const auto [a, b] = at();
      return a * 10000.f + b;
    });
    ProcessRegion(both, out.Destination());
    ProcessRegion(differences, direct.Destination());
    const auto difference = [&](int x, int y) { return float(in.At(x, y + 1) - in.At(x, y - 2)); };
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < 21; ++x) {
        ASSERT_EQ(out(x, y), difference(x, y + 2) * 10000.f + difference(x, y - 3)) << y;
        ASSERT_EQ(direct(x, y), difference(x, y)) << y;
      }
  }
}

// Nodes that read the same one reach up different distances, again and again on the way down.
TEST(Pix, MakesEachRowOnce) {
  constexpr int kStages = 5, kReach = 4;
  Plane<float> in({0, 0, 16, 60}, [](int, int y) { return y * y % 17; }), out(in.region);
  int rows = 0, needed = 0;
  const auto above = [&](auto source) {
    // The second entry of the margin is the reach upwards. The picture is one batch wide, so one
    // call of the function is one row.
    return Kernel<F16, {.margin = {0, kReach, 0, 0}}>(source, [&](const auto& at) {
      ++rows;
      return at(0, -kReach);
    });
  };
  auto top = MakeLink(in.Source());
  for (int i = 0; i < kStages; ++i) {
    const auto first = above(top);
    const auto second = above(first);
    top = MakeLink(Kernel<F16>(Zip(top, first, second), [&](const auto& at) {
      ++rows;
      const auto [here, there, beyond] = at();
      return here - there + beyond;
    }));
    // The last stage makes the 2 rows that are asked for, and each stage below it 2 * kReach = 8
    // more, since its result is read through two steps of 4 rows. The order of the sum doesn't
    // matter, so it runs from the smallest height.
    const int height = 2 + 2 * kReach * i;
    // The combining kernel and the second step make the height itself, the first step 4 rows more
    // because the second reads it further up. For the heights 2, 10, 18, 26 and 34 this gives 3 *
    // 90 + 5 * 4 = 290 calls.
    needed += height + (height + kReach) + height;
  }
  ProcessRegion(top, out.Destination({0, 50, 16, 52}));
  EXPECT_EQ(rows, needed);

  // A std::function, because a lambda can't call itself by its own name. The lowest row it asks
  // for is 50 - 5 * 8 = 10, so the picture's edge plays no part.
  const std::function<float(int, int)> expected = [&](int stage, int y) {
    if (stage == 0) return in.At(0, y);
    return expected(stage - 1, y) - expected(stage - 1, y - kReach) + expected(stage - 1, y - 2 * kReach);
  };
  for (int y = 50; y < 52; ++y) EXPECT_EQ(out(3, y), expected(kStages, y));
}

TEST(Pix, ForgetsTheRunBefore) {
  Plane<float> in({0, 0, 20, 3}, 1.f), out(in.region);
  // The margin in angle brackets is the limit of 9 rows, the argument the reach of this one node,
  // so kernels with different n have the same type.
  const auto make = [](auto source, int n) {
    return MakeLink(Kernel<F16, {.margin = MarginV<9>}>(
        source, [n](const auto& at) { return at(0, -n) + at(0, n); }, Margin{0, n, 0, n}));
  };
  const auto doubled = MakeLink(Kernel<F16>(in.Source(), [](const auto& at) { return at() + at(); }));
  const auto graph = make(make(doubled, 1), 1);
  ProcessRegion(graph, out.Destination());
  // Each of the three kernels doubles a flat picture: 1 becomes 2, 4 and 8. After the change
  // below, 10 must become 80, so rows kept from the first run may not be used again.
  EXPECT_EQ(out(19, 2), 8);
  // The size stays the same, so the vector keeps its memory and the graph's pointer into it
  // remains valid.
  in.samples.assign(in.samples.size(), 10.f);
  ProcessRegion(graph, out.Destination());
  EXPECT_EQ(out(19, 2), 80);
  // Other consumers, perhaps at the addresses of those before.
  for (int n = 1; n < 10; ++n) {
    for (int y = 0; y < 3; ++y) in(19, y) = float(y);
    ProcessRegion(make(doubled, n), out.Destination());
    // Column 19 holds 0, 1, 2 and doubled 0, 2, 4. From row 1 any n of 1 or more reaches the first
    // and the last row or the repeated edge, so the sum is 0 + 4.
    EXPECT_EQ(out(19, 1), 4) << n;
  }
}

// A leaf that counts how often it is asked.
struct Counter : Detail::ImageSourceExpr<float> {
  using ImageSourceExpr::ImageSourceExpr;
  // Hides or overrides the leaf's own Init, so it must pass the request on for the leaf to work as
  // before.
  void Init(const Detail::Request& request) { ++inits, ImageSourceExpr::Init(request); }
  int inits = 0;
};

TEST(Pix, RegistersOnceForEachReasonNotForEachPath) {
  Plane<float> in({0, 0, 20, 4}, 1.f), out(in.region);
  const auto leaf = std::make_shared<Counter>(ImagePlane<float>{.data = in.Frame(), .stride = 20, .region = in.region});
  auto top = MakeLink(leaf);
  // Each stage reads the one below twice, which doubles the number of paths but adds just two
  // nodes. The mean of two equal inputs keeps the value at 1.
  for (int stage = 0; stage < 20; ++stage)
    top = MakeLink(Kernel<F16>(Zip(top, top), [](const auto& at) {
      const auto [a, b] = at();
      return (a + b) * 0.5f;
    }));
  ProcessRegion(top, out.Destination());
  EXPECT_EQ(out(19, 3), 1.f);
  EXPECT_LE(leaf->inits, 2);  // 2^20 paths lead here
}

TEST(Pix, LetsExceptionsOfFunctionsPass) {
  Plane<float> in({0, 0, 40, 6}, [](int, int y) { return y; }), out(in.region, -1.f);
  bool fails = true;
  auto risky = MakeLink(Kernel<F16>(in.Source(), [&fails](const auto& at) {
    // The flag is captured by reference, so the same graph fails in the first run and succeeds in
    // the second.
    if (fails && at.row == 3) throw std::runtime_error("row 3");
    return at() + 1.f;
  }));
  auto next = Kernel<F16>(risky, [](const auto& at) { return at(); });
  EXPECT_THROW(ProcessRegion(next, out.Destination()), std::runtime_error);
  // Rows before the failure have reached the output, while the failed row keeps its old value of
  // -1.
  EXPECT_EQ(out(0, 2), 3);
  EXPECT_EQ(out(0, 3), -1);
  fails = false;  // the row that failed was not taken for a good one
  ProcessRegion(next, out.Destination());
  EXPECT_EQ(out(39, 3), 4);
}

TEST(Pix, MeasuresTheInputOfAnOutput) {
  // The region travels from the top of the graph down to the ruler, which stands in for the image
  // and holds the measured region afterwards. The node is built around the ruler by the caller's
  // function.
  const auto measure = [](const Region& output, auto build) {
    const auto ruler = std::make_shared<InputRuler>();
    build(ruler)->PreferredInputRegion(output);
    return ruler->GetMeasuredRegion();
  };
  const auto vertical = [](auto in) {
    return Kernel<F16, {.margin = MarginV<3>}>(in, [](const auto& at) { return at(0, -3); });
  };
  EXPECT_EQ(measure({10, 20, 15, 24}, vertical), (Region{10, 17, 26, 27}));  // widened to 16 columns
  EXPECT_EQ(measure({10, 20, 50, 24}, vertical), (Region{10, 17, 50, 27}));
  // A declared width replaces that of the batch when the region is widened: 3 columns become 8,
  // not 16.
  const auto declared = [](auto in) { return Kernel<F16, {.width = 8}>(in, [](const auto& at) { return at(); }); };
  EXPECT_EQ(measure({0, 0, 3, 1}, declared), (Region{0, 0, 8, 1}));  // whatever the vectors used
  // The ruler is reached twice, directly and through a margin of 1, and must report the union of
  // both regions.
  const auto both = [](auto in) {
    return Zip(in, Kernel<F16, {.margin = {1, 1, 1, 1}}>(in, [](const auto& at) { return at(); }));
  };
  EXPECT_EQ(measure({0, 0, 32, 8}, both), (Region{-1, -1, 33, 9}));

  Plane<float> image({0, 0, 4, 4});
  // An image can't be measured, a ruler has no samples to run with, and a ruler that was never
  // asked has no region to report: each of these throws.
  EXPECT_THROW(MakeLink(image.Source())->PreferredInputRegion({0, 0, 1, 1}), Detail::Exception);
  EXPECT_THROW(ProcessRegion(std::make_shared<InputRuler>(), image.Destination()), Detail::Exception);
  EXPECT_THROW(InputRuler().GetMeasuredRegion(), Detail::Exception);
  const auto overImage = vertical(image.Source());
  for (int i = 0; i < 2; ++i)  // what was refused is refused again
    EXPECT_THROW(overImage->PreferredInputRegion({0, 0, 1, 1}), Detail::Exception) << i;
}

TEST(Pix, TakesRuntimeMarginsUpToTheCompiledOnes) {
  Plane<float> in({0, 0, 20, 9}, [](int, int y) { return y; });
  const auto make = [&](int n) {
    return Kernel<F16, {.margin = MarginV<3>}>(
        in.Source(), [n](const auto& at) { return at(0, n); }, Margin{0, n, 0, n});
  };
  Plane<float> out(in.region);
  ProcessRegion(make(2), out.Destination());
  // Row 1 reads row 1 + 2 = 3, which holds 3. A reach of 4 is above the compiled 3 and is refused
  // when the kernel is made, before any run.
  EXPECT_EQ(out(0, 1), 3);
  EXPECT_THROW(make(4), Detail::Exception);
}

// Addresses differ from run to run: nodes are numbered in the order in which they appear.
std::string Readable(std::string dump) {
  for (int n = 0;; ++n) {
    const std::size_t start = dump.find("n0x");
    if (start == std::string::npos) return dump;
    // The search for the end starts after the three characters of the prefix, because n and x are
    // no hexadecimal digits and would end it at once.
    const std::string id = dump.substr(start, dump.find_first_not_of("0123456789abcdef", start + 3) - start);
    // Replaces each mention of this node before the next one is looked for, so the edges and the
    // label of a node get the same number.
    for (std::size_t at; (at = dump.find(id)) != std::string::npos;)
      dump.replace(at, id.size(), "#" + std::to_string(n));
  }
}

TEST(Pix, DumpsGraphs) {
  Plane<std::int16_t> plane({0, 0, 640, 480});
  const auto source = plane.Source();
  // The label holds the source line of this kernel, and the next line finds it as __LINE__ - 1.
  // The two statements must stay on adjacent lines, with nothing between them.
  auto top = Kernel<F16, {}, std::int16_t>(Zip(MakeLink(source), source), [](const auto& at) { return at()[0]; });
  const std::string place = "PixTest.cpp:" + std::to_string(__LINE__ - 1);
  std::ostringstream out;
  top->Dump("out", out);
  // The image is read by the link and by the zip: it gets two edges but one label.
  EXPECT_EQ(Readable(out.str()),
            "#0 -> out;\n"
            "#0 [label=\"" +
                place +
                "\\nLoop<int16> (Batch<float,2,8>)\" style=filled fillcolor=\"#ffccff\"];\n"
                "#1 -> #0;\n"
                "#1 [label=\"Zip{}\"];\n"
                "#2 -> #1;\n"
                "#2 [label=\"Link<int16>\" style=filled fillcolor=\"#eeeeee\"];\n"
                "#3 -> #2;\n"
                "#3 [label=\"Image<int16> (0 0 640 480)\" style=filled fillcolor=\"#ffffcc\"];\n"
                "#3 -> #1;\n");
  // Nodes remember that they were dumped, so a second dump gives the edge to the new name and
  // nothing below it.
  out.str("");
  top->Dump("out", out);
  EXPECT_EQ(Readable(out.str()), "#0 -> out;\n");

  const auto measuring = MakeLink(std::make_shared<InputRuler>());  // a ruler has no place in a dump
  // The link is written before the ruler below it throws. It must not count as dumped after that,
  // or the second round would lack its label.
  for (int i = 0; i < 2; ++i) {
    out.str("");
    EXPECT_THROW(measuring->Dump("out", out), Detail::Exception);
    EXPECT_EQ(Readable(out.str()), "#0 -> out;\n#0 [label=\"Link<float>\" style=filled fillcolor=\"#eeeeee\"];\n") << i;
  }
}

}  // namespace
