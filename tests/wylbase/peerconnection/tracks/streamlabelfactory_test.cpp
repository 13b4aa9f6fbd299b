/*
 * Checks that makeTrackLabel() joins user, device and a suffix for the stream.
 */
#include "wyl/wylbase/peerconnection/tracks/streamlabelfactory.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using qelv::wyl::StreamType;

TEST(TrackLabelTest, NamesATrackAfterItsUserDeviceAndStream) {
  // The user is left out where the device id starts with it, as in "u7-cam0". A stream type
  // without a suffix, here 3, adds nothing.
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
    EXPECT_EQ(makeTrackLabel({.userId = userId, .deviceId = deviceId}, stream), label);
  }
}

}  // namespace
}  // namespace rtcimp
