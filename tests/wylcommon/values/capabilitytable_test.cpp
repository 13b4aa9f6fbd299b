#include "wyl/wylcommon/values/capabilitytable.h"

#include <gmock/gmock.h>

#include <atomic>
#include <string>
#include <thread>

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;
using qelv::wyl::VideoRatio;
using testing::ElementsAre;

using Sizes = std::vector<CameraCapability>;

std::string text(const CameraCapability& size) {
  return std::to_string(size.width) + "x" + std::to_string(size.height) + "@" + std::to_string(size.maxFPS);
}

std::vector<std::string> texts(const Sizes& sizes) {
  std::vector<std::string> result;
  for (const CameraCapability& size : sizes) result.push_back(text(size));
  return result;
}

/// Leaves the table of the process as it was.
class CapabilityTableTest : public testing::Test {
 protected:
  void TearDown() override {
    SetCapability16ByteAlign(false);
    const auto quality = [this](int row) { return Sizes(before_.begin() + row, before_.begin() + row + 8); };
    for (const uint32_t fps : {1, 15}) SetDefaultCapability({800, 600, fps});  // The first row's rate changes nothing.
    SetSupportedCapabilities(quality(0), quality(8), quality(16));
    SetDefaultCapability({800, 600, 15});
    ASSERT_EQ(texts(GetCapabilityTable()), texts(before_));
  }

  const Sizes before_ = GetCapabilityTable();
};

TEST_F(CapabilityTableTest, EveryRowIsFoundLyingAndUprightWhateverTheAlignment) {
  const auto expectFound = [](const Sizes& sizes) {
    for (CameraCapability size : sizes) {
      EXPECT_TRUE(IsSupportedResolution(size)) << text(size);
      std::swap(size.width, size.height);
      EXPECT_TRUE(IsSupportedResolution(size)) << text(size);
    }
  };
  expectFound(before_);
  SetCapability16ByteAlign(true);
  expectFound(before_);
  expectFound(GetCapabilityTable());
  SetSupportedCapabilities({{960, 540}}, {{360, 640}}, {{320, 180}});
  expectFound({{960, 540}, {640, 360}, {640, 352}, {320, 192}});

  EXPECT_FALSE(IsSupportedResolution({1280, 360}));
  EXPECT_FALSE(IsSupportedResolution({}));
}

TEST_F(CapabilityTableTest, AlignsSidesButNotThoseOfCif) {
  const struct {
    CameraCapability usual, aligned;
  } cases[] = {{{640, 360}, {640, 352}}, {{360, 640}, {352, 640}}, {{424, 240}, {432, 240}},
               {{352, 288}, {352, 288}}, {{288, 352}, {288, 352}}, {{144, 192}, {144, 192}}};
  for (const auto& c : cases) {
    CameraCapability size = c.usual;
    SetCapability16ByteAlign(true);
    AlignCapability(size);
    EXPECT_EQ(text(size), text(c.aligned));
    SetCapability16ByteAlign(false);
    AlignCapability(size);
    EXPECT_EQ(text(size), text(c.usual));
  }
}

TEST_F(CapabilityTableTest, KeepsTheSizesOfTheApplicationAsTheyAre) {
  SetSupportedCapabilities({}, {}, {{256, 144, 15}});
  for (const bool aligns : {false, true, false}) {
    SetCapability16ByteAlign(aligns);
    EXPECT_TRUE(IsSupportedResolution({256, 144}));
    EXPECT_THAT(texts(GetCapabilityTable()), testing::Contains("256x144@15"));
  }
}

TEST_F(CapabilityTableTest, ListsReplaceTheSizesOfTheirQualityButTheLast) {
  const Sizes nine(9, {640, 480, 20});
  SetSupportedCapabilities({{1920, 1080, 30}, {}, {1280, 720, 25}}, nine, {});
  EXPECT_THAT(
      texts(GetCapabilityTable()),
      ElementsAre("1920x1080@30", "1280x720@25", "848x480@15", "640x480@20", "640x480@20", "640x480@20", "640x480@20",
                  "640x480@20", "640x480@20", "640x480@20", "640x480@20", "192x144@15", "160x90@15"));
}

TEST_F(CapabilityTableTest, TheDefaultIsTheNearestRowAndSetsTheFrameRateOfAll) {
  EXPECT_EQ(text(GetDefaultCapabilityRow()), "800x600@15");
  EXPECT_FALSE(SetDefaultCapability({1270, 710, 0}));
  EXPECT_EQ(text(GetDefaultCapabilityRow()), "1280x720@15");
  EXPECT_TRUE(SetDefaultCapability({100000, 100000, 30}));
  EXPECT_EQ(text(GetDefaultCapabilityRow()), "3840x2160@30");
  for (const CameraCapability& row : GetCapabilityTable()) EXPECT_EQ(row.maxFPS, 30u);
}

TEST_F(CapabilityTableTest, FindsTheNearestAreaOfARatio) {
  EXPECT_EQ(text(FindCapabilityByRatio({640, 370}, false)), "640x360@15");
  EXPECT_EQ(text(FindCapabilityByRatio({480, 360}, false)), "480x270@15");
  EXPECT_EQ(text(FindCapabilityByRatio({480, 360}, true)), "352x288@15");
  EXPECT_EQ(text(FindCapabilityByRatio({0, 360}, false)), "0x0@0");

  const Sizes list = {{}, {640, 360}, {480, 480}, {360, 640}};
  EXPECT_EQ(text(getBestCapability(list, {640, 361}, VideoRatio::r4_3, false)), "640x360@0") << "The first of equals.";
  EXPECT_EQ(text(getBestCapability(list, {480, 480}, VideoRatio::r16_9, true)), "640x360@0");
  EXPECT_EQ(text(getBestCapability(list, {640, 360}, VideoRatio::r4_3, true)), "0x0@0");
}

TEST_F(CapabilityTableTest, ReadersNeverSeeAHalfWrittenTable) {
  const Sizes small(8, {640, 480, 15}), large(8, {1280, 720, 15});
  SetSupportedCapabilities(small, small, small);
  std::atomic<bool> reading{true};
  std::thread writer([&] {
    for (bool toLarge = true; reading; toLarge = !toLarge) {
      const Sizes& sizes = toLarge ? large : small;
      SetSupportedCapabilities(sizes, sizes, sizes);
    }
  });
  int torn = 0;
  for (int round = 0; round < 20000; ++round) {
    const Sizes seen = GetCapabilityTable();
    if (seen[0].width != seen[23].width) ++torn;
  }
  reading = false;
  writer.join();
  EXPECT_EQ(torn, 0);
}

}  // namespace
}  // namespace rtcimp
