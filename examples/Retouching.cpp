#include <algorithm>
#include <cmath>

#include "Emendo/Inpainting.h"
#include "Emendo/MaskBlend.h"
#include "Emendo/SemanticMasks.h"
#include "OrvFramework/PixelData.h"
#include "Pictures.h"

namespace {

// Lays sky from the right over the balloon, and hides the seam with a soft mask.
void RemoveBalloon(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  const float height = float(all.GetHeight());
  ORVImage hole = MakeGrey(all, Orv::kSampleType8u), patched = MakeColour(all);
  Fill(hole, [](int, int, int) { return Orv::Inpainting::kOutsideHole; });
  const std::vector<Orv::BrushStroke> strokes{{{{0.28f, 0.21f}}, 0.36f * height, Orv::RawStroke::kAdd},
                                              {{{0.28f, 0.30f}, {0.28f, 0.40f}}, 0.16f * height, Orv::RawStroke::kAdd}};
  Orv::Inpainting::ConvertPathToLabeledMask<2>(strokes, hole, all, 1);
  const Matrix33<float> toSky{{1, 0.05f, 0.31f * height, -0.05f, 1, 0.02f * height, 0, 0, 1}};
  Orv::Inpainting::ApplyTransformAndBlend_throws<2>(input, all, all, patched, all, hole, all, toSky, all.GetSize());

  const auto seam = MakeMask(all, 0, [=](int column, int row) {
    const float x = column / height - 0.42f, y = row / height;
    const float distance =
        std::min(std::hypot(x, y - 0.21f) - 0.18f, std::hypot(x, y - std::clamp(y, 0.3f, 0.4f)) - 0.08f);
    return std::clamp(-distance / 0.04f, 0.f, 1.f);
  });
  Orv::MaskBlend::NormalBlend<2>(input, {&patched}, all, {{"seam", seam}}, output);
}

// The tree as a network sees it: a triangle of small squares.
ORVImage MakeCoarseMask(const Orv::Size& size) {
  constexpr int kSquare = 4;
  ORVImage mask = MakeGrey(Orv::Rect::FromSize(size), Orv::kSampleType32f);
  Fill(mask, [&](int column, int row, int) {
    const auto middle = [&](int k) { return float(k / kSquare * kSquare + kSquare / 2) / float(size.GetHeight()); };
    const float x = middle(column) - 0.13f, y = middle(row);
    return y < 0.77f && std::abs(x) < 0.16f * (y - 0.06f);
  });
  return mask;
}

// What a mask holds on the left, on white paper.
void CutOut(const ORVImage& input, const ORVImage& mask, ORVImage& output) {
  ORVImage paper = MakeColour(input.GetValidRect());
  Fill(paper, [](int, int, int) { return 32767; });
  const auto shape = std::make_shared<Orv::RasterizedMask>();
  shape->image = mask;
  Orv::MaskBlend::NormalBlend<2>(paper, {&input}, input.GetValidRect(), {{"shape", shape}}, output);
  output =
      Orv::WrapPixelDataInORVImage(*output.GetSubPixelData({0, 0, input.GetWidth() / 4, input.GetHeight() * 7 / 8}));
}

constexpr Orv::Size kSmall(256, 171);

void CutOutCoarsely(const ORVImage& input, ORVImage& output) {
  ORVImage mask = MakeGrey(input.GetValidRect(), Orv::kSampleType32f);
  Orv::SemanticMasks::RescaleAndMaybeBinarizeMask<2>(MakeCoarseMask(kSmall), Orv::SemanticMasks::DoBinarization::Yes,
                                                     mask);
  CutOut(input, mask, output);
}

void CutOutFinely(const ORVImage& input, ORVImage& output) {
  ORVImage mask = MakeGrey(input.GetValidRect(), Orv::kSampleType32f), small = MakeColour(Orv::Rect::FromSize(kSmall));
  Orv::SemanticMasks::ResizeImage_throws<2>(input, small);
  Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(MakeCoarseMask(kSmall), small, input, mask);
  CutOut(input, mask, output);
}

const Picture pictures[] = {
    {"balloon-removed", RemoveBalloon}, {"tree-coarse", CutOutCoarsely}, {"tree-refined", CutOutFinely}};

}  // namespace
