#include "wyl/wylcommon/module/pduconvert.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using qelv::wyl::CameraType;
using qelv::wyl::DeviceStatus;
using qelv::wyl::RoomInfo;
using qelv::wyl::RoomStatus;

TEST(RoomConversionTest, TakesTheInvitationButKeepsWhatItDoesNotSay) {
  room_pdu::RoomInfo1 room;
  room.set_room_id("r1");
  room.set_topic("talk");
  room.set_start_time(1000);
  room.set_end_time(4600);
  room.set_room_mode(room_pdu::p2phost);
  room.set_attributes(0xfffff);
  room.set_room_status(room_pdu::locked_room);
  RoomInfo info;
  info.roomTopic = "kept";
  info.hostPassword = "forgotten";
  info.roomMode = 0x80100001;

  RoomInfoFromInvite(info, room);

  EXPECT_EQ(info.roomName, "talk");
  EXPECT_EQ(info.roomTopic, "kept");
  EXPECT_EQ(info.hostPassword, "");
  EXPECT_EQ(info.duration, 3600u);
  EXPECT_EQ(info.roomMode, 0x001ffffeu);
  EXPECT_EQ(info.status, RoomStatus::locked);
  EXPECT_EQ(RoomModeToRoomType(info), 3u);
  EXPECT_EQ(RoomModeBits(info), 0xffffeu);

  room.set_end_time(10);
  RoomInfoFromInvite(info, room);
  EXPECT_EQ(info.duration, 0u) << "A room that ends before it starts has no length.";
}

TEST(DeviceConversionTest, MapsEveryStateOfTheProtocol) {
  const struct {
    room_pdu::ResourceStatus pdu;
    DeviceStatus device;
    room_pdu::ResourceStatus back;
  } cases[] = {
      {room_pdu::init, DeviceStatus::ready, room_pdu::init},
      {room_pdu::published, DeviceStatus::published, room_pdu::published},
      {room_pdu::muted, DeviceStatus::muted, room_pdu::muted},
      {room_pdu::forbided, DeviceStatus::muted, room_pdu::muted},
      {room_pdu::subed, DeviceStatus::published, room_pdu::published},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(toDeviceStatus(c.pdu), c.device) << c.pdu;
    EXPECT_EQ(toPduDeviceStatus(c.device), c.back) << c.pdu;
  }
  EXPECT_EQ(toPduDeviceStatus(DeviceStatus::none), room_pdu::init);
  EXPECT_EQ(toPduCameraType(static_cast<CameraType>(7)), room_pdu::unknown);
  EXPECT_EQ(toPduCameraType(fromPduCameraType(room_pdu::back)), room_pdu::back);
}

}  // namespace
}  // namespace rtcimp
