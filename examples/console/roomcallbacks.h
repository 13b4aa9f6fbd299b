/*
 * Declares one listener for three sources: the room, its user manager and its chat. The overrides
 * are private, as the kit reaches them through the public base interfaces, which leaves listenTo()
 * as the one call for the owner. An override added here needs its line of output in the .cpp file.
 */
#ifndef EXAMPLES_CONSOLE_ROOMCALLBACKS_H_
#define EXAMPLES_CONSOLE_ROOMCALLBACKS_H_

#include "wyl/imchat.h"
#include "wyl/imusermanager.h"
#include "wyl/iroom.h"

/// Prints every callback of a room and its modules.
class RoomCallbacks final : public qelv::wyl::IRoom::IListener,
                            public qelv::wyl::IMUserManager::IListener,
                            public qelv::wyl::IMChat::IListener {
 public:
  // Call it with a room that is not null, and before joining, so that the result of the join is
  // printed too. It may be called again, for the same room or another one.
  void listenTo(qelv::wyl::IRoom* room);

 private:
  void onJoinResult(int result) override;
  void onLeaveIndication(int reason, const std::string& fromUserId) override;
  // `data` comes with its length and must not be read as a zero-terminated string.
  void onPublicData(const char* data, uint32_t length, const std::string& fromUserId) override;
  void onPrivateData(const char* data, uint32_t length, const std::string& fromUserId) override;
  void onAppDataNotify(const std::string& key, const std::string& value) override;
  void onRoomStatusNotify(qelv::wyl::RoomStatus status) override;
  void onConnectionStatus(qelv::wyl::ConnectionStatus status) override;
  void onOutgoingInviteStatusNotify(qelv::wyl::OutgoingInviteType type, const std::string& roomId,
                                    const std::string& address, int32_t status, const std::string& message) override;
  void onStreamKeepAliveTimeoutNotify(const std::string& userId, const std::string& userName, int mediaType,
                                      const std::string& deviceId, int ssrc) override;

  void onUserJoinNotify(const qelv::wyl::User& user) override;
  // Both overloads are overridden, so a leave is printed whichever of them the kit calls.
  void onUserLeaveNotify(const qelv::wyl::User& user) override;
  void onUserLeaveNotify(int32_t reason, const qelv::wyl::User& user) override;
  void onUserUpdateNotify(const qelv::wyl::User& user) override;
  void onUserStatusNotify(const qelv::wyl::UserStatus& status, const std::string& fromUserId) override;
  void onUserDataNotify(const std::string& userData, const std::string& fromUserId) override;

  void onPublicMessage(const qelv::wyl::Message& message) override;
  void onPrivateMessage(const qelv::wyl::Message& message) override;
};

#endif  // EXAMPLES_CONSOLE_ROOMCALLBACKS_H_
