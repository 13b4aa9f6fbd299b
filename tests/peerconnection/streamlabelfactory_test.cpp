#include "wyl/wylbase/peerconnection/streamlabelfactory.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using qelv::wyl::StreamType;

TEST(IDFactoryTest, NamesATrackAfterItsUserDeviceAndStream) {
  const struct {
    std::string userId, deviceId;
    StreamType stream;
    std::string label;
  } cases[] = {
      {"u7", "cam0", StreamType::main, "u7cam0_main"},
      {"u7", "u7-cam0", StreamType::assist1, "u7-cam0_ass1"},  // The device names the user already.
      {"u9", "xu7y", StreamType::assist2, "u9xu7y_ass2"},
      {"", "cam0", StreamType::main, "cam0_main"},
      {"u7", "cam0", StreamType{3}, "u7cam0"},
  };
  for (const auto& [userId, deviceId, stream, label] : cases) {
    IDFactory labels;
    EXPECT_EQ(labels.makeTrackLabel({.userId = userId, .deviceId = deviceId}, stream), label);
    EXPECT_EQ(labels.GetMediaIdByLabel(label)->deviceId, deviceId);
  }
}

TEST(IDFactoryTest, MakesLabelsForTheStreamsThatArePublished) {
  qelv::wyl::PublishVideoOptions options;
  options.setStreamOptions(StreamType::main, {1280, 720, 15}, {});
  IDFactory labels;
  const MediaId camera{.userId = "anna", .deviceId = "cam"};
  EXPECT_EQ(labels.makeTrackLabels(camera, options).getSingle(), "annacam_main");

  options.setStreamOptions(StreamType::assist2, {320, 180, 15}, {});
  const TrackLabels both = labels.makeTrackLabels(camera, options);
  EXPECT_FALSE(both.hasSingle());
  EXPECT_TRUE(both.contains("annacam_ass2"));
  EXPECT_FALSE(both.contains("annacam_ass1"));
}

TEST(IDFactoryTest, ForgetsOneAudioTrackOfAUserAtATime) {
  IDFactory labels;
  labels.makeTrackLabel({.userId = "anna", .deviceId = "cam", .type = MediaType::video}, StreamType::main);
  labels.makeAudioLabel({.userId = "anna", .deviceId = "mic1", .type = MediaType::audio});
  labels.SetRemoteTrackLabel({.userId = "anna", .deviceId = "mic2", .type = MediaType::audio}, "film");

  labels.RemoveMediaIdfromUid("anna");

  EXPECT_FALSE(labels.GetMediaIdByLabel("film"));
  EXPECT_TRUE(labels.GetMediaIdByLabel("mic1"));
  EXPECT_TRUE(labels.GetMediaIdByLabel("annacam_main"));
}

}  // namespace
}  // namespace rtcimp
