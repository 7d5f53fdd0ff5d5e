#include "Emendo/Inpainting.h"

#include <gtest/gtest.h>

#include "Images.h"

namespace {

TEST(Inpainting, NormalizesPicturesForNetworks) {
  constexpr float kMean[] = {0.485f * 32767, 0.456f * 32767, 0.406f * 32767};
  constexpr float kDeviation[] = {0.229f * 32767, 0.224f * 32767, 0.225f * 32767};
  for (const int width : {1, 15, 33}) {
    ORVImage picture = MakeColour({0, 0, width, 3}), output = MakeColour({0, 0, width, 3}, Orv::kSampleType32f);
    Fill(picture, [](int x, int y, int channel) { return x == 0 ? y * 32767 - 100 * (y / 2) : 999 * (x + channel); });
    Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, output);
    ForEachSample(output, [&](float sample, int x, int y, int channel) {
      const float code = At<std::int16_t>(picture, x, y, channel);
      EXPECT_EQ(sample, (code - kMean[channel]) * (1 / kDeviation[channel])) << x << " " << y;
    });
    EXPECT_FLOAT_EQ(At<float>(output, 0, 0, 0), -2.117904f);
    EXPECT_FLOAT_EQ(At<float>(output, 0, 1, 2), 2.64f);
  }
  ORVImage picture = MakeColour({0, 0, 9, 9}), small = MakeColour({0, 0, 9, 8}, Orv::kSampleType32f);
  EXPECT_EQ(Failure([&] { Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, small); }),
            "input.GetSize() == output.GetSize() ; precondition failed.");
  EXPECT_EQ(Failure([&] { Orv::Inpainting::NormalizeImageByImageNetMeanAndStd<2>(picture, picture); }),
            "CheckPixelDataTypesLayouts(output, {kSampleType32f}, {kSampleLayoutRGB_Planar}) ; precondition failed.");
}

}  // namespace
