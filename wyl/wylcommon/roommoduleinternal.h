#ifndef WYL_WYLCOMMON_ROOMMODULEINTERNAL_H_
#define WYL_WYLCOMMON_ROOMMODULEINTERNAL_H_

#include <string>

#include "wyl/wylcommon/moduleinternal.h"
#include "wyl/wylcommon/pdureceiver.h"
#include "wyl/wylcommon/roomservices.h"

namespace rtcimp {

/// The room itself, or a part of it with a listener of its own. All its state lives on "SDKThread": public calls are
/// carried there, PDUs arrive there. It serves one stay in the room after the other.
template <typename Listener>
class RoomPart : public PduReceiver, protected ModuleWithListener<Listener> {
 public:
  /// The room was left: what belongs to this stay is forgotten, and no callback about it starts any more. Overriders
  /// call this one.
  virtual void UnInit() {
    this->tasks_.cancelAll();
    this->callbacks_.cancelAll();
  }

 protected:
  explicit RoomPart(RoomServices& room) : RoomPart(room, room.getWorkThread(), room.getSignalThread()) {}
  RoomPart(RoomServices& room, rtc::Thread* workThread, rtc::Thread* signalThread)
      : PduReceiver(room), ModuleWithListener<Listener>(workThread, signalThread) {}

  /// The body of a public call that needs a joined room; the call answers 1015 without one.
  template <typename Body>
  int inWorkingRoom(Body&& body) {
    return this->onWorkThread([&]() -> int {
      const int result = room_.isRoomWorking();
      return result != 0 ? result : body();
    });
  }
};

/// A module: a part whose interface is a `qelv::wyl::IModule`. `ChatImp` shows how the next one is made.
template <typename Interface>
class RoomModuleInternal : public Interface, public RoomPart<typename Interface::IListener> {
 public:
  int setListener(typename Interface::IListener* listener) override {
    this->replaceListener(listener);
    return 0;
  }

  qelv::wyl::IRoom* getRoom() override { return this->room_.getRoom(); }
  qelv::wyl::IMUserManager* getUserManager() override { return this->room_.getUserManager(); }
  bool isSelfUser(const std::string& userId) override {
    return this->onWorkThread([&] { return userId == this->room_.getSelfUser().userId; });
  }
  bool isSelfDevice(const std::string& deviceId) override { return isSelfUser(getOwnerId(deviceId)); }
  std::string getOwnerId(const std::string& deviceId) override {
    return this->room_.getDeviceId2UserId().GetUserId(deviceId);
  }
  std::string getOwnerName(const std::string& deviceId) override {
    return this->onWorkThread([&] { return this->room_.findUser(getOwnerId(deviceId)).userName; });
  }

 protected:
  explicit RoomModuleInternal(RoomServices& room) : RoomPart<typename Interface::IListener>(room) {}
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_ROOMMODULEINTERNAL_H_
