/*
 * Checks that BlendMasks unites a list of masks into one grey picture, by the rule 1 - (1 - a) *
 * (1 - b). The tests build masks from a constant, or from an area with a function and a value for
 * everything outside it, and compare the picture with that rule inside the rectangle and with its
 * old content outside. They also cover a picture that is one of the masks, and calls that must
 * leave the output alone.
 */
#include "Emendo/MaskRasterization.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "Images.h"

namespace {

using Masks = std::list<std::shared_ptr<const Orv::RasterizedMask>>;
// The columns run from -2 to 67, so x = 0 is not the start of a row in memory.
constexpr Orv::Rect kAll(-2, 0, 70, 4);

ORVImage Grey(Orv::SampleType type) { return MakeGrey(kAll, type); }

template <class T>
T Union(const Masks& masks) {
  ORVImage output = Grey(Orv::SampleTypeFromType_v<T>);
  // A value left over from before must not enter the union: with no masks at all the result has to
  // be 0, not 1.
  At<T>(output, 0, 0) = 1;
  Orv::MaskRasterization::BlendMasks<2>(masks, output, kAll);
  return At<T>(output, 0, 0);
}

TEST(MaskRasterization, UnitesMasks) {
  const struct {
    std::vector<float> values;
    int byte, code;
    float number;
  } cases[] = {
      {{}, 0, 0, 0},
      {{0.5f}, 128, 16384, 0.5f},
      {{0.5f, 0.5f}, 191, 24575, 0.75f},
      {{0.25f, 1.f, 0}, 255, 32767, 1},
      {{1.5f}, 255, 32767, 1.5f},
      {{-0.5f}, 0, -16384, -0.5f},
  };
  // Two halves unite to 1 - 0.5 * 0.5 = 0.75, which is 191.25 as a byte and 24575.25 as a 16-bit
  // code. Float output keeps 1.5 and -0.5 as they are, while integers are clamped to their range.
  for (const auto& c : cases) {
    Masks masks;
    for (const float value : c.values) masks.push_back(MakeMask(value));
    EXPECT_EQ(Union<std::uint8_t>(masks), c.byte);
    EXPECT_EQ(Union<std::int16_t>(masks), c.code);
    EXPECT_EQ(Union<float>(masks), c.number);
  }
  // Float output passes NaN on, and integer output turns it into the lowest value of its type.
  const Masks undefined{MakeMask(std::numeric_limits<float>::quiet_NaN())};
  EXPECT_EQ(Union<std::uint8_t>(undefined), 0);
  EXPECT_EQ(Union<std::int16_t>(undefined), -32768);
  EXPECT_TRUE(std::isnan(Union<float>(undefined)));
}

TEST(MaskRasterization, FillsTheRectAlone) {
  // The second mask reaches below the picture, and the two areas don't overlap, so each is also
  // united with the constant of the other.
  const Masks masks{MakeMask({3, 1, 12, 2}, 0.5f, [](int x, int y) { return 0.01 * x + 0.1 * y; }),
                    MakeMask({20, 0, 9, 9}, 0, [](int x, int) { return 0.02 * x; })};
  for (const int width : {0, 1, 15, 16, 31, 32, 33, 64}) {
    ORVImage output = Grey(Orv::kSampleType32f);
    const Orv::Rect rect(1, 1, width, 2);
    Orv::MaskRasterization::BlendMasks<2>(masks, output, rect);
    for (int y = 0; y < 4; ++y)
      for (int x = -2; x < 68; ++x) {
        const float first = x >= 3 && x < 15 && y >= 1 && y < 3 ? float(0.01 * x + 0.1 * y) : 0.5f;
        const float second = x >= 20 && x < 29 ? float(0.02 * x) : 0.f;
        const bool inside = rect.Includes({x, y, 1, 1});
        // At x = 20, y = 1 the masks are 0.5 and 0.4, which gives 1 - 0.5 * 0.6 = 0.7.
        ASSERT_FLOAT_EQ(At<float>(output, x, y), inside ? 1 - (1 - first) * (1 - second) : 0) << width << " " << x;
      }
  }
}

// As when a brush stroke is added to those before it.
TEST(MaskRasterization, WritesIntoOneOfTheMasks) {
  const auto strokes = MakeMask(kAll, 0, [](int, int) { return 0.5f; });
  for (const int width : {5, 17, 33}) {
    Orv::MaskRasterization::BlendMasks<2>({strokes, MakeMask(0.5f)}, strokes->image, {0, 1, width, 1});
    for (int x = 0; x < width; ++x) ASSERT_EQ(At<float>(strokes->image, x, 1), 0.75f) << width << " " << x;
    // Puts the row back for the next width, which would otherwise start from 0.75 and reach 0.875.
    std::fill_n(&At<float>(strokes->image, 0, 1), width, 0.5f);
  }
}

TEST(MaskRasterization, RefusesBeforeItWrites) {
  ORVImage output = Grey(Orv::kSampleType32f), colour = MakeColour(kAll, Orv::kSampleType32f);
  const auto blend = [](const Masks& masks, ORVImage& image, const Orv::Rect& rect) {
    Orv::MaskRasterization::BlendMasks<2>(masks, image, rect);
  };
  // The valid mask in front of the null one would already have written 1 if masks were checked one
  // at a time while blending.
  EXPECT_THROW(blend({MakeMask(1), nullptr}, output, kAll), std::runtime_error);
  EXPECT_THROW(blend({MakeMask(1)}, output, Orv::Rect(-3, 0, 10, 1)), std::runtime_error);
  EXPECT_THROW(blend({MakeMask(1)}, colour, kAll), std::runtime_error);
  EXPECT_EQ(At<float>(output, 0, 0), 0);

  ORVImage other = Grey(Orv::kSampleType16u);
  EXPECT_EQ(Logged([&] { blend({MakeMask(1)}, other, kAll); }),
            std::vector<std::string>{"SwitchOnExplicitType: Unsupported pixel type (kSampleType16u)"});
  EXPECT_EQ(At<std::uint16_t>(other, 0, 0), 0);
}

}  // namespace
