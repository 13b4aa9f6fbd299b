#ifndef WYL_WYLCOMMON_MODULE_ROOMMODULEINTERNAL_H_
#define WYL_WYLCOMMON_MODULE_ROOMMODULEINTERNAL_H_

#include <string>

#include "wyl/wylcommon/module/roompart.h"

namespace rtcimp {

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

#endif  // WYL_WYLCOMMON_MODULE_ROOMMODULEINTERNAL_H_
