#ifndef WYL_WYLCOMMON_ROOMSERVICES_H_
#define WYL_WYLCOMMON_ROOMSERVICES_H_

#include <cstdint>
#include <string>

#include "rtc_base/thread.h"
#include "wyl/pdu/packet.h"
#include "wyl/user.h"
#include "wyl/wylcommon/deviceid2userid.h"

namespace qelv::wyl {
class IMUserManager;
class IRoom;
}  // namespace qelv::wyl

namespace rtcimp {

/// What a room does for its modules. It outlives them.
class RoomServices {
 public:
  /// The node id of the room server itself.
  static constexpr uint32_t kServer = 0;

  // From any thread.

  virtual qelv::wyl::IRoom* getRoom() = 0;
  virtual qelv::wyl::IMUserManager* getUserManager() = 0;
  virtual rtc::Thread* getWorkThread() const = 0;
  virtual rtc::Thread* getSignalThread() const = 0;
  virtual DeviceId2UserId& getDeviceId2UserId() = 0;

  // On "SDKThread".

  /// 0 while the room is joined and connected, else 1015.
  virtual int isRoomWorking() const = 0;

  /// Sends a command to the room server, or through it to the participant with that node id.
  virtual int SendData(room_pdu::RoomPduType type, uint32_t toNodeId, const google::protobuf::MessageLite& body) = 0;

  virtual const qelv::wyl::User& getSelfUser() const = 0;

  /// The own user or a participant; an empty user when there is none. Valid until the next PDU.
  virtual const qelv::wyl::User& findUser(const std::string& userId) const = 0;
  virtual const qelv::wyl::User& findUserByNodeId(uint32_t nodeId) const = 0;

 protected:
  ~RoomServices() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_ROOMSERVICES_H_
