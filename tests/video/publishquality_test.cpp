#include "wyl/video/publishquality.h"

#include <gtest/gtest.h>

#include "tests/support/fakeroom.h"

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;
using qelv::wyl::PublishVideoOptions;
using qelv::wyl::StreamType;
using qelv::wyl::VideoDeviceOptions;
using qelv::wyl::VideoQuality;

/// "1280x720 320x180": the streams there are.
std::string streamsOf(const PublishVideoOptions& options) {
  std::string text;
  for (const StreamType stream : {StreamType::main, StreamType::assist1, StreamType::assist2}) {
    const CameraCapability size = options.getStreamCapability(stream);
    if (!size.isEmpty()) text += std::to_string(size.width) + "x" + std::to_string(size.height) + " ";
  }
  return text;
}

TEST(PublishQualityTest, FollowsTheEngineOptionsAsFarAsTheCameraGoes) {
  using namespace qelv::wyl;
  const struct {
    CameraCapability fixed;
    VideoQuality quality;
    bool withSecond;
    std::vector<CameraCapability> device;
    std::string streams;
  } cases[] = {
      {{1280, 720, 30}, VideoQuality::low, false, {{320, 180, 30}}, "1280x720 "},
      {{1280, 720, 30}, VideoQuality::low, true, {}, "1280x720 480x270 "},
      {{640, 480, 30}, VideoQuality::low, true, {}, "640x480 320x240 "},
      {{320, 240, 10}, VideoQuality::low, true, {}, "320x240 "},
      {{}, VideoQuality::high, true, {{1280, 720, 30}, {640, 360, 30}, {320, 180, 30}}, "1280x720 640x360 "},
      {{}, VideoQuality::high, true, {{640, 360, 30}, {320, 180, 30}}, "640x360 "},
      {{}, VideoQuality::high, true, {{320, 180, 30}}, "320x180 "},
      {{}, VideoQuality::normal, false, {{1280, 720, 30}, {320, 180, 30}}, "320x180 "},
  };
  for (const auto& c : cases) {
    wyltest::FakeRoom room;
    room.defaultCapability = c.fixed;
    room.engineOptions = {{eo_video_codec_priority, 0},
                          {eo_video_quality_default, static_cast<int32_t>(c.quality)},
                          {eo_video_ratio_default, 1},
                          {eo_video_publish_assist_streams, c.withSecond}};
    VideoDeviceOptions device;
    device.setCapabilities(c.device);
    const PublishVideoOptions options = GetDefaultPublishQuality(room, device);
    EXPECT_EQ(streamsOf(options), c.streams);
    EXPECT_EQ(CheckStreamResolutions(options), 0);
  }
}

}  // namespace
}  // namespace rtcimp
