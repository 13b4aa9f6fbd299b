#ifndef WYL_ROOMINFO_H_
#define WYL_ROOMINFO_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

enum class RoomStatus : int32_t { scheduled = 0, opening = 1, locked = 2, closed = 3 };

/// State of a joined room's connections: the first four speak of signalling, the last two of media.
enum class ConnectionStatus : int32_t {
  init = 0,
  connecting = 1,
  connected = 2,
  connectFailed = 3,
  dataconnecting = 4,
  dataconnected = 5,
};

/// A room as the service describes it.
struct WYL_API RoomInfo {
  std::string roomId = {};
  std::string roomName = {};
  std::string appRoomId = {};  ///< The application's own id for the room.
  std::string roomTopic = {};
  std::string ownerId = {};
  std::string hostId = {};
  std::string hostPassword = {};
  std::string confPassword = {};
  uint32_t startTime = 0;  ///< Seconds, as the room server gives it.
  uint32_t duration = 0;   ///< Seconds.
  uint32_t bandwidth = 0;
  uint32_t maxAttendee = 0;
  uint32_t maxAudio = 0;
  uint32_t maxVideo = 0;
  uint32_t roomMode = 0;  ///< Bit 31: media go through the server; bits 1 to 19: attributes of the room.
  bool enable_voice_activated = false;
  bool enable_cloud_record = false;  ///< The service records the room by itself.
  RoomStatus status = RoomStatus::scheduled;
};

WYL_API std::string toString(RoomStatus status);
WYL_API std::string toString(ConnectionStatus status);

}  // namespace qelv::wyl

#endif  // WYL_ROOMINFO_H_
