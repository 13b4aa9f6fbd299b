#include "wyl/room/roommanager.h"

#include <algorithm>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/wylcommon/text/addresstext.h"

namespace rtcimp {

RoomImp* RoomManager::obtain(const std::string& roomId, const std::string& userId, rtc::Thread* workThread,
                             rtc::Thread* signalThread) {
  std::string id = roomId;
  if (TrimString(id).empty()) {
    WYL_LOG_OF(this, INFO) << ": RoomId is empty .";
    return nullptr;
  }
  const auto found =
      std::find_if(rooms_.begin(), rooms_.end(), [&](const auto& room) { return room->isOf(id, userId); });
  if (found != rooms_.end()) return found->get();
  return rooms_.emplace_back(std::make_shared<RoomImp>(*this, host_, id, userId, workThread, signalThread)).get();
}

std::shared_ptr<RoomImp> RoomManager::closeRoom(const RoomImp* room) {
  const auto found =
      std::find_if(rooms_.begin(), rooms_.end(), [room](const auto& candidate) { return candidate.get() == room; });
  if (found == rooms_.end()) return nullptr;
  std::shared_ptr<RoomImp> closed = std::move(*found);
  rooms_.erase(found);
  return closed;
}

void RoomManager::closeAllRoom() {
  WYL_LOG_OF(this, INFO) << " m_id2room=" << rooms_.size();
  clearRooms();
  rooms_.clear();
}

bool RoomManager::isMixedUp(const RoomImp& room) const {
  return std::any_of(rooms_.begin(), rooms_.end(), [&](const auto& other) { return room.isMixedUpWith(*other); });
}

void RoomManager::logStats() {
  for (const auto& room : rooms_) room->logStats();
}

void RoomManager::clearRooms() {
  for (const auto& room : rooms_) room->clear();
  sessions_.clear();
  farewells_.clear();
}

}  // namespace rtcimp
