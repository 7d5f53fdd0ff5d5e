/*
 * Checks how a map of gains is filled, read between its points and built from the gain maps of a
 * DNG file. The first tests use the small map from MakeMap, whose gains count up from 0, so the
 * expected values can be worked out by hand. The later ones put a File together, alter its camera
 * or metadata and let Read pass copies of both to FetchAndSaveGainMaps. Refusals show as a false
 * or null result, in the records from Logged or in the text from Failure.
 */
#include "Emendo/GainMap.h"

#include <gtest/gtest.h>

#include <climits>
#include <limits>

#include "Emendo/GainMapDNG.h"
#include "Images.h"

namespace {

// A grid of 3 x 3 points, 2 pixels apart, whose corner lies at (10, 20).
Orv::GainMap MakeMap() {
  Orv::GainMap map;
  EXPECT_TRUE(map.Init(3, 3, {10, 20, 5, 5}, {10, 20}));
  // The planes follow one another, each stored row by row, so a gain is 9 * plane + 3 * row +
  // column.
  for (int i = 0; i < 27; ++i) map.gains[i] = float(i);
  return map;
}

TEST(GainMap, IsLinearBetweenItsPoints) {
  Orv::GainMap map = MakeMap();
  EXPECT_TRUE(map.Init(3, 3, {10, 20, 5, 5}, {10, 20}));  // keeps its gains
  EXPECT_EQ(map.scaleX, 0.5f);
  struct Case {
    int x, y, plane;
    float gain;
  };
  // (11, 21) in plane 2 lies half a column and half a row in: 18 + 0.5 + 1.5 = 20. Coordinates
  // beyond the map take the gain of its nearest edge, even at the ends of int.
  for (const auto& [x, y, plane, gain] : {Case{10, 20, 0, 0},
                                          {11, 20, 0, 0.5f},
                                          {10, 21, 0, 1.5f},
                                          {11, 21, 2, 20},
                                          {14, 24, 1, 17},
                                          {INT_MAX, INT_MAX, 1, 17},
                                          {INT_MIN, 20, 2, 18}}) {
    float found = -1;
    EXPECT_TRUE(map.InterpolateGainMap(x, y, plane, &found, 0));
    EXPECT_EQ(found, gain) << x << " " << y;
    // With 1 as the last argument, coordinates count from the map's corner. INT_MIN - 10 would
    // overflow, so the extreme cases stop here.
    if (x < 0 || x == INT_MAX) continue;
    EXPECT_TRUE(map.InterpolateGainMap(x - 10, y - 20, plane, &found, 1));
    EXPECT_EQ(found, gain);
  }

  // An infinite gain doesn't reach the points around it.
  map.gains[4] = std::numeric_limits<float>::infinity();
  // gains[4] is the middle point of plane 0. A weight of 0 times infinity would be NaN, so points
  // without weight must stay out of the sum.
  for (const auto& [x, y, gain] : {std::tuple(12, 20, 1.f), {10, 22, 3}, {14, 22, 5}, {12, 24, 7}, {13, 24, 7.5f}}) {
    float found = -1;
    EXPECT_TRUE(map.InterpolateGainMap(x, y, 0, &found, 0));
    EXPECT_EQ(found, gain) << x << " " << y;
  }
}

TEST(GainMap, RefusesWhatItCannotHold) {
  float gain = 7;
  Orv::GainMap map;
  const auto records = Logged([&] {
    EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));
    EXPECT_FALSE(map.Init(3, 3, {0, 0, 1, 5}, {}));
    EXPECT_EQ(map.gains.size(), 27u);
    // Each side needs its own check, since -3 * -3 looks valid as 9. The gains for 40000 * 40000
    // points in 3 planes would exceed INT_MAX.
    for (const auto& [width, height] : {std::pair(-1, 3), {3, -1}, {-3, -3}, {40000, 40000}, {INT_MAX, 2}})
      EXPECT_FALSE(map.Init(width, height, {0, 0, 5, 5}, {})) << width;
    EXPECT_TRUE(map.Init(1, 3, {0, 0, 5, 5}, {}));
    EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));

    map = MakeMap();
    for (const int plane : {-1, 3, INT_MAX}) EXPECT_FALSE(map.InterpolateGainMap(0, 0, plane, &gain, 0));
    map.gains.pop_back();
    EXPECT_FALSE(map.InterpolateGainMap(0, 0, 0, &gain, 0));
  });
  // One record per refusal, in the order above: 1 + 1 + 5 + 1 + 3 + 1.
  EXPECT_EQ(records.size(), 12u);
  EXPECT_EQ(gain, 7);
}

