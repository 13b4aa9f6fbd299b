#include "wyl/videooption.h"

#include <gmock/gmock.h>

#include "tests/support/loggedlines.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/values/codecfacts.h"

namespace qelv::wyl {
namespace {

using enum StreamType;
using enum VideoCodec;

constexpr CameraCapability kHigh = {1280, 720, 15}, kNormal = {640, 480, 15}, kLow = {320, 240, 15};

using Sizes = std::vector<CameraCapability>;

std::string size(const CameraCapability& capability) {
  return std::to_string(capability.width) + "x" + std::to_string(capability.height);
}

PublishVideoOptions publication(const Sizes& sizes, VideoCodec codec = vp8) {
  PublishVideoOptions options;
  for (size_t i = 0; i < sizes.size(); ++i) options.setStreamOptions(static_cast<StreamType>(i), sizes[i], codec);
  return options;
}

TEST(VideoDeviceOptionsTest, HoldsTheKnownSizesOfADevice) {
  VideoDeviceOptions device;
  EXPECT_EQ(device.setCapabilities({{480, 640}, {1000, 1000}, {}, kHigh, {160, 90}}), WYL_Success);
  EXPECT_EQ(device.optionset, 1u << 5 | 1u << 14 | 1u << 29 | 0x7 << 2);
  EXPECT_TRUE(device.hasCapability({720, 1280}));
  EXPECT_TRUE(device.hasCapability({160, 90}));
  EXPECT_FALSE(device.hasCapability({800, 600}));
  EXPECT_FALSE(device.hasCapability({}));

  const auto sizes = device.getCapabilities();
  ASSERT_EQ(sizes.size(), 2u) << "160x90 is in no quality's list.";
  EXPECT_EQ(size(sizes[0]) + " " + size(sizes[1]), "1280x720 640x480");
}

TEST(VideoDeviceOptionsTest, SortsSizesByQualityAndRatio) {
  const struct {
    CameraCapability size;
    VideoQuality quality;
    VideoRatio ratio;
  } cases[] = {
      {kHigh, VideoQuality::high, VideoRatio::r16_9},        {kNormal, VideoQuality::normal, VideoRatio::cif},
      {{640, 384}, VideoQuality::normal, VideoRatio::r16_9}, {kLow, VideoQuality::low, VideoRatio::cif},
      {{1000, 1000}, VideoQuality::high, VideoRatio::r4_3},  {{640, 0}, VideoQuality::low, VideoRatio::r4_3},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(VideoDeviceOptions::getQualityByCapability(c.size), c.quality) << size(c.size);
    EXPECT_EQ(VideoDeviceOptions::getRatioByCapability(c.size), c.ratio) << size(c.size);
  }
}

TEST(VideoDeviceOptionsTest, ChoosesTheFirstSizeOfTheRatio) {
  const struct {
    VideoQuality quality;
    VideoRatio ratio;
    const char* size;
  } cases[] = {
      {VideoQuality::high, VideoRatio::r16_9, "1280x720"},        {VideoQuality::high, VideoRatio::r4_3, "1280x960"},
      {VideoQuality::normal, VideoRatio::r16_9, "640x360"},       {VideoQuality::low, VideoRatio::cif, "320x240"},
      {VideoQuality::low, static_cast<VideoRatio>(3), "864x480"},
  };
  for (const auto& c : cases) EXPECT_EQ(size(VideoDeviceOptions::getDefaultCapability(c.quality, c.ratio)), c.size);
}

TEST(PublishVideoOptionsTest, PacksItsStreamsIntoTheWordThatTravels) {
  PublishVideoOptions options;
  options.setRatio(VideoRatio::r16_9);
  options.setStreamOptions(main, VideoQuality::high, h264);
  options.setStreamOptions(assist1, kLow, vp8);
  options.setRotation(VideoRotation::r270);
  EXPECT_EQ(options.optionset, 1u | 0x5 << 2 | (1u | 5 << 2) << 5 | (23u << 2) << 13 | 3u << 29);

  const PublishVideoOptions received(options.optionset);
  EXPECT_EQ(received.getRatio(), VideoRatio::r16_9);
  EXPECT_EQ(received.getRotation(), VideoRotation::r270);
  EXPECT_EQ(received.getStreamCodec(main), h264);
  EXPECT_EQ(received.getStreamQuality(main), VideoQuality::high);
  EXPECT_EQ(received.getStreamQuality(assist1), VideoQuality::low);
  EXPECT_FALSE(received.hasQuality(VideoQuality::normal));
  EXPECT_FALSE(received.hasMainStream()) << "The word holds no sizes.";
}

TEST(PublishVideoOptionsTest, QualitiesAreThoseOfTheStreamsThatAreLeft) {
  PublishVideoOptions options = publication({kLow, kNormal});
  options.setStreamOptions(main, kHigh, vp8);
  EXPECT_FALSE(options.hasQuality(VideoQuality::low));
  EXPECT_TRUE(options.hasQuality(VideoQuality::normal));
  EXPECT_TRUE(options.hasQuality(VideoQuality::high));
}

TEST(PublishVideoOptionsTest, AnUprightStreamStaysUprightWhenItsQualityChanges) {
  PublishVideoOptions options = publication({{480, 640}});
  EXPECT_EQ(options.getRotation(), VideoRotation::r90);
  options.setStreamOptions(main, VideoQuality::high, vp8);
  EXPECT_EQ(size(options.mainStreamCap), "960x1280");
  options.setStreamOptions(main, kHigh, vp8);
  EXPECT_EQ(options.getRotation(), VideoRotation::r0);
  EXPECT_EQ(publication({{1280, 720, 15, 90}}).getRotation(), VideoRotation::r90);
}

TEST(PublishVideoOptionsTest, TakesWhatTheTableDoesNotKnowAndSaysSo) {
  wyltest::LoggedLines errors(rtc::LS_ERROR);
  PublishVideoOptions options = publication({{}});
  EXPECT_EQ(size(options.mainStreamCap), "640x480");
  EXPECT_EQ(options.optionset, 0x2u << 2 | (14u << 2) << 5);
  EXPECT_EQ(errors.with("type=0,NotSupportResolution cap=0x0").size(), 1u);

  EXPECT_EQ(publication({kHigh}, static_cast<VideoCodec>(-1)).optionset, publication({kHigh}).optionset);
  const uint32_t before = options.optionset;
  EXPECT_EQ(options.setStreamOptions(static_cast<StreamType>(3), kLow, vp8), WYL_Error_Invalid_Arg);
  EXPECT_EQ(options.optionset, before);
}

TEST(PublishVideoOptionsTest, FitsItsStreamsToTheDeviceAndDropsDoubles) {
  VideoDeviceOptions device;
  device.setCapabilities({kHigh, kLow});
  const struct {
    Sizes sizes;
    const char* left;
  } cases[] = {
      {{kHigh, kLow}, "1280x720 320x240 0x0"},
      {{{1920, 1080}, {176, 144}}, "1280x720 320x240 0x0"},
      {{kHigh, {960, 720}}, "1280x720 0x0 0x0"},
      {{kHigh, {960, 720}, kLow}, "1280x720 320x240 0x0"},
      {{kHigh, kLow, {160, 120}}, "1280x720 320x240 0x0"},
      {{kHigh, kHigh, kHigh}, "1280x720 0x0 0x0"},
  };
  for (const auto& c : cases) {
    PublishVideoOptions options = publication(c.sizes);
    options.normalize(device.optionset);
    EXPECT_EQ(size(options.mainStreamCap) + " " + size(options.ass1StreamCap) + " " + size(options.ass2StreamCap),
              c.left);
    const bool hasAssist1 = options.hasAssist1();
    EXPECT_EQ(options.optionset, publication(hasAssist1 ? Sizes{kHigh, kLow} : Sizes{kHigh}).optionset) << c.left;
  }
}

TEST(PublishVideoOptionsTest, ChoosesTheStreamForAReceiver) {
  PublishVideoOptions vp9Assist = publication({kHigh, kLow});
  vp9Assist.setStreamOptions(assist1, kLow, vp9);
  const struct {
    PublishVideoOptions offer;
    VideoQuality wanted;
    bool must;
    StreamType chosen;
  } cases[] = {
      {publication({kHigh, kLow}), VideoQuality::low, false, assist1},
      {publication({kHigh, kLow}), VideoQuality::high, false, main},
      {publication({kHigh, kLow}), VideoQuality::normal, true, main},
      {publication({kLow, kNormal, kHigh}), VideoQuality::normal, false, assist2},
      {publication({kLow, kNormal, kHigh}), VideoQuality::normal, true, assist1},
      {publication({kLow}), VideoQuality::high, false, main},
      {vp9Assist, VideoQuality::low, true, main},
      {PublishVideoOptions(), VideoQuality::low, true, main},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.offer.getPrioritySubscribeStream(c.wanted, c.must), c.chosen) << toString(c.offer);
  }
}

TEST(PublishVideoOptionsTest, PayloadsAreTheUsualOnesUntilTheMediaLayerHasItsOwn) {
  const PublishVideoOptions options = publication({kHigh}, h264);
  EXPECT_EQ(options.getStreamPayload(main), 124);
  rtcimp::setPayloadType(h264, 107);
  EXPECT_EQ(options.getStreamPayload(main), 107);
  EXPECT_EQ(options.getStreamPayload(assist1), 127);
  rtcimp::setPayloadType(h264, 0);
}

TEST(PublishVideoOptionsTest, Text) {
  CameraCapability cropped = kHigh;
  cropped.catw = cropped.cath = 50;
  EXPECT_EQ(toString(publication({cropped})), "Quality:[main], Stream:[[ 1280 * 720, 15,:0,0,50,50]vp8]");
  EXPECT_EQ(toString(publication({kHigh, kLow}, h265)),
            "Quality:[main,ass1], Stream:[[ 1280 * 720, 15,:0,0,0,0]h265,[ 320 * 240, 15,:0,0,0,0]h265]");
  cropped.catx = 1e30f;
  EXPECT_EQ(toString(cropped).size(), 48u);
  EXPECT_EQ(toString(static_cast<VideoCodec>(7)), "none");
}

}  // namespace
}  // namespace qelv::wyl
