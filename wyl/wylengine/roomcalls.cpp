#include <utility>

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"
#include "wyl/wylengine/wylengineimp.h"

/// The engine's calls about the rooms of the service.
namespace rtcimp {

using qelv::wyl::RoomInfo;

int WYLEngineImp::askService(rtc::FunctionView<void()> ask) {
  return onWorkThread([&]() -> int {
    if (!isWorking()) return WYL_Error_Wrong_Status;
    ask();
    return WYL_Success;
  });
}

int WYLEngineImp::askService(uint32_t& callId, rtc::FunctionView<void()> ask) {
  if (callId == 0) callId = static_cast<uint32_t>(RestFulClient::nextCallId());
  return askService(ask);
}

template <typename Value>
int WYLEngineImp::askFor(uint32_t callId, const std::function<void(uint32_t, int, const Value&)>& function,
                         rtc::FunctionView<void(RoomRegister::Tell<Value>)> ask) {
  return onWorkThread([&]() -> int {
    if (callId == 0 || !function || awaited_.count(callId) != 0) return WYL_Error_Invalid_Arg;
    return askService([&] {
      awaited_.insert(callId);
      ask([this, callId, function](int result, const Value& value) {
        awaited_.erase(callId);
        functions_.post(getSignalThread(), [=] { function(callId, result, value); });
      });
    });
  });
}

int WYLEngineImp::getRoomByRoomId(uint32_t& callId, const std::string& roomId) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));
  return askService(callId, [&] { register_.getRoom(roomId, telling(&IListener::onGetRoomResult, callId)); });
}

int WYLEngineImp::getRoomByRoomId(uint32_t callId, const std::string& roomId, RoomFunction function) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));
  return askFor<RoomInfo>(callId, function, [&](auto tell) { register_.getRoom(roomId, std::move(tell)); });
}

int WYLEngineImp::getRoomByAppRoomId(uint32_t& callId, const std::string& appRoomId) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(appRoomId));
  return askService(callId,
                    [&] { register_.getRoomByAppRoomId(appRoomId, telling(&IListener::onGetRoomResult, callId)); });
}

int WYLEngineImp::getRoomByAppRoomId(uint32_t callId, const std::string& appRoomId, RoomFunction function) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(appRoomId));
  return askFor<RoomInfo>(callId, function,
                          [&](auto tell) { register_.getRoomByAppRoomId(appRoomId, std::move(tell)); });
}

int WYLEngineImp::scheduleRoom(uint32_t& callId, const RoomInfo& room) {
  return askService(callId, [&] { register_.schedule(room, telling(&IListener::onScheduleRoomResult, callId)); });
}

int WYLEngineImp::scheduleRoom(uint32_t callId, const RoomInfo& room, RoomIdFunction function) {
  return askFor<std::string>(callId, function, [&](auto tell) { register_.schedule(room, std::move(tell)); });
}

int WYLEngineImp::cancelRoom(uint32_t& callId, const std::string& roomId) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));
  return askService(callId, [&] { register_.cancel(roomId, telling(&IListener::onCancelRoomResult, callId)); });
}

int WYLEngineImp::getUsersCount(uint32_t& callId, const std::string& roomId) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));
  return askService(callId, [&] {
    register_.countUsers(roomId, [this, callId](int result, const RoomRegister::UsersCount& users) {
      notify(&IListener::onGetUsersCountResult, callId, result, users.count, users.roomId);
    });
  });
}

int WYLEngineImp::callOutgoingDevice(uint32_t& callId, const std::string& name, const std::string& roomId,
                                     const std::string& uri, const std::string& userId) {
  return askService(callId, [&] {
    register_.callDevice(name, roomId, uri, userId, telling(&IListener::onCallOutgoingDevice, callId));
  });
}

int WYLEngineImp::startMixRecord(uint32_t callId, const std::string& roomId) {
  return askService([&] { register_.startMixRecord(roomId, telling(&IListener::onStartMixRecord, callId)); });
}

int WYLEngineImp::stopMixRecord(uint32_t callId, const std::string& roomId) {
  return askService([&] { register_.stopMixRecord(roomId, telling(&IListener::onStopMixRecord, callId)); });
}

}  // namespace rtcimp
