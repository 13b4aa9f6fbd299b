#include <gmock/gmock.h>

#include "wyl/device.h"
#include "wyl/iwylengine.h"
#include "wyl/liveinfo.h"
#include "wyl/resultcode.h"
#include "wyl/roominfo.h"
#include "wyl/stats.h"
#include "wyl/user.h"

namespace qelv::wyl {
namespace {

TEST(ValueTextTest, Users) {
  User user;
  user.userName = "nobody";
  EXPECT_EQ(toString(user), "NULL");

  user.userId = "u1";
  user.nodeId = 7;
  user.status.setFlag(UserStatus::kHasCamera | UserStatus::kCameraOn | UserStatus::kMicrophoneOn);
  user.status.clearFlag(UserStatus::kMicrophoneOn);
  EXPECT_EQ(toString(user), " [7:u1 [cam on, ]] nobody");

  user.userName.assign(1000, 'x');
  EXPECT_EQ(toString(user).size(), 255u);
}

TEST(ValueTextTest, EnumsAndValuesOutsideThem) {
  EXPECT_EQ(toString(RoomStatus::locked), "locked");
  EXPECT_EQ(toString(static_cast<RoomStatus>(-1)), "err");
  EXPECT_EQ(toString(ConnectionStatus::dataconnected), "dataconnected");
  EXPECT_EQ(toString(static_cast<ConnectionStatus>(6)), "Error");
  EXPECT_EQ(toString(RecordStatus::available), "availble");
  EXPECT_EQ(toString(ScreenType::app), "app");
  EXPECT_EQ(toString(static_cast<ScreenType>(0)), "unknown");
}

TEST(ValueTextTest, Devices) {
  Camera camera;
  camera.name = "Front";
  camera.id = "c1";
  camera.realid = "/dev/video0";
  camera.type = CameraType::front;
  camera.status = DeviceStatus::ready;
  EXPECT_THAT(toString(camera), testing::StartsWith("Camera: [front ,name:Front ,id:c1 ,realid:/dev/video0,,ready,Q"));
  EXPECT_EQ(toString(static_cast<const Device&>(camera)), "Device: [ name:Front , id:c1,realid:/dev/video0,ready]");
}

TEST(StatsTest, ResetThroughTheBaseClearsTheWholeRecord) {
  RoomStats stats;
  stats.bps_sent = 5;
  stats.transport_type = "udp";
  stats.available_send_bandwidth = 3;
  static_cast<NetworkStats&>(stats).reset();
  EXPECT_EQ(toString(stats), " room [   ->  bps:0 0 ]  net[ bps:0 0 0 0 0  bytes:0 0 pkt:0 0 0 0 0 ]");
}

TEST(StatsTest, TheTextShowsWhatTheMediaTypeHas) {
  MediaStats stats;
  stats.codec_name = "opus";
  stats.audio_input_level = 3;
  stats.frame_width = 640;
  const struct {
    const char* type;
    const char* text;
  } cases[] = {
      {"audio", " audio[ opus lev:3 0 ]  net["},
      {"video", " video[ opus dsp:640x0 0]  net["},
      {"Audio", " media[ opus a-3 0 v-640x0 0]  net["},
  };
  for (const auto& c : cases) {
    stats.media_type = c.type;
    EXPECT_THAT(toString(stats), testing::StartsWith(c.text));
  }
}

TEST(ResultCodeTest, MessagesAreFoundByCode) {
  EXPECT_EQ(IWYLEngine::getErrorMessage(WYL_Error_TimeOut), "time out");
  EXPECT_EQ(IWYLEngine::getErrorMessage(434), "outgoing assistant stream connect failed");
  for (const int silent : {WYL_Success, WYL_Error_NoNativeobject, 1010, -1}) {
    EXPECT_EQ(IWYLEngine::getErrorMessage(silent), "") << silent;
  }
}

}  // namespace
}  // namespace qelv::wyl
