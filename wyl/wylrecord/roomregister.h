#ifndef WYL_WYLRECORD_ROOMREGISTER_H_
#define WYL_WYLRECORD_ROOMREGISTER_H_

#include <cstdint>
#include <functional>
#include <list>
#include <string>

#include "wyl/roominfo.h"
#include "wyl/wylrecord/authrestfulclient.h"

namespace rtcimp {

/// What the service knows of its rooms, and does for them. On "SDKThread", where `tell` hears each answer: 0 with the
/// value, or the service's refusal or 1014 with an empty one.
class RoomRegister {
 public:
  template <typename Value>
  using Tell = std::function<void(int result, const Value& value)>;

  struct UsersCount {
    uint32_t count = 0;
    std::string roomId;
  };

  explicit RoomRegister(AuthRestFulClient& client) : client_(client) {}

  void getRoom(const std::string& roomId, Tell<qelv::wyl::RoomInfo> tell);
  void getRoomByAppRoomId(const std::string& appRoomId, Tell<qelv::wyl::RoomInfo> tell);
  /// `tell` gets the room's id.
  void schedule(const qelv::wyl::RoomInfo& room, Tell<std::string> tell);
  void cancel(const std::string& roomId, Tell<std::string> tell);
  void countUsers(const std::string& roomId, Tell<UsersCount> tell);

  /// Calls a device outside the service into the room. `tell` gets the id of its user.
  void callDevice(const std::string& name, const std::string& roomId, const std::string& uri, const std::string& userId,
                  Tell<std::string> tell);

  /// Recording of what all participants show and say in one picture.
  void startMixRecord(const std::string& roomId, std::function<void(int result)> tell);
  void stopMixRecord(const std::string& roomId, std::function<void(int result)> tell);

  /// Drops what is under way; nobody hears of it.
  void clear() { calls_.clear(); }

 private:
  template <typename Value>
  void ask(const std::string& path, const RestFulClient::Parameters& parameters,
           Value (*read)(const Json::Value& reply), Tell<Value> tell);

  AuthRestFulClient& client_;
  std::list<RestFulClient::Call> calls_;
};

}  // namespace rtcimp

#endif  // WYL_WYLRECORD_ROOMREGISTER_H_
