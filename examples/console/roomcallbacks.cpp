/*
 * Prints what a room, its user manager and its chat report, one JSON line for each callback.
 * listenTo() registers the same object with all three; from then on the kit calls the overrides,
 * which keep no state. Each line starts with the callback's name and goes on with the arguments,
 * whole records through the addFields overloads. Nothing ends a line explicitly: that is left to
 * the end of the JsonLine's lifetime.
 */
#include "roomcallbacks.h"

#include "records.h"

using namespace qelv::wyl;

// `room` must not be null. The kit gets bare pointers to this object, so the room has to be
// released before the object is destroyed.
void RoomCallbacks::listenTo(IRoom* room) {
  room->setListener(this);
  IMUserManager::getUserManager(room)->setListener(this);
  IMChat::getChat(room)->setListener(this);
}

void RoomCallbacks::onJoinResult(int result) { JsonLine("callback", "onJoinResult").addMembersOf(resultOf(result)); }

// The reason stays a bare number, while onJoinResult also prints what its code means.
void RoomCallbacks::onLeaveIndication(int reason, const std::string& fromUserId) {
  JsonLine("callback", "onLeaveIndication").add("reason", reason).add("fromUserId", fromUserId);
}

void RoomCallbacks::onPublicData(const char* data, uint32_t length, const std::string& fromUserId) {
  // The length decides where the data end, not a zero byte: for the 5 bytes "ab", zero, "cd" the
  // string has 5 characters, where a plain C string would end after 2.
  JsonLine("callback", "onPublicData").add("data", std::string(data, length)).add("fromUserId", fromUserId);
}

void RoomCallbacks::onPrivateData(const char* data, uint32_t length, const std::string& fromUserId) {
  JsonLine("callback", "onPrivateData").add("data", std::string(data, length)).add("fromUserId", fromUserId);
}

void RoomCallbacks::onAppDataNotify(const std::string& key, const std::string& value) {
  JsonLine("callback", "onAppDataNotify").add("key", key).add("value", value);
}

// Enums are printed as their numbers, here and in the callbacks below.
void RoomCallbacks::onRoomStatusNotify(RoomStatus status) {
  JsonLine("callback", "onRoomStatusNotify").add("status", static_cast<int>(status));
}

void RoomCallbacks::onConnectionStatus(ConnectionStatus status) {
  JsonLine("callback", "onConnectionStatus").add("status", static_cast<int>(status));
}

void RoomCallbacks::onOutgoingInviteStatusNotify(OutgoingInviteType type, const std::string& roomId,
                                                 const std::string& address, int32_t status,
                                                 const std::string& message) {
  JsonLine("callback", "onOutgoingInviteStatusNotify")
      .add("type", static_cast<int>(type))
      .add("roomId", roomId)
      .add("address", address)
      .add("status", status)
      .add("message", message);
}

void RoomCallbacks::onStreamKeepAliveTimeoutNotify(const std::string& userId, const std::string& userName,
                                                   int mediaType, const std::string& deviceId, int ssrc) {
  JsonLine("callback", "onStreamKeepAliveTimeoutNotify")
      .add("userId", userId)
      .add("userName", userName)
      .add("mediaType", mediaType)
      .add("deviceId", deviceId)
      .add("ssrc", ssrc);
}

void RoomCallbacks::onUserJoinNotify(const User& user) {
  // The line needs a name, since addFields takes a non-const reference, which cannot bind to a
  // temporary.
  JsonLine line("callback", "onUserJoinNotify");
  addFields(line, user);
}

void RoomCallbacks::onUserLeaveNotify(const User& user) {
  JsonLine line("callback", "onUserLeaveNotify");
  addFields(line, user);
}

// The kit has two callbacks of this name. In the output the "reason" member tells this one from
// the other.
void RoomCallbacks::onUserLeaveNotify(int32_t reason, const User& user) {
  JsonLine line("callback", "onUserLeaveNotify");
  // add() returns the object, so the reason comes before the user's fields in the same line.
  addFields(line.add("reason", reason), user);
}

void RoomCallbacks::onUserUpdateNotify(const User& user) {
  JsonLine line("callback", "onUserUpdateNotify");
  addFields(line, user);
}

void RoomCallbacks::onUserStatusNotify(const UserStatus& status, const std::string& fromUserId) {
  // UserStatus is unwrapped to its number, as in the fields of a user.
  JsonLine("callback", "onUserStatusNotify").add("status", status.status).add("fromUserId", fromUserId);
}

void RoomCallbacks::onUserDataNotify(const std::string& userData, const std::string& fromUserId) {
  JsonLine("callback", "onUserDataNotify").add("userData", userData).add("fromUserId", fromUserId);
}

void RoomCallbacks::onPublicMessage(const Message& message) {
  JsonLine line("callback", "onPublicMessage");
  addFields(line, message);
}

// Has the same members as a public message; the callback's name alone tells them apart.
void RoomCallbacks::onPrivateMessage(const Message& message) {
  JsonLine line("callback", "onPrivateMessage");
  addFields(line, message);
}
