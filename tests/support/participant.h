#ifndef TESTS_SUPPORT_PARTICIPANT_H_
#define TESTS_SUPPORT_PARTICIPANT_H_

#include <functional>
#include <string>
#include <vector>

#include "tests/support/arrivals.h"
#include "wyl/imchat.h"
#include "wyl/imusermanager.h"
#include "wyl/imvideo.h"
#include "wyl/iroom.h"

namespace wyltest {

/// A user in a room, who writes down what he hears, as "onUserJoinNotify bob". Let the engine go first.
class Participant : public qelv::wyl::IRoom::IListener,
                    public qelv::wyl::IMUserManager::IListener,
                    public qelv::wyl::IMChat::IListener,
                    public qelv::wyl::IMVideo::IListener {
 public:
  Participant(const std::string& roomId, const std::string& userId)
      : self{.userId = userId}, room(qelv::wyl::IRoom::obtain(roomId, userId)) {
    room->setListener(this);
    users().setListener(this);
    chat().setListener(this);
    video().setListener(this);
  }

  qelv::wyl::IMUserManager& users() { return *qelv::wyl::IMUserManager::getUserManager(room); }
  qelv::wyl::IMChat& chat() { return *qelv::wyl::IMChat::getChat(room); }
  qelv::wyl::IMVideo& video() { return *qelv::wyl::IMVideo::getVideo(room); }

  int join(const std::string& password = "") { return room->join(self, password); }

  /// Waits for this, and throws when it does not come. Each is heard once.
  void hears(const std::string& what) {
    heard_.next([&](const std::string& heard) { return heard == what; }, what + " for " + self.userId);
  }
  std::vector<std::string> heard() const {
    return heard_.all([](const std::string&) { return true; });
  }

  const qelv::wyl::User self;
  qelv::wyl::IRoom* const room;
  std::function<void()> whenCalled = [] {};

 private:
  template <typename... Words>
  void add(const char* callback, const Words&... words) {
    std::string line = callback;
    ((line += " " + text(words)), ...);
    heard_.add(line);
    whenCalled();
  }
  static std::string text(const std::string& word) { return word; }
  static std::string text(int number) { return std::to_string(number); }

  void onJoinResult(int result) override { add("onJoinResult", result); }
  void onLeaveIndication(int reason, const std::string& from) override { add("onLeaveIndication", reason, from); }
  void onPublicData(const char* data, uint32_t length, const std::string& from) override {
    add("onPublicData", std::string(data, length), from);
  }
  void onPrivateData(const char* data, uint32_t length, const std::string& from) override {
    add("onPrivateData", std::string(data, length), from);
  }
  void onAppDataNotify(const std::string& key, const std::string& value) override {
    add("onAppDataNotify", key, value);
  }
  void onRoomStatusNotify(qelv::wyl::RoomStatus status) override { add("onRoomStatusNotify", int(status)); }
  void onConnectionStatus(qelv::wyl::ConnectionStatus status) override { add("onConnectionStatus", int(status)); }
  void onOutgoingInviteStatusNotify(qelv::wyl::OutgoingInviteType type, const std::string& room,
                                    const std::string& address, int32_t status, const std::string& message) override {
    add("onOutgoingInviteStatusNotify", int(type), room, address, status, message);
  }
  void onStreamKeepAliveTimeoutNotify(const std::string& user, const std::string& name, int mediaType,
                                      const std::string& device, int ssrc) override {
    add("onStreamKeepAliveTimeoutNotify", user, name, mediaType, device, ssrc);
  }

  void onUserJoinNotify(const qelv::wyl::User& user) override { add("onUserJoinNotify", user.userId); }
  void onUserLeaveNotify(const qelv::wyl::User& /*user*/) override {}
  void onUserLeaveNotify(int32_t reason, const qelv::wyl::User& user) override {
    add("onUserLeaveNotify", reason, user.userId);
  }
  void onUserUpdateNotify(const qelv::wyl::User& user) override {
    add("onUserUpdateNotify", user.userId, user.userName);
  }
  void onUserStatusNotify(const qelv::wyl::UserStatus& /*status*/, const std::string& /*from*/) override {}
  void onUserDataNotify(const std::string& data, const std::string& from) override {
    add("onUserDataNotify", data, from);
  }

  void onPublicMessage(const qelv::wyl::Message& message) override {
    add("onPublicMessage", message.message, message.fromId);
  }
  void onPrivateMessage(const qelv::wyl::Message& message) override {
    add("onPrivateMessage", message.message, message.fromId);
  }

  void onCameraStatusNotify(qelv::wyl::DeviceStatus status, const std::string& id) override {
    add("onCameraStatusNotify", toString(status), id);
  }
  void onCameraDataNotify(int level, const std::string& description, const std::string& id) override {
    add("onCameraDataNotify", level, description, id);
  }
  void onPublishCameraNotify(const qelv::wyl::Camera& camera) override { add("onPublishCameraNotify", camera.id); }
  void onUnpublishCameraNotify(const qelv::wyl::Camera& camera) override { add("onUnpublishCameraNotify", camera.id); }
  void onSubscribeResult(int result, const std::string& id) override { add("onSubscribeResult", result, id); }
  void onUnsubscribeResult(int result, const std::string& id) override { add("onUnsubscribeResult", result, id); }
  void onPublishLocalResult(int result, const std::string& id) override { add("onPublishLocalResult", result, id); }
  void onUnpublishLocalResult(int result, const std::string& id) override { add("onUnpublishLocalResult", result, id); }
  void onCameraCapabilityNotify(const std::string& id, uint32_t width, uint32_t height, uint32_t fps) override {
    add("onCameraCapabilityNotify", id, int(width), int(height), int(fps));
  }

  Arrivals<std::string> heard_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PARTICIPANT_H_
