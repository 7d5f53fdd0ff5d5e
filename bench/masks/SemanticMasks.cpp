/*
 * Measures the image work around neural networks: resizing a picture to a network's input, and
 * turning maps of a network's size into masks or depth. Prepare wraps the first kind and Handle
 * the second; both keep an output of their own, made with the bench. Input maps and pictures come
 * from caches that fill at first use.
 */
#include "Emendo/SemanticMasks.h"

#include <cmath>
#include <map>

#include "Bench.h"
#include "Emendo/DeepFaceDetection.h"
#include "Emendo/DepthEstimation.h"
#include "Images.h"

namespace {

constexpr Orv::Rect kModelInput(0, 0, 1024, 1024), kHeatMap(0, 0, 256, 256), kDepthMap(0, 0, 1540, 1036);

// Grey floats with blobs above 0, of any size.
const ORVImage& GetMap(const Orv::Rect& rect) {
  // Keyed by width alone, so rectangles of equal width would share a map. The sizes in use, 256
  // and 1540, differ.
  static std::map<int, ORVImage> maps;
  ORVImage& map = maps[rect.GetWidth()];
  if (!map.GetWidth()) {
    map = MakeGrey(rect, Orv::kSampleType32f);
    // Dividing by the sides gives the same blobs at any size, with values between -1 and 1.
    Fill(map,
         [&](int x, int y, int) { return std::sin(9.f * x / rect.GetWidth()) * std::cos(7.f * y / rect.GetHeight()); });
  }
  return map;
}
const ORVImage& GetPicture(const Orv::Rect& rect) {
  static std::map<int, ORVImage> pictures;
  ORVImage& picture = pictures[rect.GetWidth()];
  if (!picture.GetWidth()) {
    picture = MakeColour(rect);
    // The remainder keeps codes between 0 and 32767: x, y and channel all at 1 add up to 118655,
    // which becomes 20351.
    Fill(picture, [](int x, int y, int channel) { return (x * 7919 + y * 6007 + channel * 104729) % 32768; });
  }
  return picture;
}

// The whole picture goes into an image of the network's size.
Bench Prepare(const std::string& name, const Orv::Rect& rect, Orv::SampleType type,
              void (*prepare)(const ORVImage& input, ORVImage& output)) {
  // The output is a member of the callable, so its creation is no part of a call. Without mutable
  // it would be const there and could not be written. A plain function pointer is enough, as the
  // functions passed in capture nothing.
  return {name, Orv::kSampleType16s, Orv::kSampleLayoutRGB_Planar,
          [=, output = MakeColour(rect, type)](const ORVImage& input, ORVImage&) mutable { prepare(input, output); }};
}
// From images of the networks' sizes to a grey one, whatever the size of the picture.
Bench Handle(const std::string& name, const Orv::Rect& rect, void (*handle)(ORVImage& output)) {
  // The bench's picture is ignored, so the cost does not depend on its size.
  return {name, Orv::kSampleType32f, Orv::kSampleLayoutY,
          [=, output = MakeGrey(rect, Orv::kSampleType32f)](const ORVImage&, ORVImage&) mutable { handle(output); }};
}

const Bench benches[] = {
    Prepare("DepthEstimation::ResizeAndNormalize", kDepthMap, Orv::kSampleType32f,
            Orv::DepthEstimation::ResizeAndNormalize<2>),
    Prepare("DeepFaceDetection::ResizeAndNormalize", {0, 0, 640, 640}, Orv::kSampleType32f,
            [](const ORVImage& input, ORVImage& output) {
              // The scale fits the width to 640. At a width of 6000 it is about 0.107, and 4000
              // rows become about 427, which leaves the rest of the square unused.
              Orv::DeepFaceDetection::ResizeAndNormalize<2>(input, output, 640.f / float(input.GetWidth()));
            }),
    Prepare("SemanticMasks::ResizeImage_throws", {0, 0, 1024, 683}, Orv::kSampleType16s,
            Orv::SemanticMasks::ResizeImage_throws<2>),
    Handle("SemanticMasks::UpsampleMaskUsingGuidedFilter_throws to 1024 x 1024", kModelInput,
           [](ORVImage& output) {
             Orv::SemanticMasks::UpsampleMaskUsingGuidedFilter_throws<2>(GetMap(kHeatMap), GetPicture(kHeatMap),
                                                                         GetPicture(kModelInput), output);
           }),
    Handle("SemanticMasks::ApproximatelyAccumulateSAMHeatMaps, 3 maps", {},
           [](ORVImage& output) {
             // One map is passed three times, which is enough for the cost of adding them up. The
             // local holds on to the pixel data until the call has ended.
             const auto heatMap = GetMap(kHeatMap).GetPixelData();
             Orv::SemanticMasks::ApproximatelyAccumulateSAMHeatMaps<2>({*heatMap, *heatMap, *heatMap}, false, output);
           }),
    Handle("SemanticMasks::FilterAlphaMatte, radius 24", kModelInput,
           [](ORVImage& output) {
             Orv::SemanticMasks::FilterAlphaMatte<2>(GetMap(kHeatMap), kHeatMap, kModelInput, 24, output);
           }),
    Handle("DepthEstimation::NormalizeDepthMap", kDepthMap,
           [](ORVImage& output) { Orv::DepthEstimation::NormalizeDepthMap<2>(GetMap(kDepthMap), output); }),
    {"DepthEstimation::ResizeDepthMapTile", Orv::kSampleType32f, Orv::kSampleLayoutY,
     [](const ORVImage&, const Orv::Rect& rect, ORVImage& output) {
       // Works on the bench's own rectangle and output, unlike the other entries, and therefore
       // goes without Prepare and Handle.
       Orv::DepthEstimation::ResizeDepthMapTile<2>(GetMap(kDepthMap), rect, output);
     }},
};

}  // namespace
