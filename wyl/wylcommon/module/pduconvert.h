#ifndef WYL_WYLCOMMON_MODULE_PDUCONVERT_H_
#define WYL_WYLCOMMON_MODULE_PDUCONVERT_H_

#include <cstdint>

#include "wyl/device.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"
#include "wyl/roominfo.h"
#include "wyl/user.h"

/// Between the public records and those of the room protocol, which number the same facts differently.
namespace rtcimp {

/// `RoomInfo::roomMode`: bit 31 says that media go through the server, bits 1 to 19 are the room's attributes. Rooms
/// whose media do not are of the room types 3 and 4.
uint32_t RoomModeToRoomType(const qelv::wyl::RoomInfo& room);
uint32_t RoomModeBits(const qelv::wyl::RoomInfo& room);
void SetRoomModeFlag(uint32_t roomType, qelv::wyl::RoomInfo& room);
void SetRoomModeBits(uint32_t attributes, qelv::wyl::RoomInfo& room);

qelv::wyl::RoomStatus toRoomStatus(room_pdu::RoomStatus status);

void RoomInfoFromInvite(qelv::wyl::RoomInfo& info, const room_pdu::RoomInfo1& room);
void UserToPdu(const qelv::wyl::User& user, room_pdu::UserInfo* pdu);

qelv::wyl::DeviceStatus toDeviceStatus(room_pdu::ResourceStatus status);
room_pdu::ResourceStatus toPduDeviceStatus(qelv::wyl::DeviceStatus status);
qelv::wyl::CameraType fromPduCameraType(room_pdu::CameraType type);
room_pdu::CameraType toPduCameraType(qelv::wyl::CameraType type);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_PDUCONVERT_H_
