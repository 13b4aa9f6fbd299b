#ifndef WYL_ROOM_ROOMMANAGER_H_
#define WYL_ROOM_ROOMMANAGER_H_

#include <memory>
#include <string>
#include <vector>

#include "wyl/room/farewells.h"
#include "wyl/room/lateinvitations.h"
#include "wyl/room/roomhost.h"
#include "wyl/room/roomimp.h"
#include "wyl/room/signalsessions.h"

namespace rtcimp {

/// Owns the rooms. Lives on "SDKThread", as they do.
class RoomManager {
 public:
  explicit RoomManager(RoomHost& host) : host_(host), sessions_(host) {}

  /// The room of that id, as that user sees it if one is named; made when there is none. Null for an empty id.
  RoomImp* obtain(const std::string& roomId, const std::string& userId, rtc::Thread* workThread,
                  rtc::Thread* signalThread);

  /// Nobody finds the room any more; who holds what this returns decides when it ends.
  std::shared_ptr<RoomImp> closeRoom(const RoomImp* room);
  void closeAllRoom();

  /// The engine is no longer initialised. Applications may still hold its rooms.
  void clearRooms();

  /// With one of the others: see `RoomImp::isMixedUpWith`.
  bool isMixedUp(const RoomImp& room) const;

  /// For the rooms that are there; later ones look at the option.
  void logStats();

  SignalSessions& sessions() { return sessions_; }
  Farewells& farewells() { return farewells_; }
  LateInvitations& lateInvitations() { return lateInvitations_; }

 private:
  RoomHost& host_;
  SignalSessions sessions_;
  Farewells farewells_;
  LateInvitations lateInvitations_;
  std::vector<std::shared_ptr<RoomImp>> rooms_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMMANAGER_H_
