/*
 * Turns the gain maps in a DNG's opcodes into one map of three planes: red over green, green, and
 * blue over green. Four maps are taken as one for each Bayer site, three as one for each colour,
 * and any other number gives none. The layout, the number of maps, the active area and the sizes
 * are checked before the first gain is read. Gains can also be written as 16-bit grey images,
 * which is how the source maps are dumped when dumping is on.
 */
#include "Emendo/GainMapDNG.h"

#include <algorithm>
#include <cmath>

#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Log.h"

namespace Orv {

namespace {

// Gets the gains one by one, by row and column: a damaged map may claim more of them than memory holds.
template <class GetGain>
bool WrapGains(const Size& size, const GetGain& getGain, ORVImage& image) {
  if (!ORVImage_Create(&image, size, kSampleType16s, kSampleLayoutY)) {
    LogFormatted("{}::{} : Error while allocating image", "Orv::`anonymous-namespace'::WrapVectorGainImage", 38);
    return false;
  }
  const auto destination = Pix::Grey<std::int16_t>(image, image.GetValidRect());
  // Codes are fixed-point numbers with 4096 for a gain of 1, so 1.5 becomes 6144. Adding 0.5
  // before Floor rounds to the nearest code, and negative gains become 0. The highest code, 32767,
  // stands for just under 8.
  const auto codes = Pix::Generate<Pix::F8>([&](const auto& at) {
    Pix::F8 gains;
    for (int i = 0; i < Pix::F8::kPixels; ++i) {
      const int column = std::min(int(at.column) + i, size.GetWidth() - 1);  // a batch reaches beyond a narrow map
      gains.Set(i, getGain(int(at.row), column));
    }
    return Floor(Max(gains * 4096.f, 0.f) + 0.5f);
  });
  Pix::ProcessRegion(codes, destination);
  return true;
}

// The part of the picture that a map covers; none where no rectangle can hold it.
Rect FindCoveredArea(const DngOpcodes::GainMap& map, const Rect& activeArea) {
  const auto spacing = map.GetMapSpacing(), origin = map.GetMapOrigin();
  // In the order left, top, width, height. Origin and spacing are fractions of the active area: 4
  // points that are 0.25 apart cover all 4000 pixels of its width.
  const double values[] = {activeArea.GetWidth() * origin.x + activeArea.GetLeft(),
                           activeArea.GetTop() + activeArea.GetHeight() * origin.y,
                           map.GetMapSize().GetWidth() * spacing.x * activeArea.GetWidth(),
                           map.GetMapSize().GetHeight() * spacing.y * activeArea.GetHeight()};
  // The comparison is negated so that NaN fails it too. Below 1e9 each value fits an int, and so
  // does the sum of a corner and a size.
  for (const double value : values)
    if (!(std::abs(value) < 1e9)) return {};
  return {int(values[0]), int(values[1]), int(values[2]), int(values[3])};
}

bool DumpMaps(const std::vector<DngOpcodes::GainMap>& maps, BayerLayout layout, TileDumper& dumper) {
  for (int i = 0; i < int(maps.size()); ++i) {
    ORVImageLocal image;
    if (!GainMapDNG::GainMapToImage(maps[i], image)) return false;
    const auto phase = BayerHelper::GetBayerPhaseAtPosition(layout, i);
    dumper.DumpTile(image, image.GetValidRect(), "GainMapFromDNG_Channel_" + BayerHelper::ToString(phase),
                    TileDumper::DumpMode{}, 0);
  }
  return true;
}

}  // namespace

// Shows plane 0 alone, the one that FetchAndSaveGainMaps reads as well.
bool GainMapDNG::GainMapToImage(const DngOpcodes::GainMap& map, ORVImage& image) {
  return WrapGains(map.GetMapSize(), [&](int row, int column) { return map.GetGain(row, column, 0); }, image);
}

bool GainMapPlaneToImage(const GainMap& map, int plane, ORVImage& image) {
  if (!map.HasAllGains() || plane < 0 || plane >= map.GetNbPlanes()) {
    LogFormatted("{}: invalid gain map", "Orv::GainMapPlaneToImage");
    return false;
  }
  // Planes follow each other, so plane 2 of a 17 x 13 map starts at gain 442. The cast comes first
  // to make the whole product 64 bits wide.
  const float* const gains = map.gains.data() + std::size_t(plane) * map.width * map.height;
  return WrapGains(
      {map.width, map.height}, [&](int row, int column) { return gains[std::int64_t{row} * map.width + column]; },
      image);
}

std::shared_ptr<GainMap> GainMapDNG::FetchAndSaveGainMaps(std::shared_ptr<const CameraBodyInfo> cameraBodyInfo,
                                                          std::shared_ptr<const ImageMetaData> metaDataInfo,
                                                          float strength, TileDumper& tileDumper) {
  constexpr const char* kFunction = "Orv::GainMapDNG::FetchAndSaveGainMaps";
  CONDITION(cameraBodyInfo->cfaLayout.has_value());
  const auto* const bayerLayout = std::get_if<BayerLayout>(&*cameraBodyInfo->cfaLayout);
  LOCATED_CONDITION(kFunction, 194, bayerLayout, "Got Unsupported CFA layout {} for gain map extraction",
                    *cameraBodyInfo->cfaLayout);

  const std::vector<DngOpcodes::GainMap>& maps = metaDataInfo->gainMapOpcodes;
  std::vector<int> all;
  // The indexes for three maps. Green names its map twice, so that the mean of two greens below
  // also holds for a single one. Four maps replace these by the indexes of their sites.
  std::array<std::vector<int>, 3> byColor{{{0}, {1, 1}, {2}}};
  if (maps.empty()) {
    LogFormatted("{}:{} : couldn't find opcode list data", kFunction, 199);
    return nullptr;
  }
  if (maps.size() == 4) {
    BayerHelper::GetBayerRGBIndexes(*bayerLayout, all, byColor);
  } else if (maps.size() != 3) {
    LogFormatted("{}: Unexpected number of gain maps {}.", kFunction, maps.size());
    return nullptr;
  }
  // Asked for only now, so a picture without maps may lack an active area.
  LOCATED_CONDITION(kFunction, 230, metaDataInfo->dngActiveArea.has_value(),
                    "DNG active area must be present when gain map is present.");

  const Size size = maps[0].GetMapSize();
  const Rect& picture = *metaDataInfo->dngActiveArea;
  const bool haveOneSize =
      std::all_of(maps.begin(), maps.end(), [&](const auto& map) { return map.GetMapSize() == size; });
  // A damaged file may claim any number of gains, a sound one has fewer than pixels.
  const bool isPossible =
      std::int64_t{size.GetWidth()} * size.GetHeight() <= std::int64_t{picture.GetWidth()} * picture.GetHeight();
  GainMap result;
  // Init comes last, so that nothing is allocated for a size that failed the checks.
  if (!haveOneSize || !isPossible ||
      !result.Init(size.GetWidth(), size.GetHeight(), FindCoveredArea(maps[0], picture), cameraBodyInfo->offset)) {
    LogFormatted("{}:{} : Error while alocating gain maps", kFunction, 252);
    return nullptr;
  }

  const std::size_t planeSize = result.gains.size() / 3;
  // Strength 1 keeps a gain and 0 turns it into 1, which changes nothing. Ratios are weakened
  // after the division: red 2.4 and greens 1.9 and 2.1 give 1.2 and 2, and at strength 0.5 these
  // become 1.1 and 1.5.
  const auto weaken = [strength](float gain) { return gain * strength + (1 - strength); };
  for (std::size_t i = 0; i < planeSize; ++i) {
    const auto gain = [&](int map) { return maps[map].GetGain(int(i) / size.GetWidth(), int(i) % size.GetWidth(), 0); };
    const float green = (gain(byColor[1][1]) + gain(byColor[1][0])) * 0.5f;
    result.gains[i] = weaken(gain(byColor[0][0]) / green);
    result.gains[planeSize + i] = weaken(green);
    result.gains[2 * planeSize + i] = weaken(gain(byColor[2][0]) / green);
  }

  // Dumps the maps as they came, before ratios and strength. A failed dump costs the caller the
  // finished result too.
  if (DumpManager::IsDumpEnabled() && !DumpMaps(maps, *bayerLayout, tileDumper)) {
    LogFormatted("{}:{} : Error while dumping  dng gain maps", kFunction, 287);
    return nullptr;
  }
  return std::make_shared<GainMap>(std::move(result));
}

}  // namespace Orv