// Maps of 5 x 4 points, each with its own gain.
struct File {
  explicit File(const std::vector<float>& gains) {
    metaData.dngActiveArea = Orv::Rect(8, 16, 4000, 3000);
    for (const float gain : gains) AddMap({5, 4}, gain);
  }
  void AddMap(const Orv::Size& size, float gain, double spacing = 0.25) {
    // Spacing and origin are fractions of the active area: 0.25 of its 4000 columns is 1000
    // pixels, and the maps start halfway down.
    metaData.gainMapOpcodes.emplace_back(size, Orv::DngOpcodes::GainMap::Vector{spacing, spacing},
                                         Orv::DngOpcodes::GainMap::Vector{0, 0.5},
                                         std::vector<float>(size.GetWidth() * size.GetHeight(), gain));
  }
  std::shared_ptr<Orv::GainMap> Read(float strength = 1) {
    return Orv::GainMapDNG::FetchAndSaveGainMaps(std::make_shared<Orv::CameraBodyInfo>(camera),
                                                 std::make_shared<Orv::ImageMetaData>(metaData), strength, dumper);
  }

  struct Dumper : Orv::TileDumper {
    void DumpTile(const ORVImage& image, const Orv::Rect&, const std::string& name, DumpMode, int) override {
      names += name.substr(name.rfind('_')) + std::to_string(At<short>(image, 4, 3));
    }
    std::string names;
  } dumper;
  Orv::CameraBodyInfo camera{Orv::kBayerGRBG, {3, 4}};
  Orv::ImageMetaData metaData;
};

TEST(GainMapDNG, MakesOneMapOfAllInAFile) {
  const auto gains = [](const std::shared_ptr<Orv::GainMap>& map) {
    // A plane has 5 * 4 = 20 points, so these indices take point 7 of red, green and blue.
    return map ? std::vector{map->gains[7], map->gains[27], map->gains[47]} : std::vector<float>();
  };
  File three({6, 2, 1}), four({1, 6, 12, 3});  // green, red, blue, green
  // Red and blue are divided by green, 6 / 2 = 3 and 1 / 2 = 0.5, while green keeps its 2.
  EXPECT_EQ(gains(three.Read()), (std::vector<float>{3, 2, 0.5f}));
  // Strength scales the distance from 1, so 3 becomes 1 + 0.5 * (3 - 1) = 2.
  EXPECT_EQ(gains(three.Read(0.5f)), (std::vector<float>{2, 1.5f, 0.75f}));
  // The two greens are averaged first, (1 + 3) / 2 = 2, which gives 6 / 2 = 3 and 12 / 2 = 6.
  EXPECT_EQ(gains(four.Read()), (std::vector<float>{3, 2, 6}));
  // Each point counts for a whole spacing, so the width is 5 * 0.25 * 4000 = 5000. The top is 16 +
  // 0.5 * 3000 = 1516.
  EXPECT_EQ(four.Read()->coveredArea, Orv::Rect(8, 1516, 5000, 3000));
  EXPECT_EQ(four.Read()->offset.y, 4);
  EXPECT_EQ(four.dumper.names, "");
  Orv::DumpManager::SetDumpEnabled(true);
  four.Read();
  Orv::DumpManager::SetDumpEnabled(false);
  // A gain of 1 is dumped as 4096, and 12 * 4096 = 49152 is capped at 32767. Both greens appear
  // with their own gains, not the average.
  EXPECT_EQ(four.dumper.names, "_G4096_R24576_B32767_G12288");

  ORVImage plane;
  EXPECT_TRUE(Orv::GainMapPlaneToImage(*four.Read(), 1, plane));
  EXPECT_EQ(At<short>(plane, 4, 3), 8192);
  Orv::GainMap row;
  row.Init(5, 1, {0, 0, 9, 9}, {});
  EXPECT_TRUE(Orv::GainMapPlaneToImage(row, 2, plane));
}

