#include "wyl/wylcommon/module/pduconvert.h"

#include <algorithm>

namespace rtcimp {
namespace {

using qelv::wyl::CameraType;
using qelv::wyl::DeviceStatus;
using qelv::wyl::RoomInfo;
using qelv::wyl::RoomStatus;

constexpr uint32_t kServerRelayed = 1u << 31;
constexpr uint32_t kAttributes = 0xffffe;
constexpr uint32_t kAttributesAndUnused = 0xfffff;

}  // namespace

uint32_t RoomModeToRoomType(const RoomInfo& room) {
  return (room.roomMode & kServerRelayed) != 0 ? room_pdu::free : room_pdu::p2pfree;
}

uint32_t RoomModeBits(const RoomInfo& room) { return room.roomMode & kAttributes; }

void SetRoomModeFlag(uint32_t roomType, RoomInfo& room) {
  switch (roomType) {
    case room_pdu::free:
    case room_pdu::host1:
      room.roomMode |= kServerRelayed;
      break;
    case room_pdu::p2pfree:
    case room_pdu::p2phost:
      room.roomMode &= ~kServerRelayed;
      break;
    default:
      break;
  }
}

void SetRoomModeBits(uint32_t attributes, RoomInfo& room) {
  room.roomMode = (room.roomMode & ~kAttributesAndUnused) | (attributes & kAttributes);
}

RoomStatus toRoomStatus(room_pdu::RoomStatus status) {
  return static_cast<RoomStatus>(status - room_pdu::init_room);  // Both count the same four, from 0 and from 1.
}

void RoomInfoFromInvite(RoomInfo& info, const room_pdu::RoomInfo1& room) {
  info.roomId = room.room_id();
  info.roomName = room.topic();
  info.ownerId = room.owner_id();
  info.hostId = room.host_id();
  info.startTime = room.start_time();
  info.duration = std::max<int64_t>(int64_t{room.end_time()} - room.start_time(), 0);
  info.appRoomId = room.room_extend_id();
  SetRoomModeFlag(room.room_mode(), info);
  SetRoomModeBits(room.attributes(), info);
  info.maxAttendee = room.attendee_max();
  info.bandwidth = room.bandwidth();
  info.maxAudio = room.max_audio();
  info.maxVideo = room.max_video();
  info.confPassword.clear();
  info.hostPassword.clear();
  info.status = toRoomStatus(room.room_status());
}

void UserToPdu(const qelv::wyl::User& user, room_pdu::UserInfo* pdu) {
  pdu->set_user_id(user.userId);
  pdu->set_user_name(user.userName);
  pdu->set_role(room_pdu::attendee);
  pdu->set_privileges(0);
  pdu->set_status(room_pdu::online);
  pdu->set_user_agent("");
  pdu->set_node_id(static_cast<int32_t>(user.nodeId));
  room_pdu::UserPolicy* const policy = pdu->mutable_user_policy();
  policy->set_join_chat(true);
  policy->set_join_audio(true);
  policy->set_join_video(true);
}

DeviceStatus toDeviceStatus(room_pdu::ResourceStatus status) {
  switch (status) {
    case room_pdu::published:
    case room_pdu::subed:
      return DeviceStatus::published;
    case room_pdu::muted:
    case room_pdu::forbided:
      return DeviceStatus::muted;
    default:
      return DeviceStatus::ready;
  }
}

room_pdu::ResourceStatus toPduDeviceStatus(DeviceStatus status) {
  switch (status) {
    case DeviceStatus::published:
      return room_pdu::published;
    case DeviceStatus::muted:
      return room_pdu::muted;
    default:
      return room_pdu::init;
  }
}

CameraType fromPduCameraType(room_pdu::CameraType type) { return static_cast<CameraType>(type); }

room_pdu::CameraType toPduCameraType(CameraType type) {
  const int value = static_cast<int>(type);
  return room_pdu::CameraType_IsValid(value) ? static_cast<room_pdu::CameraType>(value) : room_pdu::unknown;
}

}  // namespace rtcimp
