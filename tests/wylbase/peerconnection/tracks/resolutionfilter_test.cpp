/*
 * Checks which of the formats that a camera offers ResolutionFilter picks for a wanted picture.
 * GetRealCaptureFormate() returns the kind of fit and writes the pick into its last argument. The
 * first test goes through the kinds of fit and then through the part that the frame rate plays;
 * the second changes the tolerances.
 */
#include "wyl/wylbase/peerconnection/tracks/resolutionfilter.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using qelv::wyl::CameraCapability;
using rtcimp::ResolutionFilter;

std::string text(const CameraCapability& capability) {
  return std::to_string(capability.width) + "x" + std::to_string(capability.height) + "@" +
         std::to_string(capability.maxFPS);
}

// The cut is what must go to reach the wanted ratio. For 704x576, 1024x768 keeps about 939 of its
// 1024 columns, while 1280x720 would keep only 880 of 1280, so the former wins although it has the
// smaller width.
TEST(ResolutionFilterTest, ChoosesTheCapabilityThatLosesLeast) {
  const CameraCapability vga15{640, 480, 15}, vga30{640, 480, 30}, hd15{1280, 720, 15}, hd30{1280, 720, 30},
      upright{480, 640, 30}, cif{352, 288, 30}, full{1920, 1080, 30};
  // The rate can outweigh the size: for 640x480@10 the pick is 1280x720@30, not the 640x480@15
  // that would fit exactly. For 960x540@15, however, 640x480@30 would have to be enlarged, so
  // 1280x720@15 is taken; ask for 30 and it is 640x480@30 again.
  const struct {
    const char* why;
    std::vector<CameraCapability> offered;
    CameraCapability wanted;
    int fit;
    const char* chosen;
  } cases[] = {
      {"the very same", {hd30, vga30}, vga30, ResolutionFilter::exact, "640x480@30"},
      {"the same for a turned device", {upright}, {640, 480, 30, 90}, ResolutionFilter::exact, "480x640@30"},
      {"one side equal", {full, {960, 720, 30}, hd30}, {1024, 720, 30}, ResolutionFilter::oneSideEqual, "1280x720@30"},
      {"the next larger of the ratio",
       {full, hd30, vga30},
       {960, 540, 30},
       ResolutionFilter::largerOfSameRatio,
       "1280x720@30"},
      {"larger, with the least cut", {hd30, {1024, 768, 30}}, {704, 576, 30}, ResolutionFilter::larger, "1024x768@30"},
      {"the next smaller of the ratio",
       {{960, 540, 30}, hd30, vga30},
       full,
       ResolutionFilter::smallerOfSameRatio,
       "1280x720@30"},
      {"smaller, with the least cut",
       {vga30, {848, 480, 30}},
       {1280, 768, 30},
       ResolutionFilter::smaller,
       "848x480@30"},
      {"far too large", {hd30}, {320, 240, 30}, ResolutionFilter::none, "0x0@0"},
      {"far too small", {cif}, full, ResolutionFilter::none, "0x0@0"},

      {"the rate comes first", {vga15, vga30}, {640, 480, 25}, ResolutionFilter::exact, "640x480@30"},
      {"the highest rate comes first", {vga15, hd30}, {640, 480, 10}, ResolutionFilter::larger, "1280x720@30"},
      {"a lower rate that suffices, when the highest would be enlarged",
       {vga30, hd15},
       {960, 540, 15},
       ResolutionFilter::largerOfSameRatio,
       "1280x720@15"},
      {"no lower rate than is wanted, though it would cover",
       {vga30, hd15},
       {960, 540, 30},
       ResolutionFilter::smaller,
       "640x480@30"},
      {"a lower rate when the highest has nothing",
       {hd15, cif},
       {1920, 1080, 20},
       ResolutionFilter::smallerOfSameRatio,
       "1280x720@15"},
      {"the highest rate when none is high enough",
       {vga15, hd30},
       {640, 480, 60},
       ResolutionFilter::larger,
       "1280x720@30"},
      {"the wanted area at the wanted rate", {{480, 640, 15}, hd30}, vga15, ResolutionFilter::larger, "480x640@15"},
      {"an unknown rate", {vga15, {1280, 720, 0}}, vga30, ResolutionFilter::none, "1x1@1"},
      {"nothing offered", {}, vga30, ResolutionFilter::none, "1x1@1"},
      {"nothing wanted", {vga30}, {0, 480, 30}, ResolutionFilter::none, "1x1@1"},
  };
  for (const auto& c : cases) {
    // Starts as 1x1@1 to tell two failures apart: unsuitable formats set it to 0x0@0, while an
    // empty offer, an offered rate of 0 or a wanted width of 0 leaves it alone.
    CameraCapability chosen{1, 1, 1};
    EXPECT_EQ(ResolutionFilter().GetRealCaptureFormate(c.offered, c.wanted, chosen), c.fit) << c.why;
    EXPECT_EQ(text(chosen), c.chosen) << c.why;
  }
}

TEST(ResolutionFilterTest, TakesWorseWithWiderTolerances) {
  ResolutionFilter filter;
  const std::vector<CameraCapability> offered = {{1920, 1080, 30}};
  // 1920x1080 has 6.75 times the pixels of 640x480, and an upright picture can use only about 608
  // of its 1920 columns. Both are too much for the tolerances at the start.
  const CameraCapability wanted{640, 480, 30}, upright{1080, 1920, 30};
  CameraCapability chosen;
  EXPECT_EQ(filter.GetRealCaptureFormate(offered, wanted, chosen), ResolutionFilter::none);
  EXPECT_EQ(filter.GetRealCaptureFormate(offered, upright, chosen), ResolutionFilter::none);

  filter.SetTolerances(false);
  EXPECT_EQ(filter.GetRealCaptureFormate(offered, wanted, chosen), ResolutionFilter::larger);
  EXPECT_EQ(filter.GetRealCaptureFormate(offered, upright, chosen), ResolutionFilter::smaller);

  filter.SetTolerances(true);
  EXPECT_EQ(filter.GetRealCaptureFormate(offered, wanted, chosen), ResolutionFilter::none);
}

}  // namespace