TEST(GainMapDNG, RefusesDamagedFiles) {
  // What is thrown, or else logged behind the name of the function.
  const auto read = [](File file) {
    std::string failure, log;
    // Without a colon, rfind gives npos, and npos + 1 wraps to 0, which keeps the whole text.
    for (const std::string& text : Logged([&] { failure = Failure([&] { EXPECT_EQ(file.Read(), nullptr); }); }))
      log += text.substr(text.rfind(':') + 1);
    return failure == "none" ? log : failure;
  };
  const auto withMap = [](const Orv::Size& size, double spacing = 0.25) {
    File file({1, 1});
    file.AddMap(size, 1, spacing);
    std::swap(file.metaData.gainMapOpcodes.front(), file.metaData.gainMapOpcodes.back());
    return file;
  };
  EXPECT_EQ(read(File({})), " couldn't find opcode list data");
  EXPECT_EQ(read(File({1, 1})), " Unexpected number of gain maps 2.");
  EXPECT_EQ(read(withMap({6, 4})), " Error while alocating gain maps");
  for (const double spacing : {1e300, -1e9, 0.0, 1e-9, std::numeric_limits<double>::quiet_NaN()})
    EXPECT_EQ(read(withMap({5, 4}, spacing)), " Invalid covered area Error while alocating gain maps") << spacing;

  File file({1, 1, 1});
  file.metaData.dngActiveArea.reset();
  EXPECT_EQ(read(file),
            "Orv::GainMapDNG::FetchAndSaveGainMaps::230::metaDataInfo->dngActiveArea.has_value() ; condition failed. "
            "DNG active area must be present when gain map is present.");
  // The active area is still absent, so this message shows that the layout is checked before it.
  file.camera.cfaLayout = Orv::XtransLayout();
  EXPECT_EQ(read(file),
            "Orv::GainMapDNG::FetchAndSaveGainMaps::194::bayerLayout ; condition failed. Got Unsupported CFA layout "
            "X-Trans for gain map extraction");
  file.camera.cfaLayout.reset();
  EXPECT_EQ(read(file), "cameraBodyInfo->cfaLayout.has_value() ; condition failed.");
  ORVImage plane;
  EXPECT_EQ(Logged([&] { EXPECT_FALSE(Orv::GainMapPlaneToImage(MakeMap(), 3, plane)); }).size(), 1u);
}

TEST(GainMapDNG, RefusesClaimsThatNoMemoryHolds) {
  const auto claim = [](const Orv::Size& size) {
    return Orv::DngOpcodes::GainMap(size, {0.001, 0.001}, {0, 0}, {1, 1, 1, 1});
  };
  File file({});  // with a picture of 4000 x 3000 pixels
  // Each map claims 4000 points more than the picture has pixels, yet carries just four gains.
  file.metaData.gainMapOpcodes.assign(3, claim({4000, 3001}));
  ORVImage image;
  const auto records = Logged([&] {
    EXPECT_EQ(file.Read(), nullptr);
    EXPECT_FALSE(Orv::GainMapDNG::GainMapToImage(claim({INT_MAX, INT_MAX}), image));
  });
  EXPECT_EQ(records.size(), 2u);
}

}  // namespace
