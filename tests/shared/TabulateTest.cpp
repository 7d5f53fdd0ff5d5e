/*
 * Checks that tabulating a function over the codes found in part of a picture gives the same
 * results as computing it, without asking for codes beyond that range.
 */
#include "shared/Tabulate.h"

#include <gtest/gtest.h>

#include "Images.h"

namespace {

using namespace Orv;

// A tile has few codes, and dear functions are asked for no others.
TEST(Tabulate, HoldsTheCodesOfAPicture) {
  ORVImage picture = MakeGrey({-3, 2, 40, 30}), output = MakeGrey({-3, 2, 40, 30});
  const Rect part(-2, 3, 37, 28);
  // The remainder keeps its sign: at (-2, 3) it is -62 + 51 = -11, which makes the lowest code
  // -31. The 30000 outside would show if it were read.
  Fill(picture, [&](int x, int y, int) { return part.Includes({x, y, 1, 1}) ? (x * 31 + y * 17) % 300 - 20 : 30000; });
  const auto source = Pix::Grey<const std::int16_t>(picture, part);
  const CodeRange codes = FindCodes(source->GetPlane());
  EXPECT_EQ(std::pair(codes.first, codes.last), std::pair(-31, 279));

  float highest = 0;
  const auto function = [&](const Pix::F16& code, const auto&) {
    for (int i = 0; i < 16; ++i) highest = std::max(highest, code[i]);
    return code * 2.f + 1.f;
  };
  const auto run = [&](const auto& read) {
    const auto doubled = Pix::Kernel<Pix::F16>(source, [=](const auto& at) { return read(at(), at); });
    Pix::ProcessRegion(doubled, Pix::Grey<std::int16_t>(output, part));
  };
  RunWithTables(part, codes, run, function);
  EXPECT_LE(highest, 279);
  ForEachSample(output, [&](const auto& sample, int x, int y, int) {
    // Negative codes are expected to give the function's value at 0.
    const int expected = part.Includes({x, y, 1, 1}) ? std::max<int>(At<short>(picture, x, y), 0) * 2 + 1 : 0;
    EXPECT_EQ(int(sample), expected) << x << ", " << y;
  });
}

}  // namespace
