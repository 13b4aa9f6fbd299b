#ifndef WYL_IMODULE_H_
#define WYL_IMODULE_H_

#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

class IMUserManager;
class IRoom;

/// What every module of a room offers. A module belongs to its room and lives as long as that. Its methods may be
/// called from any thread and from within callbacks; those that need a joined room answer `WYL_Error_Wrong_Status`
/// without one, and most of them also while its connection is lost: `IRoom::IListener::onConnectionStatus`.
class WYL_API IModule {
 public:
  virtual IRoom* getRoom() = 0;
  virtual IMUserManager* getUserManager() = 0;

  virtual bool isSelfUser(const std::string& userId) = 0;
  virtual bool isSelfDevice(const std::string& deviceId) = 0;

  /// Whose camera, microphone or screen it is; empty for an unknown one. Remember it when a device comes: who
  /// hears of its end may ask too late.
  virtual std::string getOwnerId(const std::string& deviceId) = 0;
  virtual std::string getOwnerName(const std::string& deviceId) = 0;

 protected:
  virtual ~IModule() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IMODULE_H_
