/*
 * Makes three retouched pictures: one without its boat, two with the tree cut out on white. Each
 * correction builds a mask, lets the library fill a hole or refine the mask, and ends in
 * NormalBlend, which lays one picture over another as far as the mask allows. The positions repeat
 * shapes drawn in examples/TestPicture.cpp, some for 1200 x 800 pixels, so both files must change
 * together.
 */
#include <algorithm>
#include <cmath>

#include "Emendo/BlurMultiscale.h"
#include "Emendo/Inpainting.h"
#include "Emendo/MaskBlend.h"
#include "Emendo/SemanticMasks.h"
#include "OrvFramework/PixelData.h"
#include "Pictures.h"

namespace {

// Lays the shore on its right over the boat, mirrored. The hole's mask, blurred, hides the seam: all that it covers is
// filled, or half of the seam would stay.
void RemoveBoat(const ORVImage& input, ORVImage& output) {
  const Orv::Rect all = input.GetValidRect();
  ORVImage hole = MakeGrey(all, Orv::kSampleType8u), patched = MakeColour(all);
  Fill(hole, [](int, int, int) { return Orv::Inpainting::kOutsideHole; });
  const auto down = [](float top, float bottom, float thickness) {
    return Orv::BrushStroke{{{0.535f, top}, {0.535f, bottom}}, thickness, Orv::RawStroke::kAdd};
  };
  const std::vector mastSailAndHull{down(0.49f, 0.55f, 24), down(0.54f, 0.6f, 64), down(0.61f, 0.69f, 120)};
  Orv::Inpainting::ConvertPathToLabeledMask<2>(mastSailAndHull, hole, all, 1);

  // In this image 0 marks the hole and kOutsideHole the rest, which is why it is filled with the
  // latter before the strokes are drawn.
  const auto sharp = MakeMask(all, 0, [&](int x, int y) { return At<std::uint8_t>(hole, x, y) == 0; });
  const auto soft = MakeMask(all, 0, [](int, int) { return 0; });
  Orv::BlurMultiscale::ApplyBlurMultiscale<2>(sharp->image, 4, soft->image);
  Fill(hole, [&](int x, int y, int) { return At<float>(soft->image, x, y) > 0 ? 0 : Orv::Inpainting::kOutsideHole; });

  // Column x pairs with 1585 - x: the boat's middle at 640 with 945. Mirroring twice gives x
  // again, so the matrix means the same in either direction.
  const Matrix33<float> toShore{{-1, 0, 1585, 0, 1, 0, 0, 0, 1}};
  Orv::Inpainting::ApplyTransformAndBlend_throws<2>(input, all, all, patched, all, hole, all, toShore, all.GetSize());
  Orv::MaskBlend::NormalBlend<2>(input, {&patched}, all, {{"hole", soft}}, output);
}

// The tree as a network sees it: a triangle of small squares.
ORVImage MakeCoarseMask(const Orv::Size& size) {
  constexpr int kSquare = 2;
  ORVImage mask = MakeGrey(Orv::Rect::FromSize(size), Orv::kSampleType32f);
  Fill(mask, [&](int column, int row, int) {
    // The middle of the square that holds k, in picture heights: 4 and 5 both give 5 / 171, about
    // 0.029.
    const auto middle = [&](int k) { return float(k / kSquare * kSquare + kSquare / 2) / float(size.GetHeight()); };
    const float x = middle(column) - 0.13f, y = middle(row);
    // The triangle's width is 0 at y = 0.06 and negative above, so nothing is set there.
    return y < 0.77f && std::abs(x) < 0.16f * (y - 0.06f);
  });
  return mask;
}

// The left of the picture, on white paper where the mask is 0.
void CutOut(const ORVImage& input, const ORVImage& mask, ORVImage& output) {
  ORVImage paper = MakeColour(input.GetValidRect());
  Fill(paper, [](int, int, int) { return 32767; });
  const auto shape = std::make_shared<Orv::RasterizedMask>();
  shape->image = mask;
  Orv::MaskBlend::NormalBlend<2>(paper, {&input}, input.GetValidRect(), {{"shape", shape}}, output);
  // Of 1200 x 800 pixels this keeps 300 x 700. It ends at 0.875 of the height, just above the
  // chart, which starts at 0.88.
  output =
      Orv::WrapPixelDataInORVImage(*output.GetSubPixelData({0, 0, input.GetWidth() / 4, input.GetHeight() * 7 / 8}));
}

constexpr Orv::Size kSmall(256, 171);

void CutOutCoarsely(const ORVImage& input, ORVImage& output) {
  ORVImage mask = MakeGrey(input.GetValidRect(), Orv::kSampleType32f), coarse = MakeCoarseMask(kSmall);
  ForEachSample(coarse, [](float& value, int, int, int) { value -= 0.5f; });  // above 0 inside, as in a heat map
  Orv::SemanticMasks::RescaleAndMaybeBinarizeMask<2>(coarse, Orv::SemanticMasks::DoBinarization::Yes, mask);
  CutOut(input, mask, output);
}

void CutOutFinely(const ORVImage& input, ORVImage& output) {
  ORVImage mask = MakeGrey(input.GetValidRect(), Orv::kSampleType32f), small = MakeColour(Orv::Rect::FromSize(kSmall));
  Orv::SemanticMasks::ResizeImage_throws<2>(input, small);
  Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(MakeCoarseMask(kSmall), small, input, mask);
  // Up to 0.5 the mask becomes 0, from 0.75 on 1; 0.6 becomes 0.4.
  Fill(mask, [&](int x, int y, int) { return std::clamp(4 * At<float>(mask, x, y) - 2, 0.f, 1.f); });  // a harder edge
  CutOut(input, mask, output);
}

// Their constructor, in examples/main.cpp, enters them in the list of pictures.
const Picture pictures[] = {
    {"boat-removed", "Inpainting.h", "the lake without its boat", RemoveBoat},
    {"tree-coarse", "SemanticMasks.h", "the tree, cut out with the coarse mask of a network", CutOutCoarsely},
    {"tree-refined", "SemanticMasks.h", "the same after the mask has found the tree's edges", CutOutFinely}};

}  // namespace
